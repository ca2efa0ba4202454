/** The hours at which a menu is offered: in the form, and in a few words on its card. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import type { TimeBand } from '../../../../domain/set-menus/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { icon } from '../../../shared/icon.ts'
import { type DraftBand, newBand } from './draft.ts'
import { addButton, edit, type MenuForm, rowButton, rowText } from './row-fields.ts'

/**
 * A day's number is its place here, Sunday being 0, so dias [1, 2] reads "Lun·Mar". Adding or
 * moving an entry would rename days in menus that are already stored.
 */
const days = ['Dom', 'Lun', 'Mar', 'Mié', 'Jue', 'Vie', 'Sáb']
/**
 * The week as it is shown, Monday first, with Sunday (0) at the end. dayChips draws its buttons
 * and rebuilds dias from this list, so the days of an edited band come out in this order too.
 */
const week = [1, 2, 3, 4, 5, 6, 0]

/** "⏰ Lun·Mar 13:00–16:00" */
export const bandInWords = ({ tipo, dias, inicio, fin, fecha_inicio }: TimeBand) =>
  `${tipo === 'fecha' ? `📅 ${fecha_inicio || '?'}` : `⏰ ${dias?.map(day => days[day]).join('·')}`} ${inicio}–${fin}`

/**
 * Blocks are keyed by the band's own id and not by place, so taking one out leaves the fields of
 * the others with their own bands.
 */
export const bandList = (form: MenuForm) => html`
  <div>
    <h4 class="font-medium">⏰ Franjas Horarias</h4>
    <p class="text-sm opacity-75">Cuándo se muestra este menú. Sin franjas = siempre visible.</p>
  </div>
  ${repeat(
    form.values.bands,
    ({ id }) => id,
    band => bandBlock(form, band),
  )}
  ${addButton(
    'Añadir franja horaria',
    edit(() => form.values.bands.push(newBand())),
  )}`

/**
 * The keys are the values that tipo can take, and their order is that of the buttons.
 */
const types = { recurrente: '🔁 Recurrente', fecha: '📅 Fecha especial' }

/**
 * Handlers write straight into the band of the draft. Changing tipo clears neither the days nor
 * the dates, so going back finds them again; bandOf in draft.ts sends only those that belong to
 * the chosen type.
 */
function bandBlock(form: MenuForm, band: DraftBand) {
  // An empty string means that there is nothing to warn of, and the line is left out. It is advice
  // only: nothing here keeps such a band from staying in the draft.
  const never = neverOffered(band)
  return html`<div class="grid gap-3 rounded-box bg-base-200 p-3" role="group" aria-label=${band.nombre || 'Franja'}>
    <div class="flex items-start gap-1">
      ${rowText(form, {
        id: `${band.id}-name`,
        label: 'Nombre de la franja',
        placeholder: 'Nombre (ej: Comidas)',
        look: 'flex-1',
        value: band.nombre,
        typed: text => {
          band.nombre = text
        },
      })}
      ${rowButton(
        'delete',
        'Quitar la franja',
        edit(() => {
          form.values.bands = form.values.bands.filter(one => one !== band)
        }),
      )}
    </div>
    <div class="join" role="group" aria-label="Tipo de franja">
      ${(Object.keys(types) as (keyof typeof types)[]).map(
        tipo => html`<button
          class="btn join-item flex-1 px-2 ${band.tipo === tipo ? 'btn-neutral' : 'bg-base-100'}"
          type="button"
          aria-pressed=${band.tipo === tipo}
          @click=${edit(() => {
            band.tipo = tipo
          })}
        >${types[tipo]}</button>`,
      )}
    </div>
    ${band.tipo === 'fecha' ? nothing : dayChips(band)}
    <div class="grid grid-cols-2 gap-3 sm:grid-cols-4">
      ${band.tipo === 'fecha' ? [moment(band, 'fecha_inicio', 'Desde', 'date'), moment(band, 'fecha_fin', 'Hasta', 'date')] : nothing}
      ${moment(band, 'inicio', 'Hora inicio', 'time')} ${moment(band, 'fin', 'Hora fin', 'time')}
    </div>
    ${never ? html`<p class="flex items-center gap-2 text-sm" role="status">${icon('warning', 'text-warning')} ${never}</p>` : nothing}
  </div>`
}

const dayChips = (band: DraftBand) => html`
  <div class="grid gap-1.5" role="group" aria-label="Días activos">
    <span class="text-sm font-medium" aria-hidden="true">Días activos</span>
    <div class="flex flex-wrap gap-1.5">
      ${week.map(day => {
        const isOn = band.dias.includes(day)
        return html`<button
          class="btn rounded-full px-3.5 ${isOn ? 'btn-primary' : 'bg-base-100 font-normal'}"
          type="button"
          aria-pressed=${isOn}
          @click=${edit(() => {
            band.dias = week.filter(one => (one === day ? !isOn : band.dias.includes(one)))
          })}
        >${days[day]}</button>`
      })}
    </div>
  </div>`

/**
 * Listens to change and redraws after it, so that the warning of neverOffered follows the dates. A
 * cleared field gives an empty string, which bandOf turns into 00:00 or 23:59 for the hours.
 */
const moment = (
  band: DraftBand,
  name: 'inicio' | 'fin' | 'fecha_inicio' | 'fecha_fin',
  label: string,
  type: string,
) => html`
  <label class="grid min-w-0 gap-1.5 text-sm font-medium">
    ${label}
    <input
      class="input w-full text-base font-normal tabular-nums"
      type=${type}
      .value=${band[name]}
      @change=${({ target }: Event) => {
        band[name] = (target as HTMLInputElement).value
        redraw()
      }}
    />
  </label>`

/** Says why nobody would ever see the menu because of this band. */
function neverOffered({ tipo, dias, fecha_inicio, fecha_fin }: DraftBand) {
  // Returns before the dates are looked at: a recurring band may still hold some from when it was
  // a dated one, and they don't count.
  if (tipo === 'recurrente') return dias.length ? '' : 'Sin días, el menú no se muestra en esta franja.'
  if (!fecha_inicio && !fecha_fin) return 'Sin fechas, el menú no se muestra en esta franja.'
  // Date fields give year-month-day text, which sorts as the days do, so comparing strings is
  // enough. The same day at both ends passes, and so does an end without a beginning, as no text
  // is smaller than an empty one.
  return fecha_fin && fecha_fin < fecha_inicio ? 'La franja termina antes de empezar.' : ''
}
