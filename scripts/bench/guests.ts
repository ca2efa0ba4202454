/** A full dining room: 50 tables with the diners' page open on every guest's phone, beside ten devices of the staff. */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { WebSocket } from 'ws'
import { openChannels } from '../../apps/shared/backend/channel.ts'
import { oneAtATime } from '../../apps/shared/one-at-a-time.ts'
import { dice } from '../../backend/demo/dice.ts'
import { pins, restaurantId } from '../../backend/demo/restaurant.ts'
import type { Rows } from '../../domain/rows.ts'
import { type Figure, median, quantile } from './figures.ts'
import { openBrowser, recordRequests } from './pages.ts'
import type { Measured, Table, Told } from './phones.ts'
import { fiveDishes, fullHouse } from './restaurant.ts'
import { ask, type Service, signIn, startService } from './service.ts'

/**
 * Measures one service three times: with the staff alone, with three phones at each table and with
 * six. The staff's devices live in this process and stay connected throughout; the phones live in
 * a forked process that is steered by messages and replaced between the rounds. In each round a
 * waiter sends orders while the phones count their own times, and the work of the database is read
 * before and after. The first round is the baseline that is taken off the other two.
 */
const seconds = 40
/** A full house sends an order every half minute; here it sends one a second. */
const between = 1000

/** The service ends before the devices do. */
class Line extends WebSocket {
  constructor(url: URL) {
    super(url)
    // Node throws an 'error' event that nobody listens to, which would end the whole run when a
    // line breaks.
    this.on('error', () => {})
  }
}

export async function measureGuests(): Promise<Figure[]> {
  // Has to come before `openStaff`, whose devices open their lines in this process. The forked
  // phones have globals of their own and do not get this class.
  Object.assign(globalThis, { WebSocket: Line })
  const service = await startService(await fullHouse(), { TRIAL_PRINTERS: '1' })
  const { url } = service
  const staff = await openStaff(url)
  const tables = staff.tables
    .slice(0, 50)
    .map(({ id, qr_code_data }) => ({ id, token: qr_code_data as string }))
  // Goes to another process as a message, so it can hold plain data but no functions.
  const told = {
    url,
    nobody: staff.nobody,
    tables,
    menu: await recordMenu(url, tables[0]),
    dishes: staff.dishes,
  }

  // Runs before any phone is there; the database's share of this round is what the later rounds
  // are compared with.
  const alone = await measure(service, staff)
  const phones = startPhones()
  // 50 tables with 3 phones each make 150, and 6 each make 300 further down. Measuring begins only
  // after the phones have answered.
  await phones.tell({ ...told, phones: 3 })
  const guests = await measure(service, staff, phones)
  phones.stop()
  // all of them behind the address of the restaurant's Wi-Fi
  const crowd = startPhones()
  await crowd.tell({ ...told, phones: 6 })
  const many = await measure(service, staff, crowd)
  crowd.stop()
  await service.stop()

  const ofGuests = guests.phones as Measured
  // The share that phones take is a difference: busy 0.10 of the time with the staff alone and
  // 0.28 with guests gives 100 × (0.28 − 0.10) = 18 %, within the 25 allowed.
  return [
    {
      what: 'Una mirada a la mesa desde un móvil, mediana',
      measured: median(ofGuests.looks),
      most: 50,
      unit: 'ms',
    },
    {
      what: 'Una mirada a la mesa, 99 de 100',
      measured: quantile(ofGuests.looks, 0.99),
      most: 500,
      unit: 'ms',
    },
    {
      what: 'De un plato añadido al móvil de al lado, mediana',
      measured: median(ofGuests.dishes),
      most: 250,
      unit: 'ms',
    },
    {
      what: 'Del envío de un pedido a la cocina sin móviles, mediana',
      measured: median(alone.orders),
      unit: 'ms',
    },
    { what: 'Con 150 móviles, mediana', measured: median(guests.orders), most: 35, unit: 'ms' },
    { what: 'Con 150 móviles, 95 de 100', measured: quantile(guests.orders, 0.95), most: 100, unit: 'ms' },
    {
      what: 'Con 300 móviles en una misma dirección, mediana',
      measured: median(many.orders),
      most: 50,
      unit: 'ms',
    },
    {
      what: 'Peticiones de los 300 móviles rechazadas',
      measured: (many.phones as Measured).refused,
      most: 0,
      unit: '',
    },
    { what: 'Tiempo de la base de datos sin móviles', measured: 100 * alone.busy, unit: '%' },
    {
      what: 'Tiempo de la base de datos que toman 150 móviles',
      measured: 100 * (guests.busy - alone.busy),
      most: 25,
      unit: '%',
    },
    {
      what: 'Tiempo de la base de datos que toman 300 móviles',
      measured: 100 * (many.busy - alone.busy),
      unit: '%',
    },
  ]
}

/** How long orders took to the kitchen meanwhile, and the share of the time in which the database worked. */
async function measure({ databaseSeconds }: Service, staff: Staff, phones?: Phones) {
  // What opening the devices has set off shall be over before anything is counted.
  await pause(5000)
  // Not awaited here, so that the phones count during the same seconds in which the orders are
  // sent. Without phones this is undefined, and so is `phones` in the result.
  const counted = phones?.tell<Measured>({ measure: seconds })
  const [from, before] = [performance.now(), databaseSeconds()]
  const orders = await staff.sendOrders(seconds)
  // Seconds of work against milliseconds on the clock: from 10 to 14.1 s of work within 41,000 ms
  // is 4100 / 41,000 = 0.1.
  const busy = ((databaseSeconds() - before) * 1000) / (performance.now() - from)
  return { orders, busy, phones: await counted }
}

// ---------------------------------------------------------------- the staff

type Staff = Awaited<ReturnType<typeof openStaff>>

/** Six handsets, two tills and two kitchen displays, which read again after each change or every five seconds. */
async function openStaff(url: string) {
  const requests = await recordRequests(url)
  const [waiter, cook, cashier, manager] = await Promise.all(
    [pins.waiter, pins.kitchen, pins.cashier, pins.master].map(pin => signIn(url, pin)),
  )
  const { backendAnonKey: nobody } = JSON.parse(await ask(url, '/settings.json'))
  const tables: Rows['mesas'][] = JSON.parse(await ask(url, '/rest/mesas?numero_mesa=neq.MUR', manager))
  // Only dishes with a fixed price and without modifiers, so that adding one leaves nothing to
  // choose.
  const dishes: Rows['productos'][] = JSON.parse(
    await ask(
      url,
      '/rest/productos?activo=is.true&precio_tipo=eq.fijo&solo_menus=is.false&modificadores_ids=eq.{}',
      waiter,
    ),
  )
  const arrived = new Map<string, number>()
  const filter = `local_id=eq.${restaurantId}`
  // One device. The promise settles once its channel is subscribed, and `openStaff` returns only
  // when all ten are.
  const connect = (token: string, paths: string[], isKitchen = false) => {
    const auth = { accessToken: async () => token, renew: async () => ({ data: null, error: null }) }
    const read = oneAtATime(async () => {
      await pause(250)
      // what is asked of a service that has been stopped ends with the other measurements
      await Promise.all(paths.map(path => ask(url, path, token))).catch(() => {})
    })
    // The only thing that makes handsets and tills read; the kitchen displays read after each
    // change of an order as well.
    setInterval(read, 5000)
    return new Promise<void>(joined =>
      openChannels({ settings: { backendUrl: url, backendAnonKey: nobody }, auth })
        .channel('changes')
        .onChange({ table: 'mesas', filter }, () => {})
        .onChange({ table: 'comandas', filter }, ({ new: { id } }) => {
          // All ten devices share this map, and whichever hears of an order first sets its time.
          // Later news of the same order leaves it as it is.
          if (id && !arrived.has(id)) arrived.set(id, performance.now())
          if (isKitchen) void read()
        })
        .join(status => status === 'SUBSCRIBED' && joined()),
    )
  }
  await Promise.all([
    ...Array.from({ length: 6 }, () => connect(waiter, requests.floor)),
    ...Array.from({ length: 2 }, () => connect(cashier, requests.floor)),
    ...Array.from({ length: 2 }, () => connect(cook, requests.kitchen, true)),
  ])
  const roll = dice(5)

  return {
    nobody,
    tables,
    dishes: dishes.map(({ id }) => id),
    /** For so long a waiter sends orders; the answer tells how long each took to the kitchen. */
    async sendOrders(seconds: number) {
      // New for each round, while `arrived` lasts through all of them. Since every order has an id
      // of its own, the rounds do not mix.
      const sent = new Map<string, number>()
      // The time is checked only before an order, so the last one and its pause may run past the
      // end. 40 seconds bring about 40 orders.
      for (const until = performance.now() + seconds * 1000; performance.now() < until; ) {
        const id = crypto.randomUUID()
        const { id: mesa_id } = tables[roll(tables.length)]
        sent.set(id, performance.now())
        await ask(url, '/rest/comandas', waiter, {
          id,
          local_id: restaurantId,
          mesa_id,
          items: fiveDishes(roll),
        })
        await pause(2 * between * Math.random())
      }
      // Gives the last order time to arrive. One that is still missing counts as Infinity: of 40
      // orders the 0.95 quantile is the 38th, so it stays finite with two lost and not with three.
      await pause(1000)
      return Array.from(sent, ([id, at]) => (arrived.get(id) ?? Infinity) - at)
    },
  }
}

// ---------------------------------------------------------------- the guests

type Phones = ReturnType<typeof startPhones>

function startPhones() {
  const process_ = fork(join(import.meta.dirname, 'phones.ts'))
  return {
    // Takes the next message as the answer, whatever it was sent for. A second call before the
    // first is answered would get the same message, so there may be only one at a time.
    async tell<Answer>(told: Told): Promise<Answer> {
      process_.send(told)
      return (await once(process_, 'message'))[0]
    },
    // Closes the channel between the processes but does not kill the other one, nor wait for its
    // end.
    stop: () => process_.disconnect(),
  }
}

/** The lists that the diners' page reads while it opens. */
async function recordMenu(url: string, { token }: Table) {
  const browser = await openBrowser()
  const page = await browser.newPage()
  const asked = new Set<string>()
  // Listens before the page is opened, or the first requests would be missed. Paths are kept
  // without the host, each one once, however often the page asks.
  page.on('request', request => {
    const { pathname, search } = new URL(request.url())
    if (request.method() === 'GET' && pathname.startsWith('/rest/')) asked.add(pathname + search)
  })
  await page.goto(`${url}/customer-app/?token=${token}`)
  await page.getByRole('button', { name: 'VER LA CARTA' }).waitFor()
  await browser.close()
  return [...asked]
}
