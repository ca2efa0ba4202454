/** Starts the service and says where everything is. */
import { startService } from './server.ts'
import { readEnvFile, readSettings, SettingsError } from './settings.ts'

try {
  readEnvFile()
  const service = await startService(readSettings(), { dev: process.argv.includes('--dev') })
  console.log(`Zantivo está en marcha: ${service.url}`)
  for (const signal of ['SIGINT', 'SIGTERM'] as const)
    process.once(signal, () => service.close().then(() => process.exit(0)))
} catch (error) {
  console.error(error instanceof SettingsError ? `Zantivo no arranca. ${error.message}` : error)
  process.exit(1)
}
