/** Where people may be sent back to with a sign-in: pages of this site, and the app on phones. */
import type { FastifyRequest } from 'fastify'
import { RequestError } from '../errors.ts'
import type { Settings } from '../settings.ts'

export const appAddress = 'com.zantivo.app://auth'

/**
 * The page under the site's own address. The request may have come by another name of the same machine; that name is
 * only compared, since whoever sends the request chooses it.
 */
export function pageOfOurs({ protocol, host }: FastifyRequest, { siteUrl }: Settings, given: string): URL {
  const site = new URL(siteUrl)
  const page = URL.canParse(given) ? new URL(given) : null
  if (page && [site.origin, `${protocol}://${host}`].includes(page.origin))
    return new URL(page.pathname + page.search, site)
  throw new RequestError(400, 'invalid_return_address', 'La dirección de vuelta no es de este sitio.')
}
