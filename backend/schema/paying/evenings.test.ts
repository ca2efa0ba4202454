/**
 * Evenings on which anything happens in any order: guests join, order, divide and pay with their phones, while tills and waiters
 * charge, delete, move and take back. After each moment all that was taken has to add up.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, expect, test } from 'vitest'
import { sumMoney } from '../../../domain/money.ts'
import { billLines, linesToPay } from '../../../domain/orders/bill-lines.ts'
import { billByDish, owedByDiner, priceOfLines } from '../../../domain/orders/diner-bill.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import type { StoredQuarter } from '../../../domain/quarter-books/books.ts'
import type { Rows } from '../../../domain/rows.ts'
import type { TillSummary } from '../../../domain/till.ts'
import {
  account,
  aRestaurant,
  callFunction,
  nobody,
  sendCart,
  staff,
} from '../../../tests/support/callers.ts'
import { dice } from '../../../tests/support/dice.ts'
import { db, service, startService } from '../../../tests/support/site.ts'
import { takeOff } from '../../../tests/support/steps.ts'
import confirmTablePayment from '../../functions/confirm-table-payment.ts'
import createTablePayment from '../../functions/create-table-payment.ts'
import type { CardAccount } from '../../outside/card-account.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

beforeAll(async () => {
  service.ground.payments.accountOf = () => provider
  // the provider is asked only when the evening says so
  await db.withAllRights(query =>
    query(`alter table pending_table_payments alter preguntar_el set default now() + interval '1 day'`),
  )
})

/** What the card provider knows. Its guests pay when the evening says so. */
const cards = new Map<string, { amount: number; state: 'open' | 'paid' | 'over'; isReturned: boolean }>()
const card = (id: string) => cards.get(id) as NonNullable<ReturnType<typeof cards.get>>
const provider: CardAccount = {
  async open({ reference, amount, paidUrl }) {
    const id = `prueba_${reference}`
    if (!cards.has(id)) cards.set(id, { amount, state: 'open', isReturned: false })
    return { id, url: paidUrl }
  },
  link: async ({ paidUrl }) => paidUrl,
  stateOf: async id => ({ state: card(id).state, transaction: id }),
  async close(id) {
    if (card(id).state === 'paid') throw new Error('It has been paid')
    card(id).state = 'over'
  },
  async giveBack(id) {
    card(id).isReturned = true
    return 'done'
  },
}

interface Phone {
  id: string
  nombre: string
  device: string
  caller: Caller
}

interface Books {
  payments: number
  tickets: number
  sold: number
  /** What has been paid for gift cards and neither used nor left on them. */
  cards: number
  /** All that came in as cash. */
  cash: number
  /** What cards have paid on phones, by the provider's checkouts and by the payments. */
  phones: number
  phone_payments: number
  wrong_orders: number
  /** How each checkout stands, by its name at the provider. */
  states: Record<string, string> | null
}

async function openEvening(seed: number, decimals: number) {
  const { upTo, often, one } = dice(seed)
  const restaurant = await aRestaurant(db)
  const all = <Row = Record<string, string>>(sql: string) =>
    db.withAllRights(query => query<Row>(sql.replaceAll('$here', `'${restaurant}'::uuid`)))
  const money = decimals ? {} : { moneda: 'JPY', moneda_simbolo: '¥', moneda_decimales: 0 }
  await all(`update locales set nif_fiscal = 'B12345678', config_fiscal = config_fiscal || '${JSON.stringify(money)}'
    where id = $here`)
  await all('insert into config_marketing (local_id, permitir_acumulacion) values ($here, true)')
  const tills = await all(
    `insert into apertura_caja (local_id, terminal_id, fondo_caja) values ($here, 'Caja 1', 0), ($here, 'Caja 2', 0)
     returning id::text`,
  )
  const tables = await all(
    `insert into mesas (local_id, numero_mesa, qr_code_data) select $here, n, gen_random_uuid() from generate_series(1, 3) n
     returning id::text, qr_code_data as token`,
  )
  const cashier = await staff(db, restaurant, 'Cajero')
  const members = [
    await account(db, `ana.${restaurant}@paca.test`),
    await account(db, `luis.${restaurant}@paca.test`),
  ]
  const devices = Array.from({ length: 8 }, () => randomUUID() as string)

  const call = <Answer>(name: string, given: object, caller = cashier) =>
    callFunction<Answer>(db, caller, name, given)
  /** Handsets have no till. */
  const terminal = () => one(['Caja 1', 'Caja 2', null])
  const read = (table: string) => call<TableBill>('rpc_cuenta_mesa', { p_mesa_id: table })

  /** Somebody at this table, perhaps with a phone that has joined at another one too. */
  async function phoneAt({ id: table, token }: Record<string, string>): Promise<Phone> {
    const device = one(devices)
    const caller = { ...nobody, claims: one(members).claims, tableToken: token }
    const nombre = one(['Ana', 'Luis', 'Eva'])
    await call('rpc_entrar_club', { p_device_id: device, p_nombre: nombre }, caller)
    const [diner] =
      await all(`select c.id::text, c.nombre from comensales c join mesas m on m.sesion_actual_id = c.sesion_id
      where m.id = '${table}' and device_id = '${device}'`)
    return { id: diner?.id, nombre: diner?.nombre, device, caller }
  }

  const owed = (bill: TableBill) =>
    billLines(bill.comandas, null, decimals).filter(({ kind, paid }) => kind !== 'discount' && !paid)
  const openPart = (bill: TableBill) => {
    const place = bill.division?.partes.findIndex(({ estado }) => estado === 'pendiente') ?? -1
    return { division: bill.division?.id, part: place + 1, amount: bill.division?.partes[place]?.importe }
  }

  async function deleteLine(line?: ReturnType<typeof owed>[number]) {
    if (line?.seen) await takeOff(service, cashier, line.orderIds[0], line.seen.line)
  }

  const moments: Record<string, (table: Record<string, string>) => Promise<unknown>> = {
    async order(table) {
      const { id, nombre } = await phoneAt(table)
      const lines = Array.from({ length: 1 + upTo(3) }, () => ({
        nombre: one(['Arroz', 'Caña', 'Flan']),
        cantidad: 1 + upTo(3),
        precio_unitario: (50 + upTo(2000)) / 10 ** decimals,
        comensal_id: id,
        comensal_nombre: nombre,
      }))
      await all(
        `insert into comandas (local_id, mesa_id, items) values ($here, '${table.id}', '${JSON.stringify(lines)}')`,
      )
    },
    async cashback(table) {
      const { device, caller } = await phoneAt(table)
      await all('update clientes set saldo_cashback = saldo_cashback + 10 where local_id = $here')
      await call(
        'rpc_cashback_en_carrito',
        { p_device_id: device, p_id: randomUUID(), p_importe: 1 + upTo(9) },
        caller,
      )
      await sendCart(db, table.id, caller)
    },
    discount: ({ id }) =>
      all(`update mesas set descuento_aplicado = true, valor_descuento_actual = '${one(['-10%', '-25%', decimals ? '-5€' : '-500¥'])}'
        where id = '${id}' and estado = 'ocupada'`),
    async noDiscount(table) {
      const { device, caller } = await phoneAt(table)
      await call('rpc_quitar_beneficio', { p_device_id: device }, caller)
    },
    async divide(table) {
      const { device, caller } = await phoneAt(table)
      const parts = often(0.3) ? null : 2 + upTo(3)
      await call('rpc_dividir_entre_comensales', { p_device_id: device, p_partes: parts }, caller)
    },
    async payWithPhone(table) {
      const phone = await phoneAt(table)
      const bill = await read(table.id)
      const byDish = billByDish(bill)
      const picked = owed(byDish).filter(() => often(0.4))
      const price = (lines: typeof picked) => priceOfLines(byDish, lines, decimals).amount
      // the shares of all guests are the bill
      if (bill.pendiente && !bill.division)
        expect(price(owed(bill))).toBeCloseTo(bill.pendiente + bill.pagado_en_partes, 4)
      const wish = one([
        { mode: 'all', amount: bill.pendiente },
        ...(bill.division ? [{ mode: 'part', ...openPart(bill) }] : []),
        { mode: 'mine', amount: owedByDiner(bill, phone, decimals).amount },
        { mode: 'lines', lines: linesToPay(picked), amount: price(picked) },
      ])
      const asked = { id: randomUUID(), device_id: phone.device, return_url: 'http://paca.test/', ...wish }
      // the first answer may be lost
      const send = () => createTablePayment(asked, phone.caller, service.ground)
      await Promise.all(often(0.3) ? [send(), send()] : [send()])
    },
    /** The provider hears of a guest's card: soon, late, more than once, or after the guest has given up. */
    async cardPage() {
      const waiting = [...cards].filter(([, { state }]) => state !== 'over')
      if (!waiting.length) return
      const [session_id, checkout] = one(waiting)
      if (often(0.9) && checkout.state === 'open') checkout.state = 'paid'
      const ask = () => confirmTablePayment({ session_id, cancel: often(0.2) }, nobody, service.ground)
      await Promise.all([ask(), ask()])
    },
    async payAtTill({ id }) {
      const bill = await read(id)
      const { division, part, amount } = openPart(bill)
      const picked = owed(bill).filter(() => often(0.4))
      const price = priceOfLines(bill, picked, decimals)
      const [name, more] = one<[string, object]>([
        [
          'rpc_cobrar_mesa',
          { p_comandas: `{${bill.comandas.map(order => order.id)}}`, p_importe: bill.pendiente },
        ],
        division
          ? ['rpc_cobrar_parte', { p_division: division, p_parte: part, p_importe: amount }]
          : [
              'rpc_cobrar_lineas',
              {
                p_lineas: linesToPay(price.lines),
                p_importe: price.amount,
                p_descuento: price.discount,
              },
            ],
      ])
      const given = {
        p_mesa_id: id,
        p_sesion_id: bill.sesion_id,
        p_metodo_pago: 'Efectivo',
        p_idempotency_key: randomUUID(),
        p_terminal: terminal(),
        ...more,
      }
      const [card] = await all(
        'select codigo from tarjetas_regalo where local_id = $here and saldo_actual > 0 limit 1',
      )
      const pay = () =>
        card && often(0.5)
          ? call('rpc_cobrar_con_tarjeta_regalo', { p_mesa_id: id, p_codigo: card.codigo, p_cobro: given })
          : call(name, given)
      await Promise.all([pay(), pay()])
    },
    sellGiftCard: () =>
      call('rpc_vender_tarjeta_regalo', {
        p_local_id: restaurant,
        p_id: randomUUID(),
        p_importe: 5 + upTo(100),
        p_metodo_pago: one(['Efectivo', 'Bizum']),
        p_terminal: terminal(),
      }),
    async deleteDish({ id }) {
      const bill = await read(id)
      await deleteLine(one(owed(bill)))
    },
    async move({ id }) {
      const to = one(tables)
      const [{ estado }] = await all(`select estado from mesas where id = '${to.id}'`)
      await call('rpc_cambiar_mesa', {
        p_mesa_origen: id,
        p_mesa_destino: to.id,
        p_juntar: estado === 'ocupada',
      })
    },
    free: ({ id }) => call('rpc_liberar_mesa', { p_mesa_id: id, p_modo: one(['estricto', 'cancelar']) }),
    taxRate: () =>
      all(
        `update locales set config_fiscal = config_fiscal || '{"iva": ${one([4, 10, 21])}}' where id = $here`,
      ),
    /** Often the last ticket: the wrong table was charged, and its guests may still be there. */
    async takeBack() {
      const tickets = await all(`select ticket_fiscal_id::text as id from pagos
        where local_id = $here and estado = 'confirmado' order by creado_el desc`)
      if (!tickets.length) return
      const ticket = { p_ticket_original_id: one(often(0.5) ? tickets.slice(0, 1) : tickets).id }
      const fate = await call('rpc_cuenta_tras_rectificar', ticket)
      await call('rpc_emitir_rectificativa', {
        ...ticket,
        p_siguen_en_mesa: fate === 'preguntar' && often(0.8),
      })
    },
  }
  const usual = [
    'order',
    'order',
    'order',
    'payWithPhone',
    'payWithPhone',
    'cardPage',
    'cardPage',
    'payAtTill',
  ]

  const log: string[] = []
  async function moment() {
    const name = one([...Object.keys(moments), ...usual])
    const table = one(tables)
    const outcome = await moments[name](table).then(
      () => 'done',
      error => {
        if (!['P0001', 'bill_changed'].includes(error.code)) throw error
        return error.message
      },
    )
    log.push(`${name} at ${tables.indexOf(table) + 1}: ${outcome}`)
  }

  /** All that was taken, as each book has it. */
  async function books() {
    const [{ states, ...sums }] = await all<Books>(
      `select p.sum as payments,
         (select coalesce(sum(total), 0)::float from tickets_fiscales
          where local_id = $here and tipo_venta <> 'giftcard') as tickets,
         p.cards - (select coalesce(sum(saldo_actual), 0)::float from tarjetas_regalo where local_id = $here) as cards, p.cash,
         (select coalesce(sum(case when pagado then total else private.paid_apart(items, ${decimals}) end), 0)::float
          from comandas where local_id = $here and estado <> 'cancelada') + p.waiting as sold,
         (select coalesce(sum(importe), 0)::float from pending_table_payments
          where local_id = $here and estado = 'registrado' and session_id is not null) as phones, p.phones as phone_payments,
         (select jsonb_object_agg(session_id, estado) from pending_table_payments
          where local_id = $here and session_id is not null) as states,
         (select count(*)::int from comandas where local_id = $here and (pagado <> (estado = 'pagada') or pagado and total < 0))
           + (select count(*)::int from private.unpaid_orders u join mesas m on m.id = mesa_id
              where u.local_id = $here and sesion_id is distinct from sesion_actual_id) as wrong_orders
       from (select coalesce(sum(importe) filter (where tipo_pago <> 'giftcard'), 0)::float as sum,
           coalesce(sum(case when tipo_pago = 'giftcard' then importe when metodo_pago = 'Tarjeta Regalo' then -importe end), 0)::float
             as cards,
           coalesce(sum(importe) filter (where metodo_pago = 'Efectivo'), 0)::float as cash,
           coalesce(sum(importe) filter (where metodo_pago = 'Tarjeta (QR)'), 0)::float as phones,
           coalesce(sum(importe) filter (where tipo_pago = 'parcial_por_partes' and comanda_id is null), 0)::float as waiting
         from pagos where local_id = $here and estado = 'confirmado') p`,
    )
    const told = Object.entries(states ?? {}).filter(([id, estado]) => {
      const { state, isReturned } = card(id)
      const isKept = state === 'paid' && !isReturned
      return estado === 'registrado'
        ? !isKept
        : estado === 'caducado' || estado === 'devuelto'
          ? isKept
          : false
    })
    return { ...sums, told }
  }

  const takings = (till: Record<string, string>) =>
    call<TillSummary>('rpc_resumen_caja', { p_apertura_id: till.id })
  const drawers = async () =>
    (await Promise.all(tills.map(takings))).reduce((sum, till) => sum + till.efectivo_teorico, 0)

  async function payInCash(id: string): Promise<void> {
    const bill = await read(id)
    if (!bill.comandas.length) return call('rpc_liberar_mesa', { p_mesa_id: id, p_modo: 'estricto' })
    const given = {
      p_mesa_id: id,
      p_sesion_id: bill.sesion_id,
      p_importe: bill.pendiente,
      p_metodo_pago: 'Efectivo',
      p_comandas: `{${bill.comandas.map(order => order.id)}}`,
      p_idempotency_key: randomUUID(),
    }
    try {
      await call('rpc_cobrar_mesa', given)
    } catch (error) {
      // more cashback than is owed by now: the cashier takes it off, as the message says
      const benefit = billLines(bill.comandas, null, decimals).find(
        ({ kind, paid }) => kind === 'discount' && !paid,
      )
      if (!benefit || !String(error).includes('Quítalo')) throw error
      await deleteLine(benefit)
      await payInCash(id)
    }
  }

  /** Whoever is still there pays in cash, and the tills are closed. */
  async function close() {
    for (const { id } of tables) await payInCash(id)
    const closings: Rows['cierre_caja'][] = []
    for (const till of tills) {
      const { total_ventas, efectivo_teorico } = await takings(till)
      closings.push(
        await call('rpc_cerrar_caja', {
          p_id: randomUUID(),
          p_apertura_id: till.id,
          p_conteo: {},
          p_tarjeta: 0,
          p_otros: 0,
          p_ventas: total_ventas,
          p_efectivo: efectivo_teorico,
        }),
      )
    }
    return closings.map(({ total_ventas, cuota_iva_total }) => ({
      sales: total_ventas,
      tax: cuota_iva_total,
    }))
  }

  /** What the owner reads of these days, and what the accountant gets. */
  async function reports() {
    const manager = await staff(db, restaurant, 'Manager')
    const year = new Date().getFullYear()
    const [figures, { sumas, emitidas }] = [
      await call<{ ventas: number }>(
        'cifras_ventas',
        { p_locales: `{${restaurant}}`, p_rango: 'week' },
        manager,
      ),
      await call<StoredQuarter>(
        'libros_iva',
        { p_local_id: restaurant, p_desde: `${year - 1}-01-01`, p_hasta: `${year + 1}-12-31` },
        manager,
      ),
    ]
    const taxed = emitidas.filter(line => line.tipo_iva !== null)
    const sumOf = (key: 'total' | 'cuota') =>
      sumMoney(
        taxed.map(line => line[key]),
        decimals,
      )
    return {
      sales: [figures.ventas, sumas.ventas, sumOf('total')],
      tax: [sumas.repercutido, sumOf('cuota')],
    }
  }

  return { moment, books, drawers, close, log, reports }
}

test.each([
  { seed: 11, decimals: 2 },
  { seed: 12, decimals: 0 },
])('whatever happens on an evening (%o), the books agree to the cent', async ({ seed, decimals }) => {
  const evening = await openEvening(seed, decimals)
  const agree = async () => {
    const { payments, tickets, sold, cards, phones, phone_payments, wrong_orders, told } =
      await evening.books()
    const before = evening.log.slice(-8).join('\n')
    expect({ wrong_orders, told }, before).toEqual({ wrong_orders: 0, told: [] })
    expect(tickets, before).toBeCloseTo(payments, 2)
    expect(sold, before).toBeCloseTo(payments, 2)
    expect(cards, before).toBeCloseTo(0, 2)
    expect(phones, before).toBeCloseTo(phone_payments, 2)
    return payments
  }
  for (let step = 0; step < 60; step++) {
    await Promise.all([evening.moment(), evening.moment(), evening.moment()])
    await agree()
  }
  expect(await evening.drawers()).toBeCloseTo((await evening.books()).cash, 2)
  const [closed, other] = await evening.close()
  expect(closed.sales).toBeCloseTo(await agree(), 2)
  // all of it may have been given back
  expect(evening.log.join()).toMatch(/pay\w+ at \d: done/)
  expect(other).toEqual(closed)
  expect(await evening.reports()).toEqual({
    sales: Array(3).fill(closed.sales),
    tax: Array(2).fill(closed.tax),
  })
})
