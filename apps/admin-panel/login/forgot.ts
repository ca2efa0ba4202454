/** Asks for a link by mail with which to set a new password. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { answerLines, backButton, field, sendButton, textsOf } from '../../shared/sign-in/fields.ts'
import { mailNote } from '../../shared/sign-in/kept-mail.ts'
import { fail, page, show, whileBusy } from './state.ts'

/**
 * Drawn anew from page each time: an address taken over from the login form fills the field, and
 * answerLines shows what sendLink has left in page.
 */
export const forgotScreen = () => html`
  <form class="flex flex-col gap-4" novalidate @submit=${sendLink}>
    ${backButton(() => show('login'))}
    <h2 class="text-xl font-bold">Recuperar contraseña</h2>
    ${answerLines(page)}
    ${field({
      name: 'email',
      label: 'Email del restaurante',
      type: 'email',
      value: page.email,
      autocomplete: 'username',
    })}
    ${sendButton('Enviar enlace de recuperación', page.busy)}
  </form>`

/** From a form in which the address may have been typed already. */
export function openForgot(event: Event) {
  // The button sits inside the form that shows the credentials, so its form property leads to the
  // fields without a search through the document.
  const form = (event.target as HTMLButtonElement).form as HTMLFormElement
  page.email = String(new FormData(form).get('email')).trim()
  show('forgot')
}

const sent = '✅ Enlace enviado. Revisa tu bandeja de entrada.'

async function sendLink(event: SubmitEvent) {
  page.email = textsOf<'email'>(event).email.trim()
  if (!page.email) return fail('Introduce tu email.')
  await whileBusy(async () => {
    // Resolved against the current address, whose last path segment, query and hash fall away:
    // from /a/login?x=1 it becomes /a/reset-password on the same origin.
    const returnTo = new URL('reset-password', location.href).href
    const { data, error } = await backendClient.auth.resetPassword(page.email, { returnTo })
    if (error) return fail('No se pudo enviar el email. Inténtalo de nuevo.')
    // Busy ends in the same step as the notice appears, so one redraw shows both.
    Object.assign(page, { busy: false, notice: mailNote(data, sent) })
    redraw()
  })
}
