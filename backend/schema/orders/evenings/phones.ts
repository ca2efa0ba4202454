/** What guests do with their phones. */
import type { TableNow } from '../../../../domain/diners.ts'
import type { TableBill } from '../../../../domain/orders/table-bill.ts'
import type { Caller } from '../../../server/database/index.ts'
import { allAsBefore, type Moment, type Moments, type Scene, scan, someParty } from './scene.ts'
import { loseEndedCarts, type Portion, partyAt, payBill, type Sight, want } from './witness.ts'

interface Phone extends NonNullable<ReturnType<typeof someParty>> {
  phone: string
  caller: Caller
  seating: string
  diner: string
}

/** Somebody at a table takes out the phone. Where the page does not know whose it is yet, that is told first, and no more. */
export const withPhone =
  (moment: (there: Phone, scene: Scene) => Promise<Sight | undefined>): Moment =>
  async scene => {
    const there = someParty(scene)
    if (!there) return
    const { ask, house, one } = scene
    const phone = one(there.party.phones)
    const caller = house.scanned(there.table.id)
    const { yo, sesion } = (await ask.call(caller, 'rpc_mi_mesa', { p_device_id: phone })) as TableNow
    if (yo && sesion) return moment({ ...there, phone, caller, seating: sesion.id, diner: yo }, scene)
    await scan(scene, there.table.id, phone)
    // once a bill is paid, a friend who scans the code begins another one
    return loseEndedCarts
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
  scan: withPhone(async () => allAsBefore),

  choose: withPhone(async (there, { ask, house, one, upTo }) => {
    const { id, nombre, course } = one(house.dishes)
    const units = 1 + upTo(2)
    await ask.addToCart(there.caller, { device_id: there.phone, producto_id: id, cantidad: units })
    return now => {
      // what is chosen at the table that they are just leaving is chosen again at the other one
      if (partyAt(now, there.table.id)?.name === there.party.name)
        want(now, [{ dish: nombre, course, units, at: 'unsent' }], there.party.name, { phone: there.phone })
    }
  }),

  sendTogether: withPhone(async (there, { house, ask }) => {
    await house.all(`update comensales set listo = true where sesion_id = '${there.seating}'`)
    const asked = { p_mesa_id: there.table.id, p_sesion_id: there.seating, p_device_id: there.phone }
    const answer = await ask.call(there.caller, 'confirmar_pedido_grupal', asked)
    return answer === 'OK' ? sent(there.party.name) : undefined
  }),

  sendOwn: withPhone(async ({ table, seating, diner, phone, caller, party }, { ask }) => {
    const asked = { p_mesa_id: table.id, p_sesion_id: seating, p_comensal_id: diner, p_device_id: phone }
    const answer = await ask.call(caller, 'confirmar_pedido_individual', asked)
    return answer === 'OK' ? sent(party.name, whose => whose === phone) : undefined
  }),

  payAll: withPhone(async (there, { ask }) => {
    const asked = { p_mesa_id: there.table.id }
    const bill = (await ask.call(there.caller, 'rpc_cuenta_mesa', asked)) as TableBill
    if (!bill.pendiente) return
    await ask.payByPhone(there.caller, { device_id: there.phone, mode: 'all', amount: bill.pendiente })
    return witness => payBill(witness, bill)
  }),
}
