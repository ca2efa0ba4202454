/** A button for one of several things to choose from. */
import { html } from 'lit-html'

export const chip = (words: string, isChosen: boolean, choose: () => void, look = '') => html`
  <button
    class="btn h-11 px-2 text-base font-medium ${isChosen ? 'btn-primary' : ''} ${look}"
    type="button"
    aria-pressed=${isChosen}
    @click=${choose}
  >${words}</button>`
