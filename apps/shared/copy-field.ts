/** A text to pass on, with a button that puts it on the clipboard. */
import { html } from 'lit-html'
import { redraw } from './draw.ts'
import { showToast } from './toast.ts'

/** The text copied just now; its button says so. */
let copied = ''
export const isCopied = (text: string) => copied === text

export const copyField = (label: string, text: string) => html`
  <label class="grid min-w-0 gap-1.5">
    <span class="text-sm font-medium">${label}</span>
    <span class="join w-full">
      <input
        class="input join-item w-full min-w-0 text-base"
        readonly
        .value=${text}
        @focus=${({ target }: Event) => (target as HTMLInputElement).select()}
      />
      <button class="btn join-item w-28" type="button" aria-label="Copiar: ${label}" @click=${copyBeside}>
        <span aria-live="polite">${isCopied(text) ? 'Copiado!' : 'Copiar'}</span>
      </button>
    </span>
  </label>`

/** For a button that stands right behind the field with the text. */
export const copyBeside = ({ currentTarget }: Event) =>
  copyFrom((currentTarget as Element).previousElementSibling as HTMLInputElement)

/** True when the text is on the clipboard; else it is marked, and the person has been told. */
export async function copyFrom(field: HTMLInputElement) {
  const { value } = field
  field.select()
  try {
    await navigator.clipboard.writeText(value)
  } catch {
    // only pages opened over HTTPS reach the clipboard that way
    if (!document.execCommand('copy')) {
      showToast('Copia el texto marcado.', 'info')
      return false
    }
  }
  copied = value
  redraw()
  setTimeout(() => {
    if (copied === value) copied = ''
    redraw()
  }, 1500)
  return true
}
