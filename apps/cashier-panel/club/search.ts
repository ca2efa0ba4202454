/** Finds a member of the club for the open table, or makes one. */
import { html } from 'lit-html'
import { formatPrice } from '../../shared/currency.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { newForm, once, openDialog, openForm, saveRow, text } from '../../shared/kit/index.ts'
import { knownCustomer } from '../../shared/known-customer.ts'
import { findCustomers } from '../find-customers.ts'
import { mostrarNotificacion } from '../notice.ts'
import { link, type Member, seatingHere } from './member.ts'

/**
 * Shared by the dialog, the running search and the result list. There is one for the whole page,
 * so each opening has to reset it.
 */
const search = {
  /** For whom. */
  seating: seatingHere(),
  typed: '',
  found: [] as Member[],
  state: 'idle' as 'idle' | 'searching' | 'done' | 'failed',
}

export function openMesaClubModal() {
  // Fixes the guests at the moment of opening. A member picked later is linked to them or to
  // nobody: link() refuses once the table has another seating. Emptying `typed` also makes a late
  // answer from an earlier search miss its match.
  Object.assign(search, { seating: seatingHere(), typed: '', found: [], state: 'idle' })
  return openDialog(close => ({
    title: 'Cliente del Club',
    close,
    body: html`
      <p class="pb-3 opacity-75">Asociar a la mesa actual</p>
      <input
        class="input h-14 w-full text-lg"
        type="search"
        autofocus
        autocomplete="off"
        aria-label="Nombre, teléfono o email"
        placeholder="Nombre, teléfono o email..."
        @input=${({ target }: Event) => searchMesaClubMembers((target as HTMLInputElement).value)}
      >
      <div class="h-80 overflow-y-auto py-3" aria-live="polite">${results(close)}</div>`,
    actions: html`
      <button class="btn btn-xl w-full text-base" @click=${() => openMesaClubCreate('', close, search.seating)}>
        ${icon('person_add')} Crear cliente nuevo
      </button>`,
  }))
}

async function searchMesaClubMembers(typed: string) {
  const words = typed.trim()
  // Set before the wait, because it doubles as the mark of the latest search. When "ma" is
  // followed by "mar", the answer for "ma" finds "mar" here and is dropped, however late it comes.
  search.typed = words
  // One letter asks nothing of the database; the list gives way to a hint.
  search.state = words.length < 2 ? 'idle' : 'searching'
  redraw()
  if (words.length < 2) return
  const found = await findCustomers(words, 20)
  // another letter has been typed since
  if (search.typed !== words) return
  // findCustomers() gives undefined on failure and an empty array when nobody fits. Only the first
  // is 'failed'; the second is 'done' with no rows, which offers to create the customer.
  Object.assign(search, { found: found ?? [], state: found ? 'done' : 'failed' })
  redraw()
}

const hint = (words: string) => html`<p class="py-10 text-center opacity-75">${words}</p>`

/**
 * The order of the checks matters: what remains at the end is either a finished search with rows
 * or a running one that still shows the earlier rows.
 */
function results(close: () => void) {
  const { typed, found, state } = search
  if (state === 'idle')
    return hint(typed ? 'Escribe al menos 2 caracteres...' : 'Empieza a escribir para buscar...')
  if (state === 'failed') return hint('Error al buscar')
  // those of the last letter stay until there are new ones
  if (state === 'searching' && !found.length) return hint('Buscando...')
  // Only a finished search gets this far without rows, so "Sin resultados" never flashes while one
  // is running. The typed words become the name in the new customer's form.
  if (!found.length)
    return html`${hint(`Sin resultados para "${typed}"`)}
      <button class="btn btn-xl w-full text-base" @click=${() => openMesaClubCreate(typed, close, search.seating)}>Crear "${typed}"</button>`
  return html`<ul class="grid gap-2">
    ${found.map(
      member => html`<li>
        <button
          class="btn h-auto min-h-16 w-full flex-nowrap justify-between gap-3 py-2 text-left font-normal"
          @click=${() => linkMesaClubClient(member.id, close, search.seating)}
        >
          <span class="min-w-0">
            <b class="block truncate text-base">${member.nombre || 'Sin nombre'}</b>
            <small class="block truncate opacity-75">${[member.email, member.telefono].filter(Boolean).join(' • ')}</small>
          </span>
          <span class="money shrink-0 text-right text-sm">
            ${member.puntos} pts<br>${formatPrice(member.saldo_cashback)}
          </span>
        </button>
      </li>`,
    )}
  </ul>`
}

/**
 * Shared by picking a found member and by creating one. `seating` comes from the caller and is not
 * read here, since the guests may have changed in the meantime.
 */
const linkMesaClubClient = (id: string, done: () => void, seating: typeof search.seating) =>
  once('club link', async () => {
    const fault = await link(id, seating)
    // The search stays open after a fault, so another try is possible.
    if (fault) return mostrarNotificacion(`Error al asociar el cliente: ${fault}`, 'error')
    done()
    mostrarNotificacion('✅ Cliente del Club asociado a la mesa', 'success')
  })

// ---------------------------------------------------------------- a new one

export async function openMesaClubCreate(name = '', done: () => void = () => {}, seating = seatingHere()) {
  // The defaults let it be called without a search dialog behind it; the seating is then that of
  // the moment of the call, before the form is filled in.
  const form = newForm('club', { nombre: name, telefono: '', email: '' })
  // The id to link in the end: the new row's, unless saving finds that the customer exists
  // already.
  let member = form.id
  const stored = await openForm(form, {
    title: 'Nuevo cliente del Club',
    size: 'small',
    button: 'Crear y asociar',
    quick: true,
    fields: () => html`
      ${text(form, 'nombre', {
        label: 'Nombre',
        placeholder: 'Nombre y apellido',
        required: 'El nombre es obligatorio',
        atOnce: true,
      })}
      ${text(form, 'telefono', { label: 'Teléfono', type: 'tel' })}
      ${text(form, 'email', { label: 'Email', type: 'email' })}`,
    save: async () => {
      const { telefono, email } = form.values
      // Looks for the phone or e-mail among this restaurant's customers first, so that the same
      // person is not stored twice.
      const known = await knownCustomer(restaurant.id, telefono, email)
      // Set at each attempt, so a retry with another phone number does not keep the customer found
      // before.
      member = known ?? form.id
      // Counts as saved though nothing is written: the existing customer keeps the stored details,
      // and the name typed here is dropped.
      if (known) return { error: null }
      return saveRow('clientes', undefined, { id: form.id, local_id: restaurant.id, ...form.values })
    },
  })
  // Linking comes after storing. If the table refuses the link, the new customer remains and can
  // be found by searching.
  if (stored) await linkMesaClubClient(member, done, seating)
}
