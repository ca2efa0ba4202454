/** Has the owner of a restaurant sent a link with which to choose a new password. */
import { html } from 'lit-html'
import type { AnswerOf } from '../../../domain/http-functions/index.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { publish } from '../../shared/handlers.ts'
import { busyLabel, closeDialogs, once, openDialog } from '../../shared/kit/index.ts'
import { keptMail } from '../../shared/sign-in/kept-mail.ts'
import { showToast } from '../../shared/toast.ts'

/**
 * One dialog in two steps: it asks first, and shows the outcome once sent is filled. The name and
 * email passed in serve the question only; the outcome names what the server answered.
 */
export function openResetPwdModal(id: string, name: string, email: string) {
  // Belongs to this opening, so the next one starts with the question again.
  let sent: AnswerOf<'reset-local-password'> | null = null
  const confirmResetPwd = () =>
    once('new-password', async () => {
      const { data, error } = await backendClient.functions.invoke('reset-local-password', { local_id: id })
      // sent stays null after an error, so the dialog keeps its question and the button can be
      // pressed again.
      if (error) return showToast(`Error: ${error.message}`, 'error')
      sent = data
    })
  // Published at each opening, because the function holds the id and the sent of its own dialog;
  // published once, it would go on acting for the first restaurant.
  publish({ confirmResetPwd })
  // The content is a function that reads sent afresh. An answer without enviado shows keptMail in
  // place of the words about a link that was sent.
  return openDialog(close => ({
    title: '🔑 Resetear contraseña',
    size: 'small',
    close,
    body: sent
      ? html`<p class="wrap-anywhere" role="status">
          ${
            sent.enviado
              ? html`✅ Hemos enviado el enlace a <b>${sent.local_email}</b>. Quien es dueño de <b>${sent.local_nombre}</b> elige con
                él su nueva contraseña.`
              : keptMail
          }
        </p>`
      : html`<p class="wrap-anywhere">
          Enviaremos a quien es dueño de <b>${name}</b>${email ? ` (${email})` : ''} un correo con un enlace para elegir una
          contraseña nueva.
        </p>`,
    actions: sent
      ? html`<button class="btn btn-primary btn-lg" @click=${() => close()}>Cerrar</button>`
      : html`
          <button class="btn btn-ghost btn-lg" @click=${() => close()}>Cancelar</button>
          <button class="btn btn-primary btn-lg" @click=${confirmResetPwd}>
            ${busyLabel('new-password', 'Enviar enlace', 'Generando…')}
          </button>`,
  }))
}
publish({ closeResetPwdModal: closeDialogs })
