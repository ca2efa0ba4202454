/** What happens at the tables: guests come and go, and waiters serve them. */
import { randomUUID } from 'node:crypto'
import type { OrderLine } from '../../../../domain/orders/order-line.ts'
import type { TableBill } from '../../../../domain/orders/table-bill.ts'
import type { Scene } from './scene.ts'
import { type Moment, someParty } from './scene.ts'
import { forget, join, owedBy, type Portion, partyAt, partyOf, type Witness } from './witness.ts'

/** Hosts lead new guests to a table that is clean: nobody sits there, and nothing is owed. */
const isClean = (witness: Witness, table: Scene['shown']['tables'][number]) =>
  !partyAt(witness, table.id) &&
  (table.estado === 'libre' || !owedBy(witness, witness.seatings[table.sesion_actual_id ?? '']).length)

const bill = ({ house }: Scene, table: string) =>
  house.call<TableBill>(house.waiter, 'rpc_cuenta_mesa', { p_mesa_id: table })

/** The bill is closed: what is owed was paid, or is forgotten with what nobody has sent. */
function closeBill(witness: Witness, { mesa_id, sesion_id, comandas }: TableBill, how: 'paid' | 'cancelled') {
  const payer = partyOf(witness, sesion_id, mesa_id)
  const party = witness.parties.find(({ name }) => name === payer)
  // they have just moved
  if (party && party.table !== mesa_id) return
  const isOnIt = ({ whose, order }: Portion) =>
    whose === payer && (order === undefined || comandas.some(({ id }) => id === order))
  if (how === 'paid')
    for (const portion of witness.portions)
      if (isOnIt(portion) && portion.at !== 'unsent') portion.bill = 'paid'
  forget(witness, portion => isOnIt(portion) && portion.bill === 'owed')
  if (party && how === 'cancelled') party.isGone = true
}

export const guests: Record<string, Moment> = {
  async sitDown({ witness, shown, one }) {
    const clean = shown.tables.filter(table => isClean(witness, table))
    if (!clean.length) return
    const table = one(clean).id
    return now => {
      if (partyAt(now, table)) return
      const name = `guests ${++now.came}`
      now.parties.push({ name, table, isGone: false, phones: [`${name}, Ana`, `${name}, Luis`] })
    }
  },

  /** Whoever owes nothing may leave without a word. */
  async leave(scene) {
    const there = someParty(scene)
    if (!there || owedBy(scene.witness, there.party.name).length) return
    return ({ parties }) => {
      const party = parties.find(({ name }) => name === there.party.name)
      if (party) party.isGone = true
    }
  },
}

/** Drinks come at once; of the dishes the later courses wait, where the waiter says so. */
function picked({ house, often, one, upTo }: Scene): OrderLine[] {
  const byCourse = often(0.5)
  const courses: Record<string, number> = { Sopa: 1, Arroz: 2, Flan: 5, Caña: 4 }
  return Array.from({ length: 1 + upTo(3) }, () => one(house.products)).map(({ id, nombre, ...product }) => ({
    producto_id: id,
    nombre,
    cantidad: 1 + upTo(3),
    precio_unitario: product.precio_base,
    categoria_id: product.categoria_id,
    pase: courses[nombre],
    notas: '',
    estado_item: byCourse && [2, 5].includes(courses[nombre]) ? 'en_espera' : 'en_cocina',
    creado_el: new Date().toISOString(),
  }))
}

export const waiters: Record<string, Moment> = {
  async openTable(scene) {
    const there = someParty(scene)
    if (!there) return
    const { house, upTo } = scene
    await house.call(house.waiter, 'rpc_abrir_mesa', {
      p_mesa_id: there.table.id,
      p_local_id: house.restaurant,
      p_pax: 1 + upTo(4),
    })
    return () => {}
  },

  async takeOrder(scene) {
    const there = someParty(scene)
    if (!there) return
    const { house, one } = scene
    const lines = picked(scene)
    await house.send(one([house.waiter, house.cashier]), there.table.id, lines, randomUUID())
    return ({ portions, parties }) => {
      const isThere = parties.some(
        ({ name, table, isGone }) => name === there.party.name && table === there.table.id && !isGone,
      )
      for (const { nombre, cantidad, pase, estado_item } of lines)
        for (let unit = 0; unit < (cantidad ?? 1); unit++)
          portions.push({
            dish: nombre,
            course: pase ?? 0,
            whose: isThere ? there.party.name : 'nobody',
            at: estado_item === 'en_espera' ? 'en_espera' : 'en_cocina',
            bill: 'owed',
          })
    }
  },

  /** The guests may stay and finish what they have paid. */
  async charge(scene) {
    const there = someParty(scene)
    if (!there) return
    const { house, one } = scene
    const shown = await bill(scene, there.table.id)
    const { sesion_id, comandas, pendiente } = shown
    if (!comandas.length) return
    await house.call(one([house.waiter, house.cashier]), 'rpc_cobrar_mesa', {
      p_mesa_id: there.table.id,
      p_sesion_id: sesion_id,
      p_comandas: `{${comandas.map(({ id }) => id)}}`,
      p_importe: pendiente,
      p_metodo_pago: one(['Efectivo', 'Tarjeta']),
      p_idempotency_key: randomUUID(),
    })
    return now => closeBill(now, shown, 'paid')
  },

  /** The guests have gone, or go now. */
  async free(scene) {
    const { house, shown, one } = scene
    const busy = shown.tables.filter(({ estado }) => estado === 'ocupada')
    if (!busy.length) return
    const table = one(busy)
    scene.tell(`table ${table.numero_mesa}`)
    const seen = await bill(scene, table.id)
    const { comandas, sesion_id } = seen
    await house.call(house.waiter, 'rpc_liberar_mesa', {
      p_mesa_id: table.id,
      p_modo: 'cancelar',
      p_comandas: `{${comandas.map(({ id }) => id)}}`,
      p_sesion_id: sesion_id,
    })
    return now => closeBill(now, seen, 'cancelled')
  },

  async moveOrJoin(scene) {
    const there = someParty(scene)
    if (!there) return
    const { house, shown, witness, one } = scene
    const target = one(shown.tables)
    const others = partyAt(witness, target.id)
    const isJoin = target.estado === 'ocupada'
    // on the map other guests seem to sit there
    if (isJoin !== (others !== undefined) || others === there.party) return
    if (others && witness.seatings[target.sesion_actual_id ?? ''] !== others.name) return
    await house.call(house.waiter, 'rpc_cambiar_mesa', {
      p_mesa_origen: there.table.id,
      p_mesa_destino: target.id,
      p_juntar: isJoin,
      p_sesion_id: there.table.sesion_actual_id,
    })
    return now => {
      if (others) return join(now, there.party.name, others.name)
      const party = now.parties.find(({ name }) => name === there.party.name)
      if (party) party.table = target.id
    }
  },
}
