/**
 * The phones of a full dining room, in a process of their own. Each has the diners' page open, and reads and listens as that
 * page does; their guests sit down, choose, order, divide the bill and pay it, and others take their place.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import { WebSocket } from 'ws'
import { openChannels } from '../../apps/shared/backend/channel.ts'
import { oneAtATime } from '../../apps/shared/one-at-a-time.ts'
import { dice } from '../../backend/demo/dice.ts'
import type { AnswerOf, BodyOf, HttpFunctionName } from '../../domain/http-functions/index.ts'
import type { TableBill } from '../../domain/orders/table-bill.ts'

/** What the phones are told. They answer when all are there, and when they have measured. */
export type Told =
  | { url: string; nobody: string; tables: Table[]; phones: number; menu: string[]; dishes: string[] }
  /** For so many seconds they count what happens. */
  | { measure: number }

export interface Table {
  id: string
  token: string
}

/** Times in milliseconds. */
export interface Measured {
  /** How long one look at the table took. */
  looks: number[]
  /** From a dish that is added on one phone until its neighbour shows it. */
  dishes: number[]
  /**
   * Payments whose confirmation came back as 'pagado', each a part of a bill or a whole one.
   */
  paid: number
  /** Requests that the service did not take because there were too many. */
  refused: number
}

/** What a phone sees of its table, as far as it is needed here. */
interface TableNow {
  /**
   * Goes back as `p_marca` with the next look. When a look answers null, `phone.now` keeps the
   * table as it was last seen.
   */
  marca: string
  sesion: { id: string } | null
  yo: string | null
  carrito: { id: string }[]
  cuenta: TableBill | null
}

/** At one table somebody does something this often. */
const between = 7000

/**
 * In Node an 'error' event without a listener is thrown and would end the process with all its
 * phones; here a failed connection ends only itself.
 */
class Line extends WebSocket {
  constructor(url: URL) {
    super(url)
    this.on('error', () => {})
  }
}
// This runs before the first message can open a phone, so code that takes the global `WebSocket`
// to connect gets a `Line`.
Object.assign(globalThis, { WebSocket: Line })
const roll = dice(23)
/**
 * When a dish was added, under the dish's id and the device that has yet to show it. With three
 * phones at a table one dish makes two entries, and each is removed by the look that finds it.
 */
const added = new Map<string, number>()
/**
 * All phones write into whichever object stands here, so each measurement starts by putting a new
 * one in place.
 */
let measured: Measured = { looks: [], dishes: [], paid: 0, refused: 0 }
let service: Exclude<Told, { measure: number }>

/**
 * Null stands for a refusal as well as for an empty answer, so callers cannot tell them apart. A
 * body makes it a POST unless a method is given.
 */
async function ask(path: string, tableToken: string, body?: object, method = body ? 'POST' : 'GET') {
  const answer = await fetch(service.url + path, {
    method,
    headers: {
      'content-type': 'application/json',
      authorization: `Bearer ${service.nobody}`,
      'x-table-token': tableToken,
    },
    body: body && JSON.stringify(body),
  })
  if (answer.status === 429) measured.refused++
  // The text is read even after a refusal, because an unread body can keep its connection from
  // being used again.
  const text = await answer.text()
  return answer.ok && text ? JSON.parse(text) : null
}

function openPhone({ id, token }: Table) {
  const device = randomUUID()
  const call = (name: string, given: object) => ask(`/rest/rpc/${name}`, token, given)
  const phone = {
    now: null as TableNow | null,
    call,
    function: <Name extends HttpFunctionName>(
      name: Name,
      given: Omit<BodyOf<Name>, 'device_id'>,
    ): Promise<AnswerOf<Name> | null> => ask(`/functions/${name}`, token, { device_id: device, ...given }),
    device,
    look: oneAtATime(async () => {
      const from = performance.now()
      const now: TableNow | null = await call('rpc_mi_mesa', {
        p_device_id: device,
        p_marca: phone.now?.marca,
      })
      // Looks that answer null count too: they also cost the service a request.
      measured.looks.push(performance.now() - from)
      if (!now) return
      phone.now = now
      followDiners(now.sesion?.id)
      // The neighbour's clock stops here. A dish added at 1000 and found in the cart at 1140 gives
      // 140 ms; deleting the entry keeps later looks, which still see the dish, from counting it
      // again.
      for (const line of now.carrito) {
        const at = added.get(`${line.id} ${device}`)
        if (at) measured.dishes.push(performance.now() - at)
        added.delete(`${line.id} ${device}`)
      }
      // Presence is announced only when the diner changes. `shown` also takes null, so somebody
      // who leaves and sits down again is announced anew.
      if (now.yo && now.yo !== shown) people.track({ id: now.yo, nombre: 'Ana' })
      shown = now.yo
    }),
  }
  let shown: string | null = null
  let soon: NodeJS.Timeout
  // Each change starts the wait again, so a burst becomes one look: changes at 0, 50 and 100 ms
  // lead to a look at 180. These 80 ms are part of the time that a dish takes to reach a
  // neighbour.
  const hear = () => {
    clearTimeout(soon)
    soon = setTimeout(phone.look, 80)
  }
  const auth = { accessToken: async () => service.nobody, renew: async () => ({ data: null, error: null }) }
  const settings = { backendUrl: service.url, backendAnonKey: service.nobody }
  const channels = openChannels({ settings, auth, tableToken: token })
  channels
    .channel('table')
    .onChange({ table: 'mesas', filter: `id=eq.${id}` }, hear)
    .onChange({ table: 'carrito_compartido', filter: `mesa_id=eq.${id}` }, hear)
    .onChange({ table: 'comandas', filter: `mesa_id=eq.${id}` }, hear)
    .join(status => status === 'SUBSCRIBED' && hear())
  // Never joined: it gives `followDiners` something to compare with and to leave the first time.
  // Each look calls that function, and as long as the seating is the same its channel stays.
  let diners = channels.channel('')
  function followDiners(seating = '') {
    if (diners.name === seating) return
    diners.leave()
    diners = channels.channel(seating)
    if (seating)
      diners
        .onChange({ table: 'comensales', filter: `sesion_id=eq.${seating}` }, hear)
        .join(status => status === 'SUBSCRIBED' && hear())
  }
  channels
    .channel('menus')
    .onChange({ table: 'menus' }, () => {})
    .onChange({ table: 'productos' }, () => {})
    .join()
  const people = channels
    .channel(`mesa_presencia:${id}`)
    .onPresence(() => {})
    .join()
  // A look every ten seconds, whether or not a change was heard. The random start, up to ten
  // seconds, keeps the phones from asking all at once.
  setTimeout(() => setInterval(phone.look, 10_000), 10_000 * Math.random())
  return phone
}

type Phone = ReturnType<typeof openPhone>

async function addDish(phone: Phone, phones: Phone[]) {
  const id = randomUUID()
  // Noted before the request leaves, since a neighbour may show the dish before the answer is back
  // here.
  for (const other of phones) if (other !== phone) added.set(`${id} ${other.device}`, performance.now())
  const producto_id = service.dishes[roll(service.dishes.length)]
  const stored = await phone.function('add-to-cart', {
    id,
    producto_id,
    opciones: [],
    nota: '',
    cantidad: 1,
  })
  // A dish that was not stored will never be shown, and its entries would stay in the map for
  // good.
  if (!stored) for (const other of phones) added.delete(`${id} ${other.device}`)
}

async function pay(phone: Phone, token: string) {
  // The bill must be fresh: the others at the table may have paid their parts since the last look.
  await phone.look()
  const bill = phone.now?.cuenta
  // Gives -1 without a division or without a pending part, and then all that is pending is paid.
  // Parts are counted from 1 in the request: with the first paid and the second pending, the index
  // is 1 and `part` is 2.
  const part = bill?.division?.partes.findIndex(({ estado }) => estado === 'pendiente') ?? -1
  if (!bill) return
  const wanted =
    bill.division && part >= 0
      ? {
          mode: 'part' as const,
          division: bill.division.id,
          part: part + 1,
          amount: bill.division.partes[part].importe,
        }
      : { mode: 'all' as const, amount: bill.pendiente }
  const opened = await phone.function('create-table-payment', {
    id: randomUUID(),
    return_url: `${service.url}/customer-app/`,
    ...wanted,
  })
  if (!opened || opened.paid) return
  // The method is named because without a body it would be a GET. The card payment has to be made
  // before it can be confirmed.
  await ask(`/tarjeta/pagos/${opened.session_id}`, token, undefined, 'PUT')
  const checked = await phone.function('confirm-table-payment', { session_id: opened.session_id })
  if (checked?.estado === 'pagado') measured.paid++
}

/** What happens at a table, again and again. */
async function serve(table: Table, phones: Phone[]) {
  // Between 0 and 14 seconds, 7 on average.
  const moment = () => pause(2 * between * Math.random())
  // some are further than others when it begins
  let done = roll(9)
  await pause(between * Math.random())
  for (;;) {
    for (const phone of phones) {
      // Only guests who start from nothing read the menu. A table that begins with `done` at 6
      // skips it, adds three dishes and orders; from the next round on it starts at 0.
      if (!done) await Promise.all(service.menu.map(path => ask(path, table.token)))
      await phone.call('rpc_unirse_mesa', { p_nombre: 'Ana', p_device_id: phone.device })
      if (!done) await moment()
    }
    // The phones take turns: with four of them, the first adds dishes 0, 4 and 8.
    for (; done < 9; done++) {
      await addDish(phones[done % phones.length], phones)
      await moment()
    }
    done = 0
    for (const phone of phones)
      await phone.call('rpc_marcar_listo', { p_device_id: phone.device, p_listo: true })
    const [{ device: p_device_id, now }] = phones
    const cart = { p_mesa_id: table.id, p_sesion_id: now?.sesion?.id, p_device_id }
    await phones[0].call('confirmar_pedido_grupal', cart)
    await moment()
    const division = { p_device_id: phones[0].device, p_partes: phones.length }
    await phones[0].call('rpc_dividir_entre_comensales', division)
    // One after another, so that each phone finds the next pending part and no two go for the same
    // one.
    for (const phone of phones) {
      await moment()
      await pay(phone, table.token)
    }
  }
}

process.on('message', async (told: Told) => {
  if ('measure' in told) {
    // Replaced, not emptied: what happened before does not count. The same object is sent when the
    // time is over.
    measured = { looks: [], dishes: [], paid: 0, refused: 0 }
    await pause(told.measure * 1000)
    process.send?.(measured)
    return
  }
  service = told
  for (const table of told.tables) {
    const phones = Array.from({ length: told.phones }, () => openPhone(table))
    await Promise.all(phones.map(phone => phone.look()))
    // Not awaited, because it never returns; the tables go on between measurements too.
    void serve(table, phones)
  }
  process.send?.('open')
})
// Sockets and timers would keep the process alive after its parent has let go.
process.once('disconnect', () => process.exit())
