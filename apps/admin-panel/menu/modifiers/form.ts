/** The form of a group of options, new or known. */
import { html, nothing } from 'lit-html'
import { namedForKitchen, optionsAfterBoth } from '../../../../domain/orders/modifiers.ts'
import { changeRow } from '../../../shared/backend/change-row.ts'
import { currency, formatPriceNum } from '../../../shared/currency.ts'
import { icon, iconButton } from '../../../shared/icon.ts'
import { note, tie } from '../../../shared/kit/fields.ts'
import {
  amountIn,
  change,
  choice,
  type Form,
  newForm,
  numberIn,
  openForm,
  saveRow,
  text,
} from '../../../shared/kit/index.ts'
import type { ModifierGroup } from '../../catalogue.ts'
import { page } from '../../state.ts'

/**
 * The type of the form is taken from this object, so the empty list needs its element type spelled
 * out. `precio` is text here, just as it was typed, and becomes an amount in `read` when the form
 * is saved.
 */
const blank = { nombre: '', tipo: 'radio', opciones: [] as { nombre: string; precio: string }[] }
type GroupForm = Form<typeof blank>

/** True when the list is to be read anew: also after a refusal, as others may have changed or deleted the group. */
export async function openGroup(group?: ModifierGroup) {
  // whatever is not "radio" lets any number be chosen
  const tipo = group && (group.tipo === 'radio' ? 'radio' : 'checkbox')
  // Without a group the third argument is undefined and the form starts from `blank`. A known
  // group has its type narrowed to the two choices and its prices turned into text first.
  const form = newForm('mod', blank, group && { ...group, tipo, opciones: asTyped(group) })
  const stored = await openForm(form, {
    title: 'Grupo Modificador',
    fields: () => [
      text(form, 'nombre', {
        label: 'Nombre del Grupo',
        required: 'El nombre del grupo es obligatorio.',
        placeholder: 'Punto de la carne, Extras...',
        capitals: 'sentences',
      }),
      choice(form, 'tipo', {
        label: 'Tipo de Seleccion',
        options: { radio: 'Una opcion (radio)', checkbox: 'Multiple opcion (checkbox)' },
      }),
      optionList(form),
    ],
    save: () => save(form, group),
  })
  // A form closed without storing gives false, unless a refusal was left on it.
  return stored || Boolean(form.refusal)
}

/**
 * A price of 0 or null becomes an empty field, in which the placeholder shows the zero.
 */
const asTyped = ({ opciones }: ModifierGroup) =>
  opciones.map(({ nombre, precio }) => ({
    nombre,
    precio: precio ? formatPriceNum(precio) : '',
  }))

/** Lines without a name are none. */
const read = ({ values }: GroupForm) =>
  values.opciones
    .filter(({ nombre }) => nombre.trim())
    .map(({ nombre, precio }) => ({ nombre, precio: amountIn(precio) }))

/**
 * A new group is stored whole under the id of the form. A known one is merged into the row as it
 * stands by now, so that what others have stored since the form was opened is kept.
 */
function save(form: GroupForm, group?: ModifierGroup) {
  const opciones = read(form)
  const { tipo } = form.values
  const nombre = form.values.nombre.trim()
  if (!group)
    return saveRow('modificadores', undefined, {
      id: form.id,
      local_id: page.adminLocalId,
      nombre,
      tipo,
      opciones: namedForKitchen(nombre, opciones),
    })
  return changeRow('modificadores', group.id, stored => {
    // All three lists are named with the same group name before they are compared, or a mere
    // renaming would look like a change of every option. If the name was left at "Extras" here
    // while a colleague stored "Extras pizza", "Extras pizza" counts for all three; a name typed
    // here wins over both.
    const named = (options: typeof group.opciones) =>
      namedForKitchen(nombre === group.nombre ? stored.nombre : nombre, options)
    // Name and type are sent only if they differ from the group that was opened, while the options
    // are always sent, as a merge of the opened, the typed and the stored list.
    return {
      ...(nombre !== group.nombre && { nombre }),
      ...(tipo !== group.tipo && { tipo }),
      opciones: optionsAfterBoth(named(group.opciones), named(opciones), named(stored.opciones)),
    }
  })
}

// ---------------------------------------------------------------- the options

function optionList(form: GroupForm) {
  // This list is for drawing only. The handlers go through `set`, which reads the values again at
  // each key.
  const { opciones } = form.values
  /** What stands there by now: a slow device hears several keys before it draws again. */
  const set = (next: (typed: typeof opciones) => typeof opciones) =>
    change(form, 'opciones', next(form.values.opciones))
  // `check` reads `form.values` when it is called and not when the form was drawn, so it judges
  // the latest text.
  const { id, wrong } = tie(form, 'opciones', {
    label: 'Opciones',
    check: () =>
      form.values.opciones.some(hasWrongPrice) ? 'Escribe el precio con cifras, como 1,50.' : undefined,
  })
  // `with` gives a new list with one line replaced, and the list drawn before stays as it was.
  // `place` is the position that the line had when it was drawn.
  const write =
    (place: number, field: 'nombre' | 'precio') =>
    ({ target }: Event) =>
      set(typed => typed.with(place, { ...typed[place], [field]: (target as HTMLInputElement).value }))
  // A line just added can take the focus only once it is drawn, so this waits for the next frame.
  // The selector finds the first input of the last line, which is its name and not its price.
  const typeLast = ({ target }: Event) => {
    const list = (target as Element).closest('fieldset')
    requestAnimationFrame(() => list?.querySelector<HTMLElement>('li:last-child input')?.focus())
  }
  // The line must be in the values before the focus is asked for, hence this order.
  const add = (event: Event) => {
    set(typed => [...typed, { nombre: '', precio: '' }])
    typeLast(event)
  }
  /** Options are typed one after the other. */
  const goOn = (event: KeyboardEvent) => {
    // An Enter that merely confirms a composed character does not count, and on the delete button
    // Enter keeps its usual effect.
    const isDone = event.key === 'Enter' && !event.isComposing && (event.target as Element).matches('input')
    // A new line is added only if the last one has a name; otherwise the focus goes to that empty
    // line. With "Poco hecha" and an empty line below it, Enter leads to the empty line and no
    // third one appears.
    if (isDone) (form.values.opciones.at(-1)?.nombre.trim() ? add : typeLast)(event)
  }
  return html`<fieldset class="grid gap-2" aria-describedby=${wrong ? `${id}-note` : nothing}>
    <legend class="mb-1.5 text-sm font-medium">Opciones</legend>
    ${opciones.length ? nothing : html`<p class="opacity-75">Sin opciones. Pulsa "+ Añadir" para empezar.</p>`}
    <ul class="grid gap-2" @keydown=${goOn}>
      ${opciones.map(
        (option, place) => html`<li class="flex items-center gap-2">
          <input
            class="input min-w-0 flex-1 text-base"
            placeholder="Nombre opcion"
            aria-label="Nombre de la opción ${place + 1}"
            autocomplete="off"
            .value=${option.nombre}
            @input=${write(place, 'nombre')}
          />
          <label class="input w-26 shrink-0 text-base ${wrong && hasWrongPrice(option) ? 'input-error' : ''}">
            <input
              class="min-w-0 text-right"
              placeholder=${formatPriceNum(0)}
              aria-label="Precio de la opción ${place + 1}"
              aria-invalid=${Boolean(wrong && hasWrongPrice(option))}
              inputmode="decimal"
              autocomplete="off"
              .value=${option.precio}
              @input=${write(place, 'precio')}
            />
            ${currency().symbol}
          </label>
          ${iconButton('delete', `Quitar la opción ${place + 1}`, () => set(typed => typed.toSpliced(place, 1)), '-mx-1')}
        </li>`,
      )}
    </ul>
    ${note(id, wrong)}
    <button class="btn justify-self-start" type="button" @click=${add}>${icon('add')} Añadir</button>
  </fieldset>`
}

/**
 * Written as "not at least 0" so that NaN counts as wrong too: 0 and 1.5 pass, -1 and NaN do not.
 * `precio < 0` would let NaN through.
 */
const hasWrongPrice = ({ precio }: { precio: string }) => !(numberIn(precio) >= 0)
