/** Sets a new password. The link in the mail signs in for it, once. */
import '../../shared/no-tap-zoom.ts'
import { html } from 'lit-html'
import { backendClient, connectBackend } from '../../shared/backend/index.ts'
import { _zvAuthOpts } from '../../shared/backend/tab-sign-in.ts'
import { redraw, startDrawing } from '../../shared/draw.ts'
import { answerLines, field, sendButton, textsOf } from '../../shared/sign-in/fields.ts'
import { frame } from '../../shared/sign-in/frame.ts'

const page = {
  /** Whose password it is; null until the link has signed in. */
  email: null as string | null,
  busy: false,
  error: '',
  /** There was no connection, so the link is still good. */
  untried: false,
  done: false,
}

/** The page of this site on which a guest asked for the mail; null for staff. */
const guestsPage = (() => {
  const asked = new URLSearchParams(location.search).get('volver') ?? ''
  return URL.canParse(asked) && new URL(asked).origin === location.origin ? asked : null
})()

const view = () => (page.done ? frame(success) : frame(form(), wayBack))

const form = () => html`
  <form class="flex flex-col gap-4" novalidate @submit=${savePassword}>
    <div>
      <h2 class="text-xl font-bold">Nueva contraseña</h2>
      <p class="mt-1 text-sm opacity-75">Introduce tu nueva contraseña para ${guestsPage ? 'entrar en el Club' : 'acceder al panel'}.</p>
    </div>
    <input class="-mt-2 truncate font-medium" name="email" autocomplete="username" aria-label="Email" readonly .value=${page.email ?? ''} ?hidden=${!page.email} />
    ${answerLines(page)}
    ${field({
      name: 'password',
      label: 'Nueva contraseña',
      type: 'password',
      autocomplete: 'new-password',
      placeholder: 'Mínimo 8 caracteres',
    })}
    ${field({
      name: 'again',
      label: 'Confirmar contraseña',
      type: 'password',
      autocomplete: 'new-password',
      placeholder: 'Repite la contraseña',
    })}
    ${
      page.untried
        ? html`<button class="btn btn-primary btn-lg btn-block" type="button" @click=${() => location.reload()}>
            Reintentar
          </button>`
        : sendButton('Guardar nueva contraseña', page.busy, { disabled: page.busy || !page.email })
    }
  </form>`

const wayBack = html`<a class="link link-hover self-center p-3 text-sm" href=${guestsPage ?? 'login'}>
  ← ${guestsPage ? 'Volver al restaurante' : 'Volver al inicio de sesión'}
</a>`

const success = html`
  <div class="flex flex-col gap-4 text-center" role="status">
    <p class="text-5xl" aria-hidden="true">🎉</p>
    <h2 class="text-xl font-bold">Contraseña actualizada</h2>
    <p class="text-sm">Ya puedes acceder con tu nueva contraseña.</p>
    <a class="btn btn-primary btn-lg btn-block" href=${guestsPage ?? 'login'}>${guestsPage ? 'Volver al restaurante' : 'Ir al login'}</a>
  </div>`

async function savePassword(event: SubmitEvent) {
  const { password, again } = textsOf<'password' | 'again'>(event)
  if (password.length < 8) return tell({ error: 'La contraseña debe tener al menos 8 caracteres.' })
  if (password !== again) return tell({ error: 'Las contraseñas no coinciden.' })
  tell({ busy: true, error: '' })
  const { error } = await backendClient.auth.updatePassword(password)
  if (error) return tell({ busy: false, error: `Error al actualizar: ${error.message}` })
  tell({ done: true })
  // the next sign-in uses the new password
  await backendClient.auth.signOut()
}

function tell(news: Partial<typeof page>) {
  Object.assign(page, news)
  redraw()
}

// a newer link, opened in the same tab, differs only in its last part
addEventListener('hashchange', () => location.reload())

startDrawing(view)
await connectBackend(_zvAuthOpts())
const { data: signIn, error } = await backendClient.auth.getSession()
if (signIn?.user?.email) tell({ email: signIn.user.email })
else if (error) tell({ error: error.message, untried: true })
else tell({ error: 'Enlace inválido o expirado. Solicita uno nuevo.' })
