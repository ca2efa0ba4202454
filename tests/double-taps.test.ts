/** Hands in a hurry: what is pressed twice is done once, on every kind of list and step, and quick honest presses all count. */
import type { Locator, Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { dish, openKitchen, openKitchenPage, sendOrder } from './support/kitchen.ts'
import { browser, service, sql, startSite } from './support/site.ts'
import { openTill } from './support/till.ts'
import { openWaiterPage } from './support/waiter.ts'

startSite()

/**
 * All tests of the file share this restaurant, and what one test uses up stays used up. That is
 * why the tests about tasks set them back to 'pendiente' first.
 */
let restaurant: string
beforeAll(async () => {
  restaurant = await openKitchen(service)
  // One statement fills every list. Postgres runs each inserting `with` part even if nothing reads
  // it, but the parts cannot see each other's rows in the tables, so ids are passed on through
  // `returning`. Six of each leave enough for the four hurries, which take one entry apiece.
  await sql(
    `with menu as (insert into categorias (local_id, nombre) values ($1::text::uuid, 'Platos') returning id),
     dishes as (
       insert into productos (local_id, categoria_id, nombre, precio_base)
       select $1::text::uuid, menu.id, 'Plato ' || n, 10 from menu, generate_series(1, 6) n returning id, nombre
     ), stock as (
       insert into ingredientes (local_id, nombre) select $1::text::uuid, 'Verdura ' || n from generate_series(1, 6) n returning id, nombre
     ), sheet as (
       insert into escandallos (local_id, producto_id, ingrediente_id, cantidad_necesaria)
       select $1::text::uuid, dishes.id, stock.id, 1 from dishes, stock where dishes.nombre = 'Plato 1'
     ), draft as (insert into pedidos_cocina (local_id) values ($1::text::uuid) returning id),
     wanted as (
       insert into pedidos_lineas (local_id, pedido_id, ingrediente_id, cantidad)
       select $1::text::uuid, draft.id, stock.id, 1 from draft, stock
     ), tasks as (
       insert into tareas_cocina (local_id, descripcion) select $1::text::uuid, 'Tarea ' || n from generate_series(1, 6) n
     )
     insert into comandas (local_id, tipo, estado, datos_cliente, items)
     select $1::text::uuid, 'Para Llevar', 'abierta', jsonb_build_object('nombre', 'Cliente ' || n),
       '[{"nombre": "Flan", "precio_unitario": 5}]' from generate_series(1, 6) n`,
    restaurant,
  )
})

const press = (page: Page, name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click()

// ---------------------------------------------------------------- hands

type Tool = 'mouse' | 'finger'

/** Presses where the button is now, whatever comes to lie there: as often as there are pauses, and once before. */
async function pressFast(button: Locator, tool: Tool, ...pauses: number[]) {
  // Works with coordinates because a locator's own click would look the button up again and follow
  // it. Here the later presses must land on whatever has moved into its place.
  const page = button.page()
  await button.scrollIntoViewIfNeeded()
  const box = await button.boundingBox()
  // The box is null for an element that is not visible; failing here beats pressing at a
  // meaningless spot.
  if (!box) throw new Error('This is not in sight')
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  // Every press gets its own timer from a common start, so a slow click does not push back the
  // next one. Pauses of 120, 200 and 300 give presses at 0, 120, 320 and 620 ms.
  const presses = [0, ...pauses].map(async (_, nth) => {
    await new Promise(resolve =>
      setTimeout(
        resolve,
        pauses.slice(0, nth).reduce((sum, one) => sum + one, 0),
      ),
    )
    return tool === 'mouse' ? page.mouse.click(x, y) : page.touchscreen.tap(x, y)
  })
  await Promise.all(presses)
}

/**
 * The pauses and delays put the second press on either side of the answer. At 350 ms with answers
 * delayed by 250, the list may already have closed up when it lands; at 120 ms with the same
 * delay, the first request is still open.
 */
const hurries: [tool: Tool, pause: number, answersAfter: number][] = [
  ['mouse', 120, 0],
  ['finger', 350, 0],
  ['mouse', 350, 250],
  ['finger', 120, 250],
]

// ---------------------------------------------------------------- lists that close up

interface Case {
  open: () => Promise<Page>
  /** The first of the list. */
  button: (page: Page) => Locator
  /** How many are left. */
  left: (page: Page) => Promise<number>
  /**
   * Left out, both tools are tried; otherwise hurries with other tools are skipped.
   */
  tools?: Tool[]
}

/**
 * Gives back a function, so that a page is opened only when a test asks for it. The steps are
 * pressed in the order given.
 */
const kitchenOffice =
  (...way: (string | RegExp)[]) =>
  async () => {
    const page = await openKitchenPage(browser, service, restaurant)
    await press(page, 'Cocina')
    for (const step of way) await press(page, step)
    return page
  }
/**
 * The text is placed right after `from`, so it may bring its own joins and `where`. The cast turns
 * Postgres's bigint count into a plain integer.
 */
const count = (from: string) => async () =>
  (await sql<{ count: number }>(`select count(*)::int from ${from}`))[0].count

const cartOf = (waiter: Page) => waiter.getByRole('dialog', { name: 'Comanda' })

const lists: Record<string, Case> = {
  'what a dish is made of': {
    open: kitchenOffice('Libro de platos', /^Plato 1/),
    button: page => page.getByRole('button', { name: /^Quitar Verdura/ }).first(),
    left: count('escandallos'),
  },
  'what is to be bought': {
    open: kitchenOffice(/Pedidos/),
    button: page => page.getByRole('button', { name: /^Eliminar: Verdura/ }).first(),
    left: count('pedidos_lineas'),
  },
  'the tasks of the kitchen': {
    open: kitchenOffice(/Tareas/),
    button: page => page.getByRole('checkbox', { name: /^Tarea/ }).first(),
    left: count(`tareas_cocina where estado = 'pendiente'`),
  },
  'the steps of a dish on the kitchen’s board': {
    // Progress is counted in steps, not dishes: a line at 'en_cocina' counts twice, at 'en_pase'
    // once and at 'servido' not at all. Each press must therefore lower the sum by one. Orders
    // without a table are left out, which excludes those inserted for pick-up.
    async open() {
      await sendOrder(service, '6', [dish('Sopa'), dish('Pan')])
      return openKitchenPage(browser, service, restaurant)
    },
    button: page => page.locator('[id^=item-]').first(),
    // in the order of the alphabet come "en_cocina", "en_pase", "servido"
    left: count(`comandas, jsonb_array_elements(items) line, unnest(array['en_cocina', 'en_pase']) step
      where mesa_id is not null and line ->> 'estado_item' <= step`),
    tools: ['mouse'],
  },
  'the next step of orders to pick up': {
    async open() {
      const page = await openTill(browser, service, restaurant)
      await press(page, /Llevar$/)
      return page
    },
    // A sent order leaves the state 'abierta', so the number of open ones falls by one with each
    // press that counts.
    button: page => page.getByRole('button', { name: 'Enviar a Cocina' }).first(),
    left: count(`comandas where estado = 'abierta'`),
  },
  'a waiter’s cart': {
    // The six dishes are put in the cart one by one and never sent, which is why this case counts
    // the entries on the page and not in the database.
    async open() {
      const page = await openWaiterPage(browser, service, restaurant)
      await press(page, /^1 /)
      await press(page, 'ABRIR MESA')
      for (let n = 1; n <= 6; n++) await press(page, `Añadir Plato ${n}`)
      await press(page, /Pulsa para revisar pedido/)
      return page
    },
    button: page =>
      cartOf(page)
        .getByRole('button', { name: /^Quitar Plato/ })
        .first(),
    left: page => cartOf(page).getByRole('listitem').count(),
  },
}

test.each(Object.entries(lists))(
  '%s: a press in a hurry takes one',
  async (_, { open, button, left, tools }) => {
    const page = await open()
    await button(page).waitFor()
    // The route below reads this variable at every request, so each hurry can change the delay
    // without a new route. It starts at 0, and the page is opened before the route exists, so the
    // set-up is not slowed down.
    let answersAfter = 0
    await page.route(/\/(rest|functions)\//, async route => {
      await new Promise(resolve => setTimeout(resolve, answersAfter))
      // Hands the request on unchanged, to an earlier route if there is one and otherwise to the
      // network.
      await route.fallback()
    })
    for (const [tool, pause, delay] of hurries) {
      if (tools && !tools.includes(tool)) continue
      answersAfter = delay
      const before = await left(page)
      await pressFast(button(page), tool, pause)
      // The poll ends as soon as one entry is gone, which would also be true for a moment if two
      // were being taken. The second of waiting and the repeated count catch a late second one.
      await expect.poll(() => left(page)).toBe(before - 1)
      await page.waitForTimeout(1000)
      expect(await left(page), `${tool} ${pause}`).toBe(before - 1)
    }
    await page.context().close()
  },
)

// ---------------------------------------------------------------- steps

test('an order to the suppliers that is moved on in a hurry is sent, and not received as well', async () => {
  // Gives the draft a line of its own, so it is not empty even if earlier tests have taken others
  // from it. Without a draft nothing is inserted.
  await sql(
    `with draft as (select id from pedidos_cocina where estado = 'borrador')
     insert into pedidos_lineas (local_id, pedido_id, producto_manual, cantidad)
     select $1::text::uuid, id, 'Servilletas', 1 from draft`,
    restaurant,
  )
  const page = await kitchenOffice(/Pedidos/)()
  const states = async () =>
    (await sql<{ estado: string }>('select estado from pedidos_cocina order by creado_el')).map(
      ({ estado }) => estado,
    )
  // Each round makes four presses but may advance a single state: from 'borrador' to 'enviado',
  // then from there to 'recibido'. Overshooting in the first round would show as 'recibido'.
  for (const [tool, state] of [
    ['mouse', 'enviado'],
    ['finger', 'recibido'],
  ] as const) {
    await pressFast(page.getByRole('button', { name: 'Avanzar →' }), tool, 120, 200, 300)
    await expect.poll(states).toContain(state)
    await page.waitForTimeout(1000)
    // Checked again after a second, now for the oldest order only, to catch a step that arrives
    // after the poll was satisfied.
    expect((await states())[0]).toBe(state)
  }
})

test('an impatient press that meets the answer does not take the next task', async () => {
  await sql(`update tareas_cocina set estado = 'pendiente'`)
  const page = await kitchenOffice(/Tareas/)()
  const waiting: (() => void)[] = []
  // Holds back every PATCH until the test calls its entry in `waiting`, while other requests pass
  // so that the list can load. The length of `waiting` is thus the number of changes sent so far.
  await page.route('**/rest/tareas_cocina*', async route => {
    if (route.request().method() === 'PATCH') await new Promise<void>(answer => waiting.push(answer))
    await route.fallback()
  })
  const task = page.getByRole('checkbox', { name: /^Tarea/ })
  await task.first().waitFor()
  const tasks = await task.count()
  // The box is measured anew at each call, so a tap goes to whichever task is first at that time.
  const tap = () => pressFast(task.first(), 'finger')
  for (let n = 0; n < 3; n++) {
    await tap()
    await page.waitForTimeout(700)
  }
  // Three taps, 700 ms apart, on a task whose answer is pending may send one request only.
  expect(waiting).toHaveLength(1)
  waiting[0]()
  await expect.poll(() => task.count()).toBe(tasks - 1)
  // This tap follows directly on the list closing up, so it meets the next task before anybody
  // could have read it. It must send nothing, and the count stays at 1.
  await tap()
  // who has looked takes the next one
  await page.waitForTimeout(1000)
  expect(waiting).toHaveLength(1)
  await tap()
  await expect.poll(() => waiting.length).toBe(2)
})

test('a second finger on its way down a list does not take the task that has come to its place', async () => {
  await sql(`update tareas_cocina set estado = 'pendiente'`)
  const page = await kitchenOffice(/Tareas/)()
  const tasks = page.getByRole('checkbox', { name: /^Tarea/ })
  // Four tasks are needed: once the first has gone, the fourth moves up to where the third was.
  await tasks.nth(3).waitFor()
  // Names and place are noted before anything moves, because positions in the list mean other
  // tasks afterwards.
  const [first, , third] = await tasks.evaluateAll(all => all.map(task => task.ariaLabel))
  const place = await tasks.nth(2).boundingBox()
  await pressFast(tasks.first(), 'finger')
  await page.getByRole('checkbox', { name: first ?? '' }).waitFor({ state: 'detached' })
  // Aims just inside the corner of the third task's old place, where the former fourth now lies.
  // That one must not be taken.
  await page.touchscreen.tap((place?.x ?? 0) + 20, (place?.y ?? 0) + 20)
  await page.waitForTimeout(700)
  // After the pause the third task is pressed at its new place, and this time the press has to
  // count.
  await pressFast(page.getByRole('checkbox', { name: third ?? '' }), 'finger')
  // In Postgres false sorts before true, so the third task comes last whatever the names are, and
  // the order of the expected list is fixed.
  const done = () =>
    sql(`select descripcion from tareas_cocina where estado = 'hecha' order by descripcion = $1`, third)
  await expect.poll(done).toEqual([{ descripcion: first }, { descripcion: third }])
})

// ---------------------------------------------------------------- quick and honest

test('quick presses that are meant all count: units, two dishes, Enter', async () => {
  const page = await openWaiterPage(browser, service, restaurant)
  await press(page, /^2 /)
  await press(page, 'ABRIR MESA')
  const dish = (n: number) => page.getByRole('button', { name: `Añadir Plato ${n}` })
  await dish(1).waitFor()
  // Four pauses make five presses, with the mouse and then with the finger: ten units of the first
  // dish.
  for (const tool of ['mouse', 'finger'] as const) await pressFast(dish(1), tool, 90, 90, 90, 90)
  // Both taps run at the same time on different buttons; neither may be swallowed as a repeat of
  // the other.
  await Promise.all([pressFast(dish(2), 'finger'), pressFast(dish(3), 'finger')])
  await dish(4).focus()
  for (let n = 0; n < 3; n++) await page.keyboard.press('Enter')
  await press(page, /Pulsa para revisar pedido/)
  // The patterns start at the beginning of the line, and the space after the number keeps 1 from
  // matching 10.
  await expect
    .poll(() => cartOf(page).getByRole('listitem').allInnerTexts())
    .toEqual(
      [/^10\s+Plato 1/, /^1\s+Plato 2/, /^1\s+Plato 3/, /^3\s+Plato 4/].map(line =>
        expect.stringMatching(line),
      ),
    )
})
