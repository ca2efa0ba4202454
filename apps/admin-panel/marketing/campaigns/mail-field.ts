/**
 * The field in which a mail is written as it will look. It is a page of its own in which nothing runs: the back office's looks
 * do not reach into it, and whatever a mail holds does not reach out.
 */
import { html } from 'lit-html'

export interface MailField {
  /** Where it is written; null until the field is there. */
  body: HTMLElement | null
  /** The markup last put in. */
  markup: string
  /** The markup at the beginning. */
  first: string
}

export const newMailField = (markup = ''): MailField => ({ body: null, markup, first: markup })

/** The mail as it stands now. Not every browser tells when something is typed in such a page, so it is asked for. */
export const markupIn = ({ body, markup }: MailField) => body?.innerHTML ?? markup

/** `markup` comes from the backend or from this program, clean. */
export function putMarkup(field: MailField, markup: string) {
  field.markup = markup
  if (field.body) field.body.innerHTML = markup
}

export const isWrittenIn = (field: MailField) => markupIn(field) !== field.first

/** Whether there is anything to read or to see in it. */
export const isBlank = (markup: string) => !markup.replace(/<(?!img)[^>]*>|&nbsp;|\s/gi, '')

export const mailField = (
  field: MailField,
  { label, changed, look }: { label: string; changed?: () => void; look: string },
) => html`
  <iframe
    class="w-full rounded-field border border-base-300 bg-white ${look}"
    title=${label}
    sandbox="allow-same-origin"
    srcdoc=${paper}
    @load=${({ target }: Event) => {
      const writing = (target as HTMLIFrameElement).contentDocument
      if (!writing?.body) return
      const isUntouched = field.markup === field.first
      field.body = writing.body
      putMarkup(field, field.markup)
      // as it will be read from there
      if (isUntouched) field.first = markupIn(field)
      writing.body.contentEditable = 'true'
      if (changed) writing.addEventListener('input', changed)
    }}
  ></iframe>`

const paper = `<!doctype html><html lang="es"><head><meta charset="utf-8"><style>
body { margin: 0; padding: 12px; min-height: 90vh; outline: 0; font: 16px/1.6 Arial, sans-serif; color: #1f2937; overflow-wrap: anywhere }
img { max-width: 100% }
body:empty::before { content: 'Escribe el contenido del email aqui...'; opacity: .6 }
</style></head><body></body></html>`
