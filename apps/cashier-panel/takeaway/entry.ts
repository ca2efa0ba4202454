/**
 * The orders that are being taken for outside, as far as they have been typed. One that is left waits here, also while the
 * page is loaded anew; its products wait in its cart (quick-add/cart.ts).
 */
import type { Place } from '../../../domain/delivery.ts'
import type { Rows } from '../../../domain/rows.ts'
import { nameOf } from '../../shared/dining-room/cart-lines.ts'
import { redraw } from '../../shared/draw.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { type Form, newForm } from '../../shared/kit/index.ts'
import { remember, remembered } from '../../shared/tab-memory.ts'
import { carts, emptyCart } from '../quick-add/cart.ts'

export type OrderType = 'Para Llevar' | 'Domicilio'

/** As they stand in the fields. */
export type Typed = typeof blank

const blank = {
  telefono: '',
  nombre: '',
  email: '',
  codigo: '',
  calle: '',
  piso: '',
  notas_reparto: '',
  notas_pedido: '',
  /** By the restaurant's clock; without an hour the order is for now. */
  fecha: '',
  hora: '',
  descuento: '',
  propina: '',
  paga_con: '',
}

export interface Entry {
  /** Also that of its cart. */
  id: string
  type: OrderType
  form: Form<Typed>
  channel: string | null
  /** Chosen from the list. */
  zone: string | null
  /** The street's place on the map. */
  place: Place | null
  /** The known customer. */
  client: Pick<Rows['clientes'], 'id' | 'nombre' | 'telefono' | 'email'> | null
  /** How a delivery is paid at the door. */
  paysRider: string
  /** The stored order that is changed, as it was read. */
  order: StoredOrder | null
  /** The idempotency key: the order is stored once, however often it is sent. */
  key: string
  /** Set while the order is on its way. Without an answer it may be stored all the same, so it is retried until there is one. */
  sending: null | { asked: unknown; isUnanswered: boolean }
  /** The "Urgente" button's mark when the order was put aside; the one on the screen has none. */
  urgent?: boolean
}

export type StoredOrder = Pick<
  Rows['comandas'],
  'id' | 'tipo' | 'estado' | 'pagado' | 'items' | 'datos_cliente' | 'total'
>

export const entries: Entry[] = []

export function newEntry(type: OrderType, typed: Partial<Typed> = {}, order: StoredOrder | null = null) {
  const entry: Entry = {
    id: idempotencyKey(),
    key: idempotencyKey(),
    type,
    order,
    form: newForm('takeaway', blank, typed),
    channel: null,
    zone: null,
    place: null,
    client: null,
    paysRider: 'Efectivo',
    sending: null,
  }
  entries.push(entry)
  return entry
}

export const entryWith = (id: string | null) => entries.find(entry => entry.id === id)

export const linesOf = ({ id }: Entry) => carts.get(id)?.lines ?? []

export const isBegun = (entry: Entry) =>
  linesOf(entry).length > 0 || Object.values(entry.form.values).some(text => text.trim())

/** Whose order it is, for whoever has several in hand. */
export function labelOf(entry: Entry) {
  const { nombre, codigo, telefono } = entry.form.values
  const [dish] = linesOf(entry)
  return nombre.trim() || codigo.trim() || telefono.trim() || (dish ? nameOf(dish) : entry.type)
}

/** Forgets an order that is stored, or not wanted any more. */
export function dropEntry(entry: Entry) {
  if (entries.includes(entry)) entries.splice(entries.indexOf(entry), 1)
  const cart = carts.get(entry.id)
  if (cart) emptyCart(cart)
  redraw()
}

/** The order is stored: whatever is sent from now on changes that one. */
export function tieToOrder(entry: Entry, order: StoredOrder) {
  Object.assign(entry, { order, key: idempotencyKey() })
  redraw()
}

// ---------------------------------------------------------------- when the page goes

const name = 'zv_till_takeaway'

for (const { form, ...left } of remembered<Entry>(name))
  entries.push({ ...left, form: newForm('takeaway', blank, form.values) })

addEventListener('pagehide', () =>
  remember(
    name,
    entries.filter(entry => entry.sending || isBegun(entry)),
  ),
)
