/** The options of one chosen dish. They cost nothing in a set menu. */
import { html } from 'lit-html'
import { isOneOf, keptOption, optionInMenu } from '../../../domain/options.ts'
import type { ChosenOption, KeptOption } from '../../../domain/orders/order-line.ts'
import { dishOfPick, optionGroupsOf, picksOf, withPicks } from '../../../domain/set-menus/index.ts'
import { choices } from '../../shared/kit/fields.ts'
import { type Form, newForm, openForm } from '../../shared/kit/form.ts'
import type { ModifierGroup } from '../state.ts'
import { changeMenus, composing, larder } from './composing.ts'

/** Leaving the dialog keeps the dish as it was. */
export async function openDmPickCustomizer(courseId: string, pickId: string) {
  const menus = composing()
  // Without menus at hand, or when the course holds no pick of this id, nothing opens and nothing
  // changes.
  const pick = menus && picksOf(menus.composition, courseId).find(({ id }) => id === pickId)
  if (!pick) return
  const groups = optionGroupsOf(larder(), dishOfPick(menus.composition, pick)?.producto_id)
  // The groups belong to the product behind the pick, and the options the pick already has start
  // out ticked.
  const options = await askOptions(pick.nombre, groups, pick._modifiers_flat ?? [])
  // Only leaving the sheet gives undefined. An empty list passes this check, so unticking
  // everything is stored as a dish without options.
  if (!options) return
  const _modifiers_flat = options.map(optionInMenu)
  // The picks are read again from the composition handed in, because the one above dates from
  // before the wait. A pick taken out meanwhile matches no id and is not brought back.
  changeMenus(composition =>
    withPicks(
      composition,
      courseId,
      picksOf(composition, courseId).map(one => (one.id === pickId ? { ...one, _modifiers_flat } : one)),
    ),
  )
}

/** Answers what is chosen in the sheet, and nothing when the diner leaves it. */
export async function askOptions(
  title: string,
  groups: ModifierGroup[],
  before: ChosenOption[],
  button?: string,
): Promise<KeptOption[] | undefined> {
  const form = newForm<Ticked>(
    'dish',
    Object.fromEntries(groups.map(group => [group.id, ticked(group, before)])),
  )
  const isChosen = await openForm(form, {
    title,
    button,
    fields: () =>
      html`<p class="text-sm opacity-75">Personalizar plato</p>${groups.map(group => options(form, group))}`,
  })
  if (!isChosen) return
  // A one-of group holds a string and the others a list, and flat() makes both a list: 'Tinto' and
  // ['Tinto'] each become ['Tinto']. The answer follows the order of groups and options, not the
  // order of ticking.
  return groups.flatMap(({ id, opciones }) =>
    opciones
      .filter(({ nombre }) => [form.values[id]].flat().includes(nombre))
      .map(option => keptOption(id, option)),
  )
}

/** The names of the ticked options, by group; one name where one must be chosen. */
type Ticked = Record<string, string | string[]>

/**
 * Group and name must both match, so an option called the same in two groups is ticked only where
 * it was chosen.
 */
function ticked(group: ModifierGroup, options: ChosenOption[]) {
  const isTicked = (name: string) =>
    options.some(({ grupo, opcion }) => grupo === group.id && opcion === name)
  const names = group.opciones.map(({ nombre }) => nombre).filter(isTicked)
  // The empty string stands for no choice yet. It is falsy, which is what makes the field below
  // ask for one.
  return isOneOf(group) ? (names[0] ?? '') : names
}

/**
 * Options are known by name alone, here and when the answer is read, so names must differ within a
 * group.
 */
const options = (form: Form<Ticked>, group: ModifierGroup) =>
  choices(form, group.id, {
    label: `${group.nombre} - ${isOneOf(group) ? 'Elige uno' : 'Puedes elegir varios'}`,
    required: isOneOf(group) && !form.values[group.id] ? 'Elige uno.' : undefined,
    even: true,
    options: Object.fromEntries(
      group.opciones.map(({ nombre }) => [
        nombre,
        html`<span class="min-w-0 wrap-anywhere">${nombre}</span>`,
      ]),
    ),
  })
