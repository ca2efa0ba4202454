/** The options of a dish, chosen before it goes into the cart or into a set menu. */
import { html, nothing } from 'lit-html'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { modal } from '../../shared/modal.ts'
import type { ModifierGroup, Product } from '../records.ts'
import { page } from '../state.ts'
import type { Option } from './cart-lines.ts'

/**
 * The state of one open sheet, kept in page.options: openModifierSheet fills it, choose rewrites
 * its places in chosen, and confirmModifiers turns them into options.
 */
export interface OptionChoice {
  dish: string
  groups: ModifierGroup[]
  /** For each group the places of the chosen options. */
  chosen: number[][]
  /**
   * Runs on confirming only; leaving the sheet by Cancelar drops it uncalled.
   */
  take: (options: Option[]) => void
}

/**
 * A group of another tipo than radio lets several options stand together, or none.
 */
const isSingle = (group: ModifierGroup) => group.tipo === 'radio'

/** `take` gets the options once they are confirmed, in the order of the sheet. */
export function openModifierSheet(
  dish: Pick<Product, 'nombre'>,
  groups: ModifierGroup[],
  take: (options: Option[]) => void,
) {
  // A radio group starts on its first option, so it can be confirmed untouched; other groups, and
  // a radio group without options, start empty. Place n here belongs to groups[n] from now on.
  const chosen = groups.map(group => (isSingle(group) && group.opciones.length ? [0] : []))
  page.options = { dish: dish.nombre || 'Personalizar', groups, chosen, take }
  page.dialog = 'modifiers'
  redraw()
}

export function closeModifierSheet() {
  page.options = null
  page.dialog = null
  redraw()
}

export function confirmModifiers() {
  if (!page.options) return
  const { groups, chosen, take } = page.options
  // The choice is read before this, because closing sets page.options to null. Closing comes
  // before take, so that a dialog which take opens is not shut again here.
  closeModifierSheet()
  // Filtering the group's own list keeps the sheet's order whatever the order of taps: places [2,
  // 0] give option 0 and then option 2. A price that is no number counts as 0.
  take(
    groups.flatMap((group, place) =>
      group.opciones
        .filter((_option, at) => chosen[place].includes(at))
        .map(({ nombre, precio }) => ({ nombre, precio: Number(precio) || 0 })),
    ),
  )
}

function choose({ groups, chosen }: OptionChoice, place: number, option: number) {
  // A list without the tapped place is shorter only if the place was chosen. From [0, 2] a tap on
  // 2 leaves [0], and a tap on 1 gives [0, 2, 1].
  const others = chosen[place].filter(at => at !== option)
  if (isSingle(groups[place])) chosen[place] = [option]
  else chosen[place] = others.length < chosen[place].length ? others : [...others, option]
  redraw()
}

export function modifierSheet() {
  const choice = page.options
  if (!choice) return nothing
  return modal({
    title: choice.dish,
    close: closeModifierSheet,
    body: html`<div class="grid gap-4">${choice.groups.map((_group, place) => optionGroup(choice, place))}</div>`,
    actions: html`
      <button class="btn btn-lg" @click=${closeModifierSheet}>Cancelar</button>
      <button class="btn btn-primary btn-lg flex-1" @click=${confirmModifiers}>Añadir</button>`,
  })
}

function optionGroup(choice: OptionChoice, place: number) {
  const group = choice.groups[place]
  const single = isSingle(group)
  return html`<fieldset class="grid grid-cols-2 gap-2">
    <legend class="mb-2 font-semibold">
      ${group.nombre} <small class="font-normal opacity-70">${single ? '(elige 1)' : '(varios)'}</small>
    </legend>
    ${group.opciones.map(
      ({ nombre, precio }, at) => html`<label
        class="flex min-h-12 items-center gap-2 rounded-field border border-base-300 px-3 py-1
          leading-tight has-checked:border-primary has-checked:bg-primary/10"
      >
        <input
          class=${single ? 'radio radio-primary radio-sm' : 'checkbox checkbox-primary checkbox-sm rounded-md'}
          type=${single ? 'radio' : 'checkbox'}
          name="options-${place}"
          .checked=${choice.chosen[place].includes(at)}
          @change=${() => choose(choice, place, at)}
        >
        <span class="min-w-0 break-words">
          ${nombre} ${Number(precio) ? html`<small class="money">+${formatPrice(precio)}</small>` : nothing}
        </span>
      </label>`,
    )}
  </fieldset>`
}
