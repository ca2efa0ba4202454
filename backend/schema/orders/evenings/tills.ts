/** Tills are opened and closed, one of several or the last one, and tickets are taken back. */
import { randomUUID } from 'node:crypto'
import type { Shown } from './house.ts'
import type { Moments } from './scene.ts'
import { allAsBefore } from './scene.ts'
import { cancel, closeBill, costOf, type Portion, readBill, type Witness } from './witness.ts'

const names = ['Caja 1', 'Caja 2']

const twoHours = 2 * 60 * 60_000

/**
 * The last till is closed. Who is still seated gets what he waits for, and so does who has paid lately to take it along, or has
 * ordered for later. The rest counts as served.
 */
function endService({ portions }: Witness, { orders, tables }: Pick<Shown, 'orders' | 'tables'>) {
  const isAwaited = ({ order: id }: Portion) => {
    const order = orders.find(one => one.id === id)
    if (order?.tipo === 'Mesa')
      return tables.some(({ sesion_actual_id }) => sesion_actual_id === order.sesion_id)
    const since = Date.parse(order?.en_cocina_el ?? order?.creado_el ?? '')
    return (
      (order?.pagado && Date.now() - since < twoHours) ||
      ['abierta', 'pendiente_pago'].includes(order?.estado ?? '')
    )
  }
  for (const portion of portions)
    if (['en_espera', 'en_cocina', 'en_pase'].includes(portion.at) && !isAwaited(portion))
      Object.assign(portion, { at: 'servido', wasAt: portion.at })
}

/** Who stays until after the last closing takes along what nobody has marked. */
export function clearAfter(witness: Witness, { orders, tables, tills }: Shown) {
  if (tills.length) return
  const left = orders.filter(
    ({ tipo, sesion_id }) => tipo === 'Mesa' && !tables.some(table => table.sesion_actual_id === sesion_id),
  )
  const ofThem = witness.portions.filter(({ order }) => left.some(({ id }) => id === order))
  endService({ ...witness, portions: ofThem }, { orders, tables })
}

/** All of an order was taken off. */
function isGone({ portions }: Readonly<Witness>, id: string) {
  const dishes = portions.filter(({ order }) => order === id)
  return dishes.length > 0 && dishes.every(({ at }) => at === 'cancelado')
}

export const tills: Moments = {
  async openTill({ ask, house, shown, one }) {
    const closed = names.filter(name => !shown.tills.some(({ terminal_id }) => terminal_id === name))
    if (!closed.length) return
    await ask.openTill(house.cashier, one(closed))
    return allAsBefore
  },

  async closeTill({ ask, house, shown, witness: before, one, often, tell }) {
    if (!shown.tills.length || often(0.7)) return
    const { id, terminal_id } = one(shown.tills)
    tell(terminal_id)
    const seen = await ask.call(house.cashier, 'rpc_resumen_caja', { p_apertura_id: id })
    const ghosts = seen.pendientes
    const areCancelled = ghosts.mesas.length + ghosts.pedidos.length > 0
    if (areCancelled)
      await ask.call(house.cashier, 'rpc_cancelar_pendientes', { p_apertura_id: id, p_visto: ghosts })
    const { total_ventas: p_ventas, efectivo_teorico: p_efectivo } = await ask.call(
      house.cashier,
      'rpc_resumen_caja',
      { p_apertura_id: id },
    )
    const counted = { p_conteo: {}, p_tarjeta: 0, p_otros: 0, p_ventas, p_efectivo }
    const isClosed = await ask
      .call(house.cashier, 'rpc_cerrar_caja', { p_id: randomUUID(), p_apertura_id: id, ...counted })
      .then(
        () => true,
        () => false,
      )
    return (witness, now) => {
      for (const { id: mesa_id, sesion_id, comandas, importe } of ghosts.mesas) {
        const bill = { mesa_id, sesion_id, comandas: comandas.map(id => ({ id })) }
        const hasGone = (id: string) => isGone(witness, id) && !isGone(before, id)
        // what is no longer as the cashier has seen it stays
        if (readBill(witness, bill).due === importe && !comandas.some(hasGone))
          closeBill(witness, bill, 'let go')
      }
      for (const { id, repartidor, importe } of ghosts.pedidos) {
        const isOwed = ({ order, bill }: Portion) => bill === 'owed' && order === id
        const due = costOf(witness, witness.portions.filter(isOwed))
        if (!repartidor && due === importe) cancel(witness, isOwed)
      }
      if (isClosed && !now.tills.length) endService(witness, now)
    }
  },
}
