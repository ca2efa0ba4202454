/*
 * Asks a running service for its public pages over HTTP and checks what search engines and
 * visitors get. One service, started with a company name and address, is shared by the tests;
 * where another setting matters, a test starts a second one, compares the two and closes it again.
 */
import { expect, test } from 'vitest'
import { testService } from '../../tests/support/service.ts'
import { service, startService } from '../../tests/support/site.ts'

const siteUrl = 'https://zantivo.test'

startService({
  pages: true,
  settings: { SITE_URL: siteUrl, COMPANY_NAME: 'Bar <Mar> & Hijos', COMPANY_EMAIL: 'hola@mar.es' },
})

const read = async (path: string) => (await fetch(service.url + path)).text()

test('search engines find every listed page, at the one address that it names itself', async () => {
  expect(await read('/robots.txt')).toContain(`Sitemap: ${siteUrl}/sitemap.xml`)
  const addresses = [...(await read('/sitemap.xml')).matchAll(/<loc>([^<]+)/g)].map(([, address]) => address)
  expect(addresses).toContain(`${siteUrl}/`)
  for (const address of addresses) {
    // The sitemap names the public address, which is swapped here for that of the running service.
    // Redirects are not followed, so a listed page that only forwards fails with its own status.
    const answer = await fetch(address.replace(siteUrl, service.url), { redirect: 'manual' })
    expect(answer.status, address).toBe(200)
    expect(answer.headers.get('link')).toBe(`<${address}>; rel="canonical"`)
    expect(await answer.text(), address).toContain('name="description"')
  }
  const another = await fetch(`${service.url}/cookies.html?utm=1`)
  expect(another.headers.get('link')).toBe(`<${siteUrl}/cookies>; rel="canonical"`)
})

test('the legal pages say who runs the service, and which settings are missing for that', async () => {
  const page = await read('/privacidad')
  // The name holds signs that mean something in HTML, and they have to arrive as character codes:
  // "<" as 60, ">" as 62, "&" as 38.
  expect(page).toContain('Bar &#60;Mar&#62; &#38; Hijos')
  expect(page).toContain('<a href="mailto:hola@mar.es">')
  expect(page).toContain('falta el ajuste COMPANY_TAX_ID')
  for (const path of ['/privacidad', '/cookies', '/terminos', '/eliminar-cuenta'])
    expect(await read(path)).not.toContain('{{')
})

test('a service without demos offers none', async () => {
  const closed = await testService({ pages: true, settings: { VISITOR_DEMOS: '0' } })
  try {
    for (const path of ['/', '/sitemap.xml']) {
      // The shared service has to offer the demo, or its absence from the closed one would prove
      // nothing.
      expect(await read(path)).toContain('/demo')
      expect(await (await fetch(closed.url + path)).text()).not.toContain('/demo')
    }
  } finally {
    await closed.close()
  }
})

test('scripts of the analytics provider run where there is a measurement id', async () => {
  const measured = await testService({ pages: true, settings: { ANALYTICS_ID: 'G-1' } })
  const rules = async (url: string) => (await fetch(url)).headers.get('content-security-policy')
  try {
    // The semicolon right after the last source matters: it shows that no further one is allowed.
    expect(await rules(measured.url)).toMatch(/script-src 'self' https:\/\/www\.googletagmanager\.com;/)
    expect(await rules(service.url)).toMatch(/script-src 'self';/)
  } finally {
    await measured.close()
  }
})
