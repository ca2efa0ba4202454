/** Has the mail of a campaign written by the restaurant's AI, with codes and a picture in it where they are wanted. */
import { html, nothing } from 'lit-html'
import { framed } from '../../../../domain/mail-templates.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import type { BackendError } from '../../../shared/backend/request.ts'
import { redraw } from '../../../shared/draw.ts'
import { icon } from '../../../shared/icon.ts'
import {
  busyLabel,
  change,
  type Form,
  longText,
  newForm,
  numberIn,
  once,
  openForm,
  toggle,
} from '../../../shared/kit/index.ts'
import { chosenFile, drawnSmall, storeFile } from '../../../shared/kit/picture.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'
import { discountFields, giftField, prizes } from './codes.ts'
import type { Draft } from './draft.ts'
import { putMarkup } from './mail-field.ts'
import { sender } from './sender.ts'

/**
 * Asks the AI for a campaign's mail and puts the answer into the draft that is being edited. The
 * wish, picture, prize and discount are gathered in a form of their own; its save sends them to
 * write-campaign and touches the campaign only once an answer without an error is there. The
 * picture takes another path: it is uploaded as soon as it is chosen, and its address waits in the
 * form until the returned text is framed with it.
 */
const blank = {
  peticion: '',
  hasPicture: false,
  picture: '',
  hasGift: false,
  reward_producto_id: '',
  reward_producto_nombre: '',
  hasDiscount: false,
  discount_type: 'percent',
  discount_value: '10',
  discount_days: '30',
}

/** A missing AI key is told with the place where the owner can enter it. */
export const refusalOf = (error: BackendError, place = 'Ajustes → Configuración AI') => ({
  ...error,
  message: error.code === 'ai_no_key' ? `Configura tu API Key de OpenRouter en ${place}.` : error.message,
})

/**
 * Two forms are at work here: campaign belongs to the draft and receives the result, while form
 * holds only the answers given to the writer.
 */
export async function openMailWriter({ form: campaign, mail }: Draft) {
  const form = newForm('mail-writer', blank)
  const { values } = form
  await openForm(form, {
    title: 'Generar Email con IA',
    button: 'Generar Email',
    doing: 'Generando...',
    quick: true,
    // A function, so that each drawing reads the current values and a toggle can bring in or take
    // away its part.
    fields: () => fields(form),
    async save() {
      // The toggle decides, not the id alone: a prize picked before the gift was switched off is
      // left out. An id that is not among the loaded prizes gives no gift either.
      const gift = values.hasGift ? prizes?.find(({ id }) => id === values.reward_producto_id) : undefined
      const worth = numberIn(values.discount_value)
      // A value of 0 counts as no discount even with the toggle on, and the request, the campaign
      // and the toast all follow this one answer.
      const hasDiscount = values.hasDiscount && worth > 0
      // An unwanted discount or gift goes as null, and a validity of 0 days goes as 30. The name
      // is read from the draft as it stands now, saved or not.
      const { data, error } = await backendClient.functions.invoke('write-campaign', {
        local_id: page.adminLocalId,
        peticion: values.peticion,
        campana: campaign.values.nombre.trim(),
        descuento: hasDiscount
          ? { type: values.discount_type, value: worth, days: numberIn(values.discount_days) || 30 }
          : null,
        regalo: gift?.nombre ?? null,
      })
      // Returns before anything is written, so that a refusal leaves the draft's subject, text and
      // codes as they were.
      if (error) return { error: refusalOf(error, 'Configuración AI') }
      // Only what was asked for is copied. With a toggle off, the discount or prize that the
      // campaign already has stays in place.
      const { discount_type, discount_value, discount_days, reward_producto_id } = values
      if (hasDiscount) Object.assign(campaign.values, { discount_type, discount_value, discount_days })
      if (gift) Object.assign(campaign.values, { reward_producto_id })
      // An answer without a subject keeps the one in the draft.
      if (data.asunto) campaign.values.email_asunto = data.asunto
      // The toggle is asked once more here, so that a picture uploaded and then switched off stays
      // out of the mail.
      putMarkup(mail, framed(data.html, sender(), values.hasPicture ? values.picture : ''))
      redraw()
      showToast(
        hasDiscount ? 'Email generado con descuento único por cliente' : 'Email generado correctamente',
        'success',
        5000,
      )
      return { error: null }
    },
  })
}

const fields = (form: Form<typeof blank>) => html`
  ${longText(form, 'peticion', {
    label: '¿Qué quieres que diga el email?',
    placeholder: 'Ej: Email para recuperar clientes inactivos con 15% de descuento. Tono casual y amigable.',
    required: 'Describe qué quieres que diga el email.',
    most: 4000,
  })}
  ${toggle(form, 'hasPicture', {
    label: 'Añadir imagen destacada',
    hint: 'Sube una imagen que aparecerá bajo el logo (plato, promo, etc.)',
  })}
  ${form.values.hasPicture ? picture(form) : nothing}
  ${toggle(form, 'hasGift', {
    label: '🎁 Regalar un plato de los premios',
    hint: 'El cliente recibe un código canjeable por un plato gratis de tu lista de premios',
  })}
  ${form.values.hasGift ? giftField(form, 'Selecciona qué plato quieres regalar.') : nothing}
  ${toggle(form, 'hasDiscount', {
    label: '🎁 Incluir código de descuento',
    hint: 'Se genera automáticamente y se puede canjear en caja',
  })}
  ${form.values.hasDiscount ? discountFields(form) : nothing}`

// ---------------------------------------------------------------- the picture under the logo

const uploading = 'campaign-picture'

/**
 * The file input is hidden from view inside its label, which looks like a button. The outline
 * classes show on the label the keyboard focus that the input really has.
 */
const picture = (form: Form<typeof blank>) => html`
  <div class="flex flex-wrap items-center gap-4">
    <label class="btn relative has-focus-visible:outline-2 has-focus-visible:outline-offset-2">
      <input
        class="sr-only"
        type="file"
        accept="image/*"
        @change=${(event: Event) => {
          const file = chosenFile(event)
          if (file) upload(form, file)
        }}
      />
      ${busyLabel(uploading, html`${icon('image')} Elegir imagen`, 'Subiendo imagen...')}
    </label>
    ${
      form.values.picture
        ? html`<img class="h-24 rounded-field" src=${form.values.picture} alt="" />
            <span>✅ Imagen subida</span>`
        : nothing
    }
    ${form.wrong.picture ? html`<p class="text-error" role="alert">❌ Error: ${form.wrong.picture}</p>` : nothing}
  </div>`

/** Photos are drawn as small as a mail shows them. */
const upload = (form: Form<typeof blank>, file: File) =>
  once(uploading, async () => {
    // Takes away the message of the last attempt, so that it does not stand beside a new one.
    form.wrong.picture = undefined
    const small = await drawnSmall(file, 1200)
    // The milliseconds give another upload a new name, so that it does not replace a picture to
    // which an earlier mail points.
    const path = `campanas/campana_${page.adminLocalId}_${Date.now()}.jpg`
    // A file that cannot be drawn gets an error of the same shape as one from storeFile, so both
    // kinds of failure end in form.wrong.picture.
    const { data, error } = small
      ? await storeFile(small, 'regalos', path)
      : { data: null, error: { message: 'No se ha podido abrir la imagen. Prueba con otra, en JPG o PNG.' } }
    // Changed only on success: after a failure the picture uploaded before stays in the form, with
    // the message next to it.
    if (data) change(form, 'picture', data)
    form.wrong.picture = error?.message
  })
