/** An evening of a pizzeria, whose card is all options: which pizza it is arrives everywhere, however it was ordered. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { linkOf } from '../domain/web-buttons.ts'
import { sizes } from './support/browser.ts'
import { openDiner } from './support/diner.ts'
import { openKitchen, openKitchenPage, stations } from './support/kitchen.ts'
import { ticketsOf } from './support/paper.ts'
import { browser, service, sql, startSite } from './support/site.ts'
import { openTill } from './support/till.ts'
import { openWaiterPage } from './support/waiter.ts'

// The hook below already uses `service`, `sql` and `browser`, so this call stands ahead of it.
startSite()

/**
 * One restaurant and its three staff pages are shared by the whole file, and the tests run in the
 * order written. They build on each other: the late allergy is written into an order that the
 * telephone test has placed.
 */
let restaurant: string
let kitchen: Page
let till: Page
let waiter: Page
beforeAll(async () => {
  restaurant = await openKitchen(service)
  // One statement stores it all. `opening` is read by nobody, yet Postgres still runs an update in
  // a `with`. The ids have to come through `returning`, because the final insert can't see rows
  // that the same statement has just written. `array_position` keeps the groups in the order
  // listed, so the Margarita has its size last, and the kitchen is nevertheless expected to read
  // the size before the extras.
  await sql(
    `with opening as (
       update locales set horarios = (select jsonb_object_agg(day, '{"inicio": "00:00", "fin": "23:59"}'::jsonb)
         from unnest('{lunes,martes,miercoles,jueves,viernes,sabado,domingo}'::text[]) day) where id = $1::text::uuid
     ), card as (
       insert into categorias (local_id, nombre) values ($1::text::uuid, 'Pizzas') returning id
     ), choices as (
       insert into modificadores (local_id, nombre, tipo, opciones)
       select $1::text::uuid, choice.* from (values
         ('Tamaño', 'radio', '[{"nombre": "Mediana"}, {"nombre": "Familiar", "precio": 4}]'::jsonb),
         ('Una mitad', 'radio', '[{"nombre": "Margarita"}, {"nombre": "Diávola"}]'),
         ('La otra', 'radio', '[{"nombre": "Margarita"}, {"nombre": "Diávola"}]'),
         ('Extras', 'checkbox', '[{"nombre": "Cebolla", "precio": 1}]'),
         ('Sin ingredientes', 'checkbox', '[{"nombre": "Sin cebolla"}]')) choice
       returning id, nombre
     )
     insert into productos (local_id, categoria_id, estacion_id, nombre, precio_base, modificadores_ids)
     select $1::text::uuid, card.id, $2::text::uuid, pizza, price,
       array(select id from choices where nombre = any (groups) order by array_position(groups, nombre))
     from card, (values ('Pizza Margarita', 10, '{Extras,Sin ingredientes,Tamaño}'::text[]),
       ('Pizza Mitad y Mitad', 12, '{Tamaño,Una mitad,La otra}')) pizzas (pizza, price, groups)`,
    restaurant,
    stations.grill,
  )
  // The pages open only once the card is stored, so they have it from their first load.
  kitchen = await openKitchenPage(browser, service, restaurant)
  till = await openTill(browser, service, restaurant)
  waiter = await openWaiterPage(browser, service, restaurant)
})

/**
 * A string has to be the whole name, otherwise 'Añadir' would also match 'Añadir Pizza Margarita'.
 * A pattern matches as it is written. With several matches the first in the page is clicked, where
 * Playwright would otherwise refuse.
 */
const press = (page: Page, name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click()

/**
 * The group has to be named because both halves offer the same pizzas: 'Diávola' alone would match
 * twice.
 */
const choose = (page: Page, group: string, option: string) =>
  page.getByRole('group', { name: group }).getByText(option, { exact: true }).click()

/** On its screen and on its paper. */
async function kitchenReads(whose: string, ...pizzas: string[]) {
  // Brings screen and paper to one form. The station, the guest's name and the asterisks go first,
  // while the case still tells them apart; then line breaks and padding become single spaces, so a
  // line wrapped on paper equals the one on screen.
  const plain = (text: string) =>
    text
      .replace(/COCINA|Por: Ana|\*/g, ' ')
      .replace(/\s+/g, ' ')
      .trim()
      .toUpperCase()
  // A customer with two orders has two cards of the same name, and the last one counts. The list
  // is compared whole, so a dish too many, or in another order, fails as well.
  const card = kitchen.getByRole('article', { name: `Comanda ${whose}` }).last()
  await expect.poll(async () => (await card.locator('.dish').allInnerTexts()).map(plain)).toEqual(pizzas)
  const paper = async () =>
    (await ticketsOf(service)).flatMap(({ printer, text }) => (printer === 'cocina' ? plain(text) : []))
  // The dishes have to follow one another on a single ticket; spread over two tickets they don't
  // match.
  await expect.poll(paper, { timeout: 10_000 }).toContainEqual(expect.stringContaining(pizzas.join(' ')))
}

/** What the orders of a table or a customer come to. */
async function billed(whose: string) {
  // The left join keeps orders without a table, which are found by the customer's name. Orders
  // without dishes are left out. Nothing sorts the rows, so a caller can rely on their order only
  // where the totals are equal.
  const orders = await sql<{ total: number }>(
    `select total::float from comandas left join mesas m on m.id = mesa_id
     where items <> '[]' and (numero_mesa = $1 or datos_cliente ->> 'nombre' = $1)`,
    whose,
  )
  return orders.map(({ total }) => total)
}

test('the handset: an allergy for one of three, who is told from the others to the end', async () => {
  // The space after the number keeps a table such as 20 from matching.
  await press(waiter, /^2 /)
  await press(waiter, 'ABRIR MESA')
  for (const size of ['Mediana', 'Mediana', 'Mediana', 'Familiar']) {
    await press(waiter, 'Añadir Pizza Margarita')
    await choose(waiter, 'Tamaño', size)
    await press(waiter, 'Añadir')
  }
  await press(waiter, /Pulsa para revisar pedido/)
  // Three equal medium pizzas are in the order, and the note must reach just one of them: the
  // kitchen then reads 1 with the allergy and 2 without.
  await waiter.getByTitle('Añadir nota').first().click()
  // `keyboard.type` sends its keys to whatever has the focus, so typing before the field has it
  // would lose the note.
  await waiter.locator('input:focus').waitFor()
  await waiter.keyboard.type('ALERGIA: gluten')
  await press(waiter, 'ENVIAR COMANDA')
  await kitchenReads(
    '2',
    '1X PIZZA MARGARITA ALERGIA: GLUTEN | MEDIANA',
    '2X PIZZA MARGARITA MEDIANA',
    '1X PIZZA MARGARITA FAMILIAR',
  )

  // one of the others leaves
  await press(till, /^Mesa 2,/)
  // Counted from zero, this is the second Margarita line, the two medium ones without a note. The
  // question that follows proves it: it names one medium pizza and no allergy.
  await till.getByRole('button', { name: 'Más opciones: Pizza Margarita' }).nth(1).click()
  await press(till, 'Borrar Producto')
  await till.getByText('¿Borrar este producto de la comanda? 1x Pizza Margarita Mediana').waitFor()
  await press(till, 'Borrar')
  await kitchen.getByRole('alert').getByText('MEDIANA', { exact: true }).waitFor()
  await press(kitchen, 'ENTENDIDO')

  const dishes = kitchen.getByRole('article', { name: 'Comanda 2' }).locator('.dish')
  // Of the three pizzas left, the plain medium one isn't clicked, so two are waiting at the pass.
  for (const note of ['ALERGIA', 'FAMILIAR']) await dishes.filter({ hasText: note }).click()
  await press(waiter, 'Platos en el pase: 2')
  const atPass = waiter.getByRole('listitem').filter({ hasText: 'Pizza Margarita' })
  await atPass.getByText('Familiar').waitFor()
  // Takes the first of the two at the pass, which has to be the one with the allergy. The large
  // one stays there for the warning at payment.
  await press(waiter, 'Servido: Pizza Margarita')
  await atPass.getByText('ALERGIA: gluten').waitFor({ state: 'detached' })

  await press(till, 'Tarjeta')
  await till.getByText('1x Pizza Margarita (en el pase) Familiar Al cobrar, la mesa queda libre.').waitFor()
  await press(till, 'Cobrar igualmente')
  await press(till, 'Cobrar')
  await press(till, 'Sí, imprimir')
  const receipt = async () => (await ticketsOf(service)).find(({ printer }) => printer === 'barra')?.text
  // Four were ordered and one was deleted: 2 × 10 for the medium ones, 10 + 4 for the large one,
  // 34 together. The receipt counts the allergy pizza with the other medium one, although the
  // kitchen kept them apart.
  await expect
    .poll(receipt)
    .toMatch(/2 Pizza Margarita +20.00\s+Mediana\s+1 Pizza Margarita +14.00\s+Familiar[\s\S]+34.00 €/)
})

test('a guest’s phone: a large one without onion, and an allergy', async () => {
  const ana = await openDiner(browser, service, '1', 'Ana')
  await press(ana, 'Añadir Pizza Margarita')
  await choose(ana, 'Tamaño', 'Familiar')
  await choose(ana, 'Sin ingredientes', 'Sin cebolla')
  await press(ana, 'Añadir al Carrito')
  await press(ana, /Mi Pedido/)
  await press(ana, 'Añadir nota especial')
  await ana.getByRole('textbox').last().fill('ALERGIA: nueces')
  await press(ana, /Guardar/)
  await press(ana, /Confirmar Pedido/)
  // A note that begins with ALERGIA comes before the options.
  await kitchenReads('1', '1X PIZZA MARGARITA ALERGIA: NUECES | FAMILIAR | SIN CEBOLLA')
  // 10 + 4 for the size; leaving out the onion changes nothing.
  expect(await billed('1')).toEqual([14])
})

test('the till: half and half, and more onion', async () => {
  await press(till, /^Mesa 3,/)
  await press(till, 'Añadir productos')
  await press(till, '2 comensales')
  await press(till, 'ABRIR MESA')
  await press(till, /^Pizza Mitad/)
  // Only the second half is chosen. The size and the first half are expected as their first
  // options, Mediana and Margarita.
  await choose(till, 'La otra', 'Diávola')
  await press(till, 'Añadir')
  await press(till, /^Pizza Margarita/)
  await choose(till, 'Extras', 'Cebolla')
  await press(till, 'Añadir')
  await press(till, 'CONFIRMAR Y AÑADIR')
  await kitchenReads(
    '3',
    '1X PIZZA MITAD Y MITAD MEDIANA | MARGARITA | DIÁVOLA',
    '1X PIZZA MARGARITA MEDIANA | CEBOLLA',
  )
  // 12 for the halves, and 10 + 1 for the Margarita with onion.
  expect(await billed('3')).toEqual([23])
})

test('the telephone: twice the same', async () => {
  // An ordinary note comes after the options, unlike an allergy. Both orders are compared with
  // this list.
  const pizzas = [
    '1X PIZZA MITAD Y MITAD FAMILIAR | MARGARITA | MARGARITA',
    '1X PIZZA MARGARITA MEDIANA | SIN CEBOLLA | MUY HECHA',
  ]
  await press(till, /Llevar/)
  await press(till, /Nuevo pedido/)
  await till.getByRole('textbox', { name: 'Teléfono' }).fill('600 100 200')
  await till.getByRole('textbox', { name: 'Nombre del cliente' }).fill('Marta')
  await press(till, /^Pizza Mitad/)
  await choose(till, 'Tamaño', 'Familiar')
  await press(till, 'Añadir')
  await press(till, /^Pizza Margarita/)
  await choose(till, 'Sin ingredientes', 'Sin cebolla')
  await till.getByLabel('Nota para el plato').fill('muy hecha')
  await press(till, 'Añadir')
  await press(till, 'COBRAR AL RECOGER')
  await kitchenReads('Marta', ...pizzas)

  await press(till, /Nuevo pedido/)
  // Half the number, without its spaces, is enough to find the customer of the first call. The
  // keys are sent one by one, as when typing.
  await till.getByRole('textbox', { name: 'Teléfono' }).pressSequentially('600100')
  await press(till, /^Marta/)
  await press(till, /^Lo de la última vez/)
  await press(till, 'COBRAR AL RECOGER')
  // Each order is 12 + 4 for the large halves and 10 for the Margarita. It is polled because the
  // second may not be stored yet.
  await expect.poll(() => billed('Marta')).toEqual([26, 26])
  await kitchenReads('Marta', ...pizzas)
})

test('the telephone: an allergy that is told late stops no pizza, and its size stays without a note', async () => {
  // The steps are passed as functions because a promise would start its click before the note's
  // dialog is open. They run one by one, between opening the note and saving the order.
  const change = async (...how: (() => Promise<void>)[]) => {
    await till.getByRole('button', { name: 'Editar' }).first().click()
    await press(till, 'Nota para Pizza Margarita')
    for (const step of how) await step()
    await press(till, 'GUARDAR PEDIDO')
  }
  // The text is matched whole, so an empty `note` proves that nothing follows the options any
  // more.
  const pizza = (note: string) =>
    kitchen
      .locator('.dish', { hasText: /CAMBIO/ })
      .getByText(`MEDIANA | SIN CEBOLLA${note}`, { exact: true })
      .waitFor()
  await change(
    () => till.getByRole('textbox', { name: 'Nota', exact: true }).fill('ALERGIA: nueces'),
    () => press(till, 'Guardar'),
  )
  await pizza(' | ALERGIA: NUECES')
  const paper = async () => (await ticketsOf(service)).map(({ text }) => text)
  // The raw ticket is searched here, with its upper and lower case. `\s*` allows for a line break
  // within the note.
  await expect
    .poll(paper, { timeout: 10_000 })
    .toContainEqual(
      expect.stringMatching(/CAMBIO DE NOTAS[\s\S]*MARTA[\s\S]*Sin cebolla \| ALERGIA:\s*nueces/),
    )
  await change(() => press(till, 'Borrar'))
  await pizza('')
  // `count` doesn't wait, so it is asked only after the last change has reached the kitchen. A
  // deleted dish raised an alert in the first test; a changed note must not.
  expect(await kitchen.getByRole('alert').count()).toBe(0)
  expect(await billed('Marta')).toEqual([26, 26])
})

test('the web page, which sells them as they come', async () => {
  // A context of its own shares no cookies or storage with the staff pages.
  const context = await browser.newContext({ viewport: sizes.handset })
  const luis = await context.newPage()
  await luis.goto(linkOf('llevar', service.url, restaurant))
  await press(luis, /^Añadir Pizza Margarita/)
  await press(luis, /Ver carrito/)
  await press(luis, 'Continuar')
  await luis.getByLabel('Nombre').fill('Luis')
  await luis.getByLabel('Teléfono').fill('600 300 400')
  await luis.getByLabel('Email').fill('luis@casa.test')
  await press(luis, /Pagar con tarjeta/)
  await press(luis, 'Pagar')
  await luis.getByText('¡Pedido recibido!').waitFor()
  // No option was chosen, so it is the base price of 10 and the kitchen reads the first size. The
  // confirmation has been awaited, so one look at the database is enough.
  expect(await billed('Luis')).toEqual([10])
  await kitchenReads('Luis', '1X PIZZA MARGARITA MEDIANA')
})
