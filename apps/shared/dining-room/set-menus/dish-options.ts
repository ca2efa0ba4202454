/** Options and a note for the kitchen, for one chosen dish or for some of its units. */
import { html, nothing } from 'lit-html'
import { optionInMenu } from '../../../../domain/options.ts'
import {
  customizePick,
  type DishPick,
  dishOfPick,
  picksOf,
  splitPick,
} from '../../../../domain/set-menus/index.ts'
import { change, type Form, newForm, openForm } from '../../kit/index.ts'
import { chosenOf, menuDishFields, ticked, type Wishes } from '../modifiers.ts'
import type { ModifierGroup } from '../records.ts'
import { optionsOf } from '../restaurant.ts'
import { newKey, productOf } from './menus.ts'
import { changeRun, menuRun } from './run.ts'

/**
 * Kept as text because the buttons compare and set it as such; it becomes a number only when the
 * form is confirmed.
 */
interface UnitWishes extends Wishes {
  /** How many of the chosen units they are for. */
  units: string
}

/**
 * Looks in the run as it is now, and gives undefined when there is no run or the pick is no longer
 * in that course.
 */
const pickWith = (courseId: string, pickId: string) => {
  const run = menuRun()
  return run && picksOf(run.composition, courseId).find(({ id }) => id === pickId)
}

export async function openDishOptions(courseId: string, pickId: string) {
  const run = menuRun()
  const pick = pickWith(courseId, pickId)
  if (!run || !pick) return
  // what was taken with a product of a choice is chosen there
  const groups = pick._selectableParent ? [] : optionsOf(productOf(dishOfPick(run.composition, pick)))
  // The form starts from what the pick already has, and for all of its units. Cancelling changes
  // nothing, so a dish that was added before the form opened stays chosen.
  const form = newForm<UnitWishes>('dish', {
    ...ticked(groups, pick._modifiers_flat ?? []),
    note: pick._nota ?? '',
    units: String(pick.qty),
  })
  const isConfirmed = await openForm(form, {
    title: 'Personalizar plato',
    fields: () => fields(form, pick, groups),
  })
  if (!isConfirmed) return
  const whom = { units: Number(form.values.units), key: newKey() }
  // Without groups `_modifiers_flat` is left out of the wishes altogether. With groups it is
  // always there, even as an empty list, so that unticking everything is passed on too.
  const wishes = {
    _nota: form.values.note,
    ...(groups.length && { _modifiers_flat: chosenOf(groups, form.values).map(optionInMenu) }),
  }
  changeRun({ composition: customizePick(run.composition, courseId, pickId, wishes, whom) })
}

/** Sets one unit of several apart and asks for its options. */
export function splitDish(courseId: string, pickId: string) {
  const run = menuRun()
  if (!run || (pickWith(courseId, pickId)?.qty ?? 0) < 2) return
  const key = newKey()
  // The split has to be stored before the form opens, because `openDishOptions` looks the new pick
  // up in the run. Its id is put together from the same key: pick "a" with key "k" becomes
  // "a_v_k". With another key nothing would be found and no form would open.
  changeRun({ composition: splitPick(run.composition, courseId, pickId, key) })
  return openDishOptions(courseId, `${pickId}_v_${key}`)
}

const fields = (form: Form<UnitWishes>, pick: DishPick, groups: ModifierGroup[]) => html`
  <p class="font-medium">${pick.nombre}</p>
  ${pick.qty > 1 ? howMany(form, pick.qty) : nothing}
  ${menuDishFields(form, groups, !groups.length && !pick._selectableParent)}`

/**
 * Offers all units or just one: for 3 units, "Los 3 platos" and "Solo 1 plato". It is shown only
 * above one unit, since otherwise both buttons would carry the value '1'.
 */
const howMany = (form: Form<UnitWishes>, all: number) => html`
  <div class="join w-full" role="group" aria-label="Para cuántos platos">
    ${[String(all), '1'].map(
      units => html`<button
        class="btn join-item flex-1 ${form.values.units === units ? 'btn-neutral' : ''}"
        type="button"
        aria-pressed=${form.values.units === units}
        @click=${() => change(form, 'units', units)}
      >${units === '1' ? 'Solo 1 plato' : `Los ${units} platos`}</button>`,
    )}
  </div>`
