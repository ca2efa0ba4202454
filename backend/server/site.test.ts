import { expect, test } from 'vitest'
import { testService } from '../../tests/support/service.ts'
import { service, startService } from '../../tests/support/site.ts'

startService({ pages: true })

const get = (path: string, accept = 'text/html') =>
  fetch(service.url + path, { redirect: 'manual', headers: { accept } })

test.each([
  ['/admin-panel/login', 200, 'Zantivo — Acceso'],
  ['/waiter-panel/', 200, 'Panel de Camarero'],
  ['/waiter-panel/index', 200, 'Panel de Camarero'],
  ['/nada', 404, 'Esta página no existe'],
  ['/tarjeta/pagos/', 404, ''],
  ['/..%2f..%2fpackage.json', 404, ''],
])('%s answers %i', async (path, status, text) => {
  const answer = await get(path)
  expect(answer.status).toBe(status)
  expect(await answer.text()).toContain(text)
})

test.each([
  ['/waiter-panel?mesa=3', '/waiter-panel/?mesa=3'],
  ['/registro/?plan=pro', '/registro?plan=pro'],
])('%s leads to %s, with or without its last slash', async (address, right) => {
  expect((await get(address)).headers.get('location')).toBe(right)
})

test('pages run no scripts of others and may talk to printers at any address', async () => {
  const rules = (await get('/admin-panel/login')).headers.get('content-security-policy') ?? ''
  expect(rules).toMatch(/script-src 'self';/)
  expect(rules).toMatch(/connect-src [^;]*http: https:/)
  expect(rules).not.toContain('upgrade-insecure-requests')
})

test('with a key for it, scripts of the maps service run too, and those of nobody else', async () => {
  const mapsBrowserKey = 'clave-de-prueba_0123456789-0123456789ab'
  const withMaps = await testService({ settings: { MAPS_BROWSER_KEY: mapsBrowserKey } })
  try {
    const answer = await fetch(`${withMaps.url}/settings.json`)
    expect(await answer.json()).toMatchObject({ mapsBrowserKey, trialStreets: false })
    const page = await fetch(`${withMaps.url}/admin-panel/login`)
    expect(page.headers.get('content-security-policy')).toMatch(
      /script-src 'self' https:\/\/maps\.googleapis\.com;/,
    )
    // the key is good for this site; which of its pages somebody is on is for nobody else to know
    expect(page.headers.get('referrer-policy')).toBe('strict-origin-when-cross-origin')
  } finally {
    await withMaps.close()
  }
})
