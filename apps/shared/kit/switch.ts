/** A switch outside of forms, which is stored at once. It shows what is stored: a refused change turns it back. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'

interface Switch {
  /** Read out, where no text stands beside it. */
  label?: string
  closed?: boolean
  turn: (on: boolean) => unknown
}

export const storedSwitch = (isOn: boolean, { label, closed = false, turn }: Switch) => html`<input
  class="toggle toggle-primary"
  type="checkbox"
  role="switch"
  aria-label=${label ?? nothing}
  .checked=${live(isOn)}
  ?disabled=${closed}
  @change=${({ target }: Event) => turn((target as HTMLInputElement).checked)}
/>`
