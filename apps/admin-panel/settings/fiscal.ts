/** The series of the tickets, the usual tax and the currency, and what stands at the foot of tickets and invoices. */
import { html } from 'lit-html'
import { type Country, countries, countryOf, currencyWith } from '../../../domain/countries.ts'
import type { FiscalSettings } from '../../../domain/settings.ts'
import { currency, takeCurrency } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { choice, longText, newForm, text } from '../../shared/kit/index.ts'
import { pageForm, savePageForm } from '../../shared/kit/page-form.ts'
import { changeRestaurant, type Restaurant, restaurant } from '../restaurant.ts'
import { complianceCard } from './compliance/index.ts'

/**
 * Turns the fiscal settings of the restaurant into form texts and back. `storedIn` fills the form
 * from a row, the fields and `followCountry` change its values, and on saving `withFiscal` lays
 * what was typed over the settings of the row. The lists of taxes and currencies hold the usual
 * ones first and then a group that also takes in the stored value. The currency in use is shared
 * with other views, so a save hands it over both before and after the write.
 */
const form = newForm('fiscal', {
  serie: '001',
  pais: 'ES',
  iva: '10',
  moneda: 'EUR',
  pie_ticket: '',
  nota_legal: '',
})
type Fiscal = typeof form.values

/**
 * An empty series or currency falls back to its default through `||`, while the tax uses `??` so
 * that a stored 0 stays '0' and only a missing one becomes '10'.
 */
const storedIn = ({ config_fiscal }: Pick<Restaurant, 'config_fiscal'>): Fiscal => ({
  serie: config_fiscal.serie || '001',
  pais: countryOf(config_fiscal).code,
  iva: String(config_fiscal.iva ?? 10),
  moneda: config_fiscal.moneda || 'EUR',
  pie_ticket: config_fiscal.pie_ticket ?? '',
  nota_legal: config_fiscal.nota_legal ?? '',
})

/**
 * Settings that this form does not know survive, as the row's own are spread first. With only
 * `iva: '21'` typed, 21 is stored as a number, the other fields keep their stored value or
 * default, and symbol, decimals and tax name are left as they were.
 */
function withFiscal({ config_fiscal }: Restaurant, typed: Partial<Fiscal>) {
  const { serie, iva, ...texts } = { ...storedIn({ config_fiscal }), ...typed }
  return {
    config_fiscal: {
      ...config_fiscal,
      ...texts,
      serie: serie.trim() || '001',
      iva: Number(iva),
      ...(typed.moneda && writtenAs(typed.moneda)),
      ...(typed.pais && { impuesto_nombre: countryOf(typed).money.taxName }),
    },
  }
}

/** A currency brings its symbol and its decimals with it. */
function writtenAs(code: string): FiscalSettings {
  // A code that is not known serves as its own symbol, with two decimals. Through `??` a currency
  // with 0 decimals keeps its 0.
  const currency = currencyWith(code)
  return { moneda_simbolo: currency?.symbol ?? code, moneda_decimales: currency?.decimals ?? 2 }
}

/** The new currency is taken at once, as news of it may be faster than the answer: its author is not told once more. */
async function saveConfigFiscal() {
  const store = (typed: Partial<Fiscal>) =>
    changeRestaurant(row => {
      // Worked out from the row that `changeRestaurant` hands in, so what is not typed comes from
      // there.
      const changes = withFiscal(row, typed)
      takeCurrency(changes.config_fiscal)
      return changes
    })
  await savePageForm(form, store, 'Configuración fiscal guardada ✓')
  // What the row holds now has the last word: if the save was refused and the row is unchanged,
  // the currency taken early is replaced by the old one.
  takeCurrency(restaurant.row?.config_fiscal)
}

publish({ saveConfigFiscal })

/**
 * The number keys become texts such as '10', the same form in which the tax stands in the form.
 */
const spanishTaxes = {
  0: '0% — Exento',
  4: '4% — Superreducido',
  10: '10% — Restauracion',
  21: '21% — General',
}

/** The rates of the chosen country. */
const taxesIn = ({ code, taxRates }: Country): Record<string, string> =>
  code === 'ES' ? spanishTaxes : Object.fromEntries(taxRates.map(rate => [rate, `${rate}%`]))

/**
 * A code listed here is left out of the other currencies, so it is offered once.
 */
const currencies = {
  EUR: '€ Euro (EUR)',
  USD: '$ Dolar (USD)',
  GBP: '£ Libra (GBP)',
  MXN: '$ Peso MX (MXN)',
}

/** Values of other countries, and whatever else is stored. */
const others = (stored: string, known: unknown[], usual: object, wordsFor: (one: string) => string) =>
  Object.fromEntries(
    [stored, ...known.map(String)].filter(one => !(one in usual)).map(one => [one, wordsFor(one)]),
  )

/**
 * Countries with the same rate do no harm: `others` makes the rates keys of an object, where equal
 * ones fall together.
 */
const taxRates = countries.map(({ money }) => money.taxPct)
const currencyCodes = countries.map(({ money }) => money.code).toSorted()

function currencyName(code: string) {
  // `of` throws a RangeError for a code that is not three letters. Spanish names start in lower
  // case, hence the capital below: CHF gives 'Franco suizo (CHF)'.
  const name = new Intl.DisplayNames('es', { type: 'currency' }).of(code) ?? code
  return `${currencyWith(code)?.symbol ?? ''} ${name[0].toUpperCase()}${name.slice(1)} (${code})`
}

/** Money and tax are those of the chosen country, until somebody says otherwise. */
function followCountry() {
  // The listener sits on the element around the field, so the event bubbles up to it after the
  // field's own handlers have run, and `form.values.pais` is already the new country. Going back
  // to the first country restores the first tax and currency: a stored 10 returns as 10, not as
  // the country's own rate.
  const { pais, iva, moneda } = form.first
  const { money } = countryOf(form.values)
  Object.assign(
    form.values,
    form.values.pais === pais ? { iva, moneda } : { iva: String(money.taxPct), moneda: money.code },
  )
  redraw()
}

export const fiscalTab = (row: Restaurant) => [
  pageForm(form, {
    stored: storedIn(row),
    save: saveConfigFiscal,
    button: 'Guardar Fiscal',
    fields: () => {
      // The chosen country counts here, even unsaved, so the tax options change with it.
      const here = countryOf(form.values)
      const taxes = taxesIn(here)
      return html`
      <h2 class="text-lg font-semibold">Tickets e impuestos</h2>
      <div class="grid gap-4 sm:grid-cols-2">
        ${text(form, 'serie', { label: 'Serie de Facturas', capitals: 'characters', most: 20, atOnce: false })}
        <div class="contents" @change=${followCountry}>
          ${choice(form, 'pais', {
            label: 'País',
            options: Object.fromEntries(countries.map(({ code, name }) => [code, name])),
            hint: 'De él dependen la moneda, el impuesto, los teléfonos y lo que dicen los tickets.',
          })}
        </div>
        ${choice(form, 'iva', { label: `${here.code === form.first.pais ? currency().taxName : here.money.taxName} por Defecto`, options: { ...taxes, 'Otros impuestos': others(form.first.iva, taxRates, taxes, rate => `${rate}%`) } })}
        ${choice(form, 'moneda', {
          label: 'Moneda',
          options: {
            ...currencies,
            'Otras monedas': others(form.first.moneda, currencyCodes, currencies, currencyName),
          },
          hint: 'Las cajas y los móviles del equipo cambian con ella al momento.',
        })}
      </div>
      ${longText(form, 'pie_ticket', { label: 'Pie de Ticket / Agradecimiento', most: 500 })}
      ${longText(form, 'nota_legal', { label: 'Nota legal en factura (opcional)', most: 1000 })}`
    },
  }),
  complianceCard(),
]
