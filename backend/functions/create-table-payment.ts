/** Opens a checkout at the card provider for what a diner wants to pay of the table's bill. */
import type { AnswerOf, BodyOf } from '../../domain/http-functions/index.ts'
import { type BillLine, linesToPay } from '../../domain/orders/bill-lines.ts'
import { billByDish, owedByDiner, owedDishes, priceOfLines } from '../../domain/orders/diner-bill.ts'
import { quantityOf } from '../../domain/orders/prices.ts'
import type { TableBill } from '../../domain/orders/table-bill.ts'
import type { CardCheckout } from '../jobs/settling-checkouts.ts'
import { isTooLittle, siteOfGuest } from '../outside/card-payments.ts'
import { forDiner } from '../server/at-table.ts'
import type { Caller, Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'

type Asked = BodyOf<'create-table-payment'>

/** As `private.diner_who_pays` answers. */
interface Payer {
  comensal: { id: string; nombre: string }
  cliente_id: string | null
  local_id: string
  mesa: string | null
  decimales: number
  cuenta: TableBill
}

interface Shop {
  es_demo: boolean
  /** The restaurant's own key at the provider. */
  key: string | null
  currency: string
  /** The restaurant has a key, but takes no cards with it. */
  is_off: boolean
}

/**
 * What both queries on payments select. The state, link and session decide the answer; `importe`
 * is what the checkout charges.
 */
type Noted = Pick<CardCheckout, 'estado' | 'session_id' | 'url' | 'importe'>

export default httpFunction('create-table-payment', async (asked, caller, ground) => {
  const { db, payments, checkouts, settings } = ground
  const known = await begunBefore(db, asked)
  // A repeated request gets the answer of the first. A payment that is pending without a link goes
  // on, since its checkout was noted but has no page to send the diner to yet.
  if (known?.url || (known && known.estado !== 'pendiente')) return answerFor(known)

  const { payer, shop } = await whoPays(db, caller, asked.device_id)
  const wanted = payment(payer, asked)
  // A restaurant that has switched cards off counts as one without an account. The check below
  // lets an amount of 0 through, because nothing has to be charged for it.
  const account = shop.is_off ? null : payments.accountOf(shop.key, shop.es_demo)
  if (!account && wanted.p_importe > 0)
    throw new RequestError(
      400,
      'STRIPE_NOT_CONFIGURED',
      'Este restaurante no cobra con tarjeta desde el móvil. Avisa al camarero para pagar.',
    )
  // Noted before the provider is asked, so the database has a row for the payment before any card
  // can be charged.
  const noted = await note(db, payer, asked.id, wanted)
  // The row that came back has the last word: with a link, or no longer pending, it is answered as
  // it stands and no second checkout is opened.
  if (!account || noted.url || noted.estado !== 'pendiente') return answerFor(noted)

  // The path and query come from the page that asked, the site from siteOfGuest. With /mesa/?n=4
  // and payment_success the result ends in /mesa/?n=4&payment_success=true.
  const back = (how: string) => {
    const { pathname, search } = new URL(asked.return_url)
    const url = new URL(siteOfGuest(asked.return_url, caller, settings))
    url.pathname = pathname
    url.search = search
    url.searchParams.set(how, 'true')
    // There is a query by now in every case, so paidUrl can go on with an ampersand. It adds the
    // session's placeholder as plain text, because searchParams would encode the braces and the
    // provider would not find it.
    return url.href
  }
  const { id, url } = await checkouts
    .open(account, shop.key, {
      reference: asked.id,
      amount: noted.importe,
      currency: shop.currency,
      title: ['Mesa', payer.mesa].filter(Boolean).join(' '),
      // the phone may come back in another browser, which knows nothing of the payment
      paidUrl: `${back('payment_success')}&session_id={CHECKOUT_SESSION_ID}`,
      cancelledUrl: back('payment_cancelled'),
    })
    .catch(error => {
      // Any other failure is passed on unchanged.
      throw isTooLittle(error)
        ? refused('Es muy poco para pagarlo con tarjeta. Paga al camarero, por favor.')
        : error
    })
  return { url, session_id: id }
})

/**
 * A pending payment needs both link and session to be of use. Whatever is neither registered nor
 * open in this way ends in a refusal, on which the page has to begin a payment with another id.
 */
function answerFor({ estado, url, session_id }: Noted): AnswerOf<'create-table-payment'> {
  if (estado === 'registrado') return { paid: true }
  if (estado === 'pendiente' && url && session_id) return { url, session_id }
  throw refused('Ese pago ya no vale. Empieza otro, por favor.')
}

const refused = (message: string) => new RequestError(409, 'bill_changed', message)

// ---------------------------------------------------------------- what is paid

/** More than a banquet orders. */
const mostUnits = 10_000

const sumOf = (units: number[]) => units.reduce((sum, one) => sum + one, 0)

/** The payment as the database's functions for charging tables take it. */
function payment(payer: Payer, asked: Asked) {
  // The bill is the one just read from the database; of the request, the choice and the expected
  // amount count.
  const { mesa_id, sesion_id, comandas } = payer.cuenta
  if (!comandas.length) throw refused('No hay items pendientes de pago.')
  // each unit is looked at, while everybody else waits
  if (sumOf(comandas.flatMap(({ items }) => items.map(quantityOf))) > mostUnits)
    throw refused('Es una cuenta muy larga para el móvil. Paga al camarero, por favor.')
  const found = findOnBill(payer, asked)
  // Covers two cases at once: the price is no longer what the diner saw, or nothing was found,
  // where the optional chaining gives undefined and that differs from the amount too.
  if (found?.p_importe !== asked.amount) throw refused('La cuenta ha cambiado. Revísala y vuelve a pagar.')
  // Which fields `found` adds depends on the way of paying: whole orders, a part of a division,
  // single lines, or a sum on account.
  return { p_mesa_id: mesa_id, p_sesion_id: sesion_id, ...found }
}

/** The chosen part of the bill, at its price now. Null when nobody owes it any more. */
function findOnBill({ comensal, cuenta, decimales }: Payer, asked: Asked) {
  if (asked.mode === 'all')
    return { p_comandas: cuenta.comandas.map(({ id }) => id), p_importe: cuenta.pendiente }
  if (asked.mode === 'part') {
    // Parts are counted from 1, so part 2 is at index 1. A part that is missing or out of range
    // gives undefined and fails the check on its state below.
    const part = cuenta.division?.partes[Number(asked.part) - 1]
    // The division's id is compared as well: after the bill is divided anew, part 2 may be another
    // sum.
    if (cuenta.division?.id !== asked.division || part?.estado !== 'pendiente') return null
    return { p_division: asked.division, p_parte: asked.part, p_importe: part.importe }
  }
  const bill = billByDish(cuenta)
  const mine = asked.mode === 'mine' ? owedByDiner(cuenta, comensal, decimales) : null
  // With mode 'mine' the diner's own share is used; otherwise the picked dishes are priced.
  const { amount, discount, lines } = mine ?? priceOfLines(bill, pickedOf(bill, asked, decimales), decimales)
  // Without lines on a divided bill the diner is told to pay a part. Returning null would end in
  // the vaguer message that the bill has changed.
  if (!lines.length && cuenta.division) throw refused(forDiners.bill_divided)
  if (!lines.length) return null
  // A share in parts of dishes cannot be settled line by line, so it is paid as a sum on account,
  // with no orders named. A share of 0 counts as nothing owed.
  if (mine?.inParts) return amount ? { p_a_cuenta: true, p_comandas: [], p_importe: amount } : null
  return { p_lineas: linesToPay(lines), p_descuento: discount, p_importe: amount }
}

/** The dishes that the page has picked. One that is not there, or paid by now, makes the price another. */
function pickedOf(bill: TableBill, { lines = [] }: Asked, decimals: number) {
  // A new array, so taking lines out of it below leaves the bill as it was.
  const open = owedDishes(bill, decimals).map(({ line }) => line)
  const picked: BillLine[] = []
  for (const { comanda_id, position, unidades = 1 } of lines) {
    // Asked for 3 where two open lines of one unit are left, it picks both and stops. The price is
    // then lower than the amount asked for, and payment() refuses.
    let missing = unidades
    const units = open.filter(line => line.orderIds[0] === comanda_id && line.seen?.position === position)
    for (const unit of units) {
      if (missing <= 0) break
      picked.push(unit)
      // A picked line leaves `open`, so the same dish named twice in the request cannot be picked
      // twice. The loop runs over `units`, a separate array, and is not disturbed by the removal.
      open.splice(open.indexOf(unit), 1)
      missing -= unit.units
    }
  }
  return picked
}

// ---------------------------------------------------------------- what the database says

const begunBefore = async (db: Database, { id, device_id }: Asked) =>
  (
    await db.withAllRights(query =>
      query<Noted>(
        `select estado, session_id, url, importe::float from pending_table_payments
         where id = $1::text::uuid and comensal_id in (select id from comensales where device_id = $2)`,
        [id, device_id],
      ),
    )
  )[0]

/**
 * `is_off` needs both a key named in the settings and stripe_enabled set to false. Where either
 * setting is missing it comes out false or null, and both count as not off.
 */
const whoPays = async (db: Database, caller: Caller, device: string) =>
  (
    await forDiner(db, caller, query =>
      query<{ payer: Payer; shop: Shop }>(
        `select payer, (select jsonb_build_object(
             'es_demo', es_demo,
             'key', (select value from private.secrets where local_id = l.id and name = 'stripe_key'),
             'currency', coalesce(config_fiscal ->> 'moneda', 'EUR'),
             'is_off', config_impresoras -> 'integraciones' ->> 'stripe_key' <> ''
               and config_impresoras -> 'integraciones' -> 'stripe_enabled' = 'false')
           from public.locales l where l.id::text = payer ->> 'local_id') as shop
         from private.diner_who_pays($1) payer`,
        [device],
      ),
    )
  )[0]

/**
 * Sends the total and discount that the amount was worked out from along with the payment, so the
 * database can compare them with the bill as it is at that moment.
 */
async function note(db: Database, payer: Payer, id: string, wanted: object) {
  const { total, descuento } = payer.cuenta
  const [noted] = await db
    .withAllRights(query =>
      query<Noted>(
        `select estado, session_id, url, importe::float from private.note_checkout($1::text::uuid, $2::text::uuid,
             $3::text::uuid, $4::text::jsonb, $5::text::jsonb)`,
        [
          id,
          payer.comensal.id,
          payer.cliente_id,
          JSON.stringify({ total, descuento }),
          JSON.stringify(wanted),
        ],
      ),
    )
    .catch(error => {
      // P0001 is what a `raise exception` in the database gives. Its detail picks the wording for
      // diners; a code that is not in the list shows the database's own message. Other errors are
      // not turned into refusals.
      throw error.code === 'P0001' ? refused(forDiners[error.detail] ?? error.message) : error
    })
  return noted
}

/** By the code of a refusal: the database speaks to whoever stands at the till. */
const forDiners: Record<string, string> = {
  card_on_terminal: 'Te están cobrando esta mesa con el datáfono. Pregunta al camarero.',
  till_closed: 'Ahora no se puede pagar desde el móvil. Avisa al camarero.',
  bill_divided: 'La cuenta se ha dividido entre todos. Paga tu parte.',
  division_changed: 'La cuenta se ha dividido de otra manera. Revísala y paga tu parte.',
  bill_changed: 'La cuenta ha cambiado. Revísala y vuelve a pagar.',
  discount_changed: 'La cuenta ha cambiado. Revísala y vuelve a pagar.',
  owes_less: 'La mesa ya debe menos. Paga la cuenta entera.',
}
