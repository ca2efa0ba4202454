/** Data that the apps of the dining room read and follow: one load at a time, the change feeds and the polling. */
import { backendClient } from '../backend/index.ts'
import { redraw } from '../draw.ts'
import { oneAtATime } from '../one-at-a-time.ts'
import { reference as newReference } from '../reference.ts'
import { showToast } from '../toast.ts'
import { orders, tables } from './live.ts'
import { allIsRead, beginAsking, showsOldFigures } from './old-figures.ts'
import { card } from './reads.ts'
import { restaurant } from './restaurant.ts'

/** Brings the page up to date. */
export const fetchData = oneAtATime(load)

const followers: (() => unknown)[] = []

/** Does something each time that all has been read. */
export const afterLoading = (work: () => unknown) => void followers.push(work)

const reference = newReference(card, () => void fetchData())

export const cardIsRead = reference.isThere

async function load(): Promise<void> {
  beginAsking()
  const reads = { mesas: tables.refresh(), comandas: orders.refresh() }
  const lacking = await reference.read()
  if (lacking) return tellFailure(lacking.part, lacking.error.message)
  for (const [table, reading] of Object.entries(reads)) {
    const error = await reading
    if (error) return tellFailure(table, error.message)
  }
  allIsRead()
  warnOfEmptyCard()
  for (const follow of followers) follow()
  redraw()
}

let isEmpty = false

function warnOfEmptyCard() {
  const counts = { categorias: restaurant.categories.length, productos: restaurant.products.length }
  const wasEmpty = isEmpty
  isEmpty = !counts.categorias || !counts.productos
  if (isEmpty && !wasEmpty) console.warn('Atención: No se han cargado categorías o productos.', counts)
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

/**
 * The change feeds, the poll that repairs what they missed, and the return to the page or to the network. `milliseconds`
 * lie between two polls.
 */
export function followChanges(channelName: string, milliseconds: number) {
  const filter = `local_id=eq.${restaurant.id}`
  const channel = backendClient
    .channel(channelName)
    .onChange({ table: 'mesas', event: '*', filter }, tables.hear)
    .onChange({ table: 'comandas', event: '*', filter }, orders.hear)
  reference.follow(channel, restaurant.id).join(status => reference.hearStatus(status))

  const poll = () => fetchData().finally(() => setTimeout(poll, milliseconds))
  setTimeout(poll, milliseconds)
  addEventListener('online', () => fetchData())
  document.addEventListener('visibilitychange', () => document.hidden || fetchData())
}
