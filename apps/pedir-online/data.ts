/** Data of the page: the restaurant, its menu, and where it delivers. */
import { pointOf } from '../../domain/delivery.ts'
import { closureOf } from '../../domain/web-orders.ts'
import type { BackendError } from '../shared/backend/request.ts'
import { callFunction } from '../shared/backend/rows.ts'
import { asStranger, isBrokenLink } from '../shared/backend/stranger.ts'
import { serviceTime } from '../shared/clock.ts'
import { takeCurrencyOf } from '../shared/currency.ts'
import { isDelivery, now, page, service } from './state.ts'

/** True when there is a restaurant with a menu; otherwise the page says why not. */
export async function loadMenu() {
  const asked = { p_local_id: page.localId }
  // The reads go out together, so the wait is that of the slowest. For pick-up an empty answer of
  // the same shape stands in for the delivery read, and the checks below need no case of their own
  // for it.
  const [local, categories, products, delivery] = await Promise.all([
    callFunction(asStranger, 'get_public_local', asked),
    callFunction(asStranger, 'get_public_categories', asked),
    callFunction(asStranger, 'get_public_products', asked),
    isDelivery() ? callFunction(asStranger, 'get_delivery_config', asked) : { data: [], error: null },
  ])
  // a menu that could not be read is no empty menu
  const error = local.error ?? categories.error ?? products.error ?? delivery.error
  // Both checks come before the menu is written to the page: submitOrder loads it again, and a
  // failed second read leaves the old menu standing.
  if (error) return fail(error)
  if (!local.data?.[0]) return fail(null)

  page.localData = local.data[0]
  page.categories = categories.data ?? []
  page.products = products.data ?? []
  page.selectedCat = page.categories[0]?.id ?? null
  const config = delivery.data?.[0]
  // Merged into the object, not put in its place: the picked address and its confirmation outlive
  // a second load.
  if (config) Object.assign(page.delivery, { from: pointOf(config), zonas: config.zonas })
  takeCurrencyOf(page.localData.config_fiscal)
  return true
}

/**
 * Null means that the read worked but found no restaurant. Like a broken link it gets no retry
 * button, since asking again would change nothing.
 */
function fail(error: BackendError | null) {
  page.mayRetry = error !== null && !isBrokenLink(error)
  page.failure = page.mayRetry ? `Error cargando carta: ${error?.message}` : 'Restaurante no encontrado'
  return false
}

/**
 * Has to run after loadMenu: the restaurant, its time zone and the point it delivers from are all
 * read from the page.
 */
export function decideClosure(takesTrialCards: boolean) {
  if (!page.localData) return
  const circumstances = { now: now(), instant: serviceTime(), takesTrialCards, from: page.delivery.from }
  page.motivoCierre = closureOf(page.localData, service(), circumstances)
}
