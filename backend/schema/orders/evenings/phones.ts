/** What guests do with their phones. */
import { randomUUID } from 'node:crypto'
import type { TableNow } from '../../../../domain/diners.ts'
import type { TableBill } from '../../../../domain/orders/table-bill.ts'
import { type Moment, type Scene, someParty } from './scene.ts'
import { owedBy, type Sight } from './witness.ts'

/** Somebody at a table takes out the phone, and says who it is where the page does not know. */
async function somePhone(scene: Scene) {
  const there = someParty(scene)
  if (!there) return
  const { house, one } = scene
  const phone = one(there.party.phones)
  const caller = house.scanned(there.table.id)
  const look = () => house.call<TableNow>(caller, 'rpc_mi_mesa', { p_device_id: phone })
  const before = await look()
  if (!before.yo)
    await house.call(caller, 'rpc_unirse_mesa', { p_nombre: phone.split(' ').at(-1), p_device_id: phone })
  const { sesion, yo } = before.yo ? before : await look()
  // the table may have been freed this very moment
  return sesion ? { ...there, phone, caller, seating: sesion.id, diner: yo } : undefined
}

const sent =
  (party: string, isMeant = (_phone?: string) => true): Sight =>
  ({ portions }) => {
    for (const portion of portions)
      if (portion.whose === party && portion.at === 'unsent' && isMeant(portion.phone))
        portion.at = 'en_cocina'
  }

export const phones: Record<string, Moment> = {
  async scan(scene) {
    const there = await somePhone(scene)
    return there && (() => {})
  },

  async choose(scene) {
    const there = await somePhone(scene)
    if (!there) return
    const { house, one, upTo } = scene
    const { id, nombre } = one(house.products)
    const units = 1 + upTo(2)
    const chosen = { id: randomUUID(), device_id: there.phone, producto_id: id, opciones: [], nota: '' }
    await house.addToCart({ ...chosen, cantidad: units }, there.caller)
    return ({ portions, parties }) => {
      // at the table that they are just leaving
      if (!parties.some(({ name, table }) => name === there.party.name && table === there.table.id)) return
      for (let unit = 0; unit < units; unit++)
        portions.push({
          dish: nombre,
          course: 1,
          whose: there.party.name,
          phone: there.phone,
          at: 'unsent',
          bill: 'owed',
        })
    }
  },

  async sendTogether(scene) {
    const there = await somePhone(scene)
    if (!there) return
    const asked = { p_mesa_id: there.table.id, p_sesion_id: there.seating }
    const answer = await scene.house.call(there.caller, 'confirmar_pedido_grupal', asked)
    return answer === 'OK' ? sent(there.party.name) : undefined
  },

  async sendOwn(scene) {
    const there = await somePhone(scene)
    if (!there) return
    const { table, seating, diner, phone, caller, party } = there
    const asked = { p_mesa_id: table.id, p_sesion_id: seating, p_comensal_id: diner, p_device_id: phone }
    const answer = await scene.house.call(caller, 'confirmar_pedido_individual', asked)
    return answer === 'OK' ? sent(party.name, whose => whose === phone) : undefined
  },

  async payAll(scene) {
    const there = await somePhone(scene)
    if (!there) return
    const { house } = scene
    const { pendiente } = await house.call<TableBill>(there.caller, 'rpc_cuenta_mesa', {
      p_mesa_id: there.table.id,
    })
    if (!pendiente) return
    await house.payByPhone({ device_id: there.phone, mode: 'all', amount: pendiente }, there.caller)
    return witness => {
      for (const portion of owedBy(witness, there.party.name)) portion.bill = 'paid'
    }
  },
}
