/** Where a visitor seems to be, by what the request itself says: no outside service is asked. */
import type { FastifyRequest } from 'fastify'
import { countryOfRegion } from '../../domain/countries.ts'

interface VisitorPlace {
  ok: boolean
  country: string
  city: string
  countryCode: string
}

/** Headers of proxies and content networks (CDN). */
const countryHeaders = ['cf-ipcountry', 'cloudfront-viewer-country', 'x-vercel-ip-country', 'x-country-code']
const cityHeaders = ['cf-ipcity', 'cloudfront-viewer-city', 'x-vercel-ip-city']

const names = new Intl.DisplayNames('es', { type: 'region', fallback: 'none' })

/** The proxy knows the country of the address; else the region of the browser's languages counts. */
export function placeOfVisitor({ headers }: Pick<FastifyRequest, 'headers'>): VisitorPlace {
  const told = (names: string[]) => names.map(name => headers[name]).find(value => typeof value === 'string')
  const fromProxy = nameOf(told(countryHeaders))
  const found = fromProxy ?? nameOf(headers['accept-language']?.match(/[a-z]{2,3}-([a-z]{2})\b/i)?.[1])
  if (!found) return { ok: false, country: '', city: '', countryCode: '' }
  return { ok: true, ...found, city: fromProxy ? plainCity(told(cityHeaders)) : '' }
}

/** Networks that do not know it say XX, and T1 for people who hide it. */
function nameOf(code: unknown) {
  if (typeof code !== 'string' || !/^[a-z]{2}$/i.test(code) || /^(xx|zz)$/i.test(code)) return null
  const countryCode = code.toUpperCase()
  const country = countryOfRegion(countryCode)?.name ?? names.of(countryCode)
  return country ? { country, countryCode } : null
}

function plainCity(sent: unknown) {
  try {
    return decodeURIComponent(String(sent ?? '')).slice(0, 100)
  } catch {
    return ''
  }
}
