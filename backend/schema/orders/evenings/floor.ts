/** What happens at the tables: guests come and go, and waiters take their orders. */
import type { TableNow } from '../../../../domain/diners.ts'
import type { OrderLine } from '../../../../domain/orders/order-line.ts'
import type { House, Shown } from './house.ts'
import {
  allAsBefore,
  billOf,
  isOfThoseBefore,
  type Moments,
  type Scene,
  scan,
  seatingOf,
  someParty,
} from './scene.ts'
import { join, loseEndedCarts, owedBy, partyAt, type Wish, type Witness, want } from './witness.ts'

/** New guests are led to a table that is clean: nobody sits there, and nothing is owed. */
const isClean = (witness: Witness, { id, estado, sesion_actual_id }: Shown['tables'][number]) =>
  !partyAt(witness, id) &&
  (estado === 'libre' || !owedBy(witness, witness.seatings[sesion_actual_id ?? ''] ?? 'nobody').length)

export const guests: Moments = {
  /** Where those before have left without a word, the new ones scan the code, or the waiter frees the table for them. */
  async sitDown(scene) {
    const { witness, shown, one, often, upTo, ask, house } = scene
    const clean = shown.tables.filter(table => isClean(witness, table))
    if (!clean.length) return
    const { id: table, estado, sesion_actual_id: p_sesion_id } = one(clean)
    const phones = ['Ana', 'Luis'].map(name => `phone ${upTo(1e9)} of ${name}`)
    if (estado === 'ocupada') {
      const asked = { p_device_id: phones[0] }
      const { sesion } = (await ask.call(house.scanned(table), 'rpc_mi_mesa', asked)) as TableNow
      const freeing = { p_mesa_id: table, p_modo: 'estricto', p_sesion_id }
      const bill = await billOf(scene, table)
      // nobody may know that they are others, until they order
      const isUnseen =
        !sesion && bill.esperan && bill.por_llegar.every(({ que }) => que !== 'sin_enviar') && often(0.5)
      if (!isUnseen)
        await (sesion || often(0.5)
          ? ask.call(house.waiter, 'rpc_liberar_mesa', freeing)
          : scan(scene, table, phones[0]))
    }
    return (now, shown) => {
      if (partyAt(now, table)) return
      now.parties.push({ name: `guests ${++now.came}`, table, isGone: false, phones, cashback: 0, parts: 0 })
      loseEndedCarts(now, shown)
    }
  },

  /** Whoever owes nothing may leave without a word. */
  async leave(scene) {
    const there = someParty(scene)
    if (!there || owedBy(scene.witness, there.party.name).length) return
    const phones = there.party.phones.map(phone => `'${phone}'`)
    await scene.house.all(`update comensales set ultima_conexion = now() - interval '1 minute'
      where local_id = $here and device_id in (${phones})`)
    return ({ parties }) => {
      const party = parties.find(({ name }) => name === there.party.name)
      if (party) party.isGone = true
    }
  },
}

// ---------------------------------------------------------------- orders

/**
 * One to three dishes, each on one line as pages write it. With courses the later ones wait until somebody lets them start; drinks
 * never do.
 */
export function someDishes({ house, one, upTo }: Scene, isByCourse = false): Wish[] {
  const dishes = new Set(Array.from({ length: 1 + upTo(3) }, () => one(house.dishes)))
  return [...dishes].map(({ nombre, course }) => ({
    dish: nombre,
    course,
    units: 1 + upTo(3),
    at: isByCourse && [2, 5].includes(course) ? 'en_espera' : 'en_cocina',
  }))
}

/** As the pages write them. */
export const linesOf = ({ dishes }: House, wishes: Wish[]): OrderLine[] =>
  wishes.map(({ dish, course, units, at }) => {
    const product = dishes.find(({ nombre }) => nombre === dish)
    return {
      producto_id: product?.id,
      nombre: dish,
      cantidad: units,
      precio_unitario: 5,
      categoria_id: product?.categoria_id,
      pase: course,
      notas: '',
      estado_item: at === 'en_espera' ? at : 'en_cocina',
      creado_el: new Date().toISOString(),
    }
  })

export const waiters: Moments = {
  async openTable(scene) {
    const there = someParty(scene)
    if (!there) return
    const { ask, house, upTo } = scene
    const given = { p_local_id: house.restaurant, p_pax: 1 + upTo(4), p_sesion_id: seatingOf(scene, there) }
    const opened = { p_mesa_id: there.table.id, ...given }
    await ask.call(house.waiter, 'rpc_abrir_mesa', opened)
    return allAsBefore
  },

  async takeOrder(scene) {
    const there = someParty(scene)
    // while every till is closed the handset sends nothing
    if (!there || !scene.shown.tills.length) return
    const { ask, house, one, often } = scene
    const wishes = someDishes(scene, often(0.5))
    const sender = one([house.waiter, house.cashier])
    await ask.send(sender, there.table.id, seatingOf(scene, there), linesOf(house, wishes))
    // whoever has just left them has left the order to nobody
    return now => want(now, wishes, partyAt(now, there.table.id)?.name ?? 'nobody')
  },

  async moveOrJoin(scene) {
    const there = someParty(scene)
    if (!there) return
    const { ask, house, shown, witness, one } = scene
    const target = one(shown.tables)
    const others = partyAt(witness, target.id)
    const isJoin = target.estado === 'ocupada'
    // those before seem to sit there
    if (isOfThoseBefore(witness, there.table)) return
    // on the map other guests seem to sit there
    if (isJoin !== (others !== undefined) || others === there.party) return
    if (others && witness.seatings[target.sesion_actual_id ?? ''] !== others.name) return
    await ask.call(house.waiter, 'rpc_cambiar_mesa', {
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
