/** Amounts, percentages and other numbers in fields: wherever they are typed, they are read alike. */
import { html, nothing } from 'lit-html'
import { roundMoney } from '../../../domain/money.ts'
import { typedNumber, typedUnitPrice, unitPriceInField } from '../../../domain/typed-number.ts'
import { currency } from '../currency.ts'
import { type Holding, text } from './fields.ts'
import type { Form } from './form.ts'

/** An empty field is 0, and what is no number is none. */
export const numberIn = (typed: string) =>
  typed.trim() ? (typedNumber(typed, currency().decimals) ?? Number.NaN) : 0

/** Money that somebody gives: what is no number counts as nothing. */
export const amountIn = (typed: string) => roundMoney(Math.max(0, numberIn(typed) || 0), currency().decimals)

/** The price of one kilo, litre or piece, with up to four decimals. */
export const unitPriceIn = (typed: string) =>
  typed.trim() ? roundMoney(typedUnitPrice(typed, currency().decimals) ?? Number.NaN, 4) : 0

export const unitPriceText = (price: number) => unitPriceInField(price, currency().decimals)

export const percentageIn = (typed: string) => Math.min(100, Math.max(0, numberIn(typed) || 0))

/** More than this is a slip of the finger. Most currencies need millions for a month's wage. */
const largest = () => (['EUR', 'USD', 'GBP'].includes(currency().code) ? 100_000 : 99_999_999)

interface NumberField {
  label: string
  placeholder?: string
  hint?: string
  required?: string
  least?: number
  most?: number
  whole?: boolean
  atOnce?: boolean
  /** How what is typed is understood. */
  read?: (typed: string) => number
}

export const numberField = <Values>(
  form: Form<Values>,
  name: Holding<Values, string>,
  { least = 0, most = largest(), whole = false, read = numberIn, ...field }: NumberField,
) =>
  text(form, name, {
    ...field,
    keyboard: whole ? 'numeric' : 'decimal',
    check(typed) {
      const number = read(typed)
      if (Number.isNaN(number) || (whole && !Number.isInteger(number))) return 'Escribe un número.'
      // 0 stands for the usual value, like an empty field
      return number && (number < least || number > most) ? `Entre ${least} y ${most}.` : undefined
    },
  })

export const unitPriceField = <Values>(
  form: Form<Values>,
  name: Holding<Values, string>,
  field: NumberField,
) => numberField(form, name, { ...field, read: unitPriceIn })

interface NumberInput {
  id?: string
  value: string
  typed: (text: string) => void
  placeholder?: string
  look?: string
}

/** One that stands alone, under a label of its own. A tap takes all of it, ready to be replaced. */
export const numberInput = ({ id, value, typed, placeholder = '0', look = '' }: NumberInput) => html`<input
  class="input money text-right ${look}"
  id=${id ?? nothing}
  inputmode="decimal"
  autocomplete="off"
  placeholder=${placeholder}
  .value=${value}
  @focus=${({ target }: Event) => (target as HTMLInputElement).select()}
  @input=${({ target }: Event) => typed((target as HTMLInputElement).value)}
/>`
