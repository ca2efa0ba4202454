/** Open pages go on in the currency and with the tax that the restaurant's office has just set. */
import type { Rows } from '../../domain/rows.ts'
import { backendClient } from './backend/index.ts'
import { currency, takeCurrency } from './currency.ts'
import { redraw } from './draw.ts'
import { showToast } from './toast.ts'

export function followCurrency(restaurant: string) {
  const read = async () => {
    const { data } = await backendClient
      .from('locales')
      .select('config_fiscal')
      .eq('id', restaurant)
      .maybeSingle()
    if (data) hear(data.config_fiscal)
  }
  backendClient
    .channel('currency-news')
    .onChange({ table: 'locales', event: 'UPDATE', filter: `id=eq.${restaurant}` }, change =>
      hear((change.new as Rows['locales']).config_fiscal),
    )
    // what was set while nothing was heard
    .join(status => status === 'SUBSCRIBED' && read())
}

function hear(config_fiscal: unknown) {
  if (!takeCurrency(config_fiscal)) return
  const { code, taxName, taxPct } = currency()
  showToast(`La moneda o el impuesto han cambiado: ahora ${code}, ${taxName} ${taxPct}%.`, 'info', 8000)
  redraw()
}
