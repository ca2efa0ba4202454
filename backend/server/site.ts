/** The pages: built ones from `dist`, or straight from their sources while developing. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import helmet, { type FastifyHelmetOptions } from '@fastify/helmet'
import staticFiles from '@fastify/static'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { Ground } from './ground.ts'
import { addressForPhones } from './network.ts'
import { goesBySettings, nameAddress, tellSearchEngines, withSettings } from './public-pages.ts'
import type { Settings } from './settings.ts'

const project = join(import.meta.dirname, '../..')

/** Where the pages come from. */
interface Source {
  has(page: string): boolean
  sendPage(page: string, reply: FastifyReply): Promise<unknown>
  read(page: string): Promise<string>
  /** Scripts, styles, fonts; false when there is no such file. */
  sendFile(path: string, request: FastifyRequest, reply: FastifyReply): boolean
}

/** Lets every answer, also that nothing is there, protect the page that shows it: `reply.helmet()`. */
export const protectPages = (app: FastifyInstance, settings: Settings) =>
  app.register(helmet, { ...protection(settings), global: false })

export default async function site(app: FastifyInstance, { ground, dev }: { ground: Ground; dev: boolean }) {
  app.get('/settings.json', async (_request, reply) => {
    reply.header('cache-control', 'no-cache')
    return publicSettings(ground)
  })

  tellSearchEngines(app, ground.settings)
  const source = dev ? await sources(app, ground.settings.dataDir) : await built(app)
  app.get('/*', async (request, reply) => {
    // parsing takes the `..` out of an address
    const { pathname, search } = new URL(request.url, 'http://site')
    const page = pageAt(pathname)
    if (source.has(page)) {
      await reply.helmet()
      nameAddress(page, reply, ground.settings)
      if (!goesBySettings(page, ground.settings)) return source.sendPage(page, reply)
      const text = withSettings(await source.read(page), ground.settings)
      reply.type('text/html').header('vary', 'accept-encoding')
      if (!request.headers['accept-encoding']?.includes('gzip')) return text
      return reply.header('content-encoding', 'gzip').send(gzipSync(text))
    }
    const other = pathname.endsWith('/') ? pathname.slice(0, -1) : `${pathname}/`
    if (source.has(pageAt(other))) return reply.redirect(other + search)
    // what protects a page is a kilobyte, which scripts and styles would each bring again
    reply.header('x-content-type-options', 'nosniff')
    if (source.sendFile(pathname, request, reply)) return reply
    return reply.callNotFound()
  })
  app.setNotFoundHandler(async (request, reply) => {
    await reply.helmet()
    reply.status(404)
    if (request.headers.accept?.includes('text/html')) return reply.type('text/html').send(nothingHere)
    return reply.send({ code: 'HTTP', message: 'No hay nada en esta dirección.', details: null, hint: null })
  })
}

/** The settings that every page may know. */
const publicSettings = ({ settings, tokens }: Ground) => ({
  backendUrl: '',
  backendAnonKey: tokens.anonKey,
  siteUrl: settings.siteUrl,
  networkUrl: addressForPhones(settings.siteUrl) ?? '',
  sendsMail: settings.mailUrl !== null,
  campaignFrom: settings.campaignFrom,
  debugConsole: settings.debugConsole,
  mapsBrowserKey: settings.mapsBrowserKey ?? '',
  trialStreets: !settings.mapsBrowserKey && settings.trialPrinters,
  trialAi: settings.trialPrinters,
  trialCards: settings.trialPrinters,
  cardTerminals: settings.cardService ? 'real' : settings.trialPrinters ? 'trial' : 'none',
  whatsAppUrl: settings.whatsAppUrl ?? '',
  recipePhotoUrl: settings.recipePhotoUrl ?? '',
  privacyUrl: settings.privacyUrl,
  contact: settings.company.COMPANY_EMAIL,
  knowsGoogle: settings.google !== null,
  analyticsId: settings.analytics?.id ?? '',
  analyticsUrl: settings.analytics?.url ?? '',
  visitorDemos: settings.visitorDemos,
})

/** `/admin-panel/login` is login.html, `/waiter-panel/` its index.html. Under `/club/` stands a restaurant's id. */
const pageAt = (path: string) =>
  `${path
    .slice(1)
    .replace(/^club\/[^.]*$/, 'club/')
    .replace(/(^|\/)$/, '$1index')
    .replace(/\.html$/, '')}.html`

async function built(app: FastifyInstance): Promise<Source> {
  const root = join(project, 'dist')
  const files = new Set(
    existsSync(root)
      ? readdirSync(root, { recursive: true, encoding: 'utf8' }).map(file => file.replaceAll('\\', '/'))
      : [],
  )
  if (files.size) await app.register(staticFiles, { root, serve: false, preCompressed: true })
  return {
    has: page => files.has(page),
    // never cached: going back, or opening its tabs again, a browser would take a page whose version is gone
    sendPage: async (page, reply) =>
      reply.header('cache-control', 'no-store').sendFile(page, { cacheControl: false }),
    read: page => readFile(join(root, page), 'utf8'),
    sendFile(path, request, reply) {
      const file = path.slice(1)
      if (!/\.\w+$/.test(file) || !files.has(file)) return false
      // cached for good: a new version has another name or `v`
      const lasting = file.startsWith('assets/') || 'v' in (request.query as object)
      const forGood = { maxAge: '365d', immutable: true, etag: false, lastModified: false }
      reply.sendFile(file, lasting ? forGood : { maxAge: 0 })
      return true
    },
  }
}

async function sources(app: FastifyInstance, dataDir: string): Promise<Source> {
  const { createServer } = await import('vite')
  const vite = await createServer({
    configFile: join(project, 'vite.config.ts'),
    // services that run side by side must not share it
    cacheDir: join(dataDir, 'vite'),
    appType: 'custom',
    logLevel: 'warn',
    server: { middlewareMode: true, hmr: false, ws: false },
  })
  app.addHook('onClose', () => vite.close())
  const fileOf = (page: string) => join(project, 'apps', page)
  const read = async (page: string) => {
    const html = await vite.transformIndexHtml(`/${page}`, readFileSync(fileOf(page), 'utf8'))
    // the client of the hot reload would look for its socket in vain
    return html.replace(/<script[^>]*\/@vite\/client"><\/script>/, '')
  }
  return {
    has: page => existsSync(fileOf(page)),
    sendPage: async (page, reply) => reply.type('text/html').send(await read(page)),
    read,
    sendFile(path, request, reply) {
      if (!/\.\w+$|^\/@/.test(path)) return false
      reply.hijack()
      vite.middlewares(request.raw, reply.raw, () => reply.raw.writeHead(404).end())
      return true
    },
  }
}

/**
 * Scripts come from the site, and from the maps service and the analytics provider where they are used. Pages talk to receipt printers at any address
 * and show pictures from anywhere.
 */
const protection = ({ mapsBrowserKey, analytics, siteUrl }: Settings): FastifyHelmetOptions => ({
  contentSecurityPolicy: {
    useDefaults: false,
    directives: {
      defaultSrc: ["'self'"],
      scriptSrc: [
        "'self'",
        ...(mapsBrowserKey ? ['https://maps.googleapis.com'] : []),
        ...(analytics ? [new URL(analytics.url).origin] : []),
      ],
      styleSrc: ["'self'", "'unsafe-inline'"],
      connectSrc: ["'self'", 'http:', 'https:', 'ws:', 'wss:'],
      imgSrc: ["'self'", 'data:', 'blob:', 'https:'],
      mediaSrc: ["'self'", 'data:', 'blob:'],
      workerSrc: ["'self'", 'blob:'],
      frameSrc: ["'self'", 'blob:'],
      frameAncestors: ["'self'"],
      baseUri: ["'self'"],
      formAction: ["'self'"],
      objectSrc: ["'none'"],
    },
  },
  // the key for maps is good for this site, so its pages say that they are of this site; and never which page it is, as that
  // tells the address of a guest's table
  referrerPolicy: { policy: mapsBrowserKey ? 'strict-origin-when-cross-origin' : 'no-referrer' },
  // whether the whole domain is reached by https only is for its proxy to say
  strictTransportSecurity: false,
  // browsers heed these over https only, and elsewhere complain on every page
  ...(!siteUrl.startsWith('https:') && { crossOriginOpenerPolicy: false, originAgentCluster: false }),
})

const nothingHere = `<!doctype html>
<html lang="es">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <title>Zantivo — Página no encontrada</title>
    <style>
      body { font: 1.125rem/1.5 system-ui, sans-serif; color: #13203a; background: #f5f6f8; margin: 0;
        min-height: 100vh; display: grid; place-content: center; justify-items: center; text-align: center; padding: 1.5rem }
      a { color: #fff; background: #0f6fd1; border-radius: .75rem; padding: .75rem 1.25rem; text-decoration: none }
    </style>
  </head>
  <body>
    <h1>Esta página no existe</h1>
    <p>Comprueba la dirección, o vuelve al inicio.</p>
    <a href="/">Ir al inicio</a>
  </body>
</html>
`
