/** The club's sheet: what the member has, and what there is for it at this table. */
import { html, nothing } from 'lit-html'
import { confirmDelete } from '../../shared/confirm.ts'
import { icon } from '../../shared/icon.ts'
import { openDialog } from '../../shared/modal.ts'
import { showToast } from '../../shared/toast.ts'
import { onTable } from '../data.ts'
import { page } from '../state.ts'
import { cashbackCard, nothingChosen } from './cashback.ts'
import { club, greetMember, leaveClub, readClub } from './member.ts'
import { pointsShown } from './points.ts'
import { prizeList } from './prizes.ts'
import { openSignIn } from './sign-in.ts'
import { stampCards } from './stamps.ts'

/**
 * Opens the club's sheet and picks its content from the shared club state: the member's cards, an
 * invitation, or a spinner that gives way to a retry button. openSheet first greets the member,
 * sends a stranger through the sign-in, and only then opens the dialog, whose body is chosen anew
 * each time its function runs. This flag spans all of that, so it keeps a second sheet from
 * opening and lets table readings refresh the club only meanwhile.
 */
let isOpen = false
// the member's other phone, or a till, may spend or earn meanwhile
onTable(() => void (isOpen && readClub()))

/**
 * The flag is set before the first await, so a second tap during the greeting returns at once. It
 * is cleared when the dialog has closed, or when a stranger has turned the sign-in down and no
 * sheet was opened.
 */
export async function openSheet() {
  if (isOpen) return
  isOpen = true
  nothingChosen()
  await greetMember()
  // A failed greeting does not make a stranger: the state is not 'known' then, and the sheet opens
  // with the retry button instead of asking for an e-mail address.
  const isStranger = club.state === 'known' && !club.member
  if (!isStranger || (await openSignIn()))
    await openDialog(close => ({
      title: 'Club Zantivo',
      size: 'screen',
      close,
      body: club.member ? content(close) : club.state === 'known' ? invitation(close) : waiting(),
    }))
  isOpen = false
}

const waiting = () =>
  club.state === 'failed'
    ? html`<div class="grid justify-items-center gap-4 py-20 text-center">
        <p role="alert">No se ha podido abrir el Club. Comprueba la conexión.</p>
        <button class="btn btn-primary btn-lg" @click=${greetMember}>Reintentar</button>
      </div>`
    : html`<p class="py-20 text-center" role="status"><span class="loading loading-spinner loading-lg text-primary"></span></p>`

/**
 * For a member who is lost while the sheet is open, since strangers are sent to sign in before it.
 * The sheet is closed first: openSheet would return without effect if the earlier call had not yet
 * ended.
 */
const invitation = (close: () => void) => html`
  <div class="grid min-h-[70dvh] content-center justify-items-center gap-4 text-center">
    <span class="text-6xl" aria-hidden="true">🔐</span>
    <h3 class="text-2xl font-bold">Club Zantivo</h3>
    <p>Inicia sesión para ver tus puntos, sellos y premios</p>
    <button
      class="btn btn-primary btn-xl w-full max-w-sm text-base"
      @click=${async () => {
        close()
        if (await openSignIn()) openSheet()
      }}
    >Unirme al Club</button>
    <button class="btn btn-ghost btn-lg" @click=${close}>Ahora no, gracias</button>
  </div>`

/**
 * Leaving closes the sheet before leaveClub, so that it does not turn into the invitation under
 * the guest's eyes once the member is gone.
 */
function content(close: () => void) {
  const member = club.member
  if (!member) return nothing
  return html`
    <div class="mx-auto grid max-w-xl gap-6 pb-6">
      <header class="flex items-center justify-between gap-3 rounded-box bg-primary px-4 py-3 text-primary-content">
        <span class="min-w-0 text-sm font-semibold uppercase wrap-anywhere">${page.restaurant?.nombre}</span>
        <b class="money shrink-0 text-xl" id="club-points">⭐ ${pointsShown().toLocaleString('es')} pts</b>
      </header>
      ${stampCards(close)} ${cashbackCard(close)} ${prizeList()}
      <button
        class="btn btn-ghost btn-lg text-base"
        @click=${async () => {
          if (!(await confirmDelete('¿Cerrar tu sesión del Club en este móvil?', '👋', 'Cerrar sesión')))
            return
          close()
          await leaveClub()
          showToast('Sesión de fidelización cerrada.', 'note', 2600)
        }}
      >${icon('logout')} Cerrar Sesión del Club</button>
    </div>`
}
