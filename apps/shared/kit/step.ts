/** The round buttons for one more and one less. They take every tap, however quick. */
import { html } from 'lit-html'

interface Step {
  /** What is read out: "Otro flan". */
  words: string
  take: () => void
  closed?: boolean
  look?: string
}

const button = (sign: string, { words, take, closed = false, look = '' }: Step) => html`<button
  class="btn btn-circle btn-soft btn-primary text-xl ${look}"
  type="button"
  aria-label=${words}
  ?disabled=${closed}
  data-every-tap
  @click=${take}
>${sign}</button>`

export const less = (step: Step) => button('−', step)
export const more = (step: Step) => button('+', step)
