/** Finds in the page's address the token of the table whose QR code was scanned. */
import { keep, kept } from '../shared/phone-memory.ts'

const names = ['token', 'mesa', 'm', 'q', 'id', 'mesa_id']

/** Null when the page was opened without one. */
export function tableToken(address = new URL(location.href)): string | null {
  const token = inQuery(address.searchParams) ?? inReturnAddress() ?? inFragment(address.hash)
  const clean = token?.trim().replace(/^['"]|['"]$/g, '')
  if (!clean || clean === 'undefined' || clean === 'null') return null
  keep('_session_token', clean)
  return clean
}

const inQuery = (query: URLSearchParams) =>
  names.map(name => query.get(name)).find(value => value?.trim()) ?? null

/** A sign-in with Google comes back to the bare page. */
function inReturnAddress() {
  const address = kept('return_url')
  if (!address || !URL.canParse(address)) return null
  const { searchParams, hash } = new URL(address)
  return inQuery(searchParams) ?? inFragment(hash)
}

function inFragment(hash: string) {
  const fragment = decodeURIComponent(hash.slice(1))
  if (!fragment || fragment.includes('access_token=')) return null
  return inQuery(new URLSearchParams(fragment)) ?? (fragment.includes('=') ? null : fragment)
}
