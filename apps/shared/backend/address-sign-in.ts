/** Sign-ins that the page's address brings: from the link in a password mail, or back from Google. */
import { call, enter, type Held, letGo } from './held-sign-in.ts'
import type { SignIn } from './kept-sign-in.ts'
import type { Answered, BackendError } from './request.ts'

/** The word that only the tab which left for Google knows; without it the returning code is worth nothing. */
const googleProof = 'zv_google_proof'

interface Leaving {
  returnTo: string
  /** Shows Google's page, unless this one is to be left for it. */
  openPage?: (url: string) => unknown
}

export async function leaveForGoogle(held: Held, { returnTo, openPage = leave }: Leaving) {
  const proof = crypto.getRandomValues(new Uint32Array(8)).join('')
  const answer = await call<{ url: string }>(held, 'google', { return_to: returnTo, proof })
  if (answer.data) {
    sessionStorage.setItem(googleProof, proof)
    await openPage(answer.data.url)
  }
  return answer
}

const leave = (url: string) => location.assign(url)

const exchanges = new Map<string, Promise<Answered<SignIn>>>()

/** Turns the code in a return address into a sign-in; asked twice for one code, it answers the same. */
export function exchangeCode(held: Held, address: string): Promise<Answered<SignIn>> {
  const code = new URL(address).searchParams.get('code') ?? ''
  let exchange = exchanges.get(code)
  if (!exchange) {
    exchange = enter(held, 'code', { code, proof: sessionStorage.getItem(googleProof) ?? '' })
    sessionStorage.removeItem(googleProof)
    exchanges.set(code, exchange)
  }
  return exchange
}

/** Takes what the address brings, if anything. Answers an error where a mailed link could not be tried. */
export async function takeFromAddress(held: Held): Promise<BackendError | null> {
  const address = new URL(location.href)
  const fragment = new URLSearchParams(address.hash.slice(1))
  const token = fragment.get('token')
  if (fragment.get('type') === 'recovery' && token) {
    // a link that no longer works must not leave the form to whoever else is signed in here
    letGo(held)
    const { error } = await enter(held, 'verify', { type: 'recovery', token })
    // without a connection the link is still good: the page can be loaded again
    if (error?.code === 'network') return error
    history.replaceState(history.state, '', `${address.pathname}${address.search}#type=recovery`)
  } else if (address.searchParams.has('code') && sessionStorage.getItem(googleProof)) {
    await exchangeCode(held, address.href)
    address.searchParams.delete('code')
    history.replaceState(history.state, '', address)
  }
  return null
}
