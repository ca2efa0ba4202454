/** A restaurant with its support tickets. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { dayOf } from '../../shared/console/written.ts'
import { publish } from '../../shared/handlers.ts'
import { closeDialogs, listView, newList, openDialog } from '../../shared/kit/index.ts'
import { goToChat } from '../chats/index.ts'
import { loadRestaurantDirectory, restaurantOf } from './data.ts'

/**
 * Badge class and words by estado. A ticket whose estado has no entry here, whatever it is, is
 * drawn by entry as "✓ Resuelto" without a colour.
 */
const states: Record<string, [look: string, label: string]> = {
  pendiente_humano: ['badge-warning', '⚡ Pendiente'],
  activo: ['badge-info', '● Activo'],
}

export function openRestaurantDetail(id: string, name: string) {
  // Made anew at each opening, so the rows belong to this one restaurant and to this dialog.
  const tickets = newList({
    read: () =>
      backendClient
        .from('soporte_chats')
        .select('id, estado, actualizado_el, ultimo_mensaje')
        .eq('local_id', id)
        .order('actualizado_el', { ascending: false }),
  })
  // Taken from the query's own answer, so a column added to or dropped from the select reaches
  // entry through the type checker.
  type Ticket = NonNullable<typeof tickets.rows>[number]
  // Not awaited: the dialog opens at once and listView has its loading words to show until the
  // rows are there.
  tickets.load()
  // other views lead here, too
  if (!restaurantOf(id)) loadRestaurantDirectory()

  // One ticket as a button. Its click closes the dialogs before it goes to the chat, which would
  // otherwise open behind them.
  const entry = (ticket: Ticket) => {
    const [look, label] = states[ticket.estado] ?? ['', '✓ Resuelto']
    return html`<button
      class="grid w-full gap-1 rounded-box bg-base-200 px-4 py-3 text-left hover:bg-base-300"
      @click=${() => {
        closeDialogs()
        goToChat(ticket.id)
      }}
    >
      <span class="flex items-center justify-between">
        <span class="badge badge-sm ${look}">${label}</span>
        <span class="text-sm opacity-75">${dayOf(ticket.actualizado_el)}</span>
      </span>
      <span class="truncate">${ticket.ultimo_mensaje || 'Sin mensajes'}</span>
    </button>`
  }

  return openDialog(close => {
    // Looked up inside the callback rather than once above, as the directory may still be loading
    // when the dialog opens; until then the line stays blank.
    const known = restaurantOf(id)
    // Undefined before the rows arrive and 0 when there are none; the heading is left out in both
    // cases. 1 gives "1 ticket de soporte", 3 gives "3 tickets de soporte".
    const count = tickets.rows?.length
    return {
      title: name || '—',
      close,
      body: html`
        <p class="mb-4 wrap-anywhere opacity-75">
          ${known ? `${known.email || 'sin email'} · Registrado ${dayOf(known.creado_en)}` : ''}
        </p>
        ${count ? html`<h3 class="mb-2 font-semibold">${count} ticket${count === 1 ? '' : 's'} de soporte</h3>` : ''}
        ${listView(tickets, {
          draw: entry,
          look: 'grid gap-2',
          skeleton: 'h-16',
          loading: 'Cargando tickets...',
          empty: '💬 Sin tickets de soporte aún',
          sign: 'forum',
          failed: 'Error:',
        })}`,
      actions: html`<button class="btn btn-lg" @click=${() => close()}>✕ Cerrar</button>`,
    }
  })
}
publish({ closeRestaurantDetail: closeDialogs })
