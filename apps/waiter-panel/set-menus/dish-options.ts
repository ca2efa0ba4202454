/** Options and a note for the kitchen, for one chosen dish or for some of its units. */
import { html, nothing } from 'lit-html'
import {
  type Customization,
  customizePick,
  type DishPick,
  dishOfPick,
  picksOf,
  splitPick,
} from '../../../domain/set-menus/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { modal } from '../../shared/modal.ts'
import type { ModifierGroup } from '../records.ts'
import { page } from '../state.ts'
import { newKey, optionsOf, productOf } from './menus.ts'
import { changeRun, type MenuRun, type Sheet } from './run.ts'

/**
 * A draft that lives in the sheet. Ticks, note and units change here first and reach the
 * composition only on saving, so closing the sheet drops them. The pick and its groups stay as
 * they were when the sheet was opened.
 */
export interface DishOptions {
  pick: DishPick
  groups: ModifierGroup[]
  /** The places of the ticked options, by group. */
  ticked: Record<string, number[]>
  note: string
  /** How many of the chosen units they are for. */
  units: number
}

// ---------------------------------------------------------------- handlers

const pickWith = (courseId: string, pickId: string) =>
  page.menuRun && picksOf(page.menuRun.composition, courseId).find(({ id }) => id === pickId)

/**
 * Does nothing when no builder is open or the course no longer has that pick.
 */
export function waiterDmOpenPickCustomizer(courseId: string, pickId: string) {
  const pick = pickWith(courseId, pickId)
  if (!page.menuRun || !pick) return
  // what was taken with a product of a choice is chosen there
  const dish = pick._selectableParent ? undefined : dishOfPick(page.menuRun.composition, pick)
  // Starts from what the pick already carries, so opening it again shows the earlier ticks and
  // note. Units start at the full quantity: saving without touching them applies to all. The ticks
  // are the pick's own object, which is why toggling builds new objects instead of changing this
  // one.
  const options: DishOptions = {
    pick,
    groups: optionsOf(productOf(dish)),
    ticked: pick._selected_modifiers ?? {},
    note: pick._nota ?? '',
    units: pick.qty,
  }
  changeRun({ sheet: { kind: 'options', courseId, options } })
}

/** Sets one unit of several apart and asks for its options. */
export function waiterDmSplitPick(courseId: string, pickId: string) {
  // A pick that is not found counts as 0 units, and a single unit has nothing to be set apart
  // from.
  if (!page.menuRun || (pickWith(courseId, pickId)?.qty ?? 0) < 2) return
  const key = newKey()
  // The split has to be stored before the sheet opens, since the opener looks the new pick up in
  // the current composition. Its id is built from the same key: pick "a" with key "k" is sought as
  // "a_v_k". If splitPick named it otherwise, no sheet would open.
  changeRun({ composition: splitPick(page.menuRun.composition, courseId, pickId, key) })
  waiterDmOpenPickCustomizer(courseId, `${pickId}_v_${key}`)
}

const close = () => changeRun({ sheet: null })

/**
 * Takes the draft from the sheet as it stands now, and stores the result and closes the sheet in
 * one change.
 */
export function _waiterSaveDmPickCustomization(courseId: string, pickId: string) {
  if (page.menuRun?.sheet?.kind !== 'options') return
  const { options } = page.menuRun.sheet
  const { composition } = page.menuRun
  changeRun({
    composition: customizePick(composition, courseId, pickId, chosenOf(options), {
      units: options.units,
      key: newKey(),
    }),
    sheet: null,
  })
}

/**
 * Keeps the ticks twice: by place, to fill the sheet again, and flat, with names and prices.
 * Places 0 and 2 ticked in a group give two entries, in the order of the options. A price that is
 * missing or no number becomes 0.
 */
const chosenOf = ({ groups, ticked, note }: DishOptions): Customization => ({
  _selected_modifiers: ticked,
  _modifiers_flat: groups.flatMap(group =>
    group.opciones
      .filter((_option, place) => ticked[group.id]?.includes(place))
      .map(({ nombre, precio }) => ({ grupo: group.id, opcion: nombre, precio: Number(precio) || 0 })),
  ),
  _nota: note,
})

// ---------------------------------------------------------------- the sheet

type Change = (changed: (options: DishOptions) => Partial<DishOptions>) => void

export function dishOptionsSheet(_run: MenuRun, { courseId, options }: Extract<Sheet, { kind: 'options' }>) {
  const { pick, groups, note } = options
  // what was changed since the last drawing counts too
  const change: Change = changed => {
    const sheet = page.menuRun?.sheet
    // An event that arrives after the sheet was closed or replaced changes nothing. Otherwise only
    // the returned fields are replaced, so typing a note leaves the ticks alone.
    if (sheet?.kind === 'options')
      changeRun({ sheet: { ...sheet, options: { ...sheet.options, ...changed(sheet.options) } } })
  }
  // The hint about missing modifiers is held back for a pick from a choice of products: its groups
  // are empty because no dish was looked up for it. The note is bound as a property, since a
  // textarea's text no longer follows its markup once somebody has typed.
  return modal({
    title: 'Personalizar plato',
    close,
    body: html`<div class="grid gap-4">
      <p class="font-medium">${pick.nombre}</p>
      ${pick.qty > 1 ? howMany(options, units => change(() => ({ units }))) : nothing}
      ${groups.map(group => optionGroup(options, group, change))}
      ${
        groups.length || pick._selectableParent
          ? nothing
          : html`<p class="text-sm opacity-70">
              Este plato no tiene modificadores configurados. Usa la nota libre para cualquier indicación a cocina.
            </p>`
      }
      <label class="grid gap-1">
        Nota para cocina
        <textarea
          class="textarea w-full"
          rows="2"
          maxlength="300"
          placeholder="Ej: sin salsa, sin guisantes, alérgico a frutos secos..."
          .value=${note}
          @input=${({ target }: Event) => {
            const { value } = target as HTMLTextAreaElement
            change(() => ({ note: value }))
          }}
        ></textarea>
      </label>
    </div>`,
    actions: html`
      <button class="btn btn-lg" @click=${close}>Cancelar</button>
      <button class="btn btn-primary btn-lg flex-1" @click=${() => _waiterSaveDmPickCustomization(courseId, pick.id)}>
        Guardar
      </button>`,
  })
}

/**
 * Offers all units or just one, nothing between: a pick of 3 gives "Los 3 platos" and "Solo 1
 * plato". With a quantity of 1 both buttons would be the same, so the caller leaves them out.
 */
const howMany = ({ pick, units }: DishOptions, choose: (units: number) => void) => html`
  <div class="join w-full" role="group" aria-label="Para cuántos platos">
    ${[pick.qty, 1].map(
      count => html`<button
        class="btn join-item flex-1 ${units === count ? 'btn-neutral' : ''}"
        aria-pressed=${units === count}
        @click=${() => choose(count)}
      >${count === 1 ? 'Solo 1 plato' : `Los ${count} platos`}</button>`,
    )}
  </div>`

function optionGroup({ ticked }: DishOptions, { id, nombre, tipo, opciones }: ModifierGroup, change: Change) {
  const places = ticked[id] ?? []
  const toggle = (place: number) =>
    change(({ ticked }) => {
      // This inner `ticked` is the current draft, while the outer one only marks the buttons as
      // drawn. Two quick taps therefore add up.
      const chosen = ticked[id] ?? []
      const others = tipo === 'radio' ? [] : chosen.filter(other => other !== place)
      // With several allowed, [2] becomes [0, 2] after a tap on 0, and [0] after another on 2.
      // With radio, [1] becomes [2] after a tap on 2, and a second tap on 2 empties it. The
      // comparison keeps the order numeric; the default sort would put 10 before 2.
      const now = chosen.includes(place) ? others : [...others, place].sort((a, b) => a - b)
      return { ticked: { ...ticked, [id]: now } }
    })
  return html`<fieldset class="grid grid-cols-2 gap-2">
    <legend class="mb-2 font-semibold">
      ${nombre} <small class="font-normal opacity-70">— ${tipo === 'radio' ? 'Elige uno' : 'Puedes elegir varios'}</small>
    </legend>
    ${opciones.map(
      (option, place) => html`<button
        class="btn h-auto min-h-12 justify-between border-2 py-1 text-left leading-tight font-medium ${places.includes(place) ? 'border-primary bg-primary/10' : 'bg-base-100'}"
        aria-pressed=${places.includes(place)}
        data-every-tap
        @click=${() => toggle(place)}
      >
        <span class="min-w-0 break-words">${option.nombre}</span>
        ${Number(option.precio) ? html`<span class="money text-sm">+${formatPrice(option.precio)}</span>` : nothing}
      </button>`,
    )}
  </fieldset>`
}
