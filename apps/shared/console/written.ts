/** Moments, amounts and addresses as both consoles write them. */
import { html } from 'lit-html'

/** Where there is no room for all of it, it breaks before its "@". */
export const mailAddress = (address: string | null) => {
  const [name, ...host] = (address || '—').split('@')
  return html`${name}${host.map(part => html`<wbr />@${part}`)}`
}

/** In fours, as on paper. */
export const accountNumber = (iban: string | null) => iban?.match(/.{1,4}/g)?.join(' ') ?? '—'

/** "2/1/2027"; nothing has no date. */
export const dayOf = (moment: string | null) => (moment ? new Date(moment).toLocaleDateString('es-ES') : '—')

/** "1250.00€"; with 0 decimals "1250€". */
export const euros = (amount: number, decimals = 2) => `${amount.toFixed(decimals)}€`

/** "1.250 €": an estimate, or what is too much for cents. */
export const wholeEuros = (amount: number, symbol = '€') =>
  `${amount.toLocaleString('es-ES', { maximumFractionDigits: 0, useGrouping: 'always' })} ${symbol}`
