/** Opens the screen on which an order for outside is taken. Those that were left half typed wait beside the new one. */
import { asOrdered } from '../../../domain/orders/as-ordered.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { menuTree } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { confirmDelete, openLayer } from '../../shared/kit/index.ts'
import { passUrgentMark } from '../../shared/urgent.ts'
import { mostrarNotificacion } from '../notice.ts'
import { carts, leaveOutsideCart, startOutsideCart } from '../quick-add/cart.ts'
import { selectQuickCategory } from '../quick-add/catalogue.ts'
import { turnTo } from '../quick-add/turns.ts'
import { isRegisterOpen } from '../register/opening.ts'
import { clearSearch } from './customers.ts'
import { _loadDeliveryChannelsAndZones } from './delivery.ts'
import {
  dropEntry,
  type Entry,
  entries,
  isBegun,
  newEntry,
  type OrderType,
  type StoredOrder,
} from './entry.ts'
import { screen } from './screen.ts'
import { cartOf, entryOf } from './stored-order.ts'

let close: (() => void) | undefined
let shown: Entry | undefined

/** `order`: the stored one that is to be changed. */
export async function openTakeawayModal(kind: string, order?: Pick<StoredOrder, 'id'>) {
  if (!isRegisterOpen()) return
  _loadDeliveryChannelsAndZones()
  if (order) return changeOrder(order.id)
  const type = kind === 'Domicilio' ? 'Domicilio' : 'Para Llevar'
  show(newEntry(type))
}

/** Read afresh: the kitchen, a rider or a colleague may have gone on with it. */
async function changeOrder(id: string) {
  const { data, error } = await backendClient.from('comandas').select().eq('id', id).maybeSingle()
  if (!data) return mostrarNotificacion(`❌ Error: ${error?.message ?? 'el pedido ya no existe'}`, 'error')
  const begun = entries.find(entry => entry.order?.id === id)
  if (begun && (begun.sending || isAsRead(begun.order, data))) {
    begun.order = data
    return show(begun)
  }
  if (begun) dropEntry(begun)
  const entry = entryOf(data)
  startOutsideCart(entry.id)
  carts.get(entry.id)?.lines.push(...cartOf(data.items))
  show(entry)
}

/** Only then do changes that were left half done still fit. The kitchen's steps do not matter. */
const isAsRead = (read: StoredOrder | null, now: StoredOrder) => asEntered(read) === asEntered(now)

const asEntered = (order: StoredOrder | null) =>
  JSON.stringify([
    order && asOrdered(order.items).map(line => [line.nombre, line.cantidad, line.notas]),
    order?.datos_cliente,
  ])

function show(entry: Entry) {
  clearSearch()
  if (entry !== shown) {
    passUrgentMark(shown ?? {}, entry)
    leaveShown()
  }
  shown = entry
  startOutsideCart(entry.id)
  // few set menus are taken along
  selectQuickCategory(menuTree().roots[0]?.id ?? null)
  // whoever wants it brought says first who it is, and where
  turnTo(entry.order || entry.type === 'Domicilio' ? 'order' : 'menu')
  close ??= openLayer(
    () => draw(),
    () => {
      passUrgentMark(shown ?? {}, {})
      close = undefined
      shown = undefined
      clearSearch()
      leaveOutsideCart()
    },
  )
}

/** Once the order is stored there is nothing more to see. */
function draw() {
  if (shown && entries.includes(shown)) {
    const others = entries.filter(
      entry => entry !== shown && !entry.order && (entry.sending || isBegun(entry)),
    )
    return screen(shown, { others, show, leave: closeTakeawayWizard, startAgain, turn })
  }
  queueMicrotask(closeTakeawayWizard)
  return ''
}

/** An unfinished order waits for the next time. */
export function closeTakeawayWizard() {
  leaveShown()
  close?.()
}

function leaveShown() {
  if (shown && !shown.sending && !isBegun(shown)) dropEntry(shown)
}

async function startAgain(entry: Entry) {
  const question = entry.order ? '¿Dejar el pedido como estaba?' : '¿Borrar lo escrito y empezar de nuevo?'
  if (!(await confirmDelete(question, '🧹', entry.order ? 'Dejarlo' : 'Empezar de nuevo'))) return
  dropEntry(entry)
  if (!entry.order) show(newEntry(entry.type))
}

/** The customer comes by after all, or does not. */
function turn(entry: Entry, type: OrderType) {
  entry.type = type
  redraw()
}
