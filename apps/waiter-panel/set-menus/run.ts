/** Set menus while the waiter puts them together: the builder's state. */
import type { SetMenu } from '../records.ts'

export interface MenuRun {
  menu: SetMenu
  /** How many menus are put together at once. */
  batchSize: number
  half: boolean
  /** Courses that every diner takes twice. */
  doubled: Record<string, boolean>
  /** The chosen dishes of each course, in the order they were first chosen. */
  picks: Record<string, MenuPick[]>
  /** Courses already sent, or complete at the table. */
  sent: Record<string, boolean>
  /** The batches at the table that new dishes join. */
  resumedBatches: string[]
  /** The course shown, counted among those still open. */
  slide: number
  /** Set while only one dessert, left for later, is chosen. */
  pendingDessert: { orderId: string; lineIndex: number; courseId: string } | null
}

/** A chosen dish, for one or more diners. */
export interface MenuPick {
  id: string
  nombre: string
  suplemento: number
  paseNombre: string
  qty: number
  pase_orden: number
  estacion_id: string | null
  producto_id: string | null
}
