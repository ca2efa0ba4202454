/** What the apps of the dining room read and follow: one load at a time, the change feeds and the poll. */
import { backendClient } from '../backend/index.ts'
import { redraw } from '../draw.ts'
import { oneAtATime } from '../one-at-a-time.ts'
import { showToast } from '../toast.ts'
import { orders, tables } from './live.ts'
import { allIsRead, beginAsking, showsOldFigures } from './old-figures.ts'
import { readCard } from './reads.ts'
import { restaurant } from './restaurant.ts'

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

export const cardIsRead = () => card.read > 0

async function load() {
  beginAsking()
  const { changes } = card
  const wholeCard = !card.followed || card.read !== changes
  const reads = { ...(wholeCard && readCard()), mesas: tables.refresh(), comandas: orders.refresh() }
  for (const [table, reading] of Object.entries(reads)) {
    const error = await reading
    if (error) return tellFailure(table, error.message)
  }
  allIsRead()
  if (wholeCard) {
    card.read = changes
    if (!restaurant.categories.length || !restaurant.products.length) {
      const counts = { categorias: restaurant.categories.length, productos: restaurant.products.length }
      console.warn('Atención: No se han cargado categorías o productos.', counts)
    }
  }
  for (const follow of followers) follow()
  redraw()
}

let toldFailure = false

function tellFailure(table: string, message: string) {
  console.error(`[fetchData] ${table} falló, conservando datos previos:`, message)
  redraw()
  if (toldFailure || showsOldFigures()) return
  showToast('Reconectando…', 'note', 3000)
  toldFailure = true
  setTimeout(() => {
    toldFailure = false
  }, 30_000)
}

// ---------------------------------------------------------------- what is followed

const cardTables = ['salones', 'categorias', 'productos', 'modificadores', 'kds_stations', 'menus'] as const

/**
 * The change feeds, the poll that repairs what they missed, and the return to the page or to the network. `milliseconds`
 * lie between two polls.
 */
export function followChanges(channelName: string, milliseconds: number) {
  const filter = `local_id=eq.${restaurant.id}`
  const cardHasChanged = () => {
    card.changes++
    fetchData()
  }
  const channel = backendClient
    .channel(channelName)
    .onChange({ table: 'mesas', event: '*', filter }, tables.hear)
    .onChange({ table: 'comandas', event: '*', filter }, orders.hear)
    .onChange({ table: 'locales', event: '*', filter: `id=eq.${restaurant.id}` }, cardHasChanged)
  for (const table of cardTables) channel.onChange({ table, event: '*', filter }, cardHasChanged)
  channel.join(status => {
    card.followed = status === 'SUBSCRIBED'
    if (card.followed) cardHasChanged()
  })

  const poll = () => fetchData().finally(() => setTimeout(poll, milliseconds))
  setTimeout(poll, milliseconds)
  addEventListener('online', () => fetchData())
  document.addEventListener('visibilitychange', () => document.hidden || fetchData())
}
