/** A member's card: all there is to know, and what can be given by hand. */
import { html, nothing } from 'lit-html'
import type { Functions } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { notRead } from '../../shared/kit/notice.ts'
import { page } from '../state.ts'
import { type Gift, gifts, give } from './gifts.ts'
import { avatar, nameOf, segmentBadge } from './looks.ts'
import { loadRanking, type Member } from './members.ts'

type Purchase = Functions['compras_de_socio']['answer'][number]

/**
 * State of one open card, shared by reference: `readCard` writes to it, `sheet` draws from it, and
 * the gift buttons take the member from it. Pass the object itself, since a copy would miss later
 * readings.
 */
interface Card {
  /**
   * At first the row the caller had, later the one read for this card.
   */
  member: Member
  /** The last ones; null until they are here. */
  purchases: Purchase[] | null
  /**
   * Message of the last reading; a reading without errors clears it.
   */
  failure: string
}

/** With a gift, its form lies open over the card. */
export function openClientCard(member: Member, gift?: Gift) {
  // The row the caller holds is enough to draw the figures at once; only the purchases have to
  // wait.
  const card: Card = { member, purchases: null, failure: '' }
  readCard(card)
  // Title and body are worked out inside the callback, so a redraw after `readCard` shows the new
  // member. Not awaited, so that the form of a gift can be opened straight after, on top.
  openDialog(close => ({ title: nameOf(card.member), size: 'drawer', close, body: sheet(card) }))
  if (gift) giveFrom(card, gift)
}

/**
 * Waits until the form of the gift is done with, then reads the card and the ranking behind it
 * together, as both show balances that the gift may have changed.
 */
async function giveFrom(card: Card, gift: Gift) {
  await give(card.member, gift)
  // also when it was left: what was refused may be stored, its answer lost on the way
  await Promise.all([readCard(card), loadRanking()])
}

/**
 * Reads the member and the purchases side by side and keeps each answer on its own: if one fails,
 * the other is still shown. It serves the opening, the time after a gift and the retry button.
 */
async function readCard(card: Card) {
  const [members, purchases] = await Promise.all([
    backendClient.rpc('socios_club', { p_local_id: page.adminLocalId, p_cliente_id: card.member.id }),
    backendClient.rpc('compras_de_socio', { p_cliente_id: card.member.id }),
  ])
  // With an error or an empty answer, the member already on the card stays. The same function
  // fills the ranking; here the member's id narrows it to one.
  if (members.data?.length) card.member = members.data[0] as Member
  if (purchases.data) card.purchases = purchases.data
  // One message is enough for the notice: the member's error goes first, then that of the
  // purchases.
  card.failure = (members.error ?? purchases.error)?.message ?? ''
  redraw()
}

/**
 * No time zone is set by the callers, so moments are shown in that of the device.
 */
const dated = (moment: string, parts: Intl.DateTimeFormatOptions) =>
  new Date(moment).toLocaleString('es-ES', parts)

/**
 * The purchases have three states: a list once read, a placeholder while the first reading runs,
 * and nothing but the notice if that reading failed. When a later reading fails, the old list
 * stays below the notice. The buttons follow the order of `gifts`.
 */
const sheet = (card: Card) => {
  const { member, purchases, failure } = card
  return html`
    <div class="flex items-center gap-4 pb-4">
      ${avatar(member, 'size-16 text-3xl')}
      <div class="min-w-0 flex-1">
        <p class="wrap-anywhere">
          ${member.email || 'Sin email'}
          ${member.telefono ? html`· <span class="whitespace-nowrap">${member.telefono}</span>` : nothing}
        </p>
        <p class="mt-1 flex flex-wrap items-center gap-2 text-sm">
          ${segmentBadge(member.segmento)}
          <span class="opacity-75">
            Miembro desde ${dated(member.creado_el, { day: 'numeric', month: 'short', year: 'numeric' })}
          </span>
        </p>
      </div>
    </div>
    <dl class="grid grid-cols-2 gap-2">
      ${figure('Puntos', member.puntos)} ${figure('Cashback', formatPrice(member.saldo_cashback))}
      ${figure('Visitas', member.visitas)} ${figure('Gasto Total', formatPrice(member.total_gastado))}
    </dl>
    <div class="my-4 grid grid-cols-2 gap-2">
      ${Object.entries(gifts).map(
        ([gift, [sign, words]]) => html`<button
          class="btn btn-lg justify-start gap-2 px-3 text-sm whitespace-nowrap sm:text-base"
          @click=${() => giveFrom(card, gift as Gift)}
        >
          <span aria-hidden="true">${sign}</span> ${words}
        </button>`,
      )}
    </div>
    <h3 class="mb-2 font-semibold">Actividad Reciente</h3>
    ${notRead('No se ha podido leer la ficha.', failure, () => readCard(card))}
    ${purchases ? activities(purchases) : failure ? nothing : html`<div class="skeleton h-24" aria-busy="true"></div>`}`
}

const figure = (label: string, value: unknown) => html`
  <div class="min-w-0 rounded-field bg-base-200 p-3">
    <dt class="text-sm opacity-75">${label}</dt>
    <dd class="money text-2xl wrap-anywhere">${value}</dd>
  </div>`

/**
 * Delivery must match as a whole word, while takeaway is found anywhere in the text, so "Para
 * llevar" counts. Case is ignored. Null and every other kind get the plate, in line with the word
 * "Mesa" that `activity` shows for an empty kind.
 */
function signOf(tipo: string | null) {
  const kind = tipo?.toLowerCase() ?? ''
  if (kind === 'domicilio') return '🚵'
  return kind.includes('llevar') ? '🥡' : '🍽️'
}

/**
 * An empty list means that the reading worked and found no purchases; null never gets here, as
 * `sheet` sorts it out first.
 */
const activities = (purchases: Purchase[]) =>
  purchases.length
    ? html`<ul class="grid gap-2 pb-4">${purchases.map(activity)}</ul>`
    : html`<p class="pb-4 opacity-75">Sin actividad registrada</p>`

const activity = ({ tipo, total, creado_el }: Purchase) => html`
  <li class="flex items-center gap-3">
    <span aria-hidden="true">${signOf(tipo)}</span>
    <span class="min-w-0 flex-1">${tipo || 'Mesa'} — <b class="money">${formatPrice(total)}</b></span>
    <time class="text-sm opacity-75" datetime=${creado_el}>
      ${dated(creado_el, { day: 'numeric', month: 'short', hour: '2-digit', minute: '2-digit' })}
    </time>
  </li>`
