/** Several guests pay one bill with their phones: what each pays and earns, whoever is first, and when some of it is given back. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { sumMoney } from '../../domain/money.ts'
import { linesToPay } from '../../domain/orders/bill-lines.ts'
import { linesOfDiner, priceOfLines } from '../../domain/orders/diner-bill.ts'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import type { TableBill } from '../../domain/orders/table-bill.ts'
import { account, aDemo, callFunction, literal, nobody, staff } from '../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import type { Caller } from '../server/database/index.ts'
import confirmTablePayment from './confirm-table-payment.ts'
import createTablePayment from './create-table-payment.ts'

startService()

let restaurant: string
let table: string
let menu: string
let cashier: Caller
let ana: Guest
let luis: Guest

interface Guest {
  id: string
  device: string
  nombre: string
  caller: Caller
  member: string
}

beforeEach(async () => {
  restaurant = await aDemo(db)
  await sql(`update locales set nif_fiscal = 'B12345678' where id = '${restaurant}'`)
  await sql(`insert into config_marketing (local_id, permitir_acumulacion) values ('${restaurant}', true)`)
  cashier = await staff(db, restaurant, 'Cajero')
  const token = randomUUID()
  table = await add('mesas', { numero_mesa: '7', qr_code_data: token })
  menu = await add('menus', { nombre: 'Menú del día', precio_base: 19 })
  ana = await guest('Ana', token)
  luis = await guest('Luis', token)
})

async function add(to: string, row: Record<string, unknown>) {
  const [{ id }] = await sql<{ id: string }>(
    `insert into ${to} (${['local_id', ...Object.keys(row)]})
     values (${[restaurant, ...Object.values(row)].map(literal)}) returning id::text`,
  )
  return id
}

/** Somebody of the club, signed in on the own phone. */
async function guest(nombre: string, tableToken: string): Promise<Guest> {
  const caller = { ...nobody, claims: (await account(db, `${randomUUID()}@paca.test`)).claims, tableToken }
  const device = randomUUID()
  const asked = { p_device_id: device, p_nombre: nombre }
  const { id: member } = await callFunction<{ id: string }>(db, caller, 'rpc_entrar_club', asked)
  const [{ id }] = await sql<{ id: string }>(`select id::text from comensales where device_id = '${device}'`)
  return { id, device, nombre, caller, member }
}

const dish = (precio_unitario: number, more: Partial<OrderLine> = {}): OrderLine => ({
  nombre: 'Plato',
  precio_unitario,
  estado_item: 'servido',
  ...more,
})

/** A whole set menu, as one dish. */
const aMenu = () =>
  dish(19, { es_menu: true, menu_id: menu, menu_nombre: 'Menú del día', parent_menu_id: randomUUID() })

const order = ({ id, nombre }: Guest, ...lines: OrderLine[]) =>
  add('comandas', {
    mesa_id: table,
    items: lines.map(line => ({ ...line, comensal_id: id, comensal_nombre: nombre })),
  })

const billOf = () => callFunction<TableBill>(db, cashier, 'rpc_cuenta_mesa', { p_mesa_id: table })

/** The till gives what a member has. */
async function redeem({ member }: Guest, benefit: object) {
  await sql(`update mesas set cliente_id = '${member}' where id = '${table}'`)
  return callFunction(db, cashier, 'rpc_canjear_club', {
    p_mesa_id: table,
    p_sesion_id: (await billOf()).sesion_id,
    p_cliente_id: member,
    p_clave: randomUUID(),
    ...benefit,
  })
}

async function giveCashback(who: Guest, p_importe: number) {
  await sql(`update clientes set saldo_cashback = saldo_cashback + ${p_importe} where id = '${who.member}'`)
  await redeem(who, { p_tipo: 'cashback', p_importe })
}

const stampCard = async ({ member }: Guest, stamps: number) =>
  (
    await sql<{
      id: string
    }>(`insert into menu_loyalty_cards (customer_id, restaurant_id, menu_id, current_stamps)
      values ('${member}', '${restaurant}', '${menu}', ${stamps}) returning id::text`)
  )[0].id

/** Pays with the phone. What costs nothing needs no card. */
async function pay({ device, caller }: Guest, amount: number, what: object) {
  const asked = { id: randomUUID(), device_id: device, return_url: `${service.url}/customer-app/?token=x` }
  const { session_id } = (await createTablePayment(
    { ...asked, amount, ...what },
    caller,
    service.ground,
  )) as {
    session_id?: string
  }
  expect(!!session_id).toBe(amount > 0)
  if (!session_id) return
  await fetch(`${service.url}/tarjeta/pagos/${session_id}`, { method: 'PUT' })
  expect(await confirmTablePayment({ session_id }, caller, service.ground)).toMatchObject({
    estado: 'pagado',
  })
}

function ownPart(bill: TableBill, who: Guest) {
  const own = linesOfDiner(bill, who)
  return { own, all: priceOfLines(bill, own).amount }
}

// ---------------------------------------------------------------- what each pays

test.each([
  {
    what: 'cashback is the member’s',
    give: () => giveCashback(ana, 5),
    parts: [1.9, 31.35],
  },
  {
    what: 'cashback that is worth more than the own dishes leaves the rest to the others',
    give: () => giveCashback(ana, 10),
    parts: [0, 28.25],
  },
  {
    what: 'a full card makes the own menu free',
    give: async () => redeem(luis, { p_tipo: 'free_menu', p_tarjeta_id: await stampCard(luis, 9) }),
    parts: [6.9, 12.35],
  },
  {
    what: 'a percentage is for all, and reckoned before the cashback',
    async give() {
      await giveCashback(ana, 3.33)
      await sql(
        `update mesas set descuento_aplicado = true, valor_descuento_actual = '-15%' where id = '${table}'`,
      )
    },
    parts: [2.53, 26.65],
  },
])('$what, whoever pays first and however', async ({ give, parts }) => {
  for (const [first, how] of [
    [0, 'mine'],
    [1, 'mine'],
    [0, 'lines'],
    [1, 'lines'],
  ] as const) {
    await order(ana, dish(6.9))
    await order(luis, aMenu(), dish(12.35))
    await give()
    const { pendiente } = await billOf()
    expect(sumMoney(parts)).toBe(pendiente)
    const guests = first ? [luis, ana] : [ana, luis]
    const paid: number[] = []
    for (const who of guests) {
      const { own, all } = ownPart(await billOf(), who)
      paid.push(all)
      // what costs nothing is closed with the last payment
      if (!own.length) break
      if (how === 'mine') await pay(who, all, { mode: 'mine' })
      else
        for (const line of own) {
          const bill = await billOf()
          await pay(who, priceOfLines(bill, [line]).amount, { mode: 'lines', lines: linesToPay([line]) })
        }
    }
    expect(first ? paid.toReversed() : paid).toEqual(parts)
    const [{ taken }] = await sql(`select sum(importe)::float as taken from pagos where mesa_sesion_id =
      (select mesa_sesion_id from pagos where local_id = '${restaurant}' order by creado_el desc limit 1)`)
    expect(taken).toBe(pendiente)
    // they sit down again
    const token = ana.caller.tableToken as string
    ;[ana, luis] = [await guest('Ana', token), await guest('Luis', token)]
  }
})
