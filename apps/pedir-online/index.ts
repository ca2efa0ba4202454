/**
 * The page on which guests order from home, to pick it up or to have it brought: menu, cart, address, time and card payment.
 * Two pages start it, one for each.
 */
import '../shared/late-parts.ts'
import '../shared/no-tap-zoom.ts'
import { backendClient, connectBackend } from '../shared/backend/index.ts'
import { membersKey } from '../shared/backend/tab-sign-in.ts'
import { drawingIsSeen, startDrawing } from '../shared/draw.ts'
import { paint } from '../shared/paint.ts'
import { keepStepsBack } from '../shared/step-back.ts'
import { loadCart } from './cart.ts'
import { decideClosure, loadMenu } from './data.ts'
import { view } from './frame.ts'
import { bringOrdering } from './later.ts'
import { loadMember } from './member.ts'
import { sentOrder } from './sent-order.ts'
import { type OrderType, page } from './state.ts'

export const PedidoOnline = {
  init(orderType: OrderType) {
    page.orderType = orderType
    start()
  },
}
Object.assign(globalThis, { PedidoOnline })

async function start() {
  // what became of an order is the first thing that its guest wants to know
  const hasOrdered = /[?&](payment|pedido)=/.test(location.search) || sentOrder() !== null
  if (!page.localId) page.failure = 'Enlace no valido'
  else {
    const connected = connectBackend({ storageKey: membersKey })
    const [isThere] = await Promise.all([loadMenu(), connected, hasOrdered && bringOrdering()])
    if (isThere) await open()
  }
  startDrawing(view)
  keepStepsBack()
  if (!page.localData) return
  if (!hasOrdered) await drawingIsSeen()
  const { followOtherTabs, handlePaymentReturn } = await bringOrdering()
  followOtherTabs()
  handlePaymentReturn(new URLSearchParams(location.search))
}

async function open() {
  const { nombre, color_primario } = page.localData as NonNullable<typeof page.localData>
  document.title = `${nombre} — ${page.orderType}`
  paint(color_primario)
  decideClosure(Boolean(backendClient.settings.trialCards))
  if (page.motivoCierre === null) loadCart()
  await loadMember()
}
