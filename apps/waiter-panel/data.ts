/** What the page reads and follows: one load at a time, the change feeds and the poll. */
import { backendClient } from '../shared/backend/index.ts'
import { redraw } from '../shared/draw.ts'
import { oneAtATime } from '../shared/one-at-a-time.ts'
import { orders, tables } from './live.ts'
import { readCard } from './reads.ts'
import { page } from './state.ts'
import { waiterToast } from './toast.ts'

/** Brings the page up to date. */
export const fetchData = oneAtATime(load)

const followers: (() => unknown)[] = []

/** Does something each time that all has been read. */
export const afterLoading = (work: () => unknown) => void followers.push(work)

/**
 * The menu, the rooms and the settings change rarely and are the bulk of it. While their changes are followed they
 * are read again only after one; while they are not, every load reads them.
 */
const card = { followed: false, changes: 1, read: 0 }

async function load() {
  const { changes } = card
  const wholeCard = !card.followed || card.read !== changes
  const reads = { ...(wholeCard && readCard()), mesas: tables.refresh(), comandas: orders.refresh() }
  for (const [table, reading] of Object.entries(reads)) {
    const error = await reading
    if (error) return tellFailure(table, error.message)
  }
  if (wholeCard) {
    card.read = changes
    if (!page.categories.length || !page.products.length) {
      const counts = { categorias: page.categories.length, productos: page.products.length }
      console.warn('Atención: No se han cargado categorías o productos.', counts)
    }
  }
  page.start = 'running'
  for (const follow of followers) follow()
  redraw()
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
  const cardHasChanged = () => {
    card.changes++
    fetchData()
  }
  const channel = backendClient
    .channel('waiter-panel-changes')
    .onChange({ table: 'mesas', event: '*', filter }, tables.hear)
    .onChange({ table: 'comandas', event: '*', filter }, orders.hear)
    .onChange({ table: 'locales', event: '*', filter: `id=eq.${page.restaurantId}` }, cardHasChanged)
  for (const table of cardTables) channel.onChange({ table, event: '*', filter }, cardHasChanged)
  channel.join(status => {
    card.followed = status === 'SUBSCRIBED'
    if (card.followed) cardHasChanged()
  })

  const poll = () => fetchData().finally(() => setTimeout(poll, 5000))
  setTimeout(poll, 5000)
  addEventListener('online', () => fetchData())
  document.addEventListener('visibilitychange', () => document.hidden || fetchData())
}
