/** Third step: how many come, and what they wish. */
import { html, nothing } from 'lit-html'
import { largestParty, partyOf } from '../../domain/bookings.ts'
import { redraw } from '../shared/draw.ts'
import { phoneLink } from './card.ts'
import { checkAvailability } from './data.ts'
import { page, type Restaurant } from './state.ts'
import { stepView } from './step.ts'
import { goStep } from './steps.ts'

/**
 * The list of party sizes runs from 1 to largestParty(). Nothing here can hold the guest up, so
 * isReady is simply true: pax starts at 2, and zone, allergies and notes may stay empty.
 */
export const details = (restaurant: Restaurant) =>
  stepView(3, {
    title: 'Detalles',
    subtitle: 'Comensales y preferencias',
    content: html`
      <div class="grid grid-cols-[5fr_6fr] gap-3">
        ${choice('Comensales *', {
          options: Array.from({ length: largestParty(restaurant) }, (_, i) => [
            String(i + 1),
            partyOf(i + 1),
          ]),
          chosen: String(page.guest.pax),
          choose: value => {
            page.guest.pax = Number(value)
            checkAvailability()
          },
        })}
        ${choice('Zona', {
          options: [['', 'Sin preferencia'], ...restaurant.salones.map(name => [name, name])],
          chosen: page.guest.zone,
          choose: value => {
            page.guest.zone = value
          },
        })}
      </div>
      ${wish('allergies', 'Alergias o intolerancias', 'Ej: celiaco, alergia a frutos secos...')}
      ${wish('notes', 'Notas (celebraciones, peticiones...)', 'Ej: cumpleaños, mesa tranquila...')}
      <div aria-live="polite">${availability(restaurant)}</div>`,
    next: 'Ver resumen →',
    isReady: true,
    go: () => goStep(4),
  })

interface Choice {
  /**
   * Pairs of value and text: ['', 'Sin preferencia'] shows the words and stores an empty zone.
   */
  options: string[][]
  /**
   * Compared with === against the option values, which are strings. That is why pax goes in as
   * String(2) and comes back through Number().
   */
  chosen: string
  /**
   * Needs no redraw of its own, because the change handler draws right after calling it.
   */
  choose: (value: string) => void
}

const choice = (label: string, { options, chosen, choose }: Choice) => html`
  <label class="grid min-w-0 gap-1.5">
    <span class="text-sm font-medium">${label}</span>
    <select
      class="select h-12 w-full text-base"
      @change=${({ target }: Event) => {
        choose((target as HTMLSelectElement).value)
        redraw()
      }}
    >
      ${options.map(([value, text]) => html`<option value=${value} ?selected=${value === chosen}>${text}</option>`)}
    </select>
  </label>`

/**
 * Typing stores the text without a redraw. Nothing on this step depends on it, and the summary
 * reads it when goStep(4) draws the page.
 */
const wish = (name: 'allergies' | 'notes', label: string, placeholder: string) => html`
  <label class="grid gap-1.5">
    <span class="text-sm font-medium">${label}</span>
    <textarea
      class="textarea min-h-0 w-full text-base"
      rows="2"
      maxlength="400"
      placeholder=${placeholder}
      .value=${page.guest[name]}
      @input=${({ target }: Event) => {
        page.guest[name] = (target as HTMLTextAreaElement).value
      }}
    ></textarea>
  </label>`

// ---------------------------------------------------------------- how many tables look free

function availability({ telefono, ...restaurant }: Restaurant) {
  // Three states: null shows nothing, 'asking' shows the waiting line, and an object holds the
  // counts.
  const { tables } = page
  if (!tables) return nothing
  if (tables === 'asking') return html`<p class="text-sm opacity-75">Comprobando disponibilidad...</p>`
  // The size list ends at this number, so the advice to call appears with its last entry. If most
  // is 8, a party of 7 sees no advice and a party of 8 reads "8+". The comparison is made at each
  // draw and does not depend on the counts beyond their being there.
  const most = largestParty(restaurant)
  return html`<div class="grid gap-2 rounded-field bg-base-200 p-3 text-sm">
    ${tables.libres ? freeTables(tables) : noTables(telefono)}
    ${
      page.guest.pax >= most
        ? html`<p>⚠️ Grupos de ${most}+ personas: recomendamos llamar${telefono ? html` al ${phoneLink(telefono)}` : ''}</p>`
        : nothing
    }
  </div>`
}

/**
 * Without a telephone number the sentence ends after the advice to try another time.
 */
const noTables = (telefono: string) => html`
  <p class="font-medium">❌ Sin disponibilidad para esta fecha y hora</p>
  <p>Prueba otro horario${telefono ? html` o llamanos al ${phoneLink(telefono)}` : ''}</p>`

/**
 * Called just when libres is not 0, and total is not 0 either, because checkAvailability() turns
 * such an answer into null.
 */
function freeTables({ libres, total }: { libres: number; total: number }) {
  // 3 free of 12 give 25, which is amber; 7 of 12 give 58, green; 2 of 12 give 17, red. The limits
  // themselves fall to the lower colour: exactly 50 is amber and exactly 20 is red. The same
  // number sets the width of the bar.
  const share = Math.round((libres / total) * 100)
  const colour = share > 50 ? 'bg-success' : share > 20 ? 'bg-warning' : 'bg-error'
  return html`<p class="font-medium">✅ ${libres} de ${total} mesas disponibles</p>
    <div class="h-1.5 overflow-hidden rounded-full bg-base-300"><div class="h-full ${colour}" style="width: ${share}%"></div></div>`
}
