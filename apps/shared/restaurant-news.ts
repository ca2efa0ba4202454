/** Open pages go by the currency, the tax and the clock that the restaurant's office has set, whatever their device has. */
import type { Rows } from '../../domain/rows.ts'
import { goByClockOf, ownTimeZone } from '../../domain/wall-clock.ts'
import { backendClient } from './backend/index.ts'
import { tellClosed } from './closed.ts'
import { currency, takeCurrency } from './currency.ts'
import { redraw } from './draw.ts'
import { showToast } from './toast.ts'

type Told = Pick<Rows['locales'], 'config_fiscal' | 'zona_horaria'>

/**
 * News comes in two ways, by a reading after each subscription and by the changes themselves, and
 * both end in `hear`.
 */
export function followRestaurant(restaurant: string) {
  const read = async () => {
    const { data, error } = await backendClient
      .from('locales')
      .select('config_fiscal, zona_horaria')
      .eq('id', restaurant)
      .maybeSingle()
    // No row and no error may mean a closed restaurant, which is asked separately; after an error
    // nothing is concluded.
    if (data) hear(data)
    else if (!error && (await isClosed(restaurant))) tellClosed()
  }
  backendClient
    .channel('restaurant-news')
    .onChange({ table: 'locales', event: 'UPDATE', filter: `id=eq.${restaurant}` }, change =>
      hear(change.new as Told),
    )
    // what was set while nothing was heard
    .join(status => status === 'SUBSCRIBED' && read())
}

async function isClosed(restaurant: string) {
  const { data } = await backendClient.rpc('get_public_local', { p_local_id: restaurant })
  // An empty list alone means closed: a failed call has no data and counts as open.
  return data?.length === 0
}

/**
 * The clock is compared first and redraws by itself, so a new time zone takes effect even when the
 * currency stays the same and the function ends early, without a message.
 */
function hear({ config_fiscal, zona_horaria }: Told) {
  if (zona_horaria !== ownTimeZone()) {
    goByClockOf(zona_horaria)
    redraw()
  }
  if (!takeCurrency(config_fiscal)) return
  const { code, taxName, taxPct } = currency()
  showToast(`La moneda o el impuesto han cambiado: ahora ${code}, ${taxName} ${taxPct}%.`, 'info', 8000)
  redraw()
}
