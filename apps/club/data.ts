/** Data of the restaurant, and of the member who is signed in. */
import type { Functions } from '../../domain/rows.ts'
import { backendClient } from '../shared/backend/index.ts'
import { type Answer, callFunction } from '../shared/backend/rows.ts'
import { asStranger, isBrokenLink } from '../shared/backend/stranger.ts'
import { takeCurrencyOf } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { page } from './state.ts'

/**
 * Fills the shared page state from the backend: first the restaurant, then the member's card and
 * purchases. loadRestaurant answers true once the restaurant and its currency are in place;
 * otherwise fail has already set the fatal screen. A retry is offered only when the request itself
 * failed and the link is not to blame. The two loaders of purchases both end in takePurchases,
 * which appends to the list.
 */
export async function loadRestaurant() {
  if (!page.localId)
    return fail(
      'Enlace inválido',
      'Este enlace no apunta a ningún restaurante. Pídele al local que te facilite el código QR correcto.',
    )
  const { data, error } = await callFunction(asStranger, 'get_public_local', { p_local_id: page.localId })
  if (error && !isBrokenLink(error)) return fail('No se ha podido abrir el club', error.message, true)
  if (!data?.[0]) {
    console.warn('[club] local not found')
    return fail('Restaurante no encontrado', 'El enlace del QR no corresponde a ningún restaurante activo.')
  }
  page.restaurant = data[0]
  takeCurrencyOf(page.restaurant.config_fiscal)
  return true
}

/**
 * Returns false so that loadRestaurant can set the screen and leave in one statement. Drawing it
 * is left to the caller.
 */
function fail(title: string, message: string, mayRetry = false) {
  page.fatal = { title, message, mayRetry }
  page.screen = 'fatal-screen'
  return false
}

/** Leads to the member's card, or to the sign-up of who has none here. */
export async function clubLoadDashboard() {
  Object.assign(page, { screen: 'loader', wrong: '', note: '' })
  redraw()
  const asked = { p_local_id: page.localId }
  // Asked side by side, since neither request needs the other's answer.
  const [card, bought] = await Promise.all([
    backendClient.rpc('rpc_mi_tarjeta_club', asked),
    backendClient.rpc('rpc_mis_compras', asked),
  ])
  page.member = card.data
  // Emptied first because takePurchases appends; otherwise loading the card again would list the
  // same purchases twice.
  page.history = []
  takePurchases(bought)
  if (card.error)
    Object.assign(page, { screen: 'screen-email', wrong: `Error al cargar datos: ${card.error.message}` })
  else page.screen = page.member ? 'screen-dashboard' : 'screen-signup'
  redraw()
  scrollTo(0, 0)
}

/** The purchases before those that are shown. */
export async function loadMorePurchases() {
  // The last purchase in the list marks where to go on, so the order of page.history must stay as
  // it was received.
  const answer = await backendClient.rpc('rpc_mis_compras', {
    p_local_id: page.localId,
    p_despues_de: page.history.at(-1)?.id,
  })
  takePurchases(answer)
}

function takePurchases({ data, error }: Answer<Functions['rpc_mis_compras']['answer']>) {
  page.historyWrong = error?.message ?? ''
  // the sign-in has ended elsewhere: asking again is no use
  if (error?.code === '28000') Object.assign(page, { screen: 'screen-email', wrong: error.message })
  // After a failure the purchases already shown and their total stay, with the message beside
  // them.
  if (!data) return
  page.history = [...page.history, ...data.compras]
  page.historyTotal = data.total
}
