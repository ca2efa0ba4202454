/*
 * Runs `placeOfVisitor` on bare header objects and compares the whole answer, so a failed lookup
 * must leave every text empty.
 */
import { expect, test } from 'vitest'
import { placeOfVisitor } from './visitor-place.ts'

test('the proxy knows the country best, then the region of the languages', () => {
  const cases = [
    [{ 'cf-ipcountry': 'MX', 'accept-language': 'es-ES' }, 'México', 'MX'],
    [{ 'cf-ipcountry': 'XX', 'accept-language': 'es,es-AR;q=0.9' }, 'Argentina', 'AR'],
    [{ 'x-country-code': 'DO' }, 'Rep. Dominicana', 'DO'],
    [{ 'cf-ipcountry': 'T1', 'accept-language': 'es' }, '', ''],
    [{ 'accept-language': 'zh-Hant, es-419' }, '', ''],
    [{}, '', ''],
  ] as const
  for (const [headers, country, countryCode] of cases)
    expect(placeOfVisitor({ headers }), JSON.stringify(headers)).toEqual({
      ok: country !== '',
      country,
      countryCode,
      city: '',
    })
  expect(placeOfVisitor({ headers: { 'cf-ipcountry': 'ES', 'cf-ipcity': 'M%C3%A1laga' } }).city).toBe(
    'Málaga',
  )
  // `%E1` alone is not valid UTF-8: decoding throws, and the city stays empty.
  expect(placeOfVisitor({ headers: { 'cf-ipcountry': 'ES', 'cf-ipcity': '%E1' } }).city).toBe('')
})
