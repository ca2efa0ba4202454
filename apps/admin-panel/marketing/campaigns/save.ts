/** Stores what the editor holds, and launches it. */
import { html } from 'lit-html'
import { placeholders } from '../../../../domain/campaigns.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { idempotencyKey } from '../../../shared/idempotency-key.ts'
import { numberIn, once, openDialog } from '../../../shared/kit/index.ts'
import { areRight } from '../../../shared/kit/page-form.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'
import { campaigns, loadCampaigns, storeCampaign } from './campaigns.ts'
import { type Draft, written } from './draft.ts'

/** True once the campaign is stored. */
export const saveCampaign = (draft: Draft, estado: string) =>
  once(draft.form, async () => {
    const { form } = draft
    // Clears the message of the previous attempt, so that an old refusal does not stand beside a
    // new result.
    form.refusal = ''
    // With a wrong field nothing is stored, and false keeps the editor open.
    if (!areRight(form)) return false
    // Stored before anything is launched, because `launch` hands over only the id and the backend
    // has to find the campaign under it.
    const { error } = await storeCampaign(campaignIn(draft, estado))
    if (error) {
      form.refusal = `Error al guardar campaña: ${error.message}`
      redraw()
      // a colleague has stored or launched it: whoever has read so may go on
      if (error.details === 'campaign_changed') {
        // Takes over the time of the colleague's version, so that the next attempt is no longer
        // refused for the same change. This attempt still ends with false: the owner has to press
        // again, and then their draft replaces that version.
        await loadCampaigns()
        // Null when the campaign is no longer in the list, or when there is no list.
        draft.seen = campaigns.rows?.find(({ id }) => id === form.id)?.actualizado_el ?? null
      }
      return false
    }
    // A launch that fails does not make the saving fail: `launch` shows its own message, and the
    // editor closes because the campaign is stored.
    if (estado === 'enviada') await launch(form.id)
    else if (estado === 'borrador') showToast('Borrador guardado', 'info')
    else showToast('Campaña activada')
    // Comes after the launch, so the list shows what the launch has changed as well.
    await loadCampaigns()
    return true
  })

/** A code is part of the campaign as long as its place is in the mail. An empty number has its usual value. */
function campaignIn({ form: { id, values }, mail, seen }: Draft, estado: string) {
  // The placeholders are looked for in the mail as it will be stored, where a blank field has
  // become an empty string and so holds no code.
  const email_html = written(mail)
  const hasDiscount = email_html.includes(placeholders.discount)
  const hasGift = email_html.includes(placeholders.gift)
  // Type, value and days of the discount are stored even when `discount_enabled` is false, so they
  // are there again if the code returns to the mail. `||` gives the usual value for 0 as well as
  // for an empty field: 0 days of `cooldown_dias` become 60.
  return {
    id,
    local_id: page.adminLocalId,
    nombre: values.nombre.trim(),
    tipo: values.tipo,
    estado,
    email_asunto: values.email_asunto,
    email_html,
    trigger_tipo: values.trigger_tipo,
    trigger_dias: numberIn(values.trigger_dias) || 30,
    cooldown_dias: numberIn(values.cooldown_dias) || 60,
    audiencia_segmentos: values.audiencia_segmentos,
    discount_enabled: hasDiscount,
    discount_type: values.discount_type,
    discount_value: numberIn(values.discount_value) || 10,
    discount_days: numberIn(values.discount_days) || 30,
    reward_enabled: hasGift,
    reward_producto_id: values.reward_producto_id || null,
    reward_days: 30,
    actualizado_el: seen,
  }
}

/** A launch whose answer got lost is the same one when it is tried again. */
const unanswered = new Map<string, string>()

/**
 * The key tells the backend which attempt this is. It is kept for each campaign in memory, so it
 * is lost when the page is loaded again.
 */
async function launch(id: string) {
  const clave = unanswered.get(id) ?? idempotencyKey()
  // Noted before the call, so it is still known when no answer comes back.
  unanswered.set(id, clave)
  const { data, error } = await backendClient.functions.invoke('send-campaign', {
    campana_id: id,
    clave,
  })
  // The key is not removed here: the next launch of this campaign sends the same one, and the
  // backend can recognise the repetition.
  if (error)
    return say('⚠️ Campaña guardada pero hubo un error al enviar. Reintenta mas tarde.', error.message)
  // Once there is an answer the attempt is over, and a later launch of the same campaign gets a
  // new key.
  unanswered.delete(id)
  const { sent, pendientes, fallidos } = data
  // Each line is empty when it does not apply. With 0 sent, 40 `pendientes` and 0 `fallidos`, only
  // the line about the 40 on their way appears; the advice to choose other segments needs all
  // three to be 0.
  await say(
    `🚀 Campaña enviada a ${sent} clientes.`,
    pendientes
      ? `Otros ${pendientes} emails están en camino: la tarjeta de la campaña dice cuántos quedan.`
      : '',
    sent || pendientes || fallidos
      ? ''
      : 'No hay nadie a quien escribir en los segmentos elegidos. Edita la campaña, elige otros y lánzala de nuevo.',
    fallidos ? `${fallidos} emails no se han podido entregar: su dirección no existe o no los acepta.` : '',
    backendClient.settings.sendsMail === false
      ? 'Este servidor no tiene correo: los emails quedan guardados en él, y nadie los recibe.'
      : '',
  )
}

/**
 * Leaves out the empty lines, so callers can write a condition in place. It gives back the
 * dialog's promise, and `launch` waits for it.
 */
const say = (title: string, ...lines: string[]) =>
  openDialog(close => ({
    title,
    close,
    size: 'small',
    body: lines.filter(line => line).map(line => html`<p class="mb-2 wrap-break-word">${line}</p>`),
    actions: html`<button class="btn btn-primary btn-lg" @click=${() => close()}>Aceptar</button>`,
  }))
