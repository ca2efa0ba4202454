/**
 * The strip between the lines and the amount. It is always as high, whatever it holds: the parts of a divided bill, what
 * can be done with picked lines, or the ways of changing the amount.
 */
import { html, nothing } from 'lit-html'
import { currency, formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { numberInput } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { typed, typedDiscount, typedTip } from './amounts.ts'
import { onBill, visit } from './bill.ts'
import { dividing, parts } from './division.ts'
import { deleteSelectedItems } from './line-changes.ts'
import { clearPicks, pickedLines } from './picks.ts'

type Way = 'divide' | 'discount' | 'tip'

/**
 * Which way is open, or null for the row of buttons. It is kept while a division or picked lines
 * take the strip, so an open discount field is back once the picks are cleared.
 */
let open: Way | null = null

function show(way: Way | null) {
  open = way
  redraw()
}

/**
 * Forgets the typed discount and tip as well. The back arrow calls show(null) instead, which
 * leaves both in force.
 */
export function closeStrip() {
  Object.assign(typed, { discount: '', tip: '' })
  show(null)
}

// The warning has to come before closeStrip, which empties the very fields it looks at. Since they
// are empty afterwards, the next change of a divided bill does not warn again. On the first bill
// there is no before, and typed figures stay unless it is divided.
onBill((before, { sesion_id, division }) => {
  if (division && (typed.discount || typed.tip))
    mostrarNotificacion(
      '⚠️ Descuento y propina son de la cuenta entera: las partes van sin ellos.',
      'warning',
      6000,
    )
  // what was agreed with guests who have left is not for the next ones
  if (division || (before && before.sesion_id !== sesion_id)) closeStrip()
})

export function strip(leave: () => void) {
  const bill = visit?.bill
  const count = pickedLines().length
  // The first that applies wins: a divided bill, picked lines, an opened way, the row of buttons.
  const inside = bill?.division ? parts(bill, leave) : count ? picked(count) : open ? opened[open]() : ways()
  return html`<div class="flex h-14 items-center gap-2">${inside}</div>`
}

const picked = (count: number) => html`
  ${iconButton('close', 'Quitar la selección', clearPicks, 'size-14')}
  <p class="flex-1" aria-live="polite"><b class="money">${count}</b> ${count === 1 ? 'seleccionado' : 'seleccionados'}</p>
  <button class="btn h-14" @click=${deleteSelectedItems}>${icon('delete_sweep')} Borrar (${count})</button>`

function ways() {
  const isEmpty = !visit?.bill?.comandas.length
  // The value is false when nothing is typed, which leaves out both the colour and the second line
  // of the button.
  const way = (name: Way, sign: string, words: string, value: string | false) => html`
    <button
      class="btn h-14 flex-1 flex-nowrap px-2 ${value ? 'btn-soft btn-primary' : ''}"
      ?disabled=${isEmpty}
      @click=${() => show(name)}
    >
      ${icon(sign)}<span class="leading-tight">${words}${value ? html`<span class="money block">${value}</span>` : nothing}</span>
    </button>`
  return html`
    ${way('divide', 'call_split', 'Dividir', false)}
    ${way('discount', 'percent', 'Descuento', typedDiscount() > 0 && `${typedDiscount()}%`)}
    ${way('tip', 'volunteer_activism', 'Propina', typedTip() > 0 && formatPrice(typedTip()))}`
}

const back = () => iconButton('arrow_back', 'Volver', () => show(null), 'h-14 w-11')

/** A second tap takes the discount off again. */
export function applyDiscountPreset(percent: number) {
  // Compares the number, not the tap: a 10 typed by hand is also taken off by the 10% button,
  // which is already lit by then.
  typed.discount = typedDiscount() === percent ? '' : String(percent)
  redraw()
}

/**
 * The text is kept as it was typed, and redrawing at each change lets the amount on the screen
 * follow it.
 */
const field = (name: keyof typeof typed, words: string) => html`
  <label class="flex min-w-0 flex-1 items-center justify-end gap-2 text-sm max-sm:text-xs">
    <span>${words}</span>
    ${numberInput({
      look: 'h-14 w-24 text-xl',
      value: typed[name],
      typed: text => {
        typed[name] = text
        redraw()
      },
    })}
  </label>`

const preset = (percent: number) => {
  const isOn = typedDiscount() === percent
  return html`<button
    class="btn money h-14 w-16 text-lg max-sm:w-12 max-sm:text-base ${isOn ? 'btn-primary' : ''}"
    aria-pressed=${isOn}
    @click=${() => applyDiscountPreset(percent)}
  >${percent}%</button>`
}

/**
 * Functions rather than finished templates, so each drawing reads the typed values, the state of
 * the bill and the currency symbol anew.
 */
const opened: Record<Way, () => unknown> = {
  divide: () => html`${back()} ${dividing(!visit?.isCurrent)}`,
  discount: () => html`${back()} ${preset(5)} ${preset(10)} ${field('discount', 'Descuento %')}`,
  tip: () => html`${back()} ${field('tip', `Propina (${currency().symbol})`)}`,
}
