/** Set menus, composed by the diner. */
import type { OfferedMenu } from '../state.ts'

export function openDynamicMenu(_menu?: OfferedMenu) {}
