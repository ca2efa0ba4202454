/** The device's memory of its chat with support, and for whom it speaks. */
import { isDemoTab } from '../demo/tab.ts'
import { session } from '../session.ts'

/** A visitor of the public site has none; nor has one who tries out a demo. */
export const restaurantHere = () => (isDemoTab() ? null : (session()?.local_id ?? null))

/** The id of the chat, what is still to be sent there, and the last message that was seen. */
type Kept = 'id' | 'unsent' | 'seen'
const nameOf = (what: Kept, restaurant: string | null) => `zv_chat_${what}_${restaurant ?? 'web'}`

export function kept(what: Kept, restaurant: string | null) {
  try {
    return localStorage.getItem(nameOf(what, restaurant))
  } catch {
    return null
  }
}

/** Where a browser keeps nothing, the chat lasts as long as the page. */
export function keep(what: Kept, restaurant: string | null, value: string) {
  try {
    localStorage.setItem(nameOf(what, restaurant), value)
  } catch {}
}
