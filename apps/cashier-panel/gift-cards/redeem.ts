/** Redeems the code of a gift card: at a table a free dish or a discount, and everywhere money that pays. */
import { html } from 'lit-html'
import { giftCodeOf } from '../../../domain/gift-codes.ts'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { untilAnswered } from '../../shared/dining-room/until-answered.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { askText, openDialog } from '../../shared/kit/index.ts'
import { patiently } from '../../shared/toast.ts'
import type { Checkout, OutsideOrder } from '../payment/checkout.ts'
import { payWithGiftCard } from '../payment/index.ts'
import { readBillAgain } from '../table/bill.ts'

/**
 * Looks up the typed code among the restaurant's cards, turns away unknown and expired ones, and
 * sends the rest down one of three paths: free dish, discount or money. Each path checks the
 * card's state itself and asks the cashier before anything is redeemed. Dish and discount end in
 * `use`, which redeems the code at the backend; money ends in `payWithGiftCard`. A refusal is told
 * in a dialog and ends the path.
 */
type GiftCard = Rows['tarjetas_regalo']

export async function openRegaloRedeemModal(checkout: Checkout | OutsideOrder) {
  const typed = await askText('Introduce o escanea el código de la Tarjeta Regalo (Ej: RG-XXXX-XXXX):')
  if (!typed) return
  const { data: card, error } = await patiently(
    backendClient
      .from('tarjetas_regalo')
      .select()
      .eq('local_id', restaurant.id)
      .eq('codigo', giftCodeOf(typed))
      .maybeSingle(),
  )
  // An unknown code is not an error here: `maybeSingle` answers null for no row, which the next
  // check handles.
  if (error) return tell('Error al procesar la tarjeta regalo. Revisa tu conexión a internet.')
  if (!card) return tell('❌ Código no válido o no encontrado en la base de datos.')
  // A card without an expiry date passes.
  if (card.fecha_caducidad && Date.parse(card.fecha_caducidad) < serviceTime())
    return tell('⚠️ Este código ha caducado.')
  // A free dish needs its name as well; without one the card is judged as a discount or as money.
  const isDish = card.tipo_regalo === 'plato_gratis' && card.producto_nombre
  // A discount needs both a kind and a value other than 0; a card lacking either is treated as
  // money. This comes before the check for a table because money can also pay an order that has
  // none.
  if (!isDish && !(card.tipo_descuento && card.valor_descuento)) return payFrom(card, checkout)
  if (!checkout.table)
    return tell(`⚠️ Selecciona una mesa primero para aplicar el ${isDish ? 'regalo' : 'descuento'}.`)
  return isDish ? giveDish(card, checkout) : giveDiscount(card, checkout)
}

const tell = (words: string) =>
  openDialog(close => ({
    title: 'Tarjeta Regalo',
    close,
    body: html`<p class="text-lg whitespace-pre-line">${words}</p>`,
    actions: html`<button class="btn btn-primary btn-xl min-w-40" @click=${() => close()}>Aceptar</button>`,
  }))

/**
 * Only the agreeing button closes with true. Cancelling closes without a value, so callers test
 * for truth and do nothing otherwise.
 */
const ask = (paragraphs: unknown[], agree: string) =>
  openDialog<boolean>(close => ({
    title: 'Tarjeta Regalo',
    close,
    body: html`<div class="grid gap-3 text-lg">${paragraphs.map(words => html`<p>${words}</p>`)}</div>`,
    actions: html`
      <button class="btn btn-xl text-base" @click=${() => close()}>Cancelar</button>
      <button class="btn btn-primary btn-xl flex-1 text-base" @click=${() => close(true)}>${agree}</button>`,
  }))

// ---------------------------------------------------------------- codes that are used once

async function giveDish(card: GiftCard, checkout: Checkout) {
  // Checked before the question, so the cashier is not asked to confirm a code already spent.
  if (card.estado !== 'activa') return tell('⚠️ Este código de regalo ya fue canjeado.')
  const dish = `"${card.producto_nombre}"`
  const agreed = await ask(
    [
      `🎁 REGALO: Plato GRATIS ${dish}`,
      `Se añadirá a la mesa con precio 0${currency().symbol}.`,
      '¿Confirmar canje?',
    ],
    'Canjear',
  )
  if (agreed) await use(card, checkout, () => `✅ ${dish} añadido GRATIS a la mesa. Ya está en cocina.`)
}

/**
 * The figures in the question come from the backend's answer for this table and code, not from the
 * amount in `checkout`, which may cover only a part.
 */
async function giveDiscount(card: GiftCard, checkout: Checkout) {
  if (card.estado !== 'activa') return tell('⚠️ Este código de descuento ya fue canjeado.')
  // it is the whole table's, whatever is picked
  const { data: bill, error } = await patiently(
    backendClient.rpc('rpc_probar_descuento', { p_mesa_id: checkout.table.id, p_codigo: card.codigo }),
  )
  if (error) return tell(`⚠️ ${error.message}`)
  // The value is a percentage or a sum of money: 10 reads as "-10%" for `percent`, and otherwise
  // as 10 with the currency symbol.
  const sign = card.tipo_descuento === 'percent' ? '%' : currency().symbol
  const agreed = await ask(
    [
      `✅ Descuento aplicado a la mesa: ${formatPrice(bill.descuento)} (-${card.valor_descuento}${sign})`,
      `Total a cobrar ahora: ${formatPrice(bill.pendiente)}`,
      'El cliente deberá pagar ese importe con otro método.',
      '¿Confirmar canje?',
    ],
    'Canjear',
  )
  if (agreed)
    await use(
      card,
      checkout,
      off => `✅ Descuento de ${formatPrice(off)} aplicado. Cobra el resto con Efectivo/Tarjeta/Bizum.`,
    )
}

/** `done` tells what the table's discount takes off by then: somebody may have ordered since the question. */
async function use({ codigo }: GiftCard, { table, seating }: Checkout, done: (discount: number) => string) {
  // Built once, outside the repeated call, so each attempt carries the same key and can be
  // recognised as the same redemption. A key made inside the callback would make a retry look like
  // a new one.
  const call = { p_mesa_id: table.id, p_sesion_id: seating, p_codigo: codigo, p_clave: idempotencyKey() }
  const { data, error } = await patiently(untilAnswered(() => backendClient.rpc('rpc_canjear_regalo', call)))
  // Done after an error as well, before the message is shown, so the bill is asked for again
  // whatever the outcome.
  readBillAgain()
  return tell(error ? `⚠️ ${error.message}` : done(data))
}

// ---------------------------------------------------------------- money

async function payFrom({ codigo, estado, saldo_actual }: GiftCard, checkout: Checkout | OutsideOrder) {
  // A missing balance counts as 0 and is refused below.
  const balance = saldo_actual ?? 0
  const { amount } = checkout
  if (estado !== 'activa' || balance <= 0)
    return tell('⚠️ Esta tarjeta regalo ya no tiene saldo o está desactivada.')
  // A balance equal to the amount pays in full and leaves 0. A card of 50 on a bill of 30 is
  // charged 30 and keeps 20; a card of 20 on that bill goes to `payPartFrom`.
  if (balance < amount) return payPartFrom(codigo, balance, checkout)
  const agreed = await ask(
    [
      html`✅ Saldo suficiente. Se descontarán <b class="money">${formatPrice(amount)}</b> de la tarjeta.`,
      html`Saldo restante de la Tarjeta Regalo: <b class="money">${formatPrice(balance - amount)}</b>`,
    ],
    `Cobrar ${formatPrice(amount)}`,
  )
  if (agreed) payWithGiftCard(codigo, checkout)
}

/** The card pays what it has, and the guest the rest in another way. */
async function payPartFrom(code: string, balance: number, checkout: Checkout | OutsideOrder) {
  const { amount } = checkout
  const lacks = `⚠️ La tarjeta solo tiene ${formatPrice(balance)} y esta cuenta es de ${formatPrice(amount)}.`
  // Has to come before `pays` is read: an order without a table is paid whole or not at all.
  if (!checkout.table)
    return tell(`${lacks}\nUn pedido se cobra entero: cóbralo con otro método. La tarjeta conserva su saldo.`)
  const { pays } = checkout
  // Part payment is accepted only for the entire bill with neither discount nor tip. Otherwise the
  // cashier is told what to remove, and the card is not charged.
  if (pays.kind !== 'whole' || pays.discount || pays.tip)
    return tell(
      `${lacks}\nSu saldo se puede descontar de la cuenta entera de la mesa: quita la selección, la división, el descuento y la propina, y vuelve a intentarlo.`,
    )
  const agreed = await ask(
    [
      lacks,
      html`Se cobrarán <b class="money">${formatPrice(balance)}</b> de la tarjeta.`,
      html`Quedarán <b class="money">${formatPrice(amount - balance)}</b> por cobrar con otro método.`,
    ],
    `Cobrar ${formatPrice(balance)}`,
  )
  // Passes on a copy, leaving the caller's checkout as it was. With 20 on the card and a bill of
  // 50, the copy has an amount of 20 and is marked `onAccount`, and 30 remain to be paid.
  if (agreed) payWithGiftCard(code, { ...checkout, amount: balance, pays: { ...pays, onAccount: true } })
}
