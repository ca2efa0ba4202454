/** The pages that anybody may find: their one address for search engines, and who runs the service. */
import type { FastifyInstance, FastifyReply } from 'fastify'
import type { Settings } from './settings.ts'

/** The pages for search engines. Guests reach theirs by their restaurant's links, and staff pages ask not to be listed. */
export const listed = [
  '/',
  '/registro',
  '/demo',
  '/articulos/',
  '/articulos/pantalla-de-cocina',
  '/articulos/pedir-con-qr',
  '/articulos/cerrar-la-caja',
  '/articulos/coste-de-un-plato',
  '/privacidad',
  '/cookies',
  '/terminos',
  '/eliminar-cuenta',
]

export function tellSearchEngines(app: FastifyInstance, { siteUrl, visitorDemos }: Settings) {
  app.get('/robots.txt', async (_request, reply) =>
    reply.type('text/plain').send(`User-agent: *\nAllow: /\n\nSitemap: ${siteUrl}/sitemap.xml\n`),
  )
  app.get('/sitemap.xml', async (_request, reply) => {
    const open = listed.filter(address => visitorDemos || address !== '/demo')
    const addresses = open.map(address => `<url><loc>${escaped(siteUrl + address)}</loc></url>`)
    return reply
      .type('application/xml')
      .send(
        `<?xml version="1.0" encoding="UTF-8"?>\n<urlset xmlns="http://www.sitemaps.org/schemas/sitemap/0.9">${addresses.join('')}</urlset>\n`,
      )
  })
}

/** The same page answers at `/cookies`, `/cookies.html` and with anything behind a question mark. */
export function nameAddress(page: string, reply: FastifyReply, { siteUrl }: Settings) {
  const address = `/${page.replace(/(^|\/)index\.html$|\.html$/, '$1')}`
  if (listed.includes(address)) reply.header('link', `<${encodeURI(siteUrl + address)}>; rel="canonical"`)
}

/** Pages that are not sent as they were built. */
export const goesBySettings = (page: string, { visitorDemos }: Settings) =>
  /^(privacidad|cookies|terminos|eliminar-cuenta)\.html$/.test(page) ||
  (page === 'index.html' && !visitorDemos)

/**
 * Pages say `{{COMPANY_NAME}}`; nobody shall read there of a company that does not exist. Where demos are closed no link
 * leads to them.
 */
export function withSettings(text: string, { company, visitorDemos }: Settings) {
  return nameCompany(
    visitorDemos ? text : text.replace(/<a [^>]*href="\/demo"[^>]*>[^<]*<\/a>/g, ''),
    company,
  )
}

export const nameCompany = (text: string, company: Settings['company']) =>
  text.replace(/{{(COMPANY_\w+)}}/g, (_all, name: keyof typeof company) => {
    const value = escaped(company[name])
    if (!value) return `<mark>[falta el ajuste ${name}]</mark>`
    return name === 'COMPANY_EMAIL' ? `<a href="mailto:${value}">${value}</a>` : value
  })

const escaped = (text: string) => text.replace(/[&<>"]/g, sign => `&#${sign.charCodeAt(0)};`)
