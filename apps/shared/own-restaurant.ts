/** The restaurant that a staff page works for. */
import { backendClient } from './backend/index.ts'
import type { StaffSession } from './session.ts'

const patience = 5000

/** A device may remember that there was none, in a word. */
const isId = (kept: string | null): kept is string => !!kept && !['null', 'undefined'].includes(kept)

/**
 * The session's, else the one that the device remembers, else the first that the person may read; empty when there is
 * none. Without an answer it retries, as the network may come back; `tellWaiting` may say so.
 */
export async function ownRestaurant(
  session: Pick<StaffSession, 'local_id'>,
  tellWaiting = () => {},
): Promise<string> {
  const known = [session.local_id, localStorage.getItem('current_local_id')].find(isId)
  if (known) return known
  const { data, error } = await backendClient.from('locales').select('id').limit(1).maybeSingle()
  if (error) {
    tellWaiting()
    await new Promise(resolve => setTimeout(resolve, patience))
    return ownRestaurant(session, tellWaiting)
  }
  if (data) localStorage.setItem('current_local_id', data.id)
  return data?.id ?? ''
}
