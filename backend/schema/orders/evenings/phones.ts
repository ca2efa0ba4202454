/** What guests do with their phones. */
import type { TableNow } from '../../../../domain/diners.ts'
import type { TableBill } from '../../../../domain/orders/table-bill.ts'
import { allAsBefore, type Moments, type Scene, someParty } from './scene.ts'
import { owedBy, type Portion, partyAt, type Sight, want } from './witness.ts'

/** Somebody at a table takes out the phone, and says who it is where the page does not know. */
export async function somePhone(scene: Scene) {
  const there = someParty(scene)
  if (!there) return
  const { ask, house, one } = scene
  const phone = one(there.party.phones)
  const caller = house.scanned(there.table.id)
  const look = () => ask.call(caller, 'rpc_mi_mesa', { p_device_id: phone }) as Promise<TableNow>
  const before = await look()
  if (!before.yo)
    await ask.call(caller, 'rpc_unirse_mesa', { p_nombre: phone.split(' ').at(-1) ?? '', p_device_id: phone })
  const { sesion, yo } = before.yo ? before : await look()
  // the table may have been freed this very moment
  return sesion ? { ...there, phone, caller, seating: sesion.id, diner: yo } : undefined
}

const sent =
  (party: string, isMeant = (_phone?: string) => true): Sight =>
  ({ portions }) => {
    const meant = portions.filter(
      ({ whose, at, phone }) => whose === party && at === 'unsent' && isMeant(phone),
    )
    // of a set menu the later courses wait
    const isFirst = ({ menu, course }: Portion) =>
      !menu || meant.every(other => other.menu !== menu || other.course >= course)
    const places = meant.map(one =>
      one.dish === 'Para más tarde' ? 'unchosen' : isFirst(one) ? 'en_cocina' : 'en_espera',
    )
    meant.forEach((portion, place) => {
      portion.at = places[place]
    })
  }

export const phones: Moments = {
  async scan(scene) {
    const there = await somePhone(scene)
    return there && allAsBefore
  },

  async choose(scene) {
    const there = await somePhone(scene)
    if (!there) return
    const { ask, house, one, upTo } = scene
    const { id, nombre, course } = one(house.dishes)
    const units = 1 + upTo(2)
    await ask.addToCart(there.caller, { device_id: there.phone, producto_id: id, cantidad: units })
    return now => {
      // what is chosen at the table that they are just leaving is chosen again at the other one
      if (partyAt(now, there.table.id)?.name === there.party.name)
        want(now, [{ dish: nombre, course, units, at: 'unsent' }], there.party.name, { phone: there.phone })
    }
  },

  async sendTogether(scene) {
    const there = await somePhone(scene)
    if (!there) return
    const asked = { p_mesa_id: there.table.id, p_sesion_id: there.seating }
    const answer = await scene.ask.call(there.caller, 'confirmar_pedido_grupal', asked)
    return answer === 'OK' ? sent(there.party.name) : undefined
  },

  async sendOwn(scene) {
    const there = await somePhone(scene)
    if (!there) return
    const { table, seating, diner, phone, caller, party } = there
    const asked = { p_mesa_id: table.id, p_sesion_id: seating, p_comensal_id: diner, p_device_id: phone }
    const answer = await scene.ask.call(caller, 'confirmar_pedido_individual', asked)
    return answer === 'OK' ? sent(party.name, whose => whose === phone) : undefined
  },

  async payAll(scene) {
    const there = await somePhone(scene)
    if (!there) return
    const { ask } = scene
    const asked = { p_mesa_id: there.table.id }
    const { pendiente } = (await ask.call(there.caller, 'rpc_cuenta_mesa', asked)) as TableBill
    if (!pendiente) return
    await ask.payByPhone(there.caller, { device_id: there.phone, mode: 'all', amount: pendiente })
    return witness => {
      for (const portion of owedBy(witness, there.party.name)) portion.bill = 'paid'
    }
  },
}
