/** Knows how the visit of this phone ended, also when it was asleep or the page was closed meanwhile. */
import type { Farewell } from '../../../domain/diners.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { bringAhead } from '../../shared/late-parts.ts'
import { closeDialogs } from '../../shared/modal.ts'
import { forget, keep, keptObject } from '../../shared/phone-memory.ts'
import { showToast } from '../../shared/toast.ts'
import { onTable } from '../data.ts'
import { isReloaded } from '../device.ts'
import { me, page, type TableNow, tableNumber } from '../state.ts'
import { show } from '../visit.ts'

export const ended = { farewell: null as Farewell | null }

/** The seating in which this phone sat last. */
interface Seat {
  seating: string
  /** In another tab the phone may be at another table. */
  table?: string
  /** Its end has been shown. */
  isSeen?: boolean
}

const place = 'last_seating'

/** Kept for the page's next start. Until then another page on this phone, at another table, changes nothing here. */
let seat = keptObject<Seat>(place)

function keepSeat(taken: Seat | null) {
  seat = taken
  if (taken) keep(place, JSON.stringify(taken))
  else forget(place)
}

/** True when the page begins with the end of a visit. `isBack`: the diner comes from the card page. */
export async function followClosing(isBack: boolean): Promise<boolean> {
  if (!isBack && !isReloaded()) keepSeat(null)
  onTable(before => takeSeat(before.carrito.some(({ comensal_id }) => comensal_id === before.yo)))
  onTable(hearOfPoints)
  if (!page.now.yo) return showEnd(true)
  takeSeat()
  if (location.hash === moved) arrive()
  return false
}

function takeSeat(hadChosen = false) {
  const seating = page.now.yo && page.now.sesion?.id
  if (!seating) void showEnd(false, hadChosen)
  else if (seat?.seating !== seating) keepSeat({ seating, table: page.table?.id })
  else if (isSeen()) goOn(seating)
}

/** The till had charged this table instead of another one: its guests are still there. */
function goOn(seating: string) {
  keepSeat({ seating, table: page.table?.id })
  if (page.screen !== 'paid') return
  show('open')
  showToast('La cuenta de tu mesa vuelve a estar abierta: se cobró por error.', 'info', 8000)
}

/**
 * Looks up how the last visit ended, and shows it: once, or `again`. While it goes on, or without an answer, the next reading of
 * the table asks again. `hadChosen`: this phone had dishes in the cart, which are gone.
 */
async function showEnd(again = false, hadChosen = false) {
  const seating = seat?.table === page.table?.id && seat?.seating
  if (!seating) return false
  if (isSeen() && !again) return seeWhatHasCome(seating)
  const farewell = await askFarewell(seating)
  if (farewell === null) {
    keepSeat(null)
    if (hadChosen)
      showToast('La mesa se ha liberado. Si sigues aquí, vuelve a elegir tus platos.', 'info', 8000)
  }
  if (farewell?.estado === 'movida') return goTo(farewell.token)
  const isFirst = !isSeen()
  // whoever loads the page again after that orders anew
  if (farewell?.estado === 'cancelada' && !isFirst) {
    keepSeat(null)
    return false
  }
  if (!farewell?.estado || !(isFirst || again)) return false
  keepSeat({ seating, table: page.table?.id, isSeen: true })
  forget('guest_name')
  say(farewell, isFirst)
  return true
}

/** While dishes are still to come, the page that thanks for the visit keeps up with them. */
async function seeWhatHasCome(seating: string) {
  if (page.screen !== 'paid' || !ended.farewell?.por_llegar.length) return false
  const farewell = await askFarewell(seating)
  if (farewell && farewell.estado !== 'movida') ended.farewell = farewell
  redraw()
  return true
}

/** The others have paid the rest while dishes are still to come: whoever paid a part earlier has the points now. */
async function hearOfPoints(before: TableNow) {
  const seating = page.now.sesion?.id
  const hadPaid = before.comensales.some(({ id, ha_pagado }) => id === page.now.yo && ha_pagado)
  const isAllPaid = !!before.cuenta?.comandas.length && !page.now.cuenta?.comandas.length
  if (!seating || seating !== before.sesion?.id || !hadPaid || !isAllPaid) return
  const farewell = await askFarewell(seating)
  if (!farewell || farewell.estado === 'movida') return
  const known = ended.farewell?.ganado?.puntos ?? 0
  const { puntos, cashback } = farewell.ganado ?? { puntos: 0, cashback: 0 }
  ended.farewell = farewell
  redraw()
  if (page.screen === 'open' && puntos > known)
    showToast(
      `⭐ La mesa está pagada. Has ganado ${puntos} puntos y ${formatPrice(cashback)} de cashback.`,
      'success',
      8000,
    )
}

/** Marks the page of the new table: its guests go on where they were. */
const moved = '#movida'

function goTo(token: string) {
  location.replace(`${location.pathname}?token=${encodeURIComponent(token)}${moved}`)
  return true
}

function arrive() {
  history.replaceState(history.state, '', location.pathname + location.search)
  show('open')
  // perhaps on the card page, while the others moved
  const stays = me()?.ha_pagado ? 'Tu pago está registrado.' : 'Tu pedido sigue aquí.'
  showToast(`Ahora estás en la Mesa ${tableNumber()}. ${stays}`, 'info', 8000)
}

const isSeen = () => seat?.isSeen === true

export function say(farewell: Farewell, isFirst = true) {
  closeDialogs()
  ended.farewell = farewell
  show(farewell.estado === 'cancelada' ? 'cancelled' : 'paid')
  if (isFirst && page.screen === 'paid') celebrate()
}

/** Undefined when no answer came. */
async function askFarewell(seating: string) {
  const { data, error } = await backendClient.rpc('rpc_despedida', {
    p_sesion_id: seating,
    p_device_id: page.deviceId,
  })
  return error ? undefined : data
}

/**
 * This phone has paid something: the whole bill, or a part of it while the others are still there. Shown `again`, it is no
 * news. Answers whether it is shown.
 */
export async function showPaid(seating: string, again = false) {
  const farewell = await askFarewell(seating)
  if (farewell?.estado) return showEnd(true)
  if (farewell) say(farewell, !again)
  return !!farewell
}

async function celebrate() {
  const brought = await bringAhead(import('../club/celebrate.ts'))
  brought?.celebrate({ particleCount: 100, spread: 70, origin: { y: 0.6 } })
  const fromEdge = (angle: number, x: number) => () =>
    brought?.celebrate({ particleCount: 50, angle, spread: 55, origin: { x } })
  setTimeout(fromEdge(60, 0), 300)
  setTimeout(fromEdge(120, 1), 500)
}
