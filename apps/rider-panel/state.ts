/** Everything that the riders' app remembers. The screen is drawn from here, and handlers change only this. */
import { takenAtTheDoor } from '../../domain/ways-of-paying.ts'
import type { Step } from './order.ts'

export const page = {
  /** The restaurant that every read, step and channel is limited to. */
  restaurantId: '',
  /** The employee who is signed in here: what the phone keeps is theirs. Empty for the master PIN. */
  employeeId: '',
  /** "none": the session names no restaurant. */
  start: 'loading' as 'loading' | 'none' | 'running',
  /** The one order that the page's address asks for; without one it has the list. */
  askedFor: new URLSearchParams(location.search).get('oid') ?? '',
  openId: null as string | null,

  /** Under which name this phone's rider accepts orders. */
  riderName: localStorage.getItem('rider_name') ?? '',
  asksForName: false,

  /** Whether the last question to the backend had an answer, and when one last had, in milliseconds. */
  isReached: true,
  readAt: 0,
  /** Why there is nothing to show of the order that was asked for. */
  problem: '',

  /** How the restaurant lets its riders be paid. */
  waysToPay: takenAtTheDoor({}),
  /** By order, how a customer pays who does not pay as agreed. */
  paysOtherwise: {} as Record<string, string>,

  /** The step whose answer the rider is waiting for. */
  pressing: null as Step | null,
  /** When a button last gave its place to another one. */
  changedAt: 0,
  /** The order that has just come in. */
  newOrder: null as { id: string; code: string; name: string; address: string } | null,
}
