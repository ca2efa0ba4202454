/** Today's finished orders. One that was closed too early can come back to the board. */
import { html } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { daysAfter } from '../../domain/calendar.ts'
import { isServed } from '../../domain/orders/states.ts'
import { hourAndMinutes } from '../../domain/tickets/texts.ts'
import { instantOf, momentOf } from '../../domain/wall-clock.ts'
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { redraw } from '../shared/draw.ts'
import { showToast } from '../shared/toast.ts'
import { closeDrawer, openDrawer } from './drawer.ts'
import { takeStep } from './live.ts'
import type { Order, TableNumber } from './records.ts'
import { page } from './state.ts'

/** Today's, the newest first. */
let finished: Order[] | 'loading' | 'failed' = 'loading'
/** The one that somebody is about to bring back. */
let asked: string | null = null

/**
 * The state is reset before the drawer opens, so neither the last list nor an old question shows
 * up again. The drawer gets a function instead of a finished view: it reads `finished` and `asked`
 * each time it is called, so a redraw is enough to show the answer.
 */
export async function showHistory() {
  if (!page.restaurantId) return
  finished = 'loading'
  asked = null
  openDrawer(() => ({
    title: 'Historial de Hoy',
    body: list(finished),
    foot: 'Pulsa una comanda para volver a activarla',
  }))
  // Cancelled orders do not match the two states and stay out. With more than 50 matches the
  // oldest drop off, because the newest come first.
  const { data, error } = await backendClient
    .from('comandas')
    .embedding<TableNumber>()
    .select('*, mesas(numero_mesa)')
    .eq('local_id', page.restaurantId)
    .in('estado', ['listo', 'entregado'])
    .gte('creado_el', startOfDay().toISOString())
    .order('creado_el', { ascending: false })
    .limit(50)
  // Without data the list turns to 'failed'. An empty array is a good answer and stays one: it
  // leads to the text that nothing is archived.
  if (error) console.error('Error fetching history:', error)
  finished = data ?? 'failed'
  redraw()
}

/** A kitchen's day ends when the last guests have gone, not at midnight. */
function startOfDay() {
  // At 01:30 on the 10th the day began at 06:00 on the 9th; at 06:00 sharp the 10th begins. The
  // times are compared as text, which holds as long as hours have two digits.
  const { date, time } = momentOf(new Date(serviceTime()))
  return instantOf(time < '06:00' ? daysAfter(date, -1) : date, '06:00')
}

// ---------------------------------------------------------------- bringing one back

function showReviveConfirm(orderId: string) {
  // There is room for one id, so asking about another order takes back the question on the first.
  asked = orderId
  redraw()
}

function cancelRevive() {
  asked = null
  redraw()
}

/**
 * The question goes away before the step is sent, so its buttons cannot be pressed twice. The
 * drawer closes only on success; after either failure the list stays open under the toast.
 */
export async function reviveComanda(orderId: string) {
  cancelRevive()
  const { done, error } = await takeStep([orderId], { que: 'revivir' })
  if (error) return showToast(`Error al revivir: ${error.message}`, 'error')
  if (!done) return showToast('Error al revivir: la comanda se ha cerrado mientras tanto.', 'error')
  closeDrawer()
}

// ---------------------------------------------------------------- what stands in the drawer

function list(orders: Order[] | 'loading' | 'failed') {
  // Both words have to be dealt with before `length` is read: a string has a length too, and
  // 'failed' would pass for six orders.
  if (orders === 'loading')
    return Array.from({ length: 4 }, () => html`<div class="skeleton mb-3 h-36" aria-busy="true"></div>`)
  if (orders === 'failed') return message('Error al cargar el historial')
  if (!orders.length) return message('No hay comandas archivadas hoy')
  return html`<ul class="space-y-3">${repeat(orders, order => order.id, entry)}</ul>`
}

const message = (text: string) => html`<p class="py-12 text-center text-lg">${text}</p>`

const entry = ({ id, mesas, creado_el, items }: Order) => html`
  <li class="rounded-box bg-base-200 p-4">
    <p class="flex items-baseline gap-2">
      <b class="font-display min-w-0 truncate text-2xl">${mesas?.numero_mesa ? `Mesa ${mesas.numero_mesa}` : 'S/M'}</b>
      <span class="flex-1 opacity-75">#${id.slice(0, 4)}</span>
      <time class="money text-xl">${hourAndMinutes(new Date(creado_el))}</time>
    </p>
    <p class="mb-3 opacity-75">${items.filter(isServed).length} platos servidos</p>
    ${asked === id ? question(id) : reviveButton(id)}
  </li>`

const reviveButton = (id: string) => html`
  <button class="btn btn-soft btn-primary btn-block h-14" @click=${() => showReviveConfirm(id)}>Revivir comanda</button>`

const question = (id: string) => html`
  <p class="mb-2 font-semibold">¿Reactivar esta comanda en cocina?</p>
  <div class="grid grid-cols-2 gap-2">
    <button class="btn h-14" @click=${() => cancelRevive()}>No</button>
    <button class="btn btn-primary h-14" @click=${() => reviveComanda(id)}>Sí, revivir</button>
  </div>`
