/** Services: what the restaurant sells and how, the hours of each service, and the days on which it is closed. */
import { html, nothing } from 'lit-html'
import { type Services, servicesOf, withServices } from '../../../domain/restaurant-services.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { newForm, numberField, text, toggle } from '../../shared/kit/index.ts'
import { pageForm, savePageForm } from '../../shared/kit/page-form.ts'
import { type Restaurant, restaurant } from '../restaurant.ts'
import { webOrdersNote } from '../web-orders-note.ts'
import { weekEditor } from '../week-editor.ts'
import { closedDays, openDiaCerradoForm } from './closed-days.ts'
import { changeHours } from './promised.ts'

/**
 * Edits the services, their hours and the closed days as a single form with a single save.
 * `serviceTab` fills it through `servicesOf` and stacks the cards, each of which draws its part of
 * the same values. On saving, `withServices` turns the typed part into changes of the row, and
 * `changeHours` asks first if bookings or orders would find the restaurant closed. The weeks fold
 * away under a note on which hours count, and that note follows the stored row, not the form.
 */
const form = newForm<Services>(
  'service',
  servicesOf({
    horarios: {},
    config_servicio: {},
    horarios_servicios: {},
    dias_cerrados: [],
    tiempo_preparacion_min: 15,
    reparto_activo: null,
  }),
)

/**
 * The inner function may run more than once, for the preview and for the store, so it must only
 * compute changes from the row it gets.
 */
const saveConfigServicio = () =>
  savePageForm(
    form,
    typed => changeHours(row => withServices(row, typed)),
    'Configuración de servicio guardada ✓',
  )

// The dialog for a closed day is bound to this form here, so whoever calls the published handler
// need not know the form.
publish({ saveConfigServicio, openDiaCerradoForm: () => openDiaCerradoForm(form) })

/**
 * The form itself is a plain grid, because the sections bring their own card look.
 */
export const serviceTab = (row: Restaurant) =>
  pageForm(form, {
    stored: servicesOf(row),
    save: saveConfigServicio,
    button: 'Guardar Servicio',
    look: 'grid gap-4',
    // A function, so that the sections can be drawn anew from the current values of the form. The
    // closed days stand between the general cards and the two weeks for orders; the week for
    // bookings is inside its own card.
    fields: () => [
      webOrdersNote(row),
      kinds(),
      bookings(),
      kitchen(),
      closedDays(form),
      hours('llevar', 'Horario Para Llevar', 'Dias y horas en que aceptas pedidos para recoger'),
      hours('domicilio', 'Horario Domicilio / Reparto', 'Dias y horas en que aceptas pedidos a domicilio'),
    ],
  })

/**
 * Its padding `p-5` is what the negative margins in `bookings` cancel, so the two have to change
 * together.
 */
const card = 'card gap-4 bg-base-100 p-5'

const kinds = () => html`
  <section class=${card}>
    <div>
      <h2 class="text-lg font-semibold">Tipos de Servicio</h2>
      <p class="opacity-75">Activa los modos de venta que ofreces.</p>
    </div>
    ${toggle(form, 'salon', {
      label: 'Salon / Mesa',
      hint: 'Pedidos en mesa con QR o camarero. Las mesas y aforo se gestionan en Plano de mesas.',
    })}
    ${toggle(form, 'takeaway', { label: 'Para Llevar (Take Away)', hint: 'Recogida en mostrador' })}
    ${toggle(form, 'delivery', {
      label: 'Delivery / Domicilio',
      hint: 'Reparto a domicilio propio. Tarifas, mínimos y radios se configuran por zona.',
    })}
    <div class="grid gap-3 rounded-field bg-base-200 p-4">
      <p class="text-sm">
        El cliente verá dos opciones al hacer el pedido: <b>Lo antes posible</b> (cocina lo prepara ya) o
        <b>Programar pedido</b> (elige día y hora dentro de tu horario). Si apagas uno de los dos
        servicios, tu web deja de aceptar esos pedidos; la caja puede seguir apuntándolos.
      </p>
      <a class="btn justify-self-start bg-base-100" href="#delivery-config/zonas">Configurar zonas de reparto →</a>
    </div>
  </section>`

/**
 * The week is the last thing in this card. Its margins `-mx-5 -mb-5` undo the padding of the card,
 * so the dividing line runs from edge to edge and the fold reaches the bottom.
 */
const bookings = () => html`
  <section class=${card}>
    ${toggle(form, 'reservas', { label: 'Reservas Online', hint: 'Formulario publico de reservas' })}
    <div class="grid gap-4 sm:grid-cols-2">
      ${numberField(form, 'max_pax_reserva', {
        label: 'Max. comensales por reserva online',
        least: 1,
        most: 50,
        whole: true,
        atOnce: false,
      })}
      ${numberField(form, 'duracion_reserva', {
        label: 'Duracion media reserva (min)',
        least: 30,
        most: 300,
        whole: true,
      })}
    </div>
    ${week(
      'reservas',
      html`<h3 class="font-semibold">Horario de Reservas</h3>
        <p class="text-sm opacity-75">La última hora que se ofrece es media hora antes del final de cada turno.</p>`,
      '-mx-5 -mb-5 border-t border-base-300',
    )}
  </section>`

/**
 * From the `sm` width on, the text takes the free space and the field a fixed 9rem;
 * `minmax(0,1fr)` lets the text shrink instead of pushing the field out.
 */
const kitchen = () => html`
  <section class="${card} sm:grid sm:grid-cols-[minmax(0,1fr)_9rem] sm:items-center sm:gap-8">
    <div>
      <h2 class="text-lg font-semibold">Tiempo de preparación</h2>
      <p class="max-w-prose text-sm opacity-75">
        Minutos antes de la entrega/recogida en que el pedido salta automáticamente a cocina (KDS).
      </p>
    </div>
    ${text(form, 'tiempo_preparacion_min', { label: 'Minutos', keyboard: 'numeric' })}
  </section>`

/**
 * The heading goes into the part that stays visible while the week is folded. Bookings are not
 * among the services here, as their week has no card of its own.
 */
const hours = (service: 'llevar' | 'domicilio', title: string, line: string) =>
  week(
    service,
    html`<h2 class="text-lg font-semibold">${title}</h2>
      <p class="opacity-75">${line}</p>`,
    'card bg-base-100',
  )

/**
 * Takes a template as well as plain text, since one of the notes contains a link.
 */
const hint = (words: unknown) =>
  html`<p class="mt-1 text-sm">${icon('info', 'align-middle text-info')} ${words}</p>`

/** The delivery's own hours go before those of the services, and where there are none those of the restaurant count. */
function whatCounts(service: 'reservas' | 'llevar' | 'domicilio') {
  // Checked first, because the delivery's own hours win even where the service has a week of its
  // own: with both stored, `domicilio` still shows this note. Bookings skip it.
  if (service !== 'reservas' && restaurant.row?.horario_reparto)
    return hint(html`Tu web ofrece las horas de
      <a class="link" href="#delivery-config/horario">Llevar y Reparto</a>. De aquí solo cuentan los días cerrados.`)
  // Stored hours of the service need no note. Hours that are typed but not yet saved do not count
  // here, so the note below stays until the save.
  if (restaurant.row?.horarios_servicios[service]) return nothing
  return hint('Vale el horario del restaurante, mientras no pongas otro aquí.')
}

/** Set once, and long: it opens with a tap. What has to be known of it is said also while it is closed. */
const week = (service: 'reservas' | 'llevar' | 'domicilio', title: unknown, look: string) => html`
  <details class="group ${look}">
    <summary class="flex min-h-14 cursor-pointer list-none items-center gap-3 px-5 py-4">
      <div class="min-w-0 flex-1">
        ${title} ${whatCounts(service)}
      </div>
      ${icon('expand_more', 'transition-transform group-open:rotate-180')}
    </summary>
    <div class="px-5 pb-5">${weekEditor(form, service, { second: 'T2' })}</div>
  </details>`
