/**
 * Takes an order from the restaurant's web page and opens its card payment. The order is kept until the card has paid it, whether
 * or not the guest comes back to the page.
 */
import type { CardCheckout } from '../jobs/settling-checkouts.ts'
import { isTooLittle, siteOfGuest } from '../outside/card-payments.ts'
import { type AskedOrder, type Member, readOrder, refused, workOut } from '../server/asked-web-order.ts'
import type { Caller, Database, Query } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import type { Ground } from '../server/ground.ts'
import { httpFunction } from '../server/http-function.ts'
import type { WebOrder } from '../server/web-orders.ts'

interface Shop {
  nombre: string
  es_demo: boolean
  /** The restaurant's own key at the provider. */
  key: string | null
  currency: string
}

type Noted = Pick<CardCheckout, 'id' | 'estado' | 'session_id' | 'url' | 'importe' | 'motivo' | 'is_placed'>

export default httpFunction('create-order-payment', async (body, caller, ground) => {
  const { db, payments, checkouts } = ground
  const asked = readOrder(body)
  const site = siteOfGuest(asked.return_url, caller, ground.settings)
  const same = await checkouts.checkOwn(asked.id)
  if (same && (same.url || same.estado !== 'pendiente')) return answerFor(same, asked, site)
  // nobody pays twice: what was open is closed first, and may turn out to be paid
  for (const id of asked.anteriores ?? []) {
    const before = await checkouts.checkOwn(id, true)
    if (before?.is_placed) return answerFor(before, asked, site)
    // it would not close, as while a card is being charged: another one would be paid beside it
    if (before?.session_id && before.estado === 'pendiente')
      throw refused('Todavía estamos comprobando tu pago anterior. Espera un momento y vuelve a intentarlo.')
  }

  const visitor = caller.address ?? ''
  const known = {
    member: await whoIs(db, caller, asked.local_id),
    place: asked.lugar ? await findPlace(asked.lugar, visitor, ground) : null,
    takesTrialCards: payments.accountOf(null, true) !== null,
  }
  const { shop, noted } = await db.withAllRights(async query => {
    const order = await workOut(query, asked, known)
    return { shop: await readShop(query, asked.local_id), noted: await note(query, asked, visitor, order) }
  })
  if (!noted.importe) return answerFor((await checkouts.placeFree(asked.id)) ?? noted, asked, site)

  const account = payments.accountOf(shop.key, shop.es_demo)
  if (!account) throw refused('Pedidos online temporalmente no disponibles')
  const { url } = await checkouts
    .open(account, shop.key, {
      reference: asked.id,
      amount: noted.importe,
      currency: shop.currency,
      title: `Pedido en ${shop.nombre}`,
      paidUrl: wayBack(asked, site, 'success&session_id={CHECKOUT_SESSION_ID}'),
      cancelledUrl: wayBack(asked, site, 'cancelled'),
    })
    .catch(error => {
      throw isTooLittle(error) ? refused('Es muy poco para pagarlo con tarjeta. Añade algo más.') : error
    })
  return { url }
})

function answerFor(
  { id, estado, url, session_id, motivo, is_placed }: Noted,
  asked: AskedOrder,
  site: string,
) {
  if (is_placed && !session_id)
    return { no_payment_required: true, redirect_url: wayBack(asked, site, `success&free=1&id=${id}`) }
  if (is_placed) return { url: wayBack(asked, site, `success&session_id=${session_id}`) }
  if (estado === 'pendiente') return { url }
  // of one that nobody can pay any more the page begins another
  throw url
    ? new RequestError(409, 'over', 'Ese pago ya no vale. Inténtalo de nuevo.')
    : refused(motivo ?? 'No se ha podido hacer el pedido.', 'changed')
}

function wayBack({ tipo, local_id }: AskedOrder, site: string, payment: string) {
  const page = tipo === 'Domicilio' ? 'domicilio' : 'llevar'
  return `${site}/${page}/?local=${local_id}&payment=${payment}`
}

// ---------------------------------------------------------------- what the database says

/** The member's card of whoever is signed in to the club. */
async function whoIs(db: Database, caller: Caller, restaurant: string): Promise<Member | null> {
  if (caller.role !== 'account') return null
  const [{ account }] = await db.as(caller, query =>
    query<{ account: string | null }>('select access.account()::text as account'),
  )
  const [member] = await db.withAllRights(query =>
    query<Member>(
      `select id::text, puntos, saldo_cashback::float from clientes
       where local_id = $1::text::uuid and auth_user_id = $2::text::uuid`,
      [restaurant, account],
    ),
  )
  return member ?? null
}

const readShop = async (query: Query, restaurant: string) =>
  (
    await query<Shop>(
      `select nombre, es_demo, coalesce(config_fiscal ->> 'moneda', 'EUR') as currency,
         (select value from private.secrets where local_id = l.id and name = 'stripe_key') as key
       from locales l where id = $1::text::uuid`,
      [restaurant],
    )
  )[0]

const tooMany = () =>
  new RequestError(
    429,
    'too_many_orders',
    'Hay demasiados pedidos seguidos. Llama al restaurante o prueba más tarde.',
  )

/** The rate limit: the maps service costs us something. */
async function findPlace(id: string, visitor: string, { db, maps }: Ground) {
  const [{ may }] = await db.withAllRights(query =>
    query<{ may: boolean }>(`select private.may_try('place', $1, 60, '1 hour') as may`, [visitor]),
  )
  if (!may) throw tooMany()
  return maps.placeOf(id)
}

/** The order costs what the database says, as every order does. */
async function note(query: Query, { id, local_id, total }: AskedOrder, visitor: string, order: WebOrder) {
  const [{ may }] = await query<{ may: boolean }>(`select private.may_order($1::text::uuid, $2) as may`, [
    local_id,
    visitor,
  ])
  if (!may) throw tooMany()
  const [noted] = await query<Noted>(
    `select id::text, estado, session_id, url, importe::float, motivo, pago_id is not null as is_placed
     from private.note_web_order($1::text::uuid, $2::text::uuid, $3, $4::text::jsonb)`,
    [id, local_id, visitor, JSON.stringify(order)],
  )
  if (noted.importe !== total)
    throw refused('Los precios han cambiado. Revisa el total y vuelve a pagar.', 'changed')
  return noted
}
