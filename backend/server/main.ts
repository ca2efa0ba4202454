/** Starts the service and says where everything is. */
import { join } from 'node:path'
import { aboutDemo } from '../demo/index.ts'
import { mailProblem } from '../outside/mail-check.ts'
import { closeToOthers } from './data-folder.ts'
import { onNewerVersion } from './database/prepare.ts'
import { RequestError } from './errors.ts'
import { keepLog } from './log.ts'
import { type Service, startService } from './server.ts'
import { readEnvFile, readSettings, SettingsError } from './settings.ts'

keepLog()
process.on('uncaughtException', error => {
  // an answer of the database that nobody waited for: only its question tells where it was asked
  console.error('[crash]', error, 'query' in error ? error.query : '')
  process.exit(1)
})

let service: Service | undefined
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => stop(0))

try {
  readEnvFile()
  const settings = readSettings()
  closeToOthers(settings.dataDir)
  service = await startService(settings, { dev: process.argv.includes('--dev') })
  await onNewerVersion(service.ground.db, () => {
    console.error('Una versión más nueva de Zantivo ha puesto los datos al día. Este proceso se detiene.')
    void stop(1)
  })
  // from here on nothing that happens to the database ends the process
  console.log(await whereEverythingIs(service))
  void mailProblem(settings).then(problem => problem && console.warn(new SettingsError(problem)))
} catch (error) {
  console.error('Zantivo no arranca.', error instanceof RequestError ? error.message : error)
  await stop(1)
}

/** Before it runs there is nothing that it could leave half done. */
async function stop(code: number) {
  await service?.close().catch(error => console.error(error))
  process.exit(code)
}

async function whereEverythingIs({ ground: { settings, db } }: Service) {
  const { siteUrl, dataDir } = settings
  const places: [name: string, where: string][] = [
    ['Entrada', siteUrl],
    ['Comandero', `${siteUrl}/waiter-panel/`],
    ['Cocina', `${siteUrl}/kitchen-panel/`],
    ['Compras', `${siteUrl}/procurement-panel/inventory`],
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
  const lines = [...places, ...(await aboutDemo(db, settings))].map(
    ([name, where]) => `  ${name.padEnd(12)}${where}`,
  )
  return ['Zantivo está en marcha.', ...lines].join('\n')
}
