/** Starts the service and says where everything is. */
import { join } from 'node:path'
import { signInToDemo } from '../demo/index.ts'
import { onNewerVersion } from './database/prepare.ts'
import { RequestError } from './errors.ts'
import { type Service, startService } from './server.ts'
import { readEnvFile, readSettings, SettingsError } from './settings.ts'

// an answer of the database that nobody waited for ends the process, and only its question tells where it was asked
process.on('uncaughtExceptionMonitor', error => {
  if ('query' in error) console.error('[database]', error.query)
})

try {
  readEnvFile()
  const service = await startService(readSettings(), { dev: process.argv.includes('--dev') })
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => stop(service, 0))
  await onNewerVersion(service.ground.db, () => {
    console.error('Una versión más nueva de Zantivo ha puesto los datos al día. Este proceso se detiene.')
    void stop(service, 1)
  })
  // from here on nothing that happens to the database ends the process
  console.log(await whereEverythingIs(service))
} catch (error) {
  const isClear = error instanceof SettingsError || error instanceof RequestError
  console.error(isClear ? `Zantivo no arranca. ${error.message}` : error)
  process.exit(1)
}

async function stop(service: Service, code: number) {
  await service.close().catch(error => console.error(error))
  process.exit(code)
}

async function whereEverythingIs({ ground: { settings, db } }: Service) {
  const { siteUrl, dataDir } = settings
  const places: [name: string, where: string][] = [
    ['Entrada', siteUrl],
    ['Comandero', `${siteUrl}/waiter-panel/`],
    ['Cocina', `${siteUrl}/kitchen-panel/`],
    ['Caja', `${siteUrl}/cashier-panel/`],
    ['Reparto', `${siteUrl}/rider-panel/`],
    ['Ventas', `${siteUrl}/dashboard/`],
  ]
  if (settings.trialPrinters)
    places.push(
      ['Impresoras', `${siteUrl}/impresoras/ (el papel de las de prueba)`],
      ['Datáfono', `${siteUrl}/datafono/ (el de prueba)`],
    )
  if (!settings.mailUrl) places.push(['Correos', `${join(dataDir, 'mail')} (se guardan, no se envían)`])
  const lines = [...places, ...(await signInToDemo(db, siteUrl))].map(
    ([name, where]) => `  ${name.padEnd(12)}${where}`,
  )
  return ['Zantivo está en marcha.', ...lines].join('\n')
}
