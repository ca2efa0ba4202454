/** First step: who comes. */
import { html, nothing } from 'lit-html'
import { countryOf, samplePhone } from '../../domain/countries.ts'
import { redraw } from '../shared/draw.ts'
import { isEmail } from '../shared/is-email.ts'
import { isContactComplete, page } from './state.ts'
import { stepView } from './step.ts'
import { goStep } from './steps.ts'

/** The address was left with something missing; while it is typed nobody is told so. */
let isEmailWrong = false

/**
 * Each draw works out isReady again from page.guest, so every change to the guest has to be
 * followed by a redraw for the button to open or close.
 */
export const contact = () =>
  stepView(1, {
    title: 'Tus datos',
    subtitle: 'Para contactarte si hay algun cambio',
    content: html`
      ${field('name', 'Nombre *', { placeholder: 'Tu nombre completo', most: 100 })}
      ${field('phone', 'Teléfono *', { type: 'tel', placeholder: samplePhone(countryOf(page.restaurant)), most: 40 })}
      ${field('email', 'Email *', {
        type: 'email',
        placeholder: 'nombre@ejemplo.com',
        most: 254,
        wrong: isEmailWrong && 'Revisa la dirección de email',
        hint: 'Te enviaremos la confirmación aquí',
      })}`,
    next: 'Siguiente →',
    isReady: isContactComplete(),
    go: () => goStep(2),
  })

/**
 * most goes into maxlength, which limits what can be typed.
 */
interface Field {
  type?: 'text' | 'tel' | 'email'
  placeholder: string
  most: number
  /**
   * Takes the place of the hint in the same paragraph. That paragraph is drawn only for a field
   * with a hint, so a field that can be wrong needs one too.
   */
  wrong?: string | false
  hint?: string
}

/**
 * name serves three ends: the id that the label points to, the key in page.guest, and the stem of
 * the hint's id. Input stores the text at each keystroke; change, which comes when the field is
 * left, decides about the email error. An empty or blank address is not marked as wrong, it merely
 * keeps the step closed.
 */
const field = (
  name: 'name' | 'phone' | 'email',
  label: string,
  { type = 'text', placeholder, most, wrong, hint }: Field,
) => html`
  <div class="grid gap-1.5">
    <label class="text-sm font-medium" for=${name}>${label}</label>
    <input
      id=${name}
      class="input h-12 w-full text-base ${wrong ? 'input-error' : ''}"
      type=${type}
      autocomplete="off"
      placeholder=${placeholder}
      maxlength=${most}
      aria-required="true"
      aria-invalid=${Boolean(wrong)}
      aria-describedby=${hint ? `${name}-hint` : nothing}
      .value=${page.guest[name]}
      @input=${({ target }: Event) => {
        page.guest[name] = (target as HTMLInputElement).value
        validateStep1()
      }}
      @change=${() => {
        isEmailWrong = page.guest.email.trim() !== '' && !isEmail(page.guest.email)
        redraw()
      }}
    >
    ${hint ? html`<p id="${name}-hint" class="text-sm ${wrong ? 'text-error' : 'opacity-75'}">${wrong || hint}</p>` : nothing}
  </div>`

/** The way on opens as soon as everything is there. */
export function validateStep1() {
  // Takes the error away as soon as the address is right, but does not set it: that waits for the
  // change event.
  if (isEmail(page.guest.email)) isEmailWrong = false
  redraw()
}
