/** Set menus, composed by the diner; and the dessert of one that was left for later. */
import { showToast } from '../../shared/toast.ts'
import type { OfferedMenu } from '../state.ts'

export { hasPendingDessert, showDessertPopup } from './dessert.ts'

export function openDynamicMenu(_menu?: OfferedMenu) {
  showToast('El Menú del Día no está disponible en este momento.', 'note')
}
