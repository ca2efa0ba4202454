/**
 * The lines of the table's cart as this phone shows them. Updates are optimistic: what its diner has just changed counts before
 * the table has it. A change is retried until there is an answer, one at a time for each line, and the last one holds.
 */
import type { GuestChoice } from '../../../domain/guest-lines.ts'
import { sumMoney } from '../../../domain/money.ts'
import { unitPrice } from '../../../domain/orders/prices.ts'
import { backendClient } from '../../shared/backend/index.ts'
import type { BackendError } from '../../shared/backend/request.ts'
import { untilAnswered } from '../../shared/dining-room/until-answered.ts'
import { redraw } from '../../shared/draw.ts'
import { showToast } from '../../shared/toast.ts'
import { onTable, refreshTable } from '../data.ts'
import { type CartRow, page } from '../state.ts'

/** The part of a line that diners change. */
interface Wish {
  /** None removes it. */
  cantidad: number
  nota: string
}

const wishOf = (row: CartRow): Wish => ({ cantidad: row.cantidad, nota: ownNote(row) })

interface Change {
  row: CartRow
  /** The line at the table, as far as this phone has heard. */
  stored: Wish
  /** Stored, but the table could not be read since: the change is shown until it is. */
  done: boolean
  work: Promise<boolean>
}

const changes = new Map<string, Change>()

export function cartRows(): CartRow[] {
  const there = new Set(page.now.carrito.map(({ id }) => id))
  const added = [...changes.values()].map(({ row }) => row).filter(({ id }) => !there.has(id))
  return [...page.now.carrito.map(row => changes.get(row.id)?.row ?? row), ...added].filter(
    ({ cantidad }) => cantidad > 0,
  )
}

export const isOwn = ({ comensal_id }: CartRow) => comensal_id === page.now.yo

/** Given by the club: there is one of it, and removing it gives it back. */
export const isBenefit = ({ item_data: { _prize, is_cashback, _loyalty_free } }: CartRow) =>
  _prize === true || is_cashback === true || _loyalty_free === true

/** Money off the bill is nothing to cook. */
export const takesNote = ({ item_data }: CartRow) => item_data.is_cashback !== true

const prizeNote = 'Premio Club'

/** What the diner has written. The note of a prize begins with the words that call it so. */
export const ownNote = ({ item_data: { nota = '', _prize } }: CartRow) =>
  _prize ? nota.slice(`${prizeNote} · `.length) : nota

const withNote = ({ item_data }: CartRow, nota: string) => ({
  ...item_data,
  nota: item_data._prize ? [prizeNote, nota].filter(Boolean).join(' · ') : nota,
})

export const amountOf = ({ item_data, cantidad }: CartRow) => sumMoney([unitPrice(item_data) * cantidad])

/** A line of this phone's is on its way to the table. */
export const isStoring = () => [...changes.values()].some(({ done }) => !done)

/** For whoever sends the order: resolves once the table has all that this phone's diner has added and changed. */
export const allStored = () => Promise.all([...changes.values()].map(({ work }) => work))

// ---------------------------------------------------------------- changing

/** Puts a new line into the cart. Answers whether it is there. */
export const putInCart = (row: CartRow, choice: GuestChoice) =>
  start({ row, stored: wishOf(row), done: false }, () =>
    backendClient.functions.invoke(
      'add-to-cart',
      { ...choice, id: row.id, device_id: page.deviceId, cantidad: row.cantidad },
      10_000,
    ),
  )

/** True once the table has the line as wished. */
export function changeInCart(row: CartRow, wish: Partial<Wish>): Promise<boolean> {
  const underWay = changes.get(row.id)
  const before = underWay?.row ?? row
  const { cantidad, nota } = { ...wishOf(before), ...wish }
  const wanted = { ...before, cantidad, item_data: withNote(before, nota) }
  if (!underWay || underWay.done) return start({ row: wanted, stored: wishOf(before), done: false })
  underWay.row = wanted
  redraw()
  return underWay.work
}

type Ask = () => PromiseLike<{ error: BackendError | null }>

function start(begun: Omit<Change, 'work'>, first?: Ask) {
  const change = begun as Change
  changes.set(change.row.id, change)
  redraw()
  change.work = store(change, first)
  return change.work
}

async function store(change: Change, first?: Ask) {
  let error = first ? await surely(first) : null
  let isRead = false
  do {
    while (!error && !isAsWished(change)) error = await surely(nextStep(change))
    const before = page.now
    await refreshTable()
    isRead = page.now !== before
  } while (!error && !isAsWished(change))
  if (error || isRead) changes.delete(change.row.id)
  else change.done = true
  redraw()
  if (error) showToast(error.message, 'error', 6000)
  return !error
}

function isAsWished({ row, stored }: Change) {
  const { cantidad, nota } = wishOf(row)
  return cantidad === stored.cantidad && nota === stored.nota
}

/** The note goes first: a line that is gone takes none. */
function nextStep(change: Change): Ask {
  const { cantidad, nota } = wishOf(change.row)
  const own = { p_device_id: page.deviceId, p_id: change.row.id }
  if (nota !== change.stored.nota) {
    change.stored = { ...change.stored, nota }
    return () => backendClient.rpc('rpc_anotar_en_carrito', { ...own, p_nota: nota })
  }
  change.stored = { ...change.stored, cantidad }
  return () => backendClient.rpc('rpc_cantidad_en_carrito', { ...own, p_cantidad: cantidad })
}

onTable(() => {
  for (const [id, { done }] of changes) if (done) changes.delete(id)
})

/** A change is idempotent: sent again it is the same one. */
export async function surely(ask: Ask) {
  const { error } = await untilAnswered(ask, () =>
    showToast('Sin conexión. Tu cambio se guardará en cuanto vuelva.', 'note', 3000),
  )
  return error
}
