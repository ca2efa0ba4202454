/** What the whole back office remembers. Each view keeps its own in its folder. */
import type { View, ViewEntry } from './views.ts'

export const page = {
  /** The restaurant that is managed: every read and write of the views is limited to it. Empty when there is none. */
  adminLocalId: '',
  restaurantName: '',
  /** "none": the person signed in may manage no restaurant. */
  start: 'loading' as 'loading' | 'none' | 'running',

  // ---- navigation (navigation.ts)
  entry: null as ViewEntry | null,
  tab: '',
  /** The open view, once its script is here. */
  view: 'loading' as View | 'loading' | 'failed',
  /** The tab that each view was left at. */
  tabs: {} as Record<string, string>,
}
