/** State of the login page. */
import { redraw } from '../../shared/draw.ts'
import type { SessionRestaurant } from '../../shared/session.ts'

export type Screen =
  | 'loading'
  | 'login'
  | 'forgot'
  | 'pin'
  | 'no-account'
  | 'restaurant-form'
  | 'register'
  | 'creating'
  | 'master-pin'
  | 'known-account'
  | 'lost-pin'
  | 'unconfirmed'
  | 'trouble'

export const page = {
  screen: 'loading' as Screen,
  /** The answer to a form of this screen is on its way. */
  busy: false,
  error: '',
  notice: '',
  /** Typed last into any of the forms, so that nobody types it twice. */
  email: '',
  /** The restaurant of the employees' button on the login screen. */
  employeesOf: null as string | null,
  /** The restaurant to which the person has been invited as a manager. */
  invitation: null as string | null,
  /** The right to it, when the owner has passed the link on in person. */
  handedRight: null as string | null,
  /** The restaurant whose PIN pad is open, or that has just been made. */
  restaurant: null as SessionRestaurant | null,
  /** Typed by somebody whose account has a restaurant already. */
  unusedName: '',
  /** Shown once, to the owner for whom it has just been made. */
  masterPin: { title: '', digits: '', mailed: false },
  trouble: { title: '', lines: [] as string[], retry: (): unknown => location.reload() },
}

export function show(screen: Screen, { error = '' } = {}) {
  Object.assign(page, { screen, error, notice: '', busy: false })
  redraw()
}

/** Sends what a form holds, and keeps its button busy until the answer is there. */
export async function whileBusy(work: () => Promise<unknown>) {
  if (page.busy) return
  Object.assign(page, { busy: true, error: '', notice: '' })
  redraw()
  await work()
}

export function fail(error: string) {
  Object.assign(page, { error, busy: false })
  redraw()
}

export function tellTrouble(title: string, lines: string[], retry: () => unknown = () => location.reload()) {
  page.trouble = { title, lines, retry }
  show('trouble')
}
