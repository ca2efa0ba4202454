/** The dishes that the assistant likes to recommend: chosen ones first, the others by their name. */
import { html } from 'lit-html'
import { fold } from '../../../domain/fold.ts'
import { change, searchField } from '../../shared/kit/index.ts'
import { products } from '../catalogue.ts'
import { form } from './settings.ts'

/**
 * Limits only the dishes that are not chosen; the chosen ones are all offered. With 30 others that
 * match, 12 get a button and the line below speaks of 18 more.
 */
const shown = 12
const wanted = { search: '' }

function toggle(id: string) {
  const chosen = form.values.priority_ids
  // Passes a new array instead of altering the one in the form. A dish that is added goes to the
  // end of the ids, though its button keeps the place that it has in `products`.
  change(form, 'priority_ids', chosen.includes(id) ? chosen.filter(one => one !== id) : [...chosen, id])
}

export function favourites() {
  const chosen = form.values.priority_ids
  const dishes = products.rows?.filter(({ activo }) => activo) ?? []
  const others = dishes.filter(
    ({ id, nombre }) => !chosen.includes(id) && fold(nombre).includes(fold(wanted.search.trim())),
  )
  // Both halves come from the active dishes, so a chosen dish that is inactive has no button here,
  // yet its id stays in `priority_ids`.
  const offered = [...dishes.filter(({ id }) => chosen.includes(id)), ...others.slice(0, shown)]
  return html`<fieldset class="grid gap-2">
    <legend class="mb-1.5 text-sm font-medium">Platos prioritarios</legend>
    ${searchField(wanted, 'Buscar plato...', { look: 'w-full' })}
    <div class="flex flex-wrap gap-2">
      ${offered.map(
        ({ id, nombre }) => html`<button
          class="btn h-auto min-h-11 max-w-full rounded-full py-1 font-normal
            ${chosen.includes(id) ? 'border-primary bg-primary/10' : 'border-base-300 bg-base-100'}"
          type="button"
          aria-pressed=${chosen.includes(id)}
          @click=${() => toggle(id)}
        >${nombre}</button>`,
      )}
    </div>
    <p class="text-sm opacity-75">
      ${others.length > shown ? `Y ${others.length - shown} platos más: búscalos por su nombre.` : 'El asistente los recomienda primero.'}
    </p>
  </fieldset>`
}
