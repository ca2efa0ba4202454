/** The restaurant's tills, and the receipt printer of each. */
import { html } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { timeAgo } from '../../../domain/time-ago.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { askText, deleteRow, listView, newList, once, submits, text, toggle } from '../../shared/kit/index.ts'
import { saveButton, savePageForm, smallForm } from '../../shared/kit/page-form.ts'
import { askForPrinter } from '../../shared/printer.ts'
import { showToast } from '../../shared/toast.ts'
import { page } from '../state.ts'
import { authorizeButton, sendEposTestPrint, type Tried, trialButton, trialOutcome } from './trial.ts'

type Terminal = Rows['terminales']

/**
 * The restaurant's id is looked up at each read, so a later load follows `page.adminLocalId` as it
 * is then.
 */
export const terminals = newList<Terminal>({
  read: () => backendClient.from('terminales').select().eq('local_id', page.adminLocalId).byName(),
})

/**
 * The fields bear the names of the columns, so what was typed can go to the table almost as it is.
 * Only the address differs: null in the row is '' in the form.
 */
const formOf = ({ id, impresora_ip, impresora_epos, doble_copia, abrir_cajon }: Terminal) =>
  smallForm(`terminal-${id}`, {
    impresora_ip: impresora_ip ?? '',
    impresora_epos,
    doble_copia,
    abrir_cajon,
  })

const terminalWith = (id: string) => terminals.rows?.find(terminal => terminal.id === id)

export async function saveTerminalConfig(id: string) {
  const terminal = terminalWith(id)
  if (!terminal) return
  const isStored = await savePageForm(formOf(terminal), async typed => {
    // The address is taken out because an emptied field must be stored as null, while an untouched
    // one must not be sent at all. With `{ impresora_ip: '', doble_copia: true }` typed, the
    // update is `{ doble_copia: true, impresora_ip: null }`.
    const { impresora_ip, ...switches } = typed
    const changes = {
      ...switches,
      ...(impresora_ip === undefined ? {} : { impresora_ip: impresora_ip || null }),
    }
    // With nothing typed there is nothing to send, and the form still counts as stored, so the
    // person gets the usual confirmation.
    if (!Object.keys(changes).length) return true
    const { error } = await backendClient.from('terminales').update(changes).eq('id', id)
    if (error) showToast(`Error al guardar: ${error.message}`, 'error', 6000)
    else terminals.rows = terminals.rows?.map(one => (one.id === id ? { ...one, ...changes } : one)) ?? null
    return !error
  })
  if (!isStored) return
  showToast('Caja actualizada correctamente')
  // Looked up afresh, since `terminal` is still the row from before the save and would give the
  // old address.
  askForPrinter(terminalWith(id)?.impresora_ip)
}

/**
 * Takes address and mode from the form, but the name from the row, as a till is not renamed here.
 */
const triedOf = (terminal: Terminal): Tried => {
  const { impresora_ip, impresora_epos } = formOf(terminal).values
  return {
    card: terminal.id,
    label: 'CAJA',
    name: terminal.nombre,
    address: impresora_ip,
    epos: impresora_epos,
  }
}

/**
 * Goes straight to the ePOS trial whatever the switch says, where `tryPrinter` would open a sheet
 * in the browser if the mode were off. That is why the blank address has to be caught here.
 */
export function testTerminalPrinter(id: string) {
  const terminal = terminalWith(id)
  if (!terminal) return
  const tried = triedOf(terminal)
  if (!tried.address.trim()) return showToast('No hay IP configurada para esta caja.', 'warning')
  return sendEposTestPrint(tried)
}

export async function addTerminalManual() {
  const nombre = await askText('Nombre de la nueva caja (ej: Caja 1, Caja Terraza):')
  // Nothing is created when the question is left without a name.
  if (!nombre) return
  await once('new-terminal', async () => {
    const { error } = await backendClient.from('terminales').insert({ local_id: page.adminLocalId, nombre })
    if (!error) showToast('Caja creada correctamente')
    else if (error.code === '23505') showToast('Ya existe una caja con ese nombre', 'error')
    else showToast(`Error: ${error.message}`, 'error', 6000)
    // Read again after a failure as well: if the name was taken, the list then shows the tills as
    // they are now stored.
    await terminals.load()
  })
}

export async function deleteTerminal(id: string) {
  const question = '¿Eliminar esta caja? El cajero podrá volver a registrarla.'
  // The toast waits for a truthy answer from `deleteRow`, which is given the question and the
  // list.
  if (await deleteRow('terminales', id, question, terminals)) showToast('Caja eliminada')
}

/**
 * The list gets `card` to draw each till; the text for an empty list says that tills also appear
 * when a cashier registers one.
 */
export const terminalsTab = () => html`
  <div class="mb-4 flex flex-wrap items-center gap-3">
    <div class="min-w-0 flex-1 basis-60">
      <h2 class="text-lg font-semibold">Cajas Registradas</h2>
      <p class="text-sm opacity-75">Configura la impresora de tickets de cada caja</p>
    </div>
    <button class="btn btn-primary" @click=${addTerminalManual}>${icon('add')} Nueva Caja</button>
  </div>
  ${listView(terminals, {
    draw: card,
    look: 'grid gap-4 md:grid-cols-2 2xl:grid-cols-3',
    skeleton: 'h-72',
    empty: 'Las cajas apareceran aqui cuando un cajero registre su terminal',
    sign: 'point_of_sale',
  })}`

/**
 * In milliseconds: 86,400,000.
 */
const day = 24 * 60 * 60_000

function card(terminal: Terminal) {
  const { id, nombre, ultimo_acceso } = terminal
  const form = formOf(terminal)
  // The same object feeds the certificate button, the outcome and the trial button, so all three
  // go by the address in the field. An outcome disappears once that address is changed.
  const tried = triedOf(terminal)
  // Taken once, so that the dot and the words beside it are reckoned from the same moment.
  const now = serviceTime()
  // A till last seen 23 hours ago is awake, one seen exactly 24 hours ago is not, and one never
  // seen has null and is not either.
  const isAwake = ultimo_acceso !== null && now - Date.parse(ultimo_acceso) < day
  return html`<article class="card h-full gap-4 bg-base-100 p-4 lg:p-5">
    <header class="flex items-center gap-3">
      <div class="min-w-0 flex-1">
        <h3 class="line-clamp-2 text-lg leading-snug font-semibold wrap-break-word" title=${nombre}>${nombre}</h3>
        <p class="text-sm opacity-75">
          <span class="status ${isAwake ? 'status-success' : ''}" aria-hidden="true"></span>
          Ultimo acceso: ${ultimo_acceso ? timeAgo(ultimo_acceso, now) : 'nunca'}
        </p>
      </div>
      ${iconButton('delete', `Eliminar caja: ${nombre}`, () => deleteTerminal(id))}
    </header>
    <form
      class="grid gap-2"
      novalidate
      @submit=${submits(() => saveTerminalConfig(id))}
    >
      ${text(form, 'impresora_ip', {
        label: 'IP Impresora de Tickets',
        placeholder: 'Ej: 192.168.1.101',
        capitals: 'none',
        most: 100,
        atOnce: false,
      })}
      ${toggle(form, 'impresora_epos', { label: 'ePOS' })} ${toggle(form, 'doble_copia', { label: 'Doble copia' })}
      ${toggle(form, 'abrir_cajon', { label: 'Abrir cajon' })} ${authorizeButton(tried)} ${trialOutcome(tried)}
      <div class="flex flex-wrap gap-2">
        ${trialButton(tried, 'Test', () => testTerminalPrinter(id))}
        ${saveButton(form, { label: 'Guardar', look: 'flex-1' })}
      </div>
    </form>
  </article>`
}
