/** A view of the back office, and its entry in the menu. */

export interface View {
  /** Runs each time the view is opened, so that it always shows fresh data. */
  open: (tab: string) => unknown
  /** Runs when another tab of the open view is chosen. */
  turnTo?: (tab: string) => unknown
  draw: (tab: string) => unknown
  /** Runs when another view takes its place. */
  leave?: () => unknown
}

export interface ViewEntry {
  /** Its part of the address: `#employees`. */
  key: string
  label: string
  sign: string
  /** Its name in the bar at the foot of a phone. */
  short?: string
  /** Not for managers whom the owner has let in. */
  forOwners?: true
  /** Shows all restaurants together too. */
  coversAll?: true
  /** Its tabs, where the menu lists them too. */
  parts?: Record<string, string>
  /** The view opens on its first tab, wherever it was left. */
  beginsAnew?: true
  /** How many things there wait for somebody, shown beside its name. */
  waiting?: () => number
  load: () => Promise<View>
}
