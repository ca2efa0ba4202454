/**
 * In which country a new restaurant stands, and the money and tax that follow from it. The device tells it as long as its clock and
 * its language agree; otherwise its owner is asked.
 */
import { html, nothing } from 'lit-html'
import { type Country, countries, countryNamed, currencyWith } from '../../../domain/countries.ts'
import { countryOfDevice } from '../../../domain/country-clocks.ts'
import { redraw } from '../draw.ts'
import { answerLines, choice } from './fields.ts'

/** As it waits in the browser until the restaurant is made. */
export interface ToldCountry {
  /** Its name. */
  pais?: string
  moneda_codigo?: string
  moneda_simbolo?: string
  impuesto_nombre?: string
  impuesto_pct?: number
  moneda_decimales?: number
}

export interface CountryChoice {
  country?: Country
  /** ISO 4217. */
  currency?: string
  taxPct?: number
  /** Shows the fields, not only what they hold. */
  isOpen: boolean
}

const ofDevice = () => countryOfDevice(Intl.DateTimeFormat().resolvedOptions().timeZone, navigator.language)

/** The country told before, else that of the device. */
export function firstChoice(told: ToldCountry = {}): CountryChoice {
  const country = countryNamed(told.pais) ?? ofDevice()
  return {
    country,
    currency: told.moneda_codigo ?? country?.money.code,
    taxPct: told.impuesto_pct ?? country?.money.taxPct,
    isOpen: !country,
  }
}

/** Undefined until there is a country. */
export function toldBy({ country, currency, taxPct }: CountryChoice): ToldCountry | undefined {
  if (!country) return
  const money = currencyWith(currency ?? '') ?? country.money
  return {
    pais: country.name,
    moneda_codigo: money.code,
    moneda_simbolo: money.symbol,
    moneda_decimales: money.decimals,
    impuesto_nombre: country.money.taxName,
    impuesto_pct: taxPct ?? country.money.taxPct,
  }
}

const currencyNames = new Intl.DisplayNames('es', { type: 'currency' })
const currencyName = (code: string) => `${currencyNames.of(code)} (${currencyWith(code)?.symbol ?? code})`
const taxIn = ({ money }: Country, rate: number) => `${money.taxName} ${String(rate).replace('.', ',')}%`

const whichCountry = 'Elige el país de tu restaurante: de él dependen la moneda y el impuesto.'

/** `isAsked`: somebody wanted to go on without a country. */
export function countryFields(told: CountryChoice, isAsked = false) {
  const { country, currency = '', taxPct = 0, isOpen } = told
  const change = (changes: Partial<CountryChoice>) => {
    Object.assign(told, changes)
    redraw()
  }
  if (country && !isOpen)
    return html`<div class="flex items-center gap-2 rounded-field bg-base-200 py-1 pr-1 pl-4 text-sm">
      <span class="min-w-0 flex-1">${country.name} · ${currencyName(currency)} · ${taxIn(country, taxPct)}</span>
      <button class="btn btn-ghost min-h-11" type="button" @click=${() => change({ isOpen: true })}>Cambiar</button>
    </div>`
  const chooseCountry = (name: string) => {
    const chosen = countryNamed(name)
    change({ country: chosen, currency: chosen?.money.code, taxPct: chosen?.money.taxPct, isOpen: true })
  }
  const codes = [...new Set(countries.map(({ money }) => money.code))]
  return html`<div class="grid gap-4">
    ${choice({
      name: 'pais',
      label: 'País *',
      options: [
        ...(country ? [] : [['', 'Elige el país de tu restaurante'] as const]),
        ...countries.map(({ name }) => [name, name] as const),
      ],
      chosen: country?.name ?? '',
      choose: chooseCountry,
      isWrong: isAsked && !country,
    })}
    ${
      country
        ? html`<div class="grid grid-cols-2 gap-3">
            ${choice({
              label: 'Moneda',
              options: codes.map(code => [code, currencyName(code)] as const),
              chosen: currency,
              choose: code => change({ currency: code }),
            })}
            ${choice({
              label: 'Impuesto',
              options: country.taxRates.map(rate => [String(rate), taxIn(country, rate)] as const),
              chosen: String(taxPct),
              choose: rate => change({ taxPct: Number(rate) }),
            })}
          </div>`
        : isAsked
          ? answerLines({ error: whichCountry })
          : nothing
    }
  </div>`
}
