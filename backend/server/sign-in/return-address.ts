/** Where people may be sent back to with a sign-in: pages of this site, and the app on phones. */
import type { FastifyRequest } from 'fastify'
import { isId } from '../../../domain/http-functions/shapes.ts'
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
  if (!page || !isPlain(given) || ![site.origin, `${protocol}://${host}`].includes(page.origin))
    throw notOurs()
  // set, not parsed again: read as a whole address, `//example.org` would be another site
  site.pathname = page.pathname
  site.search = page.search
  return site
}

const notOurs = () =>
  new RequestError(400, 'invalid_return_address', 'La dirección de vuelta no es de este sitio.')

/** Where people ask for mails about signing in. */
const signInPages =
  /^\/(admin-panel\/(login|reset-password)|(comercial|superadmin)-panel\/login|llevar|domicilio)\/?(index\.html)?$/

/**
 * The same for a link in a mail. That goes to whatever address somebody has typed: so it holds the page and its restaurant, and no
 * words of theirs.
 */
export function pageInMail(request: FastifyRequest, settings: Settings, given: string): URL {
  const page = pageOfOurs(request, settings, given)
  if (!signInPages.test(page.pathname)) throw notOurs()
  const restaurant = page.searchParams.get('local')
  const guestsPage = page.searchParams.get('volver')
  page.search = ''
  if (isId(restaurant)) page.searchParams.set('local', restaurant)
  if (guestsPage) page.searchParams.set('volver', pageInMail(request, settings, guestsPage).href)
  return page
}

/** Programs read backslashes, control characters and a path of two slashes each in its own way. */
const isPlain = (address: string) =>
  !/[\\\p{Cc}]/u.test(address) && !new URL(address).pathname.startsWith('//')
