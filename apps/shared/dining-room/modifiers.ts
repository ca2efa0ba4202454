/** The options of a dish, chosen before it goes into the cart or into a set menu. */
import { html, nothing } from 'lit-html'
import { firstOptions, isOneOf, keptOption } from '../../../domain/options.ts'
import type { ChosenOption, KeptOption } from '../../../domain/orders/order-line.ts'
import { formatPrice } from '../currency.ts'
import { choices, type Form, longText, newForm, openForm } from '../kit/index.ts'
import type { ModifierGroup, Product } from './records.ts'

/** Returns the options in the order of the sheet, and nothing when the person leaves it. */
export const openModifierSheet = async (
  dish: Pick<Product, 'nombre'>,
  groups: ModifierGroup[],
  { inMenu = false } = {},
) => (await askWishes(dish, groups, { withNote: false, inMenu }))?.options

interface Sheet {
  withNote?: boolean
  /** In a set menu options cost nothing. */
  inMenu?: boolean
  /** What it begins with. Where one has to be chosen of a group and none is, the person must choose. */
  begin?: { options: KeptOption[]; note: string }
  /** What the customer had the last time. */
  before?: string
}

/** The options, and a note for the kitchen. */
export async function askWishes(
  dish: Pick<Product, 'nombre'>,
  groups: ModifierGroup[],
  {
    withNote = true,
    inMenu = false,
    begin = { options: firstOptions(groups), note: '' },
    before = '',
  }: Sheet = {},
) {
  const form = newForm<Wishes>('options', { ...ticked(groups, begin.options), note: begin.note })
  const isConfirmed = await openForm(form, {
    title: dish.nombre || 'Personalizar',
    button: 'Añadir',
    fields: () => html`
      ${before ? html`<p class="rounded-field bg-warning/20 p-3 wrap-anywhere">La última vez: <b>${before}</b></p>` : nothing}
      ${groups.map(group => optionField(form, group, isOneOf(group) ? '(elige 1)' : '(varios)', inMenu))}
      ${
        withNote
          ? longText(form, 'note', {
              label: 'Nota para el plato (opcional)',
              placeholder: 'Ej: sin cebolla, poco hecho...',
              most: 240,
            })
          : nothing
      }`,
  })
  return isConfirmed && { options: chosenOf(groups, form.values), note: form.values.note.trim() }
}

/** Fields for wishes about a dish of a set menu; `isFixed` says that it offers no options. */
export const menuDishFields = (form: Form<Wishes>, groups: ModifierGroup[], isFixed = !groups.length) => html`
  ${groups.map(group => optionField(form, group, isOneOf(group) ? '— Elige uno' : '— Puedes elegir varios', true))}
  ${
    isFixed
      ? html`<p class="text-sm opacity-70">
          Este plato no tiene modificadores configurados. Usa la nota libre para cualquier indicación a cocina.
        </p>`
      : nothing
  }
  ${longText(form, 'note', {
    label: 'Nota para cocina',
    placeholder: 'Ej: sin salsa, sin guisantes, alérgico a frutos secos...',
    most: 300,
  })}`

// ---------------------------------------------------------------- in a form

export interface Wishes {
  note: string
  /** The places of the ticked options, by group; one place where one must be chosen. */
  [group: string]: string | string[]
}

function optionField(form: Form<Wishes>, group: ModifierGroup, howMany: string, inMenu: boolean) {
  const { id, nombre, opciones } = group
  const words = opciones.map((option, place) => [
    place,
    html`<span class="min-w-0 break-words">${option.nombre}</span>
      ${Number(option.precio) && !inMenu ? html`<span class="money text-sm">+${formatPrice(option.precio)}</span>` : nothing}`,
  ])
  return choices(form, id, {
    label: `${nombre} ${howMany}`,
    options: Object.fromEntries(words),
    required: isOneOf(group) && !form.values[id] ? 'Elige una opción.' : undefined,
    even: true,
  })
}

/** Where these options stand by now: the office may have changed their groups since they were chosen. */
export const ticked = (groups: ModifierGroup[], options: ChosenOption[]) =>
  Object.fromEntries(
    groups.map(group => {
      const names = options.flatMap(({ grupo, opcion, nombre = opcion }) =>
        grupo === group.id && nombre ? nombre.toLowerCase() : [],
      )
      const places = group.opciones.flatMap(({ nombre }, place) =>
        names.includes(nombre.toLowerCase()) ? String(place) : [],
      )
      return [group.id, isOneOf(group) ? (places[0] ?? '') : places]
    }),
  )

/** The ticked options, in the order of the sheet. */
export const chosenOf = (groups: ModifierGroup[], places: Pick<Wishes, string>): KeptOption[] =>
  groups.flatMap(({ id, opciones }) =>
    opciones
      .filter((_option, place) => [places[id]].flat().includes(String(place)))
      .map(option => keptOption(id, option)),
  )
