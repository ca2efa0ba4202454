/** What pages ask of the service. Where the network is poor, an answer is lost and the request comes twice. */
import { randomUUID } from 'node:crypto'
import type { BodyOf } from '../../../../domain/http-functions/index.ts'
import type { OrderLine } from '../../../../domain/orders/order-line.ts'
import type { Step } from '../../../../domain/orders/steps.ts'
import type { Functions } from '../../../../domain/rows.ts'
import { callFunction, nobody } from '../../../../tests/support/callers.ts'
import { service } from '../../../../tests/support/site.ts'
import { take } from '../../../../tests/support/steps.ts'
import addMenusToCart from '../../../functions/add-menus-to-cart.ts'
import addToCart from '../../../functions/add-to-cart.ts'
import chooseMenuDessert from '../../../functions/choose-menu-dessert.ts'
import confirmTablePayment from '../../../functions/confirm-table-payment.ts'
import createTablePayment from '../../../functions/create-table-payment.ts'
import notePrinting from '../../../functions/note-printing.ts'
import takePrinting from '../../../functions/take-printing.ts'
import type { Caller } from '../../../server/database/index.ts'

/** The one that was stored answers; the other one is refused, or finds nothing left to do. */
async function twice<Answer>(ask: () => Promise<Answer>) {
  // Both requests start before either has answered, so they really compete. allSettled waits for
  // both, and a refusal of one does not hide the answer of the other.
  const answers = await Promise.allSettled([ask(), ask()])
  const stored = answers.flatMap(answer => (answer.status === 'fulfilled' ? [answer.value] : []))
  const refused = answers.find(answer => answer.status === 'rejected')
  // It fails only if both were refused, and then with the reason of the first.
  if (!stored.length) throw refused?.reason
  // The request that comes second to a cart finds it emptied by the other one. From CARRITO_VACIO
  // and OK the answer is therefore OK, in whichever order they came; CARRITO_VACIO is given only
  // when no other answer was stored.
  return stored.find(answer => answer !== 'CARRITO_VACIO') ?? stored[0]
}

/** The ids in a list are written otherwise than the lines of an order. */
const asSql = (given: object) =>
  Object.fromEntries(
    Object.entries(given).map(([key, value]) => [
      key,
      Array.isArray(value) && value.every(one => typeof one === 'string') ? `{${value}}` : value,
    ]),
  )

/**
 * Has the same shape as twice, so the requests below need not know which of them they go through.
 */
const once = <Answer>(ask: () => Promise<Answer>) => ask()

export function requestsOf(restaurant: string, isLinePoor: boolean) {
  const { ground } = service
  const { db } = ground
  // Chosen once for the whole set: either every request made through `ask` is doubled or none is.
  // What identifies a request has to be made outside the callback given to `ask`, or the
  // repetition would pass for a new request.
  const ask = isLinePoor ? twice : once
  return {
    // Lists of strings go through asSql, which turns ['a', 'b'] into {a,b} and an empty list into
    // {}. Lists that hold anything else are passed as they are.
    call: <Name extends keyof Functions>(caller: Caller, name: Name, given: Functions[Name]['args']) =>
      ask(() => callFunction<Functions[Name]['answer']>(db, caller, name, asSql(given))),

    take(caller: Caller, ids: string[], step: Step) {
      // One press, one id: both sendings carry it.
      const press = randomUUID()
      return ask(() => take(service, caller, ids, step, press))
    },

    openTill: (caller: Caller, terminal: string) =>
      ask(() =>
        db.as(caller, query =>
          query(
            'insert into apertura_caja (local_id, terminal_id, fondo_caja) values ($1::text::uuid, $2, 100)',
            [restaurant, terminal],
          ),
        ),
      ),

    /** Orders of tables are rows that the pages store, for the guests whom they show there. */
    send(caller: Caller, table: string, seating: string | null, items: OrderLine[]) {
      // Both inserts bear this key as their idempotency_key. The seating is the last parameter,
      // $5, although its column comes third, so the values below must keep their order.
      const key = randomUUID()
      return ask(() =>
        db.as(caller, query =>
          query(
            `insert into comandas (local_id, mesa_id, sesion_id, estado, items, datos_cliente, idempotency_key)
             values ($1::text::uuid, $2::text::uuid, $5::text::uuid, 'en_cocina', $3::text::jsonb, '{"creado_por": "Eva"}', $4)`,
            [restaurant, table, JSON.stringify(items), key, seating],
          ),
        ),
      )
    },

    addToCart(guest: Caller, asked: Omit<BodyOf<'add-to-cart'>, 'id' | 'opciones' | 'nota'>) {
      // The id is made before `ask`, so a repeated request names the same line. What the caller
      // asks is spread last, over an empty choice of options and an empty note.
      const line = { id: randomUUID(), opciones: [], nota: '', ...asked }
      return ask(() => addToCart(line, guest, ground))
    },

    // Hands back the list of taken orders itself, which is empty when there was nothing to take.
    takePrinting: async (caller: Caller, asked: BodyOf<'take-printing'>) =>
      (await ask(() => takePrinting(asked, caller, ground))).comandas,
    notePrinting: (caller: Caller, told: BodyOf<'note-printing'>) =>
      ask(() => notePrinting(told, caller, ground)),

    // Makes no ids of its own: they come with `asked`, and so are the same in both requests.
    addMenus: (guest: Caller, asked: BodyOf<'add-menus-to-cart'>) =>
      ask(() => addMenusToCart(asked, guest, ground)),
    chooseDessert: (guest: Caller, asked: BodyOf<'choose-menu-dessert'>) =>
      ask(() => chooseMenuDessert(asked, guest, ground)),

    async payByPhone(
      guest: Caller,
      wish: Pick<BodyOf<'create-table-payment'>, 'device_id' | 'mode' | 'amount'>,
    ) {
      // Made once, so that a repeated wish to pay is still the same payment.
      const asked = { id: randomUUID(), return_url: 'http://paca.test/', ...wish }
      const answer = await ask(() => createTablePayment(asked, guest, ground))
      const { session_id } = answer as { session_id?: string }
      // Confirming starts only after the creation has answered, and is doubled by itself: on a
      // poor line that makes two creations and then two confirmations. Without a session_id there
      // is nothing to confirm. The confirmation is called as nobody, not as the guest.
      if (session_id) await ask(() => confirmTablePayment({ session_id }, nobody, ground))
    },
  }
}
