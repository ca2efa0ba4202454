/** Notices of the service to its restaurants: a new one, and how many have read the latest ones. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import type { ConsoleView } from '../../shared/console/index.ts'
import { dayOf } from '../../shared/console/written.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { sendOnce } from '../../shared/idempotency-key.ts'
import {
  busyLabel,
  choice,
  isBusy,
  listView,
  longText,
  newForm,
  newList,
  once,
  submits,
  text,
} from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'

/**
 * Lets an operator write a notice to the restaurants, beside a history of the latest ones with how
 * many have seen each. What is typed lives in `notice`, the history in `sent`. sendNotification
 * checks the texts, sends them, empties the form and loads the history again, so that the new
 * notice can appear there.
 */
const notice = newForm('notice', { target: 'todos', titulo: '', mensaje: '' })

const sent = newList({ read: () => backendClient.rpc('superadmin_get_notifications', { p_limit: 20 }) })
/**
 * Taken from the list's own rows, less the null of an unread list, so it follows the answer of the
 * backend function.
 */
type Sent = NonNullable<typeof sent.rows>[number]

/**
 * Passed around as a bare function and called without `sent` in front, so load must not depend on
 * `this`.
 */
const loadNotificationHistory = sent.load

export const notices: ConsoleView = {
  key: 'notificaciones',
  label: 'Notificaciones',
  short: 'Notifs',
  title: 'Notificaciones',
  sign: 'campaign',
  open: loadNotificationHistory,
  // The form is checked in sendNotification, as novalidate turns the browser's checks off. A
  // further kind of recipient needs an option here and a backend that knows it, since its key is
  // sent as p_target.
  draw: () => html`
    <div class="grid items-start gap-6 lg:grid-cols-[minmax(0,26rem)_minmax(0,1fr)]">
      <form class="card gap-4 bg-base-100 p-5" novalidate @submit=${submits(sendNotification)}>
        <h2 class="text-xl font-bold">Enviar Notificación a Locales</h2>
        ${choice(notice, 'target', { label: 'Destinatarios', options: { todos: 'Todos los locales' } })}
        ${text(notice, 'titulo', { label: 'Título', placeholder: 'Ej: Nuevo mantenimiento programado', most: 200 })}
        ${longText(notice, 'mensaje', {
          label: 'Mensaje',
          placeholder: 'El mensaje que verán los restaurantes en su panel...',
          most: 2000,
        })}
        <button class="btn btn-primary btn-lg" aria-busy=${isBusy(notice)}>
          ${busyLabel(notice, 'Enviar notificación', 'Enviando…')}
        </button>
      </form>
      <section class="grid gap-3">
        <h2 class="text-xl font-bold">Enviadas recientemente</h2>
        ${listView(sent, {
          draw: card,
          look: 'grid gap-3',
          empty: 'Sin notificaciones enviadas.',
          sign: 'campaign',
          failed: 'Error cargando historial:',
        })}
      </section>
    </div>`,
}

const card = ({ titulo, mensaje, target, creado_el, vistas }: Sent) => html`
  <article class="card gap-2 bg-base-100 px-5 py-4 wrap-anywhere">
    <header class="flex flex-wrap items-center gap-x-3 gap-y-1">
      <h3 class="min-w-0 font-bold">${titulo || 'Sin título'}</h3>
      <span class="badge badge-ghost badge-sm">${target}</span>
      <span class="badge badge-ghost badge-sm" title="Locales que la han visto">
        ${icon('visibility', 'text-base')} ${vistas} <span class="sr-only">locales la han visto</span>
      </span>
      <time class="ml-auto text-sm opacity-75">${dayOf(creado_el)}</time>
    </header>
    <p class="whitespace-pre-line">${mensaje}</p>
  </article>`

/**
 * Runs under `once` with the same `notice` that isBusy and busyLabel look at for the button.
 */
const sendNotification = () =>
  once(notice, async () => {
    const { target, titulo, mensaje } = notice.values
    // Texts of spaces alone count as empty. Nothing is sent then, and what was typed stays.
    if (!titulo.trim() || !mensaje.trim()) return showToast('Completa el título y el mensaje', 'error')
    // Trimmed once and used twice, so the content given to sendOnce and the content sent cannot
    // differ.
    const told = { p_target: target, p_titulo: titulo.trim(), p_mensaje: mensaje.trim() }
    // sendOnce supplies the p_id that travels with the notice, and is told the full content it
    // stands for.
    const { error } = await sendOnce(['notice', told], p_id =>
      backendClient.rpc('superadmin_send_notification', { ...told, p_id }),
    )
    // Leaves before the form is emptied, so a failed notice can be sent again without retyping.
    if (error) return showToast(`Error: ${error.message}`, 'error')
    // Only the texts are emptied; the chosen target stays for the next notice.
    Object.assign(notice.values, { titulo: '', mensaje: '' })
    showToast('Notificación enviada ✓')
    // Not awaited, so the sending is over without waiting for the history.
    loadNotificationHistory()
  })

publish({ sendNotification, loadNotificationHistory })
