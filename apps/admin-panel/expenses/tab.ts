/** One tab of the expenses. */
export interface Tab {
  /** Runs each time the tab is opened, so that it always shows fresh data. */
  open: () => unknown
  draw: () => unknown
}
