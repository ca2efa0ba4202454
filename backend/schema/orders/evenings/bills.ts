/** What becomes of the bills of tables: guests pay all of it or a part, or are let go without. */
import { randomUUID } from 'node:crypto'
import { sumMoney } from '../../../../domain/money.ts'
import { type BillLine, billLines, linesToPay } from '../../../../domain/orders/bill-lines.ts'
import { priceOfLines } from '../../../../domain/orders/diner-bill.ts'
import type { TableBill } from '../../../../domain/orders/table-bill.ts'
import { allAsBefore, billOf, type Moments, type Scene, someParty, unitsOf } from './scene.ts'
import { closeBill, payBill, readBill, type Witness } from './witness.ts'

const idsOf = ({ comandas }: TableBill) => comandas.map(({ id }) => id)

/**
 * Discounts are left out because they are no dish that a guest could pick and pay for.
 */
const owedOn = ({ comandas }: TableBill) =>
  billLines(comandas).filter(({ kind, paid }) => kind !== 'discount' && !paid)

/**
 * The key is new on every call, so two payments are not taken for a repeat of one another. Null is
 * among the terminals even when there are tills.
 */
export const payment = ({ one, shown }: Scene) => ({
  p_metodo_pago: one(['Efectivo', 'Tarjeta']),
  p_idempotency_key: randomUUID(),
  // handsets have no till
  p_terminal: one([...shown.tills.map(({ terminal_id }) => terminal_id), null]),
})

/** These units were paid on their own, set menus as a whole. */
export function payLines(witness: Witness, picked: BillLine[]) {
  // linesToPay says how many units of which line are paid, and unitsOf finds as many portions of
  // the witness. They are changed in place.
  for (const { comanda_id, line, unidades } of linesToPay(picked))
    for (const portion of unitsOf(witness, comanda_id, line, unidades)) portion.bill = 'paid'
}

/**
 * Each moment reads the bill, makes its call and gives back a function that tells a witness what
 * was seen. A moment that finds nothing to do gives back nothing. The function must work on the
 * witness it is handed, because retell() tries sights on clones, in several orders.
 */
export const bills: Moments = {
  /** The guests may stay and finish what they have paid. */
  async charge(scene) {
    const there = someParty(scene)
    if (!there) return
    const { ask, house, one } = scene
    const bill = await billOf(scene, there.table.id)
    // A table without orders has nothing to charge.
    if (!bill.comandas.length) return
    // The seating, the orders and the amount are sent as they stood on the bill just read, so the
    // call says exactly which bill the guests are paying.
    await ask.call(one([house.waiter, house.cashier]), 'rpc_cobrar_mesa', {
      p_mesa_id: there.table.id,
      p_sesion_id: bill.sesion_id,
      p_comandas: idsOf(bill),
      p_importe: bill.pendiente,
      ...payment(scene),
    })
    return now => closeBill(now, bill, 'paid')
  },

  async chargeSome(scene) {
    const there = someParty(scene)
    if (!there) return
    const { ask, house, often } = scene
    const bill = await billOf(scene, there.table.id)
    // Each unpaid line has its own chance of being picked, so the choice can be empty, and then
    // nobody pays.
    const picked = owedOn(bill).filter(() => often(0.5))
    if (!picked.length) return
    // The amount already has the discount taken off. It is sent next to the discount and the lines
    // it was worked out from.
    const { amount, discount, lines } = priceOfLines(bill, picked)
    const { liberada } = (await ask.call(house.cashier, 'rpc_cobrar_lineas', {
      p_mesa_id: there.table.id,
      p_sesion_id: bill.sesion_id,
      p_lineas: linesToPay(lines),
      p_importe: amount,
      p_descuento: discount,
      ...payment(scene),
    })) as { liberada: boolean }
    return now => {
      payLines(now, picked)
      const party = now.parties.find(({ name }) => name === there.party.name)
      // The difference between the dishes and the money is cashback used up by this payment.
      // Dishes for 20 that were charged at 15 leave the party 5 less of it.
      if (party) party.cashback -= sumMoney(picked.map(line => line.amount)) - amount
      // The answer says whether this payment freed the table. If so, the whole bill is closed, and
      // not just the picked lines.
      if (liberada) closeBill(now, bill, 'paid')
    }
  },

  /** A member of the club sits there, whose cashback pays for all of it, or for a dish. */
  async useCashback(scene) {
    const there = someParty(scene)
    if (!there) return
    const { ask, house, often } = scene
    const { sesion_id, pendiente } = await billOf(scene, there.table.id)
    // Cashback is not used once a part of a divided bill has been paid, and payPart() in turn
    // keeps away from parties with cashback. The two ways of paying thus do not mix at one table.
    if (!pendiente || !sesion_id || there.party.parts) return
    // Either everything that is due or at most 5: a bill of 3.20 gives 3.20, so the amount does
    // not exceed the debt.
    const amount = often(0.7) ? pendiente : Math.min(5, pendiente)
    // The member has to be seated at the table before the call names that member as the one who
    // pays.
    await house.all(`update mesas set cliente_id = '${house.member}' where id = '${there.table.id}'`)
    await ask.call(house.cashier, 'rpc_canjear_club', {
      p_mesa_id: there.table.id,
      p_sesion_id: sesion_id,
      p_cliente_id: house.member,
      p_clave: randomUUID(),
      p_tipo: 'cashback',
      p_importe: amount,
    })
    return now => {
      const party = now.parties.find(({ name }) => name === there.party.name)
      if (party) party.cashback += amount
      // Counted for the member as well as for the party: books.ts compares this sum with what the
      // service says has been used.
      now.spent += amount
    }
  },

  /** Everybody pays an equal part: the bill is divided first, and then a part is charged each time. */
  async payPart(scene) {
    const there = someParty(scene)
    if (!there || there.party.cashback) return
    const { ask, house, upTo } = scene
    const bill = await billOf(scene, there.table.id)
    if (!bill.pendiente || !bill.sesion_id) return
    const at = { p_mesa_id: there.table.id, p_sesion_id: bill.sesion_id }
    // The first visit just divides the bill. No money has changed hands, so the witness stays as
    // it was, and a later visit charges the first part.
    if (!bill.division) {
      await ask.call(house.cashier, 'rpc_dividir_cuenta', { ...at, p_partes: 2 + upTo(2) })
      return allAsBefore
    }
    const { id: p_division, partes } = bill.division
    // The first part still pending is next. Its index counts from 0, while the service is told the
    // number from 1.
    const place = partes.findIndex(({ estado }) => estado === 'pendiente')
    const { importe } = partes[place]
    const paid = { ...at, p_division, p_parte: place + 1, p_importe: importe, ...payment(scene) }
    await ask.call(house.cashier, 'rpc_cobrar_parte', paid)
    // The orders that were divided, as the table showed them. Guests may have ordered more since
    // then.
    const { comandas = [] } = (there.table.split_config ?? {}) as { comandas?: string[] }
    return now => {
      const party = now.parties.find(({ name }) => name === there.party.name)
      if (!party) return
      party.parts += importe
      // Until the last part is paid no dish counts as paid. Of three parts, the second has place
      // 1, and 2 < 3 ends it here. The third goes on.
      if (place + 1 < partes.length) return
      const divided = { ...bill, comandas: comandas.map(id => ({ id })) }
      // If nothing of the whole bill is due, it is closed. If something is, but not on the divided
      // orders, just those are paid, and what was ordered later stays owed.
      if (!readBill(now, bill).due) closeBill(now, bill, 'paid')
      else if (!readBill(now, divided).due) payBill(now, divided)
    }
  },

  /** The ticket of a whole bill is corrected: its money goes back, and its food goes on. */
  async takeBack({ ask, house, one }) {
    // Takes tickets of full payments whose seating has no other payment, so that the money of all
    // its orders went through this one ticket.
    const tickets = await house.all<{ id: string; first: string; orders: string[] }>(`
      select ticket_fiscal_id::text as id, comandas_ids[1]::text as first,
        (select jsonb_agg(o.id) from comandas o where sesion_id = p.mesa_sesion_id) as orders
      from pagos p join tickets_fiscales t on t.id = ticket_fiscal_id
      where p.local_id = $here and tipo_pago = 'completo' and p.estado = 'confirmado'
        and not exists (select from pagos other where other.mesa_sesion_id = p.mesa_sesion_id and other.id <> p.id)
      order by p.creado_el`)
    if (!tickets.length) return
    const { id, first, orders } = one(tickets)
    await ask.call(house.cashier, 'rpc_emitir_rectificativa', { p_ticket_original_id: id })
    return now => {
      // Just the bill changes, not where the dish is. A portion not yet served therefore stays
      // open for the kitchen, while a served one is over.
      for (const portion of now.portions)
        if (orders.includes(portion.order ?? '') && portion.bill === 'paid') portion.bill = 'given back'
      // The cashback noted under the first order of the payment goes back to the member. Without
      // any, nothing is taken off.
      now.spent -= now.used[first] ?? 0
    }
  },

  /** The guests have gone, or go now. */
  async free(scene) {
    const { ask, house, shown, one, tell } = scene
    // Any occupied table will do, even one with an empty bill.
    const busy = shown.tables.filter(({ estado }) => estado === 'ocupada')
    if (!busy.length) return
    const table = one(busy)
    tell(`table ${table.numero_mesa}`)
    const bill = await billOf(scene, table.id)
    await ask.call(one([house.waiter, house.cashier]), 'rpc_liberar_mesa', {
      p_mesa_id: table.id,
      p_modo: 'cancelar',
      p_comandas: idsOf(bill),
      p_sesion_id: bill.sesion_id,
    })
    // Unpaid dishes end as let go and not as paid, which keeps this apart from a charge.
    return now => closeBill(now, bill, 'let go')
  },

  async cancel(scene) {
    const there = someParty(scene)
    if (!there) return
    const { ask, house } = scene
    const bill = await billOf(scene, there.table.id)
    // The orders are named one by one, as on the bill just read. An empty bill is not skipped
    // here, unlike in charge().
    const cancelled = { p_mesa_id: there.table.id, p_sesion_id: bill.sesion_id, p_comandas: idsOf(bill) }
    await ask.call(house.cashier, 'rpc_cancelar_mesa', cancelled)
    return now => closeBill(now, bill, 'cancelled')
  },
}
