/** Known customers: found while a number or a name is typed, chosen with address and last order, and kept. */
import { addressIn } from '../../../domain/delivery.ts'
import type { Rows } from '../../../domain/rows.ts'
import { geocodeAddress, hasKey } from '../../shared/addresses/index.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { country } from '../../shared/currency.ts'
import { digitsOf } from '../../shared/customer-search.ts'
import type { ProductLine } from '../../shared/dining-room/cart-lines.ts'
import { askWishes } from '../../shared/dining-room/modifiers.ts'
import { optionsOf, restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { knownCustomer } from '../../shared/known-customer.ts'
import { type Customer, findCustomers } from '../find-customers.ts'
import { carts } from '../quick-add/cart.ts'
import type { Entry, Typed } from './entry.ts'
import { addressOf } from './order.ts'
import { type DishAgain, orderedAgain } from './stored-order.ts'

export const search = { typed: '', field: '' as keyof Typed | '', found: [] as Customer[] }
let waiting: ReturnType<typeof setTimeout>

export function clearSearch() {
  clearTimeout(waiting)
  Object.assign(search, { typed: '', found: [] })
  redraw()
}

/** Debounced: reads shortly after the last letter. The list stands under the field in which somebody types. */
export function searchCustomers(field: keyof Typed, typed: string) {
  clearTimeout(waiting)
  const words = typed.trim()
  Object.assign(search, { typed: words, field })
  if (words.length < 2) return clearSearch()
  waiting = setTimeout(read, 300, words)
}

async function read(words: string) {
  const found = await findCustomers(words, 8)
  // another letter has been typed since
  if (!found || search.typed !== words) return
  search.found = found
  redraw()
}

// ---------------------------------------------------------------- choosing one

/** By the customer's id. */
const lastOrders = new Map<string, Rows['comandas']['items']>()

export function _selectTakeawayClient(entry: Entry, customer: Customer) {
  clearSearch()
  const { id, nombre, email, telefono, direccion, direccion_normalizada: formatted } = customer
  entry.client = { id, nombre, telefono, email }
  Object.assign(entry.form.values, {
    nombre: nombre ?? '',
    telefono: telefono ?? '',
    email: email ?? '',
    ...(direccion && addressIn(direccion, formatted, country())),
  })
  entry.form.wrong = {}
  if (direccion) {
    const { direccion_lat: lat, direccion_lng: lng, direccion_lugar: place_id } = customer
    entry.place = lat && lng ? { lat, lng, formatted: formatted || entry.form.values.calle, place_id } : null
    if (!entry.place) locate(entry)
  }
  readLastOrder(entry, id)
  redraw()
}

/** An address that was typed by hand has its place on the map as well. */
async function locate(entry: Entry) {
  const { calle } = entry.form.values
  if (!hasKey()) return
  const place = await geocodeAddress(calle).catch(() => null)
  if (!place || entry.place || entry.form.values.calle !== calle) return
  entry.place = { ...place, formatted: calle }
  redraw()
}

/** The order type stays: the same person picks up today and has it brought tomorrow. */
async function readLastOrder(entry: Entry, id: string) {
  const { data } = await backendClient
    .from('comandas')
    .select('items, datos_cliente')
    .eq('local_id', restaurant.id)
    .eq('cliente_id', id)
    .neq('tipo', 'Mesa')
    .neq('estado', 'cancelada')
    .order('creado_el', { ascending: false })
    .limit(1)
  const last = data?.[0]
  if (!last || entry.client?.id !== id) return
  lastOrders.set(id, last.items)
  const { notas_reparto, zona_reparto, metodo_pago_cliente } = last.datos_cliente
  entry.form.values.notas_reparto ||= notas_reparto ?? ''
  entry.zone ??= zona_reparto ?? null
  entry.paysRider = metodo_pago_cliente ?? entry.paysRider
  redraw()
}

/** Products of the customer's last order that can be had again. */
export const usualOf = ({ client }: Entry) => orderedAgain(lastOrders.get(client?.id ?? '') ?? [])

/** What is not clear any more is asked, one dish after the other; who leaves a sheet does without that dish. */
export async function orderTheUsual(entry: Entry) {
  const { client } = entry
  for (const dish of usualOf(entry)) {
    const line = dish.isClear ? dish.line : await askAgain(dish)
    // somebody else has called meanwhile
    if (entry.client !== client) return
    if (line) carts.get(entry.id)?.lines.push(line)
    redraw()
  }
}

async function askAgain({ line, before }: DishAgain): Promise<ProductLine | undefined> {
  const { product, quantity, modifiers: options, note = '' } = line
  const nombre = quantity > 1 ? `${quantity} × ${product.nombre}` : product.nombre
  const wishes = await askWishes({ nombre }, optionsOf(product), { begin: { options, note }, before })
  return wishes && { ...line, modifiers: wishes.options, note: wishes.note }
}

export function _clearClubMember(entry: Entry) {
  entry.client = null
  redraw()
}

// ---------------------------------------------------------------- keeping them

/** A customer who gives a name is known the next time. The timeout keeps the order from waiting for it. */
export const saveCustomer = (entry: Entry) =>
  Promise.race([store(entry), new Promise(resolve => setTimeout(resolve, 2000))])

async function store(entry: Entry) {
  const { form, place } = entry
  const { nombre, telefono, email } = form.values
  // what somebody typed on the web page changes no customer's card
  if (!nombre.trim() || entry.order?.datos_cliente.canal_reparto === 'web') return
  // neither the name nor the number is that of the customer who was chosen: somebody else calls
  if (
    entry.client &&
    entry.client.nombre !== nombre &&
    digitsOf(entry.client.telefono) !== digitsOf(telefono)
  )
    entry.client = null
  const { client } = entry
  const address = addressOf(form.values)
  const row = {
    nombre: nombre.trim(),
    ...(telefono.trim() && { telefono: telefono.trim() }),
    ...(email.trim() && { email: email.trim() }),
    // a stored order says nothing new of its address until somebody changes it
    ...(entry.type === 'Domicilio' &&
      address &&
      address !== entry.order?.datos_cliente.direccion && {
        direccion: address,
        direccion_normalizada: place?.formatted ?? null,
        direccion_lat: place?.lat ?? null,
        direccion_lng: place?.lng ?? null,
        direccion_lugar: place?.place_id ?? null,
      }),
  }
  const id = client?.id ?? (await knownCustomer(restaurant.id, row.telefono, row.email))
  const { error } = id
    ? await backendClient.from('clientes').update(row).eq('id', id)
    : await backendClient.from('clientes').insert({ ...row, id: entry.id, local_id: restaurant.id })
  if (error) console.error('[CLIENT SAVE]', error.message)
  else entry.client ??= { id: id ?? entry.id, nombre: row.nombre, telefono, email }
}
