/** The owner shuts a manager out, with the PINs that could let the same person in again. */
import { html, nothing } from 'lit-html'
import type { Functions } from '../../domain/rows.ts'
import { backendClient } from '../shared/backend/index.ts'
import type { BackendError } from '../shared/backend/request.ts'
import { choices, explained, newForm, once, openDialog, openForm } from '../shared/kit/index.ts'
import { masterPin, newPin } from '../shared/master-pin.ts'
import { showToast } from '../shared/toast.ts'
import { page } from './state.ts'

/**
 * Asks which PINs to withdraw, sends them with the person's access in one call, and shows a new
 * master PIN if the old one was among them. `shutOut` first reads the PINs and sorts them into
 * those of managers and the rest, each a list of its own in the form. The nested `save` draws a
 * new PIN at each try and leaves it in `digits`, from where it is shown after the form.
 */
type Pin = Functions['rpc_pines_de_vuelta']['answer'][number]

interface Leaver {
  /** The employee, or the right of the account. */
  id: string
  title: string
  /**
   * May hold line breaks, as it is drawn with `whitespace-pre-line`.
   */
  question: string
  button: string
  /** No manager any more, but still on the team: only other PINs are left to take back, if there are any. */
  isOut?: boolean
}

/** True once that person is out. */
export async function shutOut({ id, title, question, button, isOut }: Leaver) {
  // Run under the person's id, and its answer may be missing, hence the `read?.` below.
  const read = await once(id, () =>
    backendClient.rpc('rpc_pines_de_vuelta', { p_local_id: page.adminLocalId, p_persona: id }),
  )
  if (read?.error) showToast(`Error: ${read.error.message}`, 'error', 6000)
  const pins = read?.data
  if (!pins) return
  // For somebody already out, PINs not known to them give no reason to ask, so the form stays
  // shut.
  if (isOut && !pins.some(pin => pin.conocido)) return
  const [managing, others] = [pins.filter(manages), pins.filter(pin => !manages(pin))]
  // Managers' PINs that the person knows are ticked from the start; the others begin unticked.
  const known = managing.filter(pin => pin.conocido).map(pin => pin.id)
  const form = newForm('shut-out', { managing: known, others: [] as string[] })
  let digits = ''

  async function save(): Promise<{ error: BackendError | null }> {
    // Kept outside `save`, so that after a repeat the PIN shown is the one that was accepted. The
    // code 23505 is PostgreSQL's unique violation.
    digits = newPin()
    const answer = await backendClient.rpc('rpc_retirar_acceso', {
      p_local_id: page.adminLocalId,
      p_persona: isOut ? null : id,
      p_pines: [...form.values.managing, ...form.values.others],
      p_pin_maestro: digits,
    })
    // somebody has these four digits already
    return answer.error?.code === '23505' ? save() : answer
  }

  const isDone = await openForm(form, {
    title,
    quick: true,
    button,
    doing: 'Retirando…',
    save,
    fields: () => html`
      <p class="wrap-anywhere whitespace-pre-line">${question}</p>
      ${choices(form, 'managing', {
        label: 'Retirar también estos PIN de encargado',
        hint: 'Los marcados dejan de valer en todos los dispositivos.',
        even: true,
        options: optionsOf(managing),
      })}
      ${
        others.length
          ? choices(form, 'others', {
              label: 'También puede conocer el PIN de estas personas',
              hint: 'Si marcas a alguien que sigue en el equipo, dale un PIN nuevo en Empleados.',
              even: true,
              options: optionsOf(others),
            })
          : nothing
      }`,
  })
  // The restaurant's own id among the managers' PINs marks the master PIN. If it was left
  // unticked, the new digits are not shown.
  if (isDone && form.values.managing.includes(page.adminLocalId)) await showMasterPin(digits)
  return isDone
}

/**
 * A role counts as soon as it contains 'Manager'.
 */
const manages = ({ rol }: Pin) => rol.includes('Manager')

const optionsOf = (pins: Pin[]) =>
  Object.fromEntries(pins.map(pin => [pin.id, explained(pin.nombre, manages(pin) ? knownOf(pin) : pin.rol)]))

/**
 * Shown for managers' PINs only; the others show their role.
 */
const knownOf = ({ conocido }: Pin) => (conocido ? 'Lo conoce' : 'No consta que lo conozca')

const showMasterPin = (digits: string) =>
  openDialog(close => ({
    title: 'Ya tienes otro PIN maestro',
    size: 'small',
    body: html`<div class="grid justify-items-center gap-4 text-center">${masterPin(digits, false)}</div>`,
    actions: html`<button class="btn btn-primary btn-lg btn-block" @click=${() => close()}>Lo he anotado</button>`,
  }))
