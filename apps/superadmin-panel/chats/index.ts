/** The support inbox: every chat of restaurants and visitors, answered and settled here. */
import { html, nothing } from 'lit-html'
import { ticketName } from '../../../domain/support-chat.ts'
import { type ConsoleView, showView } from '../../shared/console/index.ts'
import { talkEntry } from '../../shared/console/talk.ts'
import { publish } from '../../shared/handlers.ts'
import { listView, searchField } from '../../shared/kit/index.ts'
import { turn } from '../../shared/kit/list.ts'
import {
  closeMobileChat,
  conversation,
  handleChatKey,
  kinds,
  resolveChat,
  sendHumanMessage,
  timeOf,
} from './conversation.ts'
import { type Chat, chats, follow, news, open, openedChat, refresh, show } from './inbox.ts'

/**
 * The keys are the values of `estado` that the list is filtered by, and their order here is the
 * order of the tabs.
 */
const states = { pendiente_humano: 'Pendientes', activo: 'Activos', resuelto: 'Resueltos' }
type State = keyof typeof states
let shown: State = 'pendiente_humano'

/**
 * The tab is not part of what the list keeps: the filter in `draw` reads `shown`. So it is set
 * first, and `turn` is called with no change of its own.
 */
function filterChats(state: State) {
  shown = state
  turn(chats, {})
}

const searchChats = (search: string) => turn(chats, { search })

/**
 * `show` comes first because both reads go by `open.id`: the list asks for that chat by name, even
 * if it is older than those listed. The reads run side by side, and the promise waits for both.
 */
export function openChat(id: string) {
  show(id)
  return Promise.all([open.readMessages(), refresh()])
}

/** From another view, such as the restaurant's detail. The list turns to where the chat stands. */
export async function goToChat(id: string) {
  showView('chats')
  // Awaited because the row, and with it the `estado` that picks the tab, may only arrive with
  // this read. If it is not there even then, the tab stays as it was.
  await openChat(id)
  const chat = openedChat()
  if (chat) filterChats(chat.estado as State)
}

export const supportChats: ConsoleView = {
  key: 'chats',
  label: 'Soporte',
  short: 'Soporte',
  title: 'Soporte al Cliente',
  sign: 'support_agent',
  fillsWindow: true,
  stepBack: closeMobileChat,
  // Counts chats, not messages: three new messages in one chat add 1.
  waiting: () => news.size,
  open: async () => {
    if (!chats.rows) await chats.load()
    // Following starts before the list is read again, so a change that comes during the read is
    // heard too. On later visits this call does nothing.
    follow()
    await refresh()
    if (!open.id) return
    // A chat left open here becomes news when something happens in it while another view is shown.
    // Now it is looked at again, so its mark goes and its messages are read.
    news.delete(open.id)
    await open.readMessages()
  },
  draw: () => html`
    <div class="grid gap-4 md:h-full md:min-h-96 md:grid-cols-[20rem_minmax(0,1fr)] md:grid-rows-1 xl:grid-cols-[24rem_minmax(0,1fr)]">
      <section class="flex min-h-0 flex-col gap-3" aria-label="Conversaciones">
        <h2 class="text-lg font-bold">💬 Conversaciones</h2>
        ${searchField(chats, 'Buscar ticket #, restaurante...', { look: 'w-full shrink-0' })}
        <div class="tabs tabs-box shrink-0 bg-base-300/60" role="group" aria-label="Estado">
          ${Object.entries(states).map(
            ([state, label]) => html`<button
              class="tab flex-1 text-base-content ${state === shown ? 'tab-active font-semibold' : ''}"
              aria-pressed=${state === shown}
              @click=${() => filterChats(state as State)}
            >${label}</button>`,
          )}
        </div>
        <div class="min-h-0 flex-1 md:overflow-y-auto">
          ${listView(chats, {
            draw: entry,
            filter: ({ estado }) => estado === shown,
            compare: mostUrgent,
            look: 'grid gap-2',
            empty: 'Sin conversaciones',
            sign: 'forum',
          })}
        </div>
      </section>
      ${conversation()}
    </div>`,
}

/**
 * The lowest number comes first, and a chat without `prioridad` counts as 3. A `prioridad` of 1
 * against none gives 1 - 3 = -2 and stands above it.
 */
const urgency = ({ prioridad }: Chat) => prioridad ?? 3
/**
 * Equal urgency gives 0, so the second comparison decides: the chat changed last comes first. It
 * compares the moments as text, which needs them all written in the same form.
 */
const mostUrgent = (one: Chat, other: Chat) =>
  urgency(one) - urgency(other) || other.actualizado_el.localeCompare(one.actualizado_el)

/**
 * Needs an entry for each key of `states`: `entry` takes the pair apart without a fallback, and a
 * state missing here would stop the drawing of the list.
 */
const badges: Record<string, [look: string, label: string]> = {
  pendiente_humano: ['badge-warning', '⚡ Pendiente'],
  activo: ['badge-info', 'Activo'],
  resuelto: ['', '✓ Resuelto'],
}

function entry(chat: Chat) {
  const [look, label] = badges[chat.estado]
  // Of the kind only the part before the first space is shown, and nothing for an unknown `tipo`.
  // The green dot follows `news`, which `show` clears for the chat that is opened.
  const inside = html`
    <span class="flex items-center gap-2">
      ${news.has(chat.id) ? html`<span class="status status-success shrink-0" role="img" aria-label="Nuevo"></span>` : nothing}
      <b class="min-w-0 flex-1 truncate">${chat.local_nombre || 'Restaurante'}</b>
      <span class="shrink-0 text-sm opacity-75">${timeOf(chat.actualizado_el)}</span>
    </span>
    <span class="flex items-center gap-2 text-sm">
      <span class="badge badge-sm ${look}">${label}</span>
      ${ticketName(chat.numero_ticket)} ${kinds[chat.tipo]?.split(' ')[0] ?? nothing}
    </span>
    <span class="truncate text-sm opacity-75">${chat.ultimo_mensaje || 'Sin mensajes'}</span>`
  return talkEntry(chat.id === open.id, () => openChat(chat.id), inside)
}

// The short form publishes each function under its own name, so renaming one here also changes the
// name that others call.
publish({
  searchChats,
  filterChats,
  openChat,
  sendHumanMessage,
  handleChatKey,
  resolveChat,
  closeMobileChat,
  goToChat,
})
