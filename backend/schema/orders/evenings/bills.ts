/** What becomes of the bills of tables: guests pay all of it or a part, or are let go without. */
import { randomUUID } from 'node:crypto'
import { type BillLine, billLines, linesToPay } from '../../../../domain/orders/bill-lines.ts'
import { priceOfLines } from '../../../../domain/orders/diner-bill.ts'
import type { TableBill } from '../../../../domain/orders/table-bill.ts'
import { type Moments, type Scene, someParty, unitsOf } from './scene.ts'
import { cancel, type Portion, partyOf, type Witness } from './witness.ts'

/** The bill is closed: what was owed is paid, or is forgotten with all that nobody has sent. */
function closeBill(witness: Witness, { mesa_id, sesion_id, comandas }: TableBill, how: 'paid' | 'cancelled') {
  const payer = partyOf(witness, sesion_id, mesa_id)
  const party = witness.parties.find(({ name }) => name === payer)
  // they have just moved
  if (party && party.table !== mesa_id) return
  const isOnIt = ({ whose, order }: Portion) =>
    whose === payer && (order === undefined || comandas.some(({ id }) => id === order))
  if (how === 'paid')
    for (const portion of witness.portions)
      if (isOnIt(portion) && portion.at !== 'unsent' && portion.bill === 'owed') portion.bill = 'paid'
  cancel(witness, portion => isOnIt(portion) && portion.bill === 'owed')
  if (party && how === 'cancelled') party.isGone = true
}

const billOf = ({ ask, house }: Scene, table: string) =>
  ask.call(house.waiter, 'rpc_cuenta_mesa', { p_mesa_id: table }) as Promise<TableBill>

const idsOf = ({ comandas }: TableBill) => comandas.map(({ id }) => id)

const owedOn = ({ comandas }: TableBill) =>
  billLines(comandas).filter(({ kind, paid }) => kind !== 'discount' && !paid)

export const payment = ({ one, shown }: Scene) => ({
  p_metodo_pago: one(['Efectivo', 'Tarjeta']),
  p_idempotency_key: randomUUID(),
  // handsets have no till
  p_terminal: one([...shown.tills.map(({ terminal_id }) => terminal_id), null]),
})

/** These units were paid on their own, set menus as a whole. */
export function payLines(witness: Witness, picked: BillLine[]) {
  for (const { comanda_id, line, unidades } of linesToPay(picked))
    for (const portion of unitsOf(witness, comanda_id, line, unidades)) portion.bill = 'paid'
}

export const bills: Moments = {
  /** The guests may stay and finish what they have paid. */
  async charge(scene) {
    const there = someParty(scene)
    if (!there) return
    const { ask, house, one } = scene
    const bill = await billOf(scene, there.table.id)
    if (!bill.comandas.length) return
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
    const picked = owedOn(bill).filter(() => often(0.5))
    if (!picked.length) return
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
      if (liberada) closeBill(now, bill, 'paid')
    }
  },

  /** The guests have gone, or go now. */
  async free(scene) {
    const { ask, house, shown, one, tell } = scene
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
    return now => closeBill(now, bill, 'cancelled')
  },

  async cancel(scene) {
    const there = someParty(scene)
    if (!there) return
    const { ask, house } = scene
    const bill = await billOf(scene, there.table.id)
    const cancelled = { p_mesa_id: there.table.id, p_sesion_id: bill.sesion_id, p_comandas: idsOf(bill) }
    await ask.call(house.cashier, 'rpc_cancelar_mesa', cancelled)
    return now => closeBill(now, bill, 'cancelled')
  },
}
