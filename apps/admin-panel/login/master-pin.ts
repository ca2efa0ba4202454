/** The master PIN: shown once when a restaurant is new, and made anew for an owner who does not have it. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import type { BackendError } from '../../shared/backend/request.ts'
import { masterPin, newPin } from '../../shared/master-pin.ts'
import { manager } from '../../shared/session.ts'
import { answerLines, backButton, sendButton, textsOf } from '../../shared/sign-in/fields.ts'
import { signIn } from './account.ts'
import { credentials } from './credentials.ts'
import { enterAs } from './pin-pad.ts'
import { fail, page, show, whileBusy } from './state.ts'

export const masterPinScreen = () => html`
  <div class="flex flex-col items-center gap-4 text-center">
    <h2 class="text-xl font-bold">${page.masterPin.title}</h2>
    ${masterPin(page.masterPin.digits, page.masterPin.mailed)}
    <button class="btn btn-primary btn-lg btn-block" @click=${() => enterAs(manager)}>Entrar</button>
  </div>`

/**
 * Asks for the password even when the owner is signed in: an owner signs in on a device and hands it to the waiters,
 * who then stand before the PIN pad.
 */
export const lostPinScreen = () => html`
  <form class="flex flex-col gap-4" novalidate @submit=${makeAnother}>
    ${backButton(leaveIt)}
    <div>
      <h2 class="text-xl font-bold">Crear otro PIN maestro</h2>
      <p class="mt-1 text-sm opacity-75">
        Solo puede hacerlo quien es dueño de ${page.restaurant?.nombre}. Los dispositivos en los que se entró con el PIN
        anterior pedirán el nuevo.
      </p>
    </div>
    ${answerLines(page)}
    ${credentials()}
    ${sendButton('Crear otro PIN', page.busy)}
  </form>`

/** Whom the back office has led here is still at work there, and may not know the PIN that the pad asks for. */
function leaveIt() {
  if (new URLSearchParams(location.search).has('pin_maestro'))
    location.replace('/admin-panel/index#settings/cuenta')
  else show('pin')
}

async function makeAnother(event: SubmitEvent) {
  const { email, password } = textsOf<'email' | 'password'>(event)
  page.email = email.trim()
  await whileBusy(async () => {
    const refusal = await signIn(page.email, password)
    if (refusal) return fail(refusal)
    const { digits, error } = await replacePin()
    if (error) return fail(error.message)
    page.masterPin = { title: 'Ya tienes otro PIN', digits, mailed: false }
    show('master-pin')
  })
}

/** Any four digits that nobody of the restaurant has. */
async function replacePin(): Promise<{ digits: string; error: BackendError | null }> {
  const digits = newPin()
  const { error } = await backendClient.rpc('rpc_cambiar_pin_maestro', {
    p_local_id: page.restaurant?.id ?? '',
    p_pin: digits,
  })
  return error?.code === '23505' ? replacePin() : { digits, error }
}
