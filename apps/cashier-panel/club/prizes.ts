/** The prizes that a member can have for points and full stamp cards. */
import { html, nothing } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import type { Read } from '../../shared/backend/rows.ts'
import { formatPrice } from '../../shared/currency.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { isBusy, openDialog } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { spend } from './benefits.ts'
import { type FullCard, fullCardsHere, memberHere, menuOf, priceOf } from './member.ts'

/**
 * Serves both as the query's column list and, through `typeof`, as the source of the Prize type,
 * so the two cannot drift apart. It has to stay a literal constant for that.
 */
const prizeColumns = 'id, nombre, precio_base, puntos_coste'
type Prize = Read<'productos', typeof prizeColumns>

const needMember = () => mostrarNotificacion('Asocia un cliente del Club primero', 'error')

/**
 * One row of either dialog, a prize for points or a menu for a full card, so that both look and
 * lock alike.
 */
interface Offer {
  sign: string
  name: string
  price: string
  /** The button's words when the member cannot have the prize. */
  lacks?: string
  /**
   * The button's words when nothing is lacking.
   */
  button: string
  take: () => unknown
}

/**
 * `lacks` does three things at once: it dims the row, disables the button and takes the place of
 * its words. The busy check disables all rows while one benefit is being spent, so two cannot be
 * started together.
 */
const offerRow = ({ sign, name, price, lacks, button, take }: Offer) => html`
  <li class="flex min-h-18 items-center gap-4 py-2 ${lacks ? 'opacity-70' : ''}">
    <span class="text-3xl" aria-hidden="true">${sign}</span>
    <span class="min-w-0 flex-1"><b class="block wrap-break-word">${name}</b><span class="money text-sm">${price}</span></span>
    <button class="btn btn-lg text-base" ?disabled=${!!lacks || isBusy('club benefit')} @click=${take}>${lacks ?? button}</button>
  </li>`

/**
 * `empty` stands for whatever explains the missing rows; the prizes pass their loading and error
 * words through it as well.
 */
const list = (rows: unknown[], empty: string) =>
  rows.length
    ? html`<ul class="divide-y divide-base-300 pb-4">${rows}</ul>`
    : html`<p class="py-10 text-center opacity-75">${empty}</p>`

// ---------------------------------------------------------------- prizes

export async function openClubPrizesModal() {
  if (!memberHere()) return needMember()
  // Both variables live outside the callback: readPrizes() changes them and redraws, and the open
  // dialog picks them up.
  let prizes: Prize[] | null = null
  let hint = 'Cargando premios...'
  const dialog = openDialog(close => {
    // Read at each draw, so the rows lock or unlock by the balance that spend() has just read
    // again.
    const points = memberHere()?.puntos ?? 0
    const rows = (prizes ?? []).map(prize => {
      const { id, nombre, puntos_coste } = prize
      // A prize without a cost counts as 0 points and can be had with any balance. With 80 points,
      // one of 80 is free to take and one of 100 shows "Faltan pts".
      const cost = puntos_coste ?? 0
      return offerRow({
        sign: '🎁',
        name: nombre || 'Premio',
        price: `${cost} pts`,
        lacks: points < cost ? 'Faltan pts' : undefined,
        button: 'Canjear',
        // Sends the cost that the cashier saw on the row. When it is refused the dialog stays open
        // and the list is read again.
        take: async () => {
          const done = `✅ Premio "${nombre}" canjeado por ${cost} pts`
          if (await spend({ p_tipo: 'prize', p_producto_id: id, p_importe: cost }, done)) close()
          // the office may have changed what it costs
          else await readPrizes()
        },
      })
    })
    return {
      title: 'Canjear Premio',
      close,
      body: html`<p class="pb-2">Puntos disponibles: <b class="money">${points} pts</b></p>${list(rows, hint)}`,
    }
  })
  const readPrizes = async () => {
    const { data, error } = await backendClient
      .from('productos')
      .select(prizeColumns)
      .eq('local_id', restaurant.id)
      .eq('es_premio', true)
      .order('puntos_coste')
    if (error) console.error('[Club] load prizes error:', error.message)
    // Null after an error, which empties the list so that the error hint shows instead of old
    // prizes.
    prizes = data
    hint = error ? 'Error al cargar premios' : 'No hay premios configurados'
    redraw()
  }
  // The dialog is already open at this point, so its loading words are seen while the prizes are
  // read.
  await readPrizes()
  return dialog
}

// ---------------------------------------------------------------- free menus

export const takeFreeMenu = (card: FullCard) =>
  spend(
    { p_tipo: 'free_menu', p_tarjeta_id: card.id },
    `✅ Menú gratis "${menuOf(card)}" aplicado (${formatPrice(priceOf(card))})`,
  )

export function openClubFreeMenuModal() {
  if (!memberHere()) return needMember()
  return openDialog(close => {
    // Uses the cards that came with the member, without a read of its own. No row has `lacks`,
    // since each card here is full.
    const rows = fullCardsHere().map(card =>
      offerRow({
        sign: '🍱',
        name: menuOf(card),
        price: `9/9 sellos · ${formatPrice(priceOf(card))} gratis`,
        button: 'Aplicar',
        // Closes only when the menu was really applied.
        take: async () => (await takeFreeMenu(card)) && close(),
      }),
    )
    return {
      title: 'Menú Gratis del Club',
      close,
      body: html`
        ${rows.length ? html`<p class="opacity-75">Tarjetas con 9 sellos completos</p>` : nothing}
        ${list(rows, 'Este cliente no tiene tarjetas con 9 sellos completos')}`,
    }
  })
}
