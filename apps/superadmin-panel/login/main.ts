/** Lets operators in: an account alone is not enough, the backend has to know it as one of theirs. */
import '../../shared/no-tap-zoom.ts'
import { html } from 'lit-html'
import { backendClient, connectBackend } from '../../shared/backend/index.ts'
import { redraw, startDrawing } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { answerLines, field, sendButton, textsOf } from '../../shared/sign-in/fields.ts'
import { frame } from '../../shared/sign-in/frame.ts'
import { remember } from '../session.ts'

const page = { busy: false, error: '' }

const view = () =>
  frame(html`<form class="flex flex-col gap-4" novalidate @submit=${loginWithPassword}>
    ${answerLines(page)}
    ${field({ name: 'email', label: 'Email', type: 'email', autocomplete: 'username' })}
    ${field({ name: 'password', label: 'Contraseña', type: 'password', autocomplete: 'current-password' })}
    ${sendButton('Entrar al Panel', page.busy, { meanwhile: 'Verificando...' })}
  </form>`)

async function loginWithPassword(event: SubmitEvent) {
  const { email, password } = textsOf<'email' | 'password'>(event)
  if (!email.trim() || !password) return tell({ error: 'Introduce email y contraseña.' })
  tell({ busy: true, error: '' })
  const { error } = await backendClient.auth.signInWithPassword({ email: email.trim(), password })
  if (error) return tell({ busy: false, error: error.message })
  await verifyOperator(email.trim())
}

async function verifyOperator(email: string) {
  const { data, error } = await backendClient.rpc('check_superadmin')
  if (error) return tell({ busy: false, error: `Error de verificación: ${error.message}` })
  const [row] = data
  if (!row) {
    await backendClient.auth.signOut()
    return tell({
      busy: false,
      error: 'Acceso denegado: este email no está registrado como Super Admin.',
    })
  }
  remember({ id: row.id, email: row.email, nombre: row.nombre || email, ts: Date.now() })
  location.replace(`./${location.hash}`)
}

function tell(news: Partial<typeof page>) {
  Object.assign(page, news)
  redraw()
}

startDrawing(view)
publish({ loginWithPassword })
await connectBackend()
const { data: signIn } = await backendClient.auth.getSession()
if (signIn?.user?.email) await verifyOperator(signIn.user.email)
