/** What the page reads and follows: one load at a time, the change feeds and the poll. */
import { isOffered, momentOf } from '../../domain/set-menus/index.ts'
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { redraw } from '../shared/draw.ts'
import { oneAtATime } from '../shared/one-at-a-time.ts'
import { ringForCall } from './calls.ts'
import { watchPass } from './pass.ts'
import { menuCard, roomsAndSettings, tablesAndOrders } from './reads.ts'
import { settleCarts } from './settle.ts'
import { page } from './state.ts'
import { visibleRooms } from './tiles.ts'
import { waiterToast } from './toast.ts'

/** Brings the page up to date. */
export const fetchData = oneAtATime(load)

const writes = new Set<Promise<unknown>>()
let written = 0

/**
 * Runs a write whose outcome the page shows already. Tables and orders that were read before it was stored would
 * put the old state back on the screen: such answers are left out, and the page is read afresh after the write.
 */
export async function whileShown<Answer>(write: () => PromiseLike<Answer>): Promise<Answer> {
  const underWay = Promise.resolve(write())
  writes.add(underWay)
  try {
    return await underWay
  } finally {
    writes.delete(underWay)
    written++
    fetchData()
  }
}

// ---------------------------------------------------------------- what is read

/**
 * The menu, the rooms and the settings change rarely and are the bulk of it. While their changes are followed they
 * are read again only after one; while they are not, every load reads them.
 */
const card = { followed: false, changes: 1, read: 0 }

async function load() {
  const { changes } = card
  const writtenBefore = written
  const upToDate = () => !writes.size && written === writtenBefore
  const wholeCard = !card.followed || card.read !== changes
  const reads = [
    ...(wholeCard ? roomsAndSettings() : []),
    ...tablesAndOrders(upToDate),
    ...(wholeCard ? menuCard() : []),
  ]
  // all are on their way at once; they are taken over in order, up to the first that failed
  for (const { table, take } of reads) {
    const error = await take()
    if (error) return tellFailure(table, error.message)
  }
  if (wholeCard) {
    card.read = changes
    if (!page.categories.length || !page.products.length) {
      const counts = { categorias: page.categories.length, productos: page.products.length }
      console.warn('Atención: No se han cargado categorías o productos.', counts)
    }
  }
  const now = momentOf(new Date(serviceTime()))
  page.menus = page.activeMenus.filter(menu => isOffered(menu.franjas_horarias, now))
  page.categoryId ??=
    (page.categories.find(category => !category.parent_id) ?? page.categories[0])?.id ?? null
  const rooms = visibleRooms(page.rooms, page.tables)
  if (!rooms.some(room => room.id === page.roomId)) page.roomId = rooms[0]?.id ?? null
  page.start = 'running'
  watchPass()
  await settleCarts()
  redraw()
  if (upToDate()) return
  await Promise.allSettled(writes)
  await load()
}

let toldFailure = false

function tellFailure(table: string, message: string) {
  console.error(`[fetchData] ${table} falló, conservando datos previos:`, message)
  if (toldFailure) return
  waiterToast('Reconectando…', 3000)
  toldFailure = true
  setTimeout(() => {
    toldFailure = false
  }, 30_000)
}

// ---------------------------------------------------------------- what is followed

const cardTables = ['salones', 'categorias', 'productos', 'modificadores', 'kds_stations', 'menus'] as const

/** The change feeds, the poll that repairs what they missed, and the return to the page or to the network. */
export function followChanges() {
  const filter = `local_id=eq.${page.restaurantId}`
  const readCard = () => {
    card.changes++
    fetchData()
  }
  const channel = backendClient
    .channel('waiter-panel-changes')
    .onChange({ table: 'mesas', event: '*', filter }, change => {
      if (change.event !== 'DELETE') ringForCall(change.new)
      fetchData()
    })
    .onChange({ table: 'comandas', event: '*', filter }, () => fetchData())
    .onChange({ table: 'locales', event: '*', filter: `id=eq.${page.restaurantId}` }, readCard)
  for (const table of cardTables) channel.onChange({ table, event: '*', filter }, readCard)
  channel.join(status => {
    card.followed = status === 'SUBSCRIBED'
    if (card.followed) readCard()
  })

  const poll = () => fetchData().finally(() => setTimeout(poll, 5000))
  setTimeout(poll, 5000)
  addEventListener('online', () => fetchData())
  document.addEventListener('visibilitychange', () => document.hidden || fetchData())
}
