/** Orders taken at the till on the telephone and at the counter, over a good line and a bad one. */
import { randomUUID } from 'node:crypto'
import type { Locator, Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import type { CustomerBag, OrderLine } from '../../domain/orders/order-line.ts'
import { sizes } from '../support/browser.ts'
import { callFunction, staff } from '../support/callers.ts'
import { ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill, switchOn } from '../support/till.ts'
import { cutLine, openRestaurant } from '../support/waiter.ts'

startSite()

let restaurant: string
let page: Page
beforeAll(async () => {
  restaurant = await openRestaurant(service)
  // PostgreSQL carries out the inserts and the update in the with clause even where the final
  // select does not refer to them, as with zone and customer. The customer's coordinates differ
  // from the restaurant's by 0.001 degrees each way, some 150 m, so the address lies well inside
  // the 2 km zone: fee 2.50, minimum 20, free from 60.
  await sql(
    `with menu as (
       insert into categorias (local_id, nombre) values ($1::text::uuid, 'Platos') returning id
     ), place as (
       update locales set delivery_lat = 36.78, delivery_lng = -6.35,
         config_impresoras = config_impresoras || '{"integraciones": {"nfc_enabled": false}}' where id = $1::text::uuid
     ), zone as (
       insert into zonas_reparto (local_id, nombre, km_max, coste_envio, pedido_minimo, envio_gratis_desde)
       values ($1::text::uuid, 'Centro', 2, 2.5, 20, 60)
     ), customer as (
       insert into clientes (local_id, nombre, telefono, direccion, direccion_normalizada, direccion_lat, direccion_lng)
       values ($1::text::uuid, 'Marta Gil', '600 000 311', 'Calle Ancha, 5, 11540 Sanlúcar, 2.º B',
         'Calle Ancha, 5, 11540 Sanlúcar', 36.781, -6.351)
     )
     insert into productos (local_id, categoria_id, nombre, precio_base)
     select $1::text::uuid, menu.id, dish.* from menu, (values ('Croquetas', 9.5), ('Tortilla', 8), ('Dorada', 14)) dish`,
    restaurant,
  )
  page = await openTill(browser, service, restaurant)
})
beforeEach(async () => {
  // a till that is switched off while it prints does not know what has come out, and says so half a minute later
  const onTheirWay = 'select from comandas where not impresa and sin_papel_desde is not null'
  // The select names no columns, since only the number of rows matters; an empty list means that
  // no ticket is on its way.
  await expect.poll(() => sql(onTheirWay)).toEqual([])
  await switchOn(page)
})

interface Placed {
  id: string
  tipo: string
  estado: string
  pagado: boolean
  total: number
  items: OrderLine[]
  datos_cliente: CustomerBag
}
/**
 * Orders are found by the customer's name alone. Tests that expect an exact number of orders
 * therefore use a name of their own.
 */
const ordersFor = (name: string) =>
  sql<Placed>(
    `select id, tipo, estado, pagado, total::float, items, datos_cliente from comandas
     where datos_cliente ->> 'nombre' = $1 order by creado_el`,
    name,
  )

const press = (name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' }).click()
const field = (label: string) => page.getByRole('textbox', { name: label })
const isClosed = () => page.locator('#takeaway-modal').waitFor({ state: 'detached' })

async function begin(board: 'Llevar' | 'Reparto') {
  await page
    .getByRole('button', { name: new RegExp(board) })
    .first()
    .click()
  await press(/Nuevo pedido/)
  // The form must be up before anything is typed; each caller goes on to its fields directly.
  await field('Teléfono').waitFor()
}

/** Otherwise it waits for its customer to call again. */
async function emptyCart() {
  await press(/Empezar de nuevo/)
  // Starting anew is irreversible for the cart, so it has to be confirmed before the empty form is
  // closed.
  await page.locator('#zv-confirm-ok').click()
  await press(/Cerrar/)
}

/** With 10 % off, for 24.30 €, paid and in the kitchen. Gives the order's id. */
async function sellTo(name: string, telephone: string) {
  await begin('Llevar')
  await field('Teléfono').fill(telephone)
  await field('Nombre del cliente').fill(name)
  // The taps are awaited one by one: 2 × 9.50 + 8.00 = 27.00, and 10 % off leaves 24.30.
  for (const dish of [/^Croquetas/, /^Croquetas/, /^Tortilla/]) await press(dish)
  await press('PAGAR AHORA')
  await press('Descuento 10%')
  await press('Tarjeta')
  await press('Cobrar')
  await press('No, gracias')
  await isClosed()
  // The earliest order of that name is taken, so the name must not have been used before.
  const [{ id }] = await ordersFor(name)
  return id
}

test('a known customer calls: three digits, three dishes, and the order is in the kitchen with zone and fee', async () => {
  await begin('Reparto')
  // The digits are typed singly, as by a person, and are the last three of 600 000 311. A customer
  // is thus found by the end of the number, not only by its beginning.
  await field('Teléfono').pressSequentially('311')
  await press(/^Marta Gil/)
  await page.getByText('Centro').waitFor()
  for (const dish of [/^Croquetas/, /^Tortilla/]) await press(dish)
  // 9.50 + 8.00 = 17.50 lies below the zone's minimum of 20.00, so the order is refused and stays
  // in the form.
  await press('ENVIAR PEDIDO')
  await page.getByText('Pedido por debajo del mínimo de 20.00€').waitFor()

  // another customer wants to pay at a table, and the page is loaded anew
  await press(/Cerrar/)
  await page.reload()
  // the next caller starts with an empty order, and so does the one after him
  for (const next of ['Pepe', 'Inés']) {
    await begin('Reparto')
    await expect.poll(() => field('Nombre del cliente').inputValue()).toBe('')
    await page.getByText('Carrito vacío').waitFor()
    await field('Nombre del cliente').fill(next)
    await press(/^Tortilla/)
    // Neither caller is finished with. Closing the form puts each order aside under its name,
    // which is how Pepe and Marta can be found in the list afterwards.
    await press(/Cerrar/)
  }
  await begin('Reparto')
  await page.getByRole('button', { name: 'Pepe' }).waitFor()
  await press('Marta Gil')
  await expect.poll(() => field('Nombre del cliente').inputValue()).toBe('Marta Gil')
  // The fee is part of what has to be paid: 17.50 + 2.50 = 20.00, so a note of 20 leaves no
  // change. The fee does not count towards the minimum, which the dishes alone missed.
  await field('Cliente paga con').fill('20')
  await page.getByText('Cambio a devolver 0.00€').waitFor()
  // the order grows, and the note that he has named is not enough any more
  await press(/^Dorada/)
  await page.getByText('No llega: faltan 14.00€').waitFor()
  // With Dorada the sum is 34.00, and 34 − 20 leaves 14.00 uncovered. The order is held back until
  // a sufficient note is named.
  await press('ENVIAR PEDIDO')
  await page.getByText('Pregunta al cliente con cuánto paga').waitFor()
  await field('Cliente paga con').fill('50')
  // 50.00 − 34.00 = 16.00. The same figure is expected in the stored order and on the list for the
  // bag.
  await page.getByText('Cambio a devolver 16.00€').waitFor()
  await press('ENVIAR PEDIDO')
  await isClosed()

  const [order, ...others] = await ordersFor('Marta Gil')
  // Neither the refused attempts nor the reload may have stored an order besides this one.
  expect(others).toEqual([])
  expect(order).toMatchObject({ tipo: 'Domicilio', estado: 'en_cocina', pagado: false, total: 34 })
  expect(order.items.map(({ nombre }) => nombre)).toEqual(['Croquetas', 'Tortilla', 'Dorada'])
  expect(order.datos_cliente).toMatchObject({
    direccion: 'Calle Ancha, 5, 11540 Sanlúcar, 2.º B',
    coste_envio: 2.5,
    cambio_de: 50,
    cambio: 16,
  })
  // the kitchen's ticket, the list for the bag, and the customer's receipt
  const printed = async () => (await ticketsOf(service)).filter(({ text }) => /marta gil/i.test(text))
  // Printing goes on after the form has closed, so the three tickets are waited for. They are
  // found by the customer's name, whatever its case.
  await expect.poll(printed, { timeout: 10_000 }).toHaveLength(3)
  const bag = (await printed()).find(({ text }) => text.includes('CHECKLIST BOLSA'))
  expect(bag?.text).toMatch(/CAMBIO: 16[.,]00/)
})

test('an order whose answer is lost is stored once, also when the page is loaded anew', async () => {
  await begin('Llevar')
  await field('Teléfono').fill('611 222 333')
  await field('Nombre del cliente').fill('Hugo')
  await press(/^Dorada/)
  // he had called before, for an hour that was still to come
  await page.getByLabel('Hora', { exact: true }).fill('21:30')
  await page.getByLabel('Día').fill('2026-07-30')
  await press('COBRAR AL RECOGER')
  await page.getByText('Las 21:30 ya han pasado.').waitFor()
  // The hour that has passed blocks the order; 'Ahora' replaces it, and only then is the line cut.
  // The next press is thus the first that sends anything.
  await press('Ahora')
  const mend = await cutLine(page, 'rpc_guardar_pedido')
  await press('COBRAR AL RECOGER')
  await page.getByText('Sin respuesta: se sigue intentando.').waitFor()
  await mend()
  // The line works again, but the page is reloaded while it is still trying. What was to be sent
  // has to outlive the page, for the success message appears without another press.
  await page.reload()
  await page.getByText('✅ Para Llevar · Hugo · 14.00€').waitFor()
  // toMatchObject with a list also compares its length, so a second stored order would fail here.
  expect(await ordersFor('Hugo')).toMatchObject([{ estado: 'en_cocina', pagado: false, total: 14 }])

  // who has called once is known
  await begin('Llevar')
  // The number was entered with blanks and is found without them, from its first six digits.
  await field('Teléfono').pressSequentially('611222')
  await press(/^Hugo/)
  await press(/^Lo de la última vez/)
  await page.getByRole('complementary', { name: 'Pedido' }).getByText('Dorada').waitFor()
  // The repeated order is not wanted. Left as it is, it would be kept for Hugo.
  await emptyCart()
})

test('an order that is paid at once waits for its payment; one that fails is repeated on the same order', async () => {
  await begin('Llevar')
  await field('Teléfono').fill('622 333 444')
  await field('Nombre del cliente').fill('Olga')
  await press(/^Croquetas/)
  await press(/^Croquetas/)
  await press('PAGAR AHORA')
  await press('Descuento 10%')
  let refused = 0
  // The counter is raised after it is read: the first request sees 0 and gets the 400, later ones
  // see 1 or more and go through. The route can therefore stay on the shared page.
  await page.route('**/rpc/rpc_cobrar_pedido', route =>
    refused++
      ? route.fallback()
      : route.fulfill({ status: 400, json: { code: 'P0001', message: 'No hay caja.' } }),
  )
  const dialog = page.getByRole('dialog', { name: 'Cobrar Para Llevar' })
  // 2 × 9.50 = 19.00, less 10 % gives 17.10.
  await dialog.getByText('17.10€').waitFor()
  // the office has switched off only one of them
  await dialog.getByRole('button', { name: 'DATÁFONO BANCO' }).waitFor()
  // count() does not wait. The look at the card terminal before it makes sure that the buttons
  // have been drawn; only the NFC setting was switched off in the preparation.
  expect(await dialog.getByRole('button', { name: 'TAP TO PAY / NFC' }).count()).toBe(0)
  await dialog.getByRole('button', { name: 'Tarjeta', exact: true }).click()
  await press('Cobrar')
  await page.getByText('No se pudo registrar el cobro. No hay caja.').waitFor()
  // The order is stored before it is charged. A failed payment leaves it unpaid in
  // 'pendiente_pago', not in the kitchen.
  expect(await ordersFor('Olga')).toMatchObject([{ estado: 'pendiente_pago', pagado: false, total: 17.1 }])

  await press('Cancelar')
  await press(/^Tortilla/)
  // The discount outlasts the cancelled checkout: (19.00 + 8.00) less 10 % is 24.30, and 50.00 in
  // cash gives 25.70 back.
  await press('PAGAR AHORA')
  await dialog.getByRole('button', { name: 'Efectivo', exact: true }).click()
  await press('50€')
  await press('Cobrar Efectivo')
  await page.getByRole('dialog', { name: 'CAMBIO' }).getByText('25.70€').waitFor()
  await press('HE ENTREGADO EL CAMBIO')
  await press('No, gracias')
  await isClosed()
  const orders = await ordersFor('Olga')
  // The list has one entry, so the second attempt changed the order that the first had stored
  // instead of adding another.
  expect(orders).toMatchObject([{ estado: 'en_cocina', pagado: true, total: 24.3 }])
  // One payment of the new sum is on record; the refused attempt left none.
  expect(
    await sql(
      'select importe::float as amount, metodo_pago as method from pagos where comanda_id::text = $1',
      orders[0].id,
    ),
  ).toEqual([{ amount: 24.3, method: 'Efectivo' }])
})

/**
 * The function is a global of the page and is called there directly. The id has to be handed over
 * as an argument, because the callback cannot see variables of the test process.
 */
const change = (id: string) =>
  page.evaluate(
    order =>
      (globalThis as unknown as { openTakeawayModal: (...asked: unknown[]) => void }).openTakeawayModal(
        'Llevar',
        order,
      ),
    { id },
  )

test('what a paid delivery costs more is for the rider to collect, not for the till', async () => {
  // The order takes one of each product in stock at this moment: 9.50 + 8.00 + 14.00 + 2.50 for
  // the ride = 34.00. It depends on running before the pizzas are added, or the sum would no
  // longer match the payment below.
  const [{ id }] = await sql<{ id: string }>(
    `insert into comandas (local_id, tipo, estado, items, datos_cliente)
     select $1::text::uuid, 'Domicilio', 'en_cocina', jsonb_agg(jsonb_build_object('producto_id', id, 'nombre', nombre,
       'cantidad', 1, 'precio_unitario', precio_base)), '{"nombre": "Sonia", "telefono": "600000313", "coste_envio": 2.5,
       "direccion": "Calle Ancha, 7, 11540 Sanlúcar", "direccion_lat": 36.781, "direccion_lng": -6.351,
       "direccion_formato": "Calle Ancha, 7, 11540 Sanlúcar"}'
     from productos returning id`,
    restaurant,
  )
  // The payment is made on the server with a cashier's rights, without the page, so the order is
  // fully paid when it is opened.
  await callFunction(
    service.ground.db,
    await staff(service.ground.db, restaurant, 'Cajero'),
    'rpc_cobrar_pedido',
    {
      p_comanda_id: id,
      p_importe: 34,
      p_metodo_pago: 'Tarjeta',
      p_clave: 'card',
    },
  )
  await change(id)
  await press('Más Dorada')
  // The second Dorada raises 34.00 to 48.00, so 14.00 is open.
  await page.getByText('faltan por cobrar 14.00€').waitFor()
  await press('GUARDAR PEDIDO')
  await page.getByText('✅ Domicilio · Sonia · 48.00€').waitFor()
  // No dialog means that the till does not ask for the 14.00 after saving.
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('an order from the web keeps the fee of its postcode when it is saved again', async () => {
  // The address has a postcode but no coordinates, and its fee of 3.00 differs from the 2.50 of
  // the zone. A fee worked out anew would therefore show.
  const [{ id }] = await sql<{ id: string }>(
    `insert into comandas (local_id, tipo, estado, items, datos_cliente)
     select $1::text::uuid, 'Domicilio', 'en_cocina', jsonb_build_array(jsonb_build_object('producto_id', id, 'nombre', nombre,
       'cantidad', 2, 'precio_unitario', 14)), '{"nombre": "Rita", "telefono": "600000312", "canal_reparto": "web",
       "direccion": "Calle Mar 3, 11540", "cp": "11540", "coste_envio": 3}'
     from productos where nombre = 'Dorada' returning id`,
    restaurant,
  )
  await change(id)
  await page.getByText('3.00€ envío').waitFor()
  await press('GUARDAR PEDIDO')
  await isClosed()
  // 2 × 14.00 + 3.00 = 31.00.
  expect(await ordersFor('Rita')).toMatchObject([{ total: 31, datos_cliente: { coste_envio: 3 } }])
})

test('a delivery of which a dish has run out stays free', async () => {
  // Five Doradas make 70.00, above the 60 from which delivery is free. The select yields one order
  // for each zone, and there is just one.
  const [{ id }] = await sql<{ id: string }>(
    `insert into comandas (local_id, tipo, estado, items, datos_cliente)
     select $1::text::uuid, 'Domicilio', 'en_cocina', '[{"nombre": "Dorada", "cantidad": 5, "precio_unitario": 14}]',
       jsonb_build_object('nombre', 'Lola', 'telefono', '600000316', 'direccion', 'Calle Mar 4', 'zona_reparto', id, 'coste_envio', 0)
     from zonas_reparto returning id`,
    restaurant,
  )
  await change(id)
  await press('Menos Dorada')
  await press('GUARDAR PEDIDO')
  await isClosed()
  // Four Doradas are 56.00 and below the free limit, yet the promised fee of 0 is kept; 58.50
  // would mean that it had been charged.
  expect(await ordersFor('Lola')).toMatchObject([{ total: 56, datos_cliente: { coste_envio: 0 } }])
})

test('a delivery of which a dish has run out goes as it is, though a new one would be too small', async () => {
  // Two Doradas, 28.00, meet the minimum of 20; the fee is stored apart from the lines.
  const [{ id }] = await sql<{ id: string }>(
    `insert into comandas (local_id, tipo, estado, items, datos_cliente)
     select $1::text::uuid, 'Domicilio', 'en_cocina', '[{"nombre": "Dorada", "cantidad": 2, "precio_unitario": 14}]',
       jsonb_build_object('nombre', 'Sole', 'telefono', '600000315', 'direccion', 'Calle Mar 4', 'zona_reparto', id, 'coste_envio', 2.5)
     from zonas_reparto returning id`,
    restaurant,
  )
  await change(id)
  await press('Menos Dorada')
  await press('GUARDAR PEDIDO')
  await page.getByText('por debajo del mínimo de 20.00€').waitFor()
  // For an order that already exists the minimum is only a question, and 'Guardar' answers it. A
  // new order is refused instead.
  await press('Guardar')
  await isClosed()
  // One Dorada and the fee: 14.00 + 2.50 = 16.50.
  expect(await ordersFor('Sole')).toMatchObject([{ total: 16.5 }])
})

test('a paid order is changed: what it costs more is collected, and what a colleague changed is not overwritten', async () => {
  const id = await sellTo('Petra', '633 444 555')
  await change(id)
  await press('Más Tortilla')
  // The line is added behind the back of the open form, which still holds the older lines. It
  // costs nothing, so the sums below stay simple.
  await sql(
    `update comandas set items = items || '[{"nombre": "Pan", "precio_unitario": 0}]' where id::text = $1`,
    id,
  )
  await press('GUARDAR PEDIDO')
  await page.getByText('Otra persona ha cambiado este pedido mientras tanto.').waitFor()
  // The conflict cannot be saved over. The form is closed and the order opened again, now with the
  // colleague's bread, and the change is made a second time.
  await press(/Cerrar/)

  await change(id)
  await page.getByRole('complementary', { name: 'Pedido' }).getByText('Pan').waitFor()
  await press('Más Tortilla')
  await press('GUARDAR PEDIDO')
  const dialog = page.getByRole('dialog', { name: 'Cobrar Para Llevar' })
  // The discount holds for the added dish too: 8.00 less 10 % is 7.20.
  await dialog.getByText('7.20€').waitFor()
  // the bag says the same
  await expect
    .poll(async () => (await ticketsOf(service)).map(({ text }) => text))
    .toContainEqual(
      expect.stringMatching(/CHECKLIST BOLSA[\s\S]*YA PAGADO +24[.,]30[\s\S]*PENDIENTE DE COBRO +7[.,]20/),
    )
  await dialog.getByRole('button', { name: 'Tarjeta', exact: true }).click()
  await press('Cobrar')
  await press('No, gracias')
  // The first payment stays and the difference is added as a second one: 24.30 + 7.20 = 31.50,
  // which is also the new total.
  const paid = await sql('select sum(importe)::float as amount from pagos where comanda_id::text = $1', id)
  expect(paid).toEqual([{ amount: 31.5 }])
  expect(await ordersFor('Petra')).toMatchObject([{ pagado: true, total: 31.5 }])
  // a cook who works from paper hears of the new one alone
  await expect
    .poll(async () => (await ticketsOf(service)).map(({ text }) => text))
    .toContainEqual(expect.stringMatching(/AÑADIDO[\s\S]*PETRA[\s\S]*1x TORTILLA/i))
})

/**
 * The ids are made here because they are needed twice: when the groups are inserted and linked to
 * the pizzas, and later when the sizes are renamed.
 */
const [size, extras, without] = [randomUUID(), randomUUID(), randomUUID()]

/** Pizzas of every size, with more onion or none; and a set menu with one of them. */
async function sellPizzas() {
  // 'Cebolla' is deliberately an option of two groups, once as an extra for 1.00 and once as
  // something left out. The name alone does not tell which is meant. Both pizzas cost 10 and go
  // into the one category there is.
  await sql(
    `with options as (
       insert into modificadores (id, local_id, nombre, tipo, opciones) values
       ('${size}', $1::text::uuid, 'Tamaño', 'radio', '[{"nombre": "Pequeña"}, {"nombre": "Mediana", "precio": 3}]'),
       ('${extras}', $1::text::uuid, 'Extras', 'checkbox', '[{"nombre": "Cebolla", "precio": 1}, {"nombre": "Atún", "precio": 2}]'),
       ('${without}', $1::text::uuid, 'Sin', 'checkbox', '[{"nombre": "Cebolla"}]')
     )
     insert into productos (local_id, categoria_id, nombre, precio_base, modificadores_ids)
     select $1::text::uuid, id, pizza, 10, '{${extras},${without},${size}}' from categorias, unnest('{Barbacoa,Carbonara}'::text[]) pizza`,
    restaurant,
  )
  // The menu takes its only dish from the stored product, so that the pizza brings its option
  // groups along. The pizzas must be in the table first.
  await sql(
    `select guardar_menu(jsonb_build_object('id', gen_random_uuid(), 'local_id', $1::text, 'nombre', 'Menú pizza', 'precio_base', 12, 'menu_pases',
       jsonb_build_array(jsonb_build_object('nombre', 'Pizza', 'menu_items',
         jsonb_build_array(jsonb_build_object('producto_id', id, 'nombre_libre', nombre))))))
     from productos where nombre = 'Barbacoa'`,
    restaurant,
  )
}

test('who wants the same again gets the same pizza at its price of today, and is asked for what nobody can tell any more', async () => {
  await sellPizzas()
  const sheet = (name: string) => page.getByRole('dialog', { name, exact: true })
  // The group has to be named, since 'Cebolla' stands in both 'Extras' and 'Sin'.
  const option = (name: string, group: string, text: string) =>
    sheet(name).getByRole('group', { name: group }).getByText(text, { exact: true })
  // The previous sale has to be finished first, or the lookup might not find it as the last one.
  const callAgain = async () => {
    await isClosed()
    await begin('Llevar')
    await field('Teléfono').pressSequentially('655666')
    await press(/^Pía/)
  }
  // Gives the total of the newest order followed by the notes of its lines, so price and choices
  // are compared in one go.
  const lastPizzas = async () => {
    await isClosed()
    const order = (await ordersFor('Pía')).at(-1)
    return [order?.total, ...(order?.items ?? []).map(({ notas }) => notas)]
  }

  await begin('Llevar')
  await field('Teléfono').fill('655 666 777')
  await field('Nombre del cliente').fill('Pía')
  await press(/^Barbacoa/)
  await option('Barbacoa', 'Tamaño', 'Mediana').click()
  await option('Barbacoa', 'Sin', 'Cebolla').click()
  await field('Nota para el plato').fill('bien hecha')
  await press('Añadir')
  await press(/^Carbonara/)
  // No size was touched for Carbonara, so it goes with the preselected 'Pequeña', as its note
  // shows.
  await press('Añadir')
  await press('COBRAR AL RECOGER')
  const same = ['Mediana | Cebolla | bien hecha', 'Pequeña']
  // 10 + 3 for the medium size, leaving onion out for nothing, and 10 for the small one: 23.
  expect(await lastPizzas()).toEqual([23, ...same])

  await sql(`update productos set precio_base = 11 where nombre = 'Barbacoa'`)
  await callAgain()
  // The price is today's, not that of the last order: 11 + 3 + 10 = 24. The choices are taken over
  // without a question because they still exist.
  await press(/^Lo de la última vez 24.00€/)
  await press('COBRAR AL RECOGER')
  expect(await lastPizzas()).toEqual([24, ...same])

  // sizes have other names by now
  await sql(
    `update modificadores set opciones = '[{"nombre": "25 cm"}, {"nombre": "33 cm", "precio": 3}]' where id = '${size}'`,
  )
  await callAgain()
  await press(/^Lo de la última vez 1 Barbacoa · 1 Carbonara/)
  await sheet('Barbacoa').getByText('Mediana · Cebolla · bien hecha').waitFor()
  // 'Mediana' is not among the sizes any more. The sheet shows what was chosen last time but
  // selects no size in its place, so adding is refused until one is picked.
  await press('Añadir')
  await sheet('Barbacoa').getByText('Elige una opción.').waitFor()
  await option('Barbacoa', 'Tamaño', '33 cm').click()
  await press('Añadir')
  // Cancelling the sheet of one pizza leaves out that pizza only; the other stays in the cart.
  await sheet('Carbonara').getByRole('button', { name: 'Cancelar' }).click()
  await press('COBRAR AL RECOGER')
  // 11 + 3 for '33 cm' = 14.
  expect(await lastPizzas()).toEqual([14, '33 cm | Cebolla | bien hecha'])

  // an order from before its options were kept: only what is none of them is taken over
  await sql(`update comandas set items = items #- '{0,opciones}' where datos_cliente ->> 'nombre' = 'Pía'`)
  await callAgain()
  await press(/^Lo de la última vez/)
  // Without stored options there is only the note '33 cm | Cebolla | bien hecha'. The first two
  // parts are names of options and are dropped, as 'Cebolla' could mean either group; the rest is
  // kept as a note.
  await expect.poll(() => field('Nota para el plato').inputValue()).toBe('bien hecha')
  await page.keyboard.press('Escape')
  await emptyCart()
})

// This test needs the pizzas and the set menu of the one before, and also its renamed sizes: '25
// cm' is expected below. It cannot run alone.
test('a pizza of a set menu keeps what it is without when it gets a note', async () => {
  /** Opens the pizza in the cart: only one of the two groups that offer onion has it ticked. */
  const openPizza = async () => {
    await press('Personalizar Barbacoa')
    const onion = page.getByRole('dialog', { name: 'Personalizar plato del menú' }).getByLabel('Cebolla')
    // Two boxes bear the label 'Cebolla', in the order 'Extras', 'Sin'. The states are polled
    // because the sheet fills them in after it opens.
    await expect
      .poll(() => onion.evaluateAll(boxes => boxes.map(box => (box as HTMLInputElement).checked)))
      .toEqual([false, true])
  }
  await begin('Llevar')
  await press('MENÚS')
  await press(/^Menú pizza/)
  await press('Añadir Barbacoa')
  await page.getByRole('dialog').getByRole('group', { name: 'Sin' }).getByText('Cebolla').click()
  await press('Guardar')
  await press('AÑADIR MENÚ')
  await openPizza()
  await field('Nota para cocina').fill('cortada')
  await press('Guardar')
  await page.getByText('25 cm | Cebolla · cortada').waitFor()
  // Opened again after the note was saved: the written note must not have turned the onion into an
  // extra or lost the choice.
  await openPizza()
  await press('Cancelar')
  await emptyCart()
})

test('what is urgent for one customer is not for the next, and still is when the call goes on', async () => {
  // The state is part of the search, so waiting for urgent(true) means waiting until the button is
  // pressed in.
  const urgent = (pressed: boolean) => page.getByRole('button', { name: /^urgente$/i, pressed })
  await begin('Reparto')
  // The name is what the unfinished order can be found by later on.
  await field('Nombre del cliente').fill('Rosa')
  await urgent(false).click()
  await urgent(true).waitFor()
  await press(/Cerrar/)
  await begin('Llevar')
  await urgent(false).waitFor()
  // The order was begun for delivery and is picked up from the takeaway form; its urgency comes
  // back with it.
  await press(/Rosa/)
  await urgent(true).waitFor()
})

test('each service is paid in the ways that the office has ticked for it', async () => {
  // Registered before the setting is changed, so the cleanup runs whatever happens below. It
  // empties the entire service settings, not just the two keys.
  onTestFinished(async () => {
    await sql(`update locales set config_servicio = '{}' where id = '${restaurant}'`)
  })
  await sql(`update locales set config_servicio = config_servicio || '{"metodos_pago_llevar": ["Bizum", "Tarjeta Regalo"],
    "metodos_pago_domicilio": ["Tarjeta", "Bizum"]}' where id = '${restaurant}'`)
  await begin('Reparto')
  const atTheDoor = page.getByRole('group', { name: '¿Cómo paga el cliente?' }).getByRole('button')
  // The list is compared in order and in length, so no other way may be offered. The buttons can
  // hold more text than the name, hence the partial match.
  await expect
    .poll(() => atTheDoor.allInnerTexts())
    .toEqual(['Tarjeta', 'Bizum'].map(way => expect.stringContaining(way)))
  await press(/Cerrar/)
  await begin('Llevar')
  await field('Teléfono').fill('622 333 444')
  await field('Nombre del cliente').fill('Eva')
  await press(/^Dorada/)
  await press('PAGAR AHORA')
  const checkout = page.getByRole('dialog', { name: 'Cobrar Para Llevar' })
  await checkout.getByRole('button', { name: 'Bizum' }).waitFor()
  await checkout.getByRole('button', { name: 'TARJETA REGALO' }).waitFor()
  // The two expected ways have already been waited for, so a count of 0 is not just a dialog that
  // has yet to be filled.
  expect(await checkout.getByRole('button', { name: /Efectivo|Datáfono|Stripe|myPOS/i }).count()).toBe(0)
  await checkout.getByRole('button', { name: 'Cerrar' }).click()
  await checkout.waitFor({ state: 'detached' })
})

test('on a tablet dishes stand side by side, and a notice lies over none of them', async () => {
  await page.setViewportSize(sizes.tablet)
  await begin('Llevar')
  // boundingBox() gives null for something that is not visible; the cast relies on both dishes and
  // the notice being on the screen.
  const boxOf = async (aim: Locator) => (await aim.boundingBox()) as { x: number; y: number; height: number }
  const [first, second] = [/^Croquetas/, /^Dorada/].map(name => page.getByRole('button', { name }).last())
  await first.click()
  const [left, right] = [await boxOf(first), await boxOf(second)]
  // The same upper edge and a smaller x mean that the two share a row.
  expect([left.y, left.x < right.x]).toEqual([right.y, true])
  // Neither name nor telephone was entered, and pressing here brings up the notice to be measured.
  await press('COBRAR AL RECOGER')
  const notice = await boxOf(page.locator('.zv-toasts > *').first())
  // The lower edge of the notice may touch the top of the dishes but not pass it.
  expect(notice.y + notice.height).toBeLessThanOrEqual(left.y)
  // The size belongs to the shared page and is set back for the tests that follow.
  await page.setViewportSize(sizes.till)
  await emptyCart()
})

test('what a paid order lacks is not let off with the ghosts: it is charged later, and its tip bears no tax', async () => {
  const id = await sellTo('Nuria', '644 555 666')
  await sql(`update comandas set datos_cliente = datos_cliente || '{"propina": 0}' where id::text = $1`, id)
  await change(id)
  await press('Más Tortilla')
  await press('GUARDAR PEDIDO')
  await page.getByRole('dialog', { name: 'Cobrar Para Llevar' }).getByText('7.20€').waitFor()
  // Leaving the checkout keeps the change but not the payment: the order now has 24.30 paid and
  // 7.20 open.
  await page.keyboard.press('Escape')
  await press('Caja')
  await page.getByText('lo que falta sigue por cobrar').first().waitFor()
  await press('Cancelar fantasmas y cerrar caja')
  await press('Forzar cierre')
  await page.getByText('Paso 1').waitFor()
  // Reaching the first step of the count is enough to show that the forced closing went ahead; the
  // count itself is abandoned and the register stays as it is.
  await page.keyboard.press('Escape')

  const card = page.getByRole('article', { name: /Nuria/ })
  // Cancelling the ghosts has not touched this order: its card still asks for the 7.20.
  await card.getByText('Faltan 7.20€').waitFor()
  await card.getByRole('button', { name: 'Marcar Listo' }).click()
  await card.getByRole('button', { name: 'COBRAR' }).click()
  const dialog = page.getByRole('dialog', { name: 'Cobrar Para Llevar' })
  await dialog.getByLabel(/Propina/).fill('2')
  await dialog.getByText('9.20€').waitFor()
  // At 10 % included in the price, 7.20 contains 7.20 / 11 = 0.65 of tax. Were the tip of 2.00
  // taxed as well, 9.20 / 11 would give 0.84.
  await dialog.getByText('0.65€').waitFor()
})
