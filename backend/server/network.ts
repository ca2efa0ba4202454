/** Where phones reach a service that is only known as "localhost", which to a phone is the phone. */
import { networkInterfaces } from 'node:os'

/** Its address on the network of the house; null when people know a better one, or without a network. */
export function addressForPhones(siteUrl: string) {
  const site = new URL(siteUrl)
  if (!['localhost', '127.0.0.1'].includes(site.hostname)) return null
  const own = Object.values(networkInterfaces())
    .flatMap(addresses => addresses ?? [])
    .filter(({ family, internal }) => family === 'IPv4' && !internal)
    .map(({ address }) => address)
  // networks between the programs of one machine mostly have other numbers
  const address = own.find(one => /^(192\.168|10)\./.test(one)) ?? own[0]
  if (!address) return null
  site.hostname = address
  return site.origin
}
