/** Puts the service together: the database, the backend's addresses and the site, on one port. */
import fastify, { type FastifyInstance } from 'fastify'
import { fillDemo, leaveDemo, shareDemo } from '../demo/index.ts'
import { followCheckouts } from '../jobs/card-checkouts.ts'
import { ownerOfCheckouts } from '../jobs/card-refusals.ts'
import { openCardDesk } from '../jobs/card-terminals.ts'
import { startJobs } from '../jobs/index.ts'
import { openAi } from '../outside/ai.ts'
import { openCardPayments } from '../outside/card-payments.ts'
import { openCardTerminal } from '../outside/card-terminal.ts'
import { openMailer } from '../outside/mail.ts'
import { openMaps } from '../outside/maps.ts'
import trialPrinters from '../outside/printer.ts'
import campaignLinks from './campaign-links.ts'
import cardNotices from './card-notices.ts'
import { strangersChange } from './database/index.ts'
import { openDatabase } from './database/open.ts'
import { noteFullDisk } from './disk.ts'
import { asRequestError, asTold } from './errors.ts'
import files from './files.ts'
import functions from './functions.ts'
import { type Ground, inTurn } from './ground.ts'
import health from './health.ts'
import { readJson } from './json.ts'
import { keepSettings } from './kept-settings.ts'
import live from './live/index.ts'
import { warnOfProxies } from './proxies.ts'
import rows from './rows/index.ts'
import { type Settings, SettingsError } from './settings.ts'
import signIn from './sign-in/index.ts'
import site, { protectPages } from './site.ts'
import { answerToTheEnd } from './stopping.ts'
import { limitStrangers } from './strangers.ts'
import { openTokens } from './tokens.ts'
import { boundTraffic } from './traffic.ts'

export interface Service {
  url: string
  ground: Ground
  close(): Promise<void>
}

/** A menu of some hundred products, saved at once. What takes less or more says so itself. */
const longestBody = 2 * 1024 * 1024

/** `dev` serves the pages from their sources, so that a reload shows a change. */
export async function startService(settings: Settings, { dev = false } = {}): Promise<Service> {
  const db = await openDatabase(settings, dev)
  await keepSettings(db, settings).catch(async error => {
    await db.close()
    throw error
  })
  await (settings.demo ? fillDemo(db) : leaveDemo(db, { remove: settings.removesDemo }))
  await shareDemo(db, settings)
  const terminal = openCardTerminal(settings)
  const cards = openCardDesk(db, terminal)
  const payments = openCardPayments(settings)
  const mail = openMailer(settings)
  const checkouts = followCheckouts(db, payments, ownerOfCheckouts(db, mail, settings.siteUrl))
  const outside = { mail, cards, payments, checkouts, ai: openAi(settings, db), maps: openMaps(settings) }
  const ground: Ground = { settings, db, tokens: await openTokens(db), ...outside }
  const app: FastifyInstance = fastify({
    bodyLimit: longestBody,
    // a picture over a slow network; whoever never ends a request does not keep its connection
    requestTimeout: 120_000,
    // lists of several hundred ids stand in one address
    http: { maxHeaderSize: 128 * 1024 },
    trustProxy: (_address, hop) => hop < settings.proxies,
    forceCloseConnections: true,
    // while a busy machine starts
    pluginTimeout: 60_000,
  })
  let isClosed = false
  app.setErrorHandler((error, request, reply) => {
    const known = asRequestError(error, request.method)
    // of whoever was cut off as the service stopped, it would blame the database
    if (known.status >= 500 && !isClosed)
      console.error(`[${request.method} ${request.url.split('?')[0]}]`, asTold(error))
    const { code, message, details, hint } = known
    if (code === '53100') noteFullDisk()
    return reply.status(known.status).send({ code, message, details, hint })
  })
  const answerAll = answerToTheEnd(app.server)
  const jobs = startJobs(ground)
  app.addHook('onClose', async () => {
    await jobs.close()
    return db.close()
  })
  warnOfProxies(app, settings.proxies)
  boundTraffic(app, ground)
  await protectPages(app, settings)
  readJson(app, ground)
  if (terminal?.page) await app.register(terminal.page, { prefix: '/datafono/cobros' })
  if (payments.page) await app.register(payments.page, { prefix: '/tarjeta/pagos' })
  await register(app, ground, dev)
  const heard = await app.listen({ port: settings.port, host: settings.listen }).catch(async error => {
    await app.close()
    throw asPortError(error, settings)
  })
  const url = heard.replace('0.0.0.0', 'localhost').replace('127.0.0.1', 'localhost')
  // port 0 lets the system choose one, so only now is the site's own address known
  if (settings.siteUrl === 'http://localhost:0') settings.siteUrl = url
  return {
    url,
    ground,
    close: async () => {
      await Promise.all([answerAll(), jobs.close()])
      isClosed = true
      await app.close()
    },
  }
}

function asPortError(error: { code?: string }, { port, listen }: Settings) {
  if (error.code === 'EADDRNOTAVAIL' || error.code === 'ENOTFOUND')
    return new SettingsError(`LISTEN: esta máquina no tiene la dirección ${listen}.`)
  if (error.code === 'EADDRINUSE')
    return new SettingsError(`PORT: otro programa usa ya el puerto ${port}. Detenlo o indica otro puerto.`)
  if (error.code === 'EACCES')
    return new SettingsError(`PORT: el sistema no deja usar el puerto ${port}. Indica uno a partir de 1024.`)
  return error
}

async function register(app: FastifyInstance, ground: Ground, dev: boolean) {
  await app.register(async backend => {
    await limitStrangers(backend, ground)
    await backend.register(rows, { prefix: '/rest', ground })
    // whoever is signing in is a stranger until then, and waits like one
    await backend.register(signIn, { prefix: '/auth', ground: inTurn(ground, strangersChange) })
    await backend.register(live, { prefix: '/live', ground })
    await backend.register(cardNotices, { prefix: '/functions/stripe', ground })
    await backend.register(functions, { prefix: '/functions', ground })
  })
  await app.register(async pictures => {
    // a menu has hundreds, and they must not use up what its page may ask for
    await limitStrangers(pictures, ground, 5000)
    await pictures.register(files, { prefix: '/files', ground })
    await pictures.register(campaignLinks, { prefix: '/correo', ground })
  })
  await app.register(health, { prefix: '/health', ground })
  if (ground.settings.trialPrinters) await app.register(trialPrinters, { prefix: '/impresora' })
  await app.register(site, { ground, dev })
}
