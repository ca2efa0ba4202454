/** What the set-menu builder remembers while it is open. */
import type { Composition } from '../../../domain/set-menus/index.ts'

export interface MenuRun {
  /** The menus with their dishes so far. */
  composition: Composition
  /** The course shown, counted among those still open. */
  slide: number
  /** Set while only one dessert, left for later, is chosen. */
  pendingDessert: { orderId: string; lineIndex: number } | null
}
