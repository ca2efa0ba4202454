/** The dialog in which a campaign is written: its rule, its mail, and what becomes of it. */
import { html, nothing } from 'lit-html'
import { type Campaign, placeholders, triggers } from '../../../../domain/campaigns.ts'
import { mailTemplates } from '../../../../domain/mail-templates.ts'
import type { Functions } from '../../../../domain/rows.ts'
import { type Segment, segments } from '../../../../domain/segments.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { icon } from '../../../shared/icon.ts'
import {
  agreesToLose,
  askAbout,
  busyLabel,
  choices,
  explained,
  isBusy,
  numberField,
  openDialog,
  text,
} from '../../../shared/kit/index.ts'
import { isTypedInto } from '../../../shared/kit/page-form.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'
import { openMailWriter } from './ai-writer.ts'
import { discountFields, giftField, loadPrizes } from './codes.ts'
import { type Draft, newDraft, written } from './draft.ts'
import { isWrittenIn, mailField, markupIn, putMarkup } from './mail-field.ts'
import { previewMail, sendTestMail } from './preview.ts'
import { saveCampaign } from './save.ts'
import { sender } from './sender.ts'

/**
 * Shared by all openings of the editor. Until the first answer it is empty, and the segments show
 * 0.
 */
let audience: Functions['audiencia_campanas']['answer'] = []

/**
 * Asks the backend how many customers each segment has. After an error the earlier counts stay,
 * and the drawing is repeated either way.
 */
async function loadAudience() {
  const { data, error } = await backendClient.rpc('audiencia_campanas', { p_local_id: page.adminLocalId })
  if (data) audience = data
  if (error) showToast(`No se ha podido contar la audiencia: ${error.message}`, 'error', 6000)
  redraw()
}

/** Without an id it is a new campaign, which may begin with something in it. */
export function openCampaignEditor(campaign: Partial<Campaign> = {}) {
  // Made once, outside the function that describes the dialog: if it were made in there, each new
  // description would begin with an empty draft and lose what was typed.
  const draft = newDraft(campaign)
  const { form, mail } = draft
  // Neither reading is awaited, so the dialog opens at once; both end with `redraw`, which brings
  // their figures and dishes into it.
  loadAudience()
  loadPrizes()
  // The mail lives in a frame of its own and not in the form, so both have to be asked.
  const isChanged = () => isTypedInto(form) || isWrittenIn(mail)
  // Registers the draft as something that may hold unsaved work. What comes back undoes that, and
  // `finally` calls it however the dialog ends.
  const letGo = askAbout(draft, isChanged)
  return openDialog(close => ({
    title: campaign.id ? 'Editar Campaña' : 'Nueva Campaña',
    size: 'wide',
    // While the form is being saved, closing does nothing. An untouched draft closes without a
    // question, and a changed one only after the owner agrees to lose it. A successful save calls
    // the plain `close` in `actions` and so skips the question.
    close: async () => {
      if (!isBusy(form) && (!isChanged() || (await agreesToLose()))) close()
    },
    body: fields(draft),
    actions: actions(draft, close),
  })).finally(letGo)
}

/**
 * The left column depends on `tipo`: a manual campaign chooses its audience, an automatic one its
 * trigger. Values of the part that is not shown stay in the form, so switching there and back
 * loses nothing.
 */
function fields(draft: Draft) {
  const { form } = draft
  // Emptied before the fields are built, because which fields there are changes with `tipo` and
  // with the codes in the mail. A check left behind by a field that is gone would otherwise still
  // count when saving.
  form.checks.clear()
  return html`<div class="grid gap-x-6 gap-y-4 pb-2 lg:grid-cols-[20rem_minmax(0,1fr)]">
    <div class="grid content-start gap-4">
      ${text(form, 'nombre', {
        label: 'Nombre',
        placeholder: 'Ej: ¡Te echamos de menos!',
        required: 'Escribe un nombre para la campaña.',
        capitals: 'sentences',
        most: 120,
      })}
      ${choices(form, 'tipo', {
        label: 'Tipo',
        even: true,
        options: {
          automatica: explained('Automatica', 'Se envia sola al cumplir condicion'),
          manual: explained('Manual', 'Tu decides cuando lanzarla'),
        },
      })}
      ${form.values.tipo === 'manual' ? audienceFields(form) : triggerFields(form)}
    </div>
    ${mailFields(draft)}
  </div>`
}

/**
 * The choices come from `triggers`, so a new trigger in the domain appears here by itself. Both
 * numbers are whole days from 1 to 3650; left empty, they are stored as 30 and 60.
 */
const triggerFields = (form: Draft['form']) => html`
  ${choices(form, 'trigger_tipo', {
    label: 'Condicion de disparo',
    options: Object.fromEntries(
      Object.entries(triggers).map(([key, { label, sign }]) => [key, `${sign} ${label}`]),
    ),
  })}
  <div class="grid grid-cols-2 items-end gap-4">
    ${numberField(form, 'trigger_dias', { label: 'Enviar cuando lleve', hint: 'dias sin actividad', least: 1, most: 3650, whole: true })}
    ${numberField(form, 'cooldown_dias', { label: 'Cooldown (no reenviar antes de)', hint: 'dias', least: 1, most: 3650, whole: true })}
  </div>
  <p class="text-sm opacity-75">Sale por sí sola cada día, entre las 11:00 y las 20:00.</p>`

/**
 * Shows the size of each segment and the sum of the chosen ones. The figures come from `audience`,
 * so they change when `loadAudience` has its answer and draws again.
 */
function audienceFields(form: Draft['form']) {
  // Undefined for a segment that the answer does not mention, or before there is an answer; those
  // who use it count that as 0.
  const of = (key: string) => audience.find(({ segmento }) => segmento === key)
  const chosen = form.values.audiencia_segmentos.map(of)
  // Adds one figure over the chosen segments: with 12 and 5 `clientes`, and a third segment
  // without a row, the sum is 12 + 5 + 0 = 17. With nothing chosen it is 0.
  const count = (what: 'clientes' | 'con_email') => chosen.reduce((sum, one) => sum + (one?.[what] ?? 0), 0)
  return html`
    ${choices(form, 'audiencia_segmentos', {
      label: 'Audiencia',
      options: Object.fromEntries(
        (Object.keys(segments) as Segment[]).map(key => [
          key,
          html`<span class="size-3 rounded-full" style="background:${segments[key].colour}"></span>
            ${segments[key].label} (${of(key)?.clientes ?? 0})`,
        ]),
      ),
    })}
    <p>
      Seleccionados: <b>${count('clientes')} clientes</b>
      <span class="block text-sm opacity-75">${count('con_email')} aceptan recibir emails.</span>
    </p>`
}

/**
 * Which code fields appear depends on the mail itself. Typing in the frame calls `redraw`, the
 * markup is read again, and the discount or gift fields come or go with their placeholder.
 */
function mailFields(draft: Draft) {
  const { form, mail } = draft
  const markup = markupIn(mail)
  // Called while drawing, it gives back the handler for the click. The template replaces the whole
  // content. Setting markup from a program fires no `input` event, so `redraw` has to be called
  // here, or the code fields would not follow the new mail.
  const use = (template: 'promo' | 'gift') => () => {
    putMarkup(mail, mailTemplates[template].body(sender()))
    redraw()
  }
  return html`<div class="grid min-w-0 content-start gap-4">
    ${text(form, 'email_asunto', { label: 'Asunto', placeholder: 'Asunto del email', capitals: 'sentences', most: 300 })}
    <div class="grid gap-1.5">
      <span class="text-sm font-medium" aria-hidden="true">Contenido</span>
      ${mailField(mail, { label: 'Contenido', changed: redraw, look: 'h-96' })}
      <div class="flex flex-wrap gap-2">
        <button class="btn btn-soft btn-primary" @click=${() => openMailWriter(draft)}>
          ${icon('auto_awesome')} Generar con IA
        </button>
        <button class="btn" @click=${use('promo')}>📧 Plantilla Promo</button>
        <button class="btn" @click=${use('gift')}>🎁 Plantilla Regalo</button>
      </div>
    </div>
    ${markup.includes(placeholders.discount) ? discountFields(form) : nothing}
    ${markup.includes(placeholders.gift) ? giftField(form) : nothing}
  </div>`
}

/**
 * The preview and the test take the mail as it stands in the field, saved or not; the other two
 * buttons store it first.
 */
function actions(draft: Draft, close: () => void) {
  const { form, mail } = draft
  // Gives back a click handler for one `estado`. The dialog closes only when `saveCampaign`
  // answers true; after a refusal it stays open with everything typed, and shows `form.refusal`.
  const save = (estado: string) => async () => (await saveCampaign(draft, estado)) && close()
  // A function, so that the subject is read when a button is pressed.
  const subject = () => form.values.email_asunto.trim()
  // Decides what the main button does: a manual campaign is stored as 'enviada', which makes
  // `saveCampaign` launch it as well, while an automatic one is stored as 'activa' and no launch
  // follows.
  const isManual = form.values.tipo === 'manual'
  return html`
    ${
      form.refusal
        ? html`<p class="flex w-full items-center gap-2 rounded-field bg-error/10 p-3" role="alert">
            ${icon('error', 'text-error')}<span class="min-w-0 wrap-break-word">${form.refusal}</span>
          </p>`
        : nothing
    }
    <div class="grid w-full grid-cols-2 gap-2 sm:flex sm:justify-end">
      <button class="btn" @click=${() => previewMail(subject(), written(mail))}>${icon('visibility')} Vista previa</button>
      <button class="btn" @click=${() => sendTestMail(subject(), written(mail))}>
        ${busyLabel('campaign-test', html`${icon('send')} Enviar prueba`, 'Enviando…')}
      </button>
      <button class="btn" @click=${save('borrador')}>Guardar Borrador</button>
      <button class="btn btn-primary" aria-busy=${isBusy(form)} @click=${save(isManual ? 'enviada' : 'activa')}>
        ${busyLabel(form, isManual ? 'Lanzar Campaña' : 'Activar Campaña', isManual ? 'Enviando…' : 'Guardando…')}
      </button>
    </div>`
}
