/** State of the whole back office. Each view keeps its own in its folder. */
import type { View, ViewEntry } from './view.ts'

/** Stands in the place of a restaurant for all that the person may read, together. */
export const everyRestaurant = { id: 'global', nombre: 'Vista Global (Multi-Sede)' }

export const page = {
  /** The restaurant that is managed: every read and write of the views is limited to it. Empty when there is none. */
  adminLocalId: '',
  restaurantName: '',
  /** Managers whom the owner has let in do not see all views. The device remembers it until the backend has answered. */
  isOwner: localStorage.getItem('zv_role') !== 'encargado',
  /** Signed in with the account that owns it. The master PIN stands in for it, but not for the tax id and where money goes. */
  isOwnersAccount: false,
  /** "none": the person has no role here. "choosing": it is not known yet which restaurant is to be managed. */
  start: 'loading' as 'loading' | 'none' | 'choosing' | 'running',

  // ---- navigation (navigation.ts)
  entry: null as ViewEntry | null,
  tab: '',
  /** The open view, once its script is here. */
  view: 'loading' as View | 'loading' | 'failed',
  /** The address of the view that was open before. */
  cameFrom: '',
  /** The tab that each view was left at. */
  tabs: {} as Record<string, string>,
}
