/** A kitchen without screens: from its tickets alone the cook knows all evening what to cook, and for which table. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { dish, sendOrder } from '../support/kitchen.ts'
import { ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'
import { deleteDish, openRestaurant, openWaiterPage } from '../support/waiter.ts'

startSite()

let restaurant: string
let waiter: Page
let till: Page
beforeAll(async () => {
  restaurant = await openRestaurant(service)
  // One statement fills both tables: the new category returns its id and the three dishes take it
  // from there. The waiter's buttons are later looked up by these names, as in «Añadir Flan».
  await service.ground.db.withAllRights(query =>
    query(
      `with menu as (insert into categorias (local_id, nombre) values ($1::text::uuid, 'Platos') returning id)
       insert into productos (local_id, categoria_id, nombre, precio_base)
       select $1::text::uuid, id, dish, 10 from menu, (values ('Croquetas'), ('Solomillo'), ('Flan')) dishes (dish)`,
      [restaurant],
    ),
  )
  till = await openTill(browser, service, restaurant)
  waiter = await openWaiterPage(browser, service, restaurant)
})

// ---------------------------------------------------------------- the cook

interface Task {
  table: string
  dish: string
  /**
   * True when a line «EN ESPERA» came before the dish, until a MARCHAR ticket starts it.
   */
  isHeld: boolean
}

/**
 * A line that begins like this opens a new ticket. It is kept whole as the head, and further down
 * CANCELADA and CAMBIO DE MESA must match exactly, while MARCHAR and REENVIO may be followed by
 * more words.
 */
const heads = /^(NUEVA COMANDA|AÑADIDO|MARCHAR|CANCELADA|CAMBIO DE MESA|REENVIO COMANDA)/

/** Reads the tickets one after the other, and does what they say. */
function doAsTold(tickets: string[]) {
  let tasks: Task[] = []
  // These carry over from line to line, because a dish line names neither its table nor what is to
  // be done with the dish.
  let [head, table, goesTo, isHeld] = ['', '', '', false]
  // Looks only at the table of the current ticket, without regard to capitals. It throws when
  // nothing fits, so a ticket that cancels, moves or starts an unannounced dish cannot pass
  // unnoticed.
  const known = (dish: string, isMeant = (_: Task) => true) => {
    const task = tasks.find(
      one => one.table === table && one.dish.toUpperCase() === dish.toUpperCase() && isMeant(one),
    )
    if (!task) throw new Error(`${head}, mesa ${table}: «${dish}» no está en ningún ticket`)
    return task
  }
  for (const line of tickets.flatMap(text => text.split('\n').map(words => words.trim()))) {
    if (heads.test(line)) [head, table, goesTo] = [line, '', '']
    else if (line.startsWith('MESA')) {
      // «MESA 4» gives «4». A reprint first clears the tasks of its table and its dish lines then
      // write them anew; otherwise a dish that was printed before would count twice.
      table = line.slice(5)
      // what was lost is on this ticket
      if (head.startsWith('REENVIO')) tasks = tasks.filter(one => one.table !== table)
    } else if (line.startsWith('A MESA')) goesTo = line.slice(7)
    else if (line === 'EN ESPERA') isHeld = true
    // «2x Solomillo» gives 2 units of Solomillo, with or without an «X » in front. Other lines are
    // passed over before isHeld is cleared, so «EN ESPERA» lasts until the next dish line.
    const [, units, dish] = /^(?:X )?(\d+)x (.*)/.exec(line) ?? []
    if (!dish) continue
    for (let unit = 0; unit < Number(units); unit++) {
      // In the first three cases each round puts its task out of reach of the next search: it is
      // removed, has left the table or is no longer held. So «2x» changes two tasks, not one task
      // twice.
      if (head === 'CANCELADA') tasks.splice(tasks.indexOf(known(dish)), 1)
      else if (head === 'CAMBIO DE MESA') known(dish).table = goesTo
      else if (head.startsWith('MARCHAR')) known(dish, task => task.isHeld).isHeld = false
      else tasks.push({ table, dish, isHeld })
    }
    isHeld = false
  }
  return tasks.map(({ table, dish, isHeld }) => `${table}: ${dish}${isHeld ? ', espera' : ''}`).sort()
}

/**
 * The newest ticket stands first in the list, but the cook has to read the oldest first, or a
 * cancellation would come before its dish.
 */
const inKitchen = async () => doAsTold((await ticketsOf(service)).map(({ text }) => text).reverse())

/**
 * Cutting three characters takes off «4: », which fits table numbers of one digit.
 */
const forTable = async (table: string) =>
  (await inKitchen()).flatMap(task => (task.startsWith(`${table}: `) ? task.slice(3) : []))

// ---------------------------------------------------------------- the waiter

const press = (name: string | RegExp) =>
  waiter.getByRole('button', { name, exact: typeof name === 'string' }).tap()
const review = () => press(/Pulsa para revisar pedido/)

/**
 * The table must be occupied already. The message at the end says that the order was sent, not
 * that it was printed: it comes without an open till too.
 */
async function send(table: string, ...dishes: string[]) {
  await press(new RegExp(`^${table} ocupada`))
  for (const dish of dishes) await press(`Añadir ${dish}`)
  await review()
  await press('ENVIAR COMANDA')
  await waiter.getByText('Pedido enviado a cocina').waitFor()
}

test('each dish is cooked once, for the table where its guests sit', async () => {
  await press(/^1 libre/)
  await press('2 comensales')
  await press('ABRIR MESA')
  await press('Añadir Croquetas')
  await waiter.getByRole('tab', { name: '2º Plato' }).tap()
  await press('Añadir Solomillo')
  await press('Añadir Solomillo')
  await review()
  await press('PASES')
  await press('ENVIAR COMANDA')
  await expect.poll(inKitchen).toEqual(['1: Croquetas', '1: Solomillo, espera', '1: Solomillo, espera'])

  // the till is at its bookings meanwhile
  await till.getByRole('button', { name: 'Reservas' }).tap()
  await till.getByText('No se encontraron reservas').waitFor()
  await press(/^1 ocupada/)
  await review()
  await press('Marchar Pase 2º')
  // There are still three tasks. Had the started course been printed like a new order, the two
  // Solomillos would stand here twice.
  await expect.poll(inKitchen).toEqual(['1: Croquetas', '1: Solomillo', '1: Solomillo'])
  await press('Cerrar')
  await press('Cambiar de mesa')
  await waiter.getByLabel('Selecciona Mesa Libre').selectOption({ label: 'Mesa 2 (libre)' })
  await press('Mover a nueva mesa')
  await expect.poll(inKitchen).toEqual(['2: Croquetas', '2: Solomillo', '2: Solomillo'])

  await press(/^2 ocupada/)
  await review()
  await deleteDish(waiter, 'Croquetas')
  await expect.poll(inKitchen).toEqual(['2: Solomillo', '2: Solomillo'])
  await press('Cerrar')
  await press('Volver')
})

test('while no till is open the waiter hears that the kitchen knows nothing, and can print himself', async () => {
  await sendOrder(service, '4', [dish('Solomillo')])
  // The first ticket must be out before the till closes, so that only the Flan can be the dish
  // without paper.
  await expect.poll(() => forTable('4')).toEqual(['Solomillo'])
  await till.close()
  await send('4', 'Flan')
  await waiter.getByText('Mesa 4: cocina aún no tiene el ticket. Avísales.').waitFor({ timeout: 30_000 })
  expect(await forTable('4')).toEqual(['Solomillo'])
  await press(/^4 ocupada/)
  await press('Reenviar comanda a cocina')
  await waiter.getByText('✅ Comanda reenviada a cocina').waitFor()
  // The reprint lists the whole table, and the Solomillo is still there once.
  expect(await forTable('4')).toEqual(['Flan', 'Solomillo'])
  await press('Volver')

  // a till that comes back prints what it finds, and nothing a second time
  await send('4', 'Croquetas')
  const old = await sendOrder(service, '3', [dish('Callos')])
  // Forty minutes without paper are enough for the till to ask instead of printing by itself.
  await sql(
    `update comandas set sin_papel_desde = now() - interval '40 minutes' where id = $1::text::uuid`,
    old,
  )
  till = await openTill(browser, service, restaurant)
  // Croquetas was sent while no till was open and is printed now; Flan, which the waiter reprinted
  // himself, does not come a second time.
  await expect.poll(() => forTable('4')).toEqual(['Croquetas', 'Flan', 'Solomillo'])
  // what has waited for longer a person decides
  await till.getByText('Mesa 3 · Comanda sin imprimir').waitFor()
  await till.getByText('Preparar: 1x Callos').waitFor()
  await till.getByRole('button', { name: 'Marcar impresa' }).tap()
  await till.getByRole('button', { name: 'Marcar', exact: true }).tap()
  await till.getByText('IMPRESIÓN FALLIDA').waitFor({ state: 'hidden' })

  await press(/^4 ocupada/)
  await press('Liberar mesa')
  await press('Liberar')
  await expect.poll(() => forTable('4')).toEqual([])
  // Marking the order as printed gave the cook no ticket for the Callos.
  expect(await forTable('3')).toEqual([])
}, 90_000)
