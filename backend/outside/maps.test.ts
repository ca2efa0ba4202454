/** The maps service says where an address lies; its part is played here. */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readSettings } from '../server/settings.ts'
import { openMaps } from './maps.ts'

const key = 'k'.repeat(39)
const settings = readSettings({ MAPS_BROWSER_KEY: key, SITE_URL: 'https://casa.test' })
const service = createServer((request, reply) => {
  const { url, headers } = request
  if (headers['x-goog-api-key'] !== key)
    return reply.writeHead(400).end('{"error": {"details": [{"reason": "API_KEY_INVALID"}]}}')
  if (headers.referer !== 'https://casa.test/') reply.statusCode = 403
  else if (!url?.startsWith('/ChIJ%2Fa?')) reply.statusCode = 404
  reply.end(
    JSON.stringify({
      formattedAddress: 'C. Ancha, 5, 11540 Sanlúcar',
      location: { latitude: 36.7, longitude: -6.3 },
    }),
  )
})
beforeAll(() => new Promise<void>(resolve => service.listen(0, resolve)))
afterAll(() => {
  service.close()
})
const at = () => `http://localhost:${(service.address() as AddressInfo).port}`

test('a place is where the service says, and nowhere when it does not know it or does not answer', async () => {
  const maps = openMaps(settings, at())
  expect(await maps.placeOf('ChIJ/a')).toEqual({
    formatted: 'C. Ancha, 5, 11540 Sanlúcar',
    lat: 36.7,
    lng: -6.3,
    place_id: 'ChIJ/a',
  })
  expect(await maps.placeOf('../x')).toBeNull()
  for (const wrong of [{ siteUrl: 'https://otra.test' }, { mapsBrowserKey: 'x'.repeat(39) }])
    await expect(openMaps({ ...settings, ...wrong }, at()).placeOf('ChIJ/a')).rejects.toThrow(
      'Ahora no se puede comprobar la dirección',
    )
  await expect(openMaps(settings, 'http://localhost:1').placeOf('x')).rejects.toThrow('Ahora no se puede')
})
