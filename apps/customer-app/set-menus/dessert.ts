/** The dessert of a set menu that its diner has left for later. */
import { html } from 'lit-html'
import type { StillToCome } from '../../../domain/orders/table-bill.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { openDialog } from '../../shared/modal.ts'
import { patiently, showToast } from '../../shared/toast.ts'
import { type OfferedMenu, page } from '../state.ts'
import { inOwnLanguage, translated, withCoursesTranslated } from '../translated.ts'
import type { WaitingDessert } from './composing.ts'
import { pickDessert, toldBy } from './whose-dessert.ts'

/** The lines that wait for it, paid or not. One that a waiter has noted may be anybody's at the table; `own` leaves those out. */
export const waitingDesserts = (
  stillToCome: StillToCome[] = [],
  diner = page.now.yo,
  own = false,
): WaitingDessert[] =>
  stillToCome.flatMap(({ que, comanda_id, linea }) =>
    que === 'postre' && comanda_id && (linea.comensal_id ?? (own ? null : diner)) === diner
      ? { order: comanda_id, line: linea }
      : [],
  )

/**
 * Reminds of it. Answers whether the diner chooses it now: whoever does not goes on with what the tap was for. `own`: one that a
 * waiter has noted for the table stands in nobody's way.
 */
export async function showDessertPopup({ own = false } = {}): Promise<boolean> {
  const waiting = waitingDesserts(page.now.cuenta?.por_llegar, page.now.yo, own)
  if (!waiting.length) return false
  const course = waiting[0].line.nombre_pase?.toLowerCase() ?? ''
  const name = !course || course.includes('postre') ? 'el postre' : course
  const now = await openDialog<boolean>(close => ({
    title: `¡Te falta ${name}!`,
    size: 'small',
    close,
    body: html`<p>Tienes <b>“${name}”</b> guardado para después. ¿Lo pides ahora?</p>`,
    actions: html`
      <button class="btn btn-ghost btn-lg" @click=${() => close()}>Aún no</button>
      <button class="btn btn-primary btn-lg flex-1" @click=${() => close(true)}>Pedir ahora</button>`,
  }))
  if (now) await chooseDessert(waiting)
  return now === true
}

/** The menu may not be offered any more at this hour, or at all. */
export async function chooseDessert(waiting: WaitingDessert[]) {
  const answers = await patiently(
    Promise.all(
      waiting.map(({ order, line }) =>
        backendClient.rpc('rpc_menu_del_postre', { p_comanda_id: order, p_linea: line.id ?? '' }),
      ),
    ),
  )
  const error = answers.find(answer => answer.error)?.error
  if (error) return showToast(error.message, 'error')
  const menus = answers.flatMap(({ data }, i) =>
    data ? { menu: data, ...waiting[i], ...toldBy(data, waiting[i].line) } : [],
  )
  if (!menus.length) return showToast('Pide el postre al camarero, por favor.', 'info')
  const chosen = menus.length > 1 ? await pickDessert(menus) : menus[0]
  if (!chosen) return
  const { openDessert } = await import('./builder.ts')
  openDessert(translatedMenu(chosen.menu), chosen)
}

/** The menu comes with the translations into every language. */
function translatedMenu(menu: OfferedMenu) {
  const menu_pases = menu.menu_pases.map(course => ({
    ...inOwnLanguage(course),
    menu_items: course.menu_items?.map(inOwnLanguage),
  }))
  return withCoursesTranslated(translated([{ ...inOwnLanguage(menu), menu_pases }])[0])
}
