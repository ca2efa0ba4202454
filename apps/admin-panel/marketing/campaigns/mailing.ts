/** A mail composed at leisure, from a template or by the AI, before it becomes a campaign. The page keeps it until then. */
import { html, nothing } from 'lit-html'
import { framed, mailTemplates } from '../../../../domain/mail-templates.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { icon } from '../../../shared/icon.ts'
import {
  busyLabel,
  confirmDelete,
  longText,
  newForm,
  once,
  openDialog,
  text,
} from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'
import { club } from '../club.ts'
import { refusalOf } from './ai-writer.ts'
import { openCampaignEditor } from './editor.ts'
import { isBlank, mailField, markupIn, newMailField, putMarkup } from './mail-field.ts'
import { sender } from './sender.ts'

/**
 * There is one such mail at a time. Form, mail and status belong to the module, so they outlast
 * the dialog and are gone when the page is loaded again.
 */
const form = newForm('mailing', { asunto: '', peticion: '' })
const mail = newMailField()
let status = ''

/**
 * Offers templates as long as the mail is blank, and otherwise the way back to it. It looks at
 * `mail.markup` and not into the frame, which works because `keep` copies the text there when the
 * dialog closes.
 */
export const mailing = () => html`
  <section class="card mt-6 flex-row flex-wrap items-center gap-4 bg-base-100 p-4">
    ${icon('draw', 'text-4xl opacity-60')}
    <div class="min-w-0 flex-1 basis-60">
      <h2 class="text-lg font-semibold">Diseña un email</h2>
      <p class="opacity-75">Elige una plantilla o deja que lo escriba la IA, y lánzalo después como campaña.</p>
      ${audience()}
    </div>
    <div class="flex flex-wrap gap-2">
      ${isBlank(mail.markup) ? beginnings() : begun()}
    </div>
  </section>`

/**
 * Here the template is put in before the dialog opens. There is no frame yet, so `putMarkup` only
 * stores the markup, and the frame takes it over once it has loaded.
 */
const beginnings = () =>
  templates(template => {
    selectEmailTemplate(template)
    openMailing()
  })

/** A mail that was begun waits here, whichever way its dialog was left. */
const begun = () => html`
  <button
    class="btn btn-ghost"
    @click=${async () => {
      if (!(await confirmDelete('¿Borrar el email que has preparado?', '✉️', 'Borrar'))) return
      form.values.asunto = ''
      putMarkup(mail, '')
      redraw()
    }}
  >Empezar otro</button>
  <button class="btn btn-primary" @click=${openMailing}>${icon('edit')} Seguir con tu email</button>`

/**
 * Shows nothing until the club's figures have been read.
 */
const audience = () =>
  club.figures ? html`<p>Audiencia: <b>${club.figures.socios} clientes</b></p>` : nothing

type Template = keyof typeof mailTemplates

/**
 * The same buttons serve in two places: on the card a choice also opens the dialog, inside the
 * dialog it only replaces the mail.
 */
const templates = (choose: (template: Template) => void) =>
  (Object.keys(mailTemplates) as Template[]).map(
    key => html`<button class="btn" @click=${() => choose(key)}>${mailTemplates[key].label}</button>`,
  )

/**
 * Replaces subject and content at once, without asking, whatever had been written.
 */
function selectEmailTemplate(key: Template) {
  const { subject, body } = mailTemplates[key]
  form.values.asunto = subject
  putMarkup(mail, body(sender()))
  redraw()
}

/**
 * The answer is true only by way of the button that uses the mail in a campaign. Closed in another
 * way, the dialog leaves the mail waiting on the card.
 */
async function openMailing() {
  const isReady = await openDialog<true>(close => ({
    title: 'Diseña un email',
    size: 'screen',
    // `keep` comes before `close`, because it reads the text out of the frame, which goes with the
    // dialog.
    close: () => {
      keep()
      close()
    },
    body: html`<div class="mx-auto grid max-w-6xl gap-6 pb-4 lg:grid-cols-[20rem_minmax(0,1fr)]">
      <div class="grid content-start gap-4">
        <div class="flex flex-wrap gap-2" role="group" aria-label="Plantillas">${templates(selectEmailTemplate)}</div>
        ${longText(form, 'peticion', {
          label: 'Pídeselo a la IA',
          placeholder: 'Ej: Invita a nuestros clientes a la cena de San Valentín',
          most: 4000,
        })}
        <button class="btn btn-soft btn-primary" @click=${generateMailingWithAI}>
          ${busyLabel(mail, html`${icon('auto_awesome')} Generar Email`, 'Generando...')}
        </button>
        <p class="wrap-anywhere" role="status">${status}</p>
        ${audience()}
      </div>
      <div class="grid min-w-0 content-start gap-4">
        ${text(form, 'asunto', { label: 'Asunto', placeholder: 'Asunto del email', most: 300 })}
        ${mailField(mail, { label: 'Contenido', look: 'h-[60dvh]' })}
      </div>
    </div>`,
    actions: html`<button
      class="btn btn-primary btn-lg max-sm:w-full"
      @click=${() => {
        keep()
        close(true)
      }}
    >${icon('send')} Usar en una campaña</button>`,
  }))
  // `keep` has run by now, so `mail.markup` is what was last written. A blank mail opens no
  // editor, even when the button was pressed.
  if (!isReady || isBlank(mail.markup)) return
  // Without an id this becomes a new campaign. It gets the subject and the markup as plain
  // strings, so changes in the editor do not reach the mail that is kept here.
  openCampaignEditor({ tipo: 'manual', email_asunto: form.values.asunto, email_html: mail.markup })
  // once the editor has opened, or it would lie over it
  setTimeout(showToast, 300, '✅ Campaña lista para enviar. Pulsa "Lanzar Campaña" en el panel de marketing.')
}

/** Its field goes with the dialog. */
function keep() {
  // Has to come before `body` is let go: afterwards `markupIn` would give the markup last put in,
  // and what was typed since would be lost.
  mail.markup = markupIn(mail)
  // From here on `markupIn` and `putMarkup` work with the stored markup, until a new frame has
  // loaded.
  mail.body = null
  redraw()
}

/**
 * Runs under the key `mail`, the same one that `busyLabel` watches on the button.
 */
const generateMailingWithAI = () =>
  once(mail, async () => {
    const peticion = form.values.peticion.trim()
    // An empty request gets its hint as the status and goes no further, so the AI is not called.
    status = peticion ? '✨ La IA está redactando tu email...' : 'Describe el email que quieres generar.'
    if (!peticion) return
    const { data, error } = await backendClient.functions.invoke('write-campaign', {
      local_id: page.adminLocalId,
      peticion,
    })
    // After an error, subject and content stay as they were.
    status = error ? `❌ Error: ${refusalOf(error).message}` : '✅ Email generado correctamente'
    if (error) return
    // A missing subject in the answer keeps the one that is there.
    if (data.asunto) form.values.asunto = data.asunto
    // If the dialog was closed in the meantime, there is no frame, and the new mail is stored for
    // the next opening.
    putMarkup(mail, framed(data.html, sender()))
  })
