/**
 * State that the rooms of the waiters' page share. Everything is drawn from here and from shared/dining-room; what only one
 * screen or dialog remembers stands in its own file.
 */
import { type Cart, newCart } from '../shared/dining-room/cart.ts'
import type { CartLine } from '../shared/dining-room/cart-lines.ts'

export const page = {
  /** "none": the person signed in may read no restaurant, and nothing else happens. */
  start: 'loading' as 'loading' | 'none' | 'running',

  // ---- where the waiter is
  screen: 'floor' as 'floor' | 'diners' | 'order',
  /** The room whose tables the map shows. */
  roomId: null as string | null,
  /** The table of the diners keypad or of the order view. */
  tableId: null as string | null,

  // ---- the order being taken
  /** The category shown: its id, or `setMenusCategory`. */
  categoryId: null as string | null,
  subcategoryId: null as string | null,
  /** The course that new lines go to: 1 to 3 dishes, 4 drinks, 5 desserts. */
  course: 1,
  /** Lines picked for the table at hand and not yet sent. */
  cart: newCart(),
  /** The carts of all tables at which something was picked, by table: a waiter who is called away finds them again. */
  carts: new Map<string, Cart>(),
  /** The line of the cart whose note is being written. */
  noteOf: null as CartLine | null,
  /** "PASES" holds back later courses until the waiter releases them. Stays as chosen from table to table. */
  sendMode: 'DIRECTO' as 'DIRECTO' | 'PASES',
}

/** The pseudo-category that holds the set menus. */
export const setMenusCategory = 'MENUS_CAT'
