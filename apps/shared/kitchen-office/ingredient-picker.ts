/** Adds an ingredient to a recipe: found by typing or in a list, with its quantity. */
import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { fold } from '../../../domain/fold.ts'
import { groupBy } from '../../../domain/group-by.ts'
import { typedQuantity } from '../../../domain/typed-number.ts'
import { currency } from '../currency.ts'
import { redraw } from '../draw.ts'
import { idempotencyKey } from '../idempotency-key.ts'
import { busyLabel, once, submits } from '../kit/index.ts'
import { numberInput } from '../kit/number-field.ts'
import { searchBox } from '../kit/search-box.ts'
import { showToast } from '../toast.ts'
import type { Ingredient } from './state.ts'

export interface Option {
  /** The kind and the id: "ing:…". */
  value: string
  /**
   * Options without one are listed directly, with no heading over them.
   */
  group?: string
  label: string
  /** The text that a search looks through. */
  searchable: string
  /**
   * Shown beside the quantity once the option is chosen, so it must be the unit in which the line
   * is stored.
   */
  unidad: string
}

/**
 * The object itself is the key for the busy label and for sending once, and the handlers hold on
 * to it. So it is changed in place and never replaced while its recipe is in the map.
 */
interface LineForm {
  search: string
  value: string
  /**
   * Kept as typed and read as a number only on sending, so that a half-written "0." is not
   * rewritten under the person's fingers.
   */
  quantity: string
  /** The line sent last, and its id: sent again after a lost answer, it is the same one. */
  sent: string
  id: string
}

/**
 * Only ever copied from. Putting this object itself in the map would make all recipes share one
 * line.
 */
const emptyLine: LineForm = { search: '', value: '', quantity: '', sent: '', id: '' }

/** By the recipes' ids: a line that was begun stays with its recipe. */
const begun = new Map<string, LineForm>()

/**
 * An empty unit counts as missing too, which is why this is not a check for null alone.
 */
export const unitOf = ({ unidad_medida }: Pick<Ingredient, 'unidad_medida'>) => unidad_medida || 'ud'

export const ingredientOption = (ingredient: Ingredient): Option => ({
  value: `ing:${ingredient.id}`,
  label: `${ingredient.nombre} (${ingredient.coste_unidad}${currency().symbol}/${unitOf(ingredient)})`,
  searchable: fold(`${ingredient.nombre} ${unitOf(ingredient)}`),
  unidad: unitOf(ingredient),
})

function matching(options: Option[], search: string) {
  const wanted = fold(search.trim())
  return wanted ? options.filter(option => option.searchable.includes(wanted)) : options
}

/** The first match is chosen. */
function search(form: LineForm, options: Option[], typed: string) {
  form.search = typed
  // An empty search, or one that finds nothing, clears the choice. Otherwise an ingredient chosen
  // earlier could be added while the list no longer shows it.
  form.value = typed.trim() ? (matching(options, typed)[0]?.value ?? '') : ''
  redraw()
}

/** `add` stores the line under an id, and answers whether it is there. */
export function lineForm(
  recipe: string,
  options: Option[],
  add: (id: string, value: string, quantity: number) => Promise<boolean>,
) {
  const form = begun.get(recipe) ?? { ...emptyLine }
  begun.set(recipe, form)
  // Looked up again with every drawing: if the options have changed and the value is gone, nothing
  // counts as chosen and sending is refused.
  const chosen = options.find(option => option.value === form.value)
  const send = () => {
    // Text that is no number becomes 0 and is refused below together with negative quantities.
    const quantity = typedQuantity(form.quantity) ?? 0
    if (!chosen || quantity <= 0) return showToast('Selecciona ingrediente y cantidad', 'error')
    return once(form, async () => {
      const sent = `${chosen.value} ${quantity}`
      // The first try of "ing:7 0.5" gets a new id. If it fails and is sent again unchanged, the
      // id stays, so it is recognised as the same line; with 0.6 it is another line and gets
      // another id.
      if (sent !== form.sent) Object.assign(form, { sent, id: idempotencyKey() })
      // Success also empties the last line sent, so adding the same ingredient and quantity once
      // more makes a second line. After a failure everything typed stays for another try.
      if (await add(form.id, chosen.value, quantity)) Object.assign(form, emptyLine)
    })
  }
  return html`<form class="grid gap-2 rounded-box bg-base-200 p-3" novalidate @submit=${submits(send)}>
    <h3 class="font-semibold">Añadir ingrediente</h3>
    ${searchBox({
      search: form.search,
      placeholder: 'Buscar ingrediente...',
      find: typed => search(form, options, typed),
      look: 'h-12 w-full',
    })}
    <select
      class="select h-12 w-full text-base"
      aria-label="Ingrediente"
      @change=${({ target }: Event) => {
        form.value = (target as HTMLSelectElement).value
        redraw()
      }}
    >
      ${guard([options, form.search, form.value], () => choices(matching(options, form.search), form.value))}
    </select>
    <div class="flex items-center gap-2">
      <label class="flex min-w-0 flex-1 items-center gap-2">
        <span class="sr-only">Cantidad</span>
        ${numberInput({
          value: form.quantity,
          placeholder: 'Cantidad',
          look: 'h-12 w-full',
          typed: text => {
            form.quantity = text
          },
        })}
        <b class="min-w-8 shrink-0">${chosen?.unidad ?? 'ud'}</b>
      </label>
      <button class="btn btn-primary h-12">${busyLabel(form, 'Añadir', 'Añadiendo…')}</button>
    </div>
    <p class="text-sm opacity-75">0.050 = 50 g · 0.1 = 100 ml · 1 = una unidad</p>
  </form>`
}

function choices(options: Option[], value: string) {
  // Selection is set as a property, not as an attribute: once a person has used the list, browsers
  // no longer follow the attribute.
  const entry = (option: Option) =>
    html`<option value=${option.value} .selected=${option.value === value}>${option.label}</option>`
  // The empty option stays in the list whatever the search finds, so there is always one to show
  // while nothing is chosen.
  return html`
    <option value="" .selected=${!value}>Seleccionar ingrediente...</option>
    ${[...groupBy(options, ({ group }) => group ?? '')].map(([group, members]) =>
      group ? html`<optgroup label="── ${group} ──">${members.map(entry)}</optgroup>` : members.map(entry),
    )}
    ${options.length ? nothing : html`<option disabled>Sin coincidencias</option>`}`
}
