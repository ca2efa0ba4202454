/** Counting the drawer: how many pieces of each note and coin it holds, by a keypad. */
import { html } from 'lit-html'
import { roundMoney, sumMoney } from '../../../domain/money.ts'
import { cashOf } from '../../../domain/notes-and-coins.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'

/** Pieces by denomination. What was counted last stands in the next count as well, as most of it stays in the drawer. */
export const pieces: Record<string, number> = {}

export const counted = () =>
  sumMoney(Object.entries(pieces).map(([denomination, number]) => Number(denomination) * number))

/** The count of an opening and that of a closing each remember which denomination is being counted. */
export const newCount = (typed: string) => ({
  chosen: null as number | null,
  typed,
  /** The typed number is of an earlier count: the first digit takes its place. */
  isEarlier: true,
})
type Count = ReturnType<typeof newCount>

const face = (value: number, small = 'c') =>
  value < 1 ? `${roundMoney(value * 100)}${small}` : `${value}${currency().symbol}`

function choose(count: Count, value: number) {
  count.chosen = value
  count.typed = String(pieces[value] ?? 0)
  count.isEarlier = true
  redraw()
}

export function press(count: Count, key: string) {
  const before = /^\d+$/.test(count.typed) ? count.typed : ''
  if (key === 'clear') count.typed = '0'
  else if (key === 'del') count.typed = before.slice(0, -1) || '0'
  else count.typed = before === '0' || count.isEarlier ? key : before + key
  count.isEarlier = false
  if (count.chosen !== null) pieces[count.chosen] = Number(count.typed)
  redraw()
}

/** On a phone the keys stay in reach while notes and coins scroll. */
export function countPanel(count: Count, more: unknown = '') {
  const { notes, coins } = cashOf(currency().code)
  return html`<div class="gap-6 md:grid md:grid-cols-[1fr_20rem]">
    <div class="grid content-start gap-2">
      <h3 class="text-sm font-medium">Billetes</h3>
      <div class="grid grid-cols-3 gap-2">${notes.map(value => denomination(count, value))}</div>
      <h3 class="mt-2 text-sm font-medium">Monedas</h3>
      <div class="grid grid-cols-4 gap-2">${coins.map(value => denomination(count, value))}</div>
      ${more}
    </div>
    <div
      class="grid content-start gap-2 max-md:sticky max-md:-bottom-1 max-md:z-2 max-md:-mx-5 max-md:mt-3 max-md:grid-cols-[1fr_auto] max-md:items-center
        max-md:border-t max-md:border-base-300 max-md:bg-base-100 max-md:px-5 max-md:py-2"
    >
      <p class="text-sm" aria-live="polite">${
        count.chosen === null
          ? 'Selecciona una denominación'
          : `Introducir cantidad para: ${face(count.chosen, 'cts')}`
      }</p>
      <output class="money truncate rounded-box bg-base-200 px-4 py-1 text-right text-3xl max-md:min-w-24 max-md:text-xl" aria-label="Piezas"
        >${count.typed}</output>
      <div class="grid grid-cols-3 gap-2 max-md:col-span-2 max-md:grid-cols-6 max-md:gap-1.5">
        ${[...'123456789'].map(digit => key(count, digit, digit))}
        ${key(count, 'clear', 'CLR')} ${key(count, '0', '0')}
        ${key(count, 'del', icon('backspace'), 'Borrar la última cifra')}
      </div>
      <p class="flex items-baseline justify-between gap-2 pt-1 max-md:col-span-2 max-md:pt-0">
        Total Contado <output class="money text-3xl max-md:text-2xl">${formatPrice(counted())}</output>
      </p>
    </div>
  </div>`
}

const denomination = (count: Count, value: number) => html`<button
  class="btn h-16 flex-col gap-0 ${count.chosen === value ? 'btn-primary btn-soft border-primary' : 'border-base-300 bg-base-100'}"
  type="button"
  aria-pressed=${count.chosen === value}
  @click=${() => choose(count, value)}
>
  <span class="money text-lg">${face(value)}</span>
  <span class="text-sm font-normal">× ${pieces[value] ?? 0}</span>
</button>`

const key = (count: Count, name: string, label: unknown, words?: string) => html`<button
  class="btn money h-14 text-xl max-md:h-12 max-md:px-0"
  type="button"
  aria-label=${words ?? name}
  data-every-tap
  @click=${() => press(count, name)}
>${label}</button>`
