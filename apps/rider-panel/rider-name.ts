/** Asks for the name under which this phone's rider accepts orders. Without one the list stays closed. */
import { html } from 'lit-html'
import { redraw } from '../shared/draw.ts'
import { modal } from '../shared/modal.ts'
import { page } from './state.ts'

/**
 * The button stands outside the form and submits it through the form's id, so the two must stay
 * alike. The known name goes in as the default value, which leaves alone what has been typed when
 * the page is drawn again.
 */
export const nameDialog = (known: string) =>
  modal({
    title: '¿Cómo te llamas?',
    body: html`
      <form id="rider-name" @submit=${saveName}>
        <label class="block pb-3 text-lg" for="rider-name-input">
          Tu nombre aparecerá en los pedidos que aceptes.
        </label>
        <input
          id="rider-name-input"
          name="name"
          class="input h-16 w-full text-2xl"
          placeholder="Nombre del repartidor"
          .defaultValue=${known}
          maxlength="60"
          autocomplete="name"
          enterkeyhint="done"
          autofocus
        />
      </form>`,
    actions: html`<button class="btn btn-primary h-16 w-full text-xl" form="rider-name">Continuar</button>`,
  })

function saveName(event: SubmitEvent) {
  event.preventDefault()
  const name = String(new FormData(event.target as HTMLFormElement).get('name')).trim()
  // A name of blanks only is empty after the trim; asksForName then stays as it was and nothing is
  // stored.
  if (!name) return
  page.riderName = name
  page.asksForName = false
  localStorage.setItem('rider_name', name)
  redraw()
}
