/** The form of a station, new or known. */
import { html, nothing } from 'lit-html'
import {
  choice,
  choices,
  explained,
  type Form,
  newForm,
  openForm,
  saveRow,
  text,
  toggle,
} from '../../shared/kit/index.ts'
import { askForPrinter } from '../../shared/printer.ts'
import { categories, stations } from '../catalogue.ts'
import { colourField } from '../colour-field.ts'
import { page } from '../state.ts'

/**
 * The values a new station starts with. Form<typeof blank> also takes its field names and types
 * from here, so a field of the form needs its entry in this object. ePOS starts on while the
 * printer itself is off: whoever switches the printer on finds that mode already chosen.
 */
const blank = {
  nombre: '',
  icono: 'local_fire_department',
  color: '#f97316',
  modo_flujo: 'two_tap',
  categorias_asignadas: [] as string[],
  impresora_activa: false,
  impresora_ip: '',
  impresora_epos: true,
  imprimir_ticket_plato: true,
}

export async function openStationModal(id?: string) {
  // The rows may not have been read yet. The lookup then gives undefined, just as it does when no
  // id is passed.
  const station = stations.rows?.find(one => one.id === id)
  // An id that is not among the rows opens nothing. Going on would show the blank form, and an
  // edit would end as a second station.
  if (id && !station) return
  // A stored row is put into the form's terms first. Any flow other than 'one_tap' becomes
  // 'two_tap'. A row with an address shows its printer as on even if impresora_activa is false. A
  // stored impresora_epos of false is kept only beside an address; without one the switch starts
  // on, as for a new station.
  const form = newForm(
    'station',
    blank,
    station && {
      ...station,
      // those that have been deleted cannot be seen, nor taken away
      categorias_asignadas: station.categorias_asignadas.filter(isThere),
      modo_flujo: station.modo_flujo === 'one_tap' ? 'one_tap' : 'two_tap',
      // tickets go by the address alone
      impresora_activa: station.impresora_activa || Boolean(station.impresora_ip),
      impresora_epos: station.impresora_epos || !station.impresora_ip,
    },
  )
  const stored = await openForm(form, {
    title: station ? 'Editar Estación' : 'Nueva Estación',
    button: 'Guardar Estación',
    size: 'large',
    // Passed as a function because the fields depend on the current values: the printer's address
    // comes and goes with its switch.
    fields: () => fields(form),
    // The form's values are spread first so that the entries after them win. The address is
    // emptied when the printer is off: the form reads any stored address as an active printer, so
    // one left behind would switch it on again at the next opening.
    save: () =>
      saveRow('kds_stations', station, {
        ...form.values,
        id: form.id,
        local_id: page.adminLocalId,
        categorias_asignadas: inTheirOrder(form),
        impresora_ip: form.values.impresora_activa ? form.values.impresora_ip : '',
      }),
  })
  // The list is read again after a refusal too, not only after a save. Closing the form with
  // neither leaves it as it is.
  if (stored || form.refusal) stations.load()
  if (stored && form.values.impresora_activa) askForPrinter(form.values.impresora_ip)
}

/**
 * While the categories are unread, every id counts as there. Otherwise a form opened early would
 * drop all assigned categories, and saving it would store that loss.
 */
const isThere = (id: string) => !categories.rows || categories.rows.some(category => category.id === id)

/** Categories that the station had stay where they were; new ones follow. */
function inTheirOrder({ first, values }: Form<typeof blank>) {
  const chosen = values.categorias_asignadas
  // The assignment the form was opened with, from which ids of deleted categories have already
  // been filtered.
  const before = first.categorias_asignadas
  // With [a, b, c] before and [d, c, a] chosen, the first part gives [a, c] and the second [d], so
  // [a, c, d] is stored.
  return [...before.filter(id => chosen.includes(id)), ...chosen.filter(id => !before.includes(id))]
}

/**
 * Draws from the values and categories as they are at the call. Categories that are unread and a
 * restaurant that has none lead to the same note, since rows?.length is falsy for both.
 */
const fields = (form: Form<typeof blank>) => html`
  ${text(form, 'nombre', {
    label: 'Nombre de la Estación',
    placeholder: 'Ej: Cocina Caliente, Barra...',
    capitals: 'words',
    required: 'El nombre es obligatorio.',
    most: 60,
  })}
  <div class="grid grid-cols-2 gap-4">
    ${choice(form, 'icono', {
      label: 'Icono',
      options: {
        local_fire_department: '🔥 Fuego/Caliente',
        ac_unit: '❄️ Frío',
        local_bar: '🍹 Bebidas',
        restaurant: '🍜 General',
        bakery_dining: '🍰 Postres',
        soup_kitchen: '🥣 Sopas/Entrantes',
      },
    })}
    ${colourField(form, 'color', 'Color')}
  </div>
  ${choices(form, 'modo_flujo', {
    label: 'Modo de Flujo (Pasos)',
    even: true,
    options: {
      two_tap: explained('2 Pasos (Estandar)', 'Cocinando → En Pase → Servido'),
      one_tap: explained('1 Paso (Directo)', 'Sin toque en KDS → Solo servido por camarero'),
    },
  })}
  ${
    categories.rows?.length
      ? choices(form, 'categorias_asignadas', {
          label: 'Categorías Asignadas',
          hint: 'Sin ninguna es una estación general.',
          options: Object.fromEntries(categories.rows.map(({ id, nombre }) => [id, nombre])),
        })
      : html`<p class="opacity-75">Configura categorías primero en la sección Carta</p>`
  }
  <fieldset class="grid gap-3 rounded-box bg-base-200 p-4">
    <legend class="float-left font-semibold">Conector de Impresion</legend>
    ${toggle(form, 'impresora_activa', {
      label: 'Activar Impresora',
      hint: 'Imprimir comandas automaticamente',
    })}
    ${form.values.impresora_activa ? printerFields(form) : nothing}
    ${toggle(form, 'imprimir_ticket_plato', {
      label: 'Papeleta de Pase (Pass Ticket)',
      hint: `Imprimir al marcar plato en KDS${form.values.impresora_activa ? '' : '. Sale por la impresora general de cocina, si la hay.'}`,
    })}
  </fieldset>`

/**
 * Drawn only while the printer is switched on, so the required address stands in the way of no
 * station without a printer.
 */
const printerFields = (form: Form<typeof blank>) => html`
  ${text(form, 'impresora_ip', {
    label: 'IP / Nombre de Impresora',
    placeholder: '192.168.1.10X o USB-Name',
    capitals: 'none',
    required: 'Escribe la dirección de la impresora.',
    most: 100,
  })}
  ${toggle(form, 'impresora_epos', {
    label: 'Modo ePOS Directo',
    hint: form.values.impresora_epos
      ? 'Optimizado para EPSON/Star'
      : 'Optimizado para EPSON/Star. Sin este modo los tickets no salen por esta impresora.',
  })}`
