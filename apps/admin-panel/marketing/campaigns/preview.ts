/** A mail before it goes to anybody: as a customer will see it, and as it arrives at an address of one's own. */
import { html } from 'lit-html'
import { campaignMail, fillIn, sampleReader } from '../../../../domain/campaigns.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { isEmail } from '../../../shared/is-email.ts'
import { askText, once, openDialog } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'
import { sender } from './sender.ts'

/**
 * Only the content is required; a mail without a subject is shown with '(sin asunto)' in its
 * place. `body` is expected as `written` gives it, where a field that merely looks empty is
 * already an empty string.
 */
export function previewMail(subject: string, body: string) {
  if (!body) return void showToast('Escribe el contenido del email primero', 'warning')
  const { nombre } = sender()
  const shown = subject || '(sin asunto)'
  const mail = campaignMail({ subject: shown, body, reader: sampleReader, restaurant: nombre, wayOut: '#' })
  // The title is filled in for the same sample reader as the mail, so placeholders in the subject
  // are replaced too. `replace` with a string changes only the first `<head>`; the base tag has to
  // stand there to apply to the links after it.
  openDialog(close => ({
    title: fillIn(shown, sampleReader),
    close,
    size: 'large',
    body: html`
      <p class="mb-3 wrap-anywhere opacity-75">De: ${nombre} &lt;${backendClient.settings.campaignFrom}&gt;</p>
      <iframe
        class="h-[max(500px,60dvh)] w-full rounded-field border border-base-300 bg-white"
        title="Vista previa"
        sandbox=""
        srcdoc=${mail.replace('<head>', staysHere)}
      ></iframe>
      <p class="my-3 text-sm opacity-75">
        Vista previa — los códigos y datos del cliente se generan únicos al enviar
      </p>`,
  }))
}

/** Its links would open in a new window, which a frame without rights does not get. */
const staysHere = '<head><base target="_blank">'

/**
 * The key in the browser's storage; under another one, the address used last would no longer be
 * offered.
 */
const lastAddress = 'zv_test_email'

/**
 * Unlike the preview, a test needs a subject as well. Leaving the question without an address ends
 * it silently, while a malformed address gets a message.
 */
export async function sendTestMail(subject: string, body: string) {
  if (!subject || !body) return void showToast('Escribe asunto y contenido primero', 'warning')
  const address = await askText('¿A qué email enviar la prueba?', localStorage.getItem(lastAddress) ?? '')
  if (!address) return
  if (!isEmail(address)) return void showToast('Email inválido', 'error')
  // Remembered before sending, so the address is offered again even if this attempt fails.
  localStorage.setItem(lastAddress, address)
  // The key is the one that `busyLabel` watches in the editor, which is how the button there shows
  // 'Enviando…'.
  await once('campaign-test', async () => {
    // The content itself goes along, not the id of a campaign, so an unsaved draft can be tested.
    const { error } = await backendClient.functions.invoke('send-campaign', {
      test_email: address,
      local_id: page.adminLocalId,
      email_asunto: `[PRUEBA] ${subject}`,
      email_html: body,
    })
    // The error comes first. Only an explicit false in `sendsMail` gives the warning; a setting
    // that is absent counts as a server with mail.
    if (error) showToast(`Error al enviar prueba: ${error.message}`, 'error', 6000)
    else if (backendClient.settings.sendsMail === false)
      showToast(
        `Este servidor no tiene correo: la prueba para ${address} queda guardada en él.`,
        'warning',
        6000,
      )
    else showToast(`Email de prueba enviado a ${address}`, 'success', 5000)
  })
}
