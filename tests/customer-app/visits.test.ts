/** What befalls a guest's phone during a visit: the till closes, the page is left open, the way back is pressed. */
import { beforeAll, expect, onTestFinished, test } from 'vitest'
import { openDiner } from '../support/diner.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openRestaurant } from '../support/waiter.ts'

// The first test works at table 2 and the second at table 1, so neither meets the orders of the
// other.
startSite()

beforeAll(async () => {
  const restaurant = await openRestaurant(service)
  await sql(`with menu as (insert into categorias (local_id, nombre) values ('${restaurant}', 'Platos') returning id)
    insert into productos (local_id, categoria_id, nombre, precio_base) select '${restaurant}', id, 'Croquetas', 10 from menu`)
})

test('a phone that has only looked at the table sees no later guests there, not even loaded again', async () => {
  const looks = await openDiner(browser, service, '2')
  const ana = await openDiner(browser, service, '2', 'Ana')
  // Writes an order straight into the table. It is called twice: once for the guests of now, once
  // for those who come after them.
  const order = () =>
    sql(`insert into comandas (local_id, mesa_id, items)
      select local_id, id, '[{"nombre": "Paella", "precio_unitario": 20}]' from mesas where numero_mesa = '2'`)
  await order()
  const bill = looks.getByRole('button', { name: 'La Cuenta' })
  // The phone must have shown the first bill, or its absence at the end would prove nothing.
  await bill.waitFor()
  await sql(`select private.free_table(id) from mesas where numero_mesa = '2'`)
  // Once Ana hears of it the table has been freed, so the next order belongs to later guests.
  await ana.getByText('Comanda cancelada').waitFor()
  await order()
  await looks.reload()
  await looks.getByRole('button', { name: 'VER LA CARTA' }).click()
  await looks.getByRole('button', { name: 'Ahora no' }).click()
  // Waits for the page to stand before the bill is counted: `count` does not wait, and would find
  // none on a page still loading.
  await looks.getByRole('button', { name: 'Pedido' }).waitFor()
  expect(await bill.count()).toBe(0)
})

test('the way back closes what lies over the menu; with the till closed nothing is ordered, nor at a table that is gone', async () => {
  const ana = await openDiner(browser, service, '1', 'Ana')
  const press = (name: string) => ana.getByRole('button', { name }).click()
  await press('Añadir Croquetas')
  await press('Mi Pedido')
  await press('Añadir nota especial')
  await ana.getByLabel('Nota para cocina').waitFor()
  // One step back closes one layer: the note goes, and the cart beneath it stays open.
  await ana.evaluate(() => history.back())
  await ana.getByLabel('Nota para cocina').waitFor({ state: 'detached' })
  await ana.getByRole('button', { name: 'Confirmar Pedido' }).waitFor()

  await sql('update apertura_caja set activa = false')
  // Opens the till again even if the test fails halfway.
  onTestFinished(async () => {
    await sql('update apertura_caja set activa = true')
  })
  await ana.getByText('no se puede pedir desde el móvil. Pregunta al camarero').waitFor()
  await ana.evaluate(() => history.back())
  await ana.getByRole('dialog').waitFor({ state: 'detached' })
  await ana.getByText('pero puedes ver la carta').waitFor()

  await sql(`update mesas set estado = 'libre' where numero_mesa = '1'`)
  await ana.getByText('La mesa se ha liberado').waitFor()
  await press('Añadir Croquetas')
  // With the table freed there is nothing to join, so adding a dish does not lead to the question
  // for a name.
  expect(await ana.getByLabel('Tu nombre').count()).toBe(0)
  await sql(`delete from mesas where numero_mesa = '1'`)
  // the phone is taken up again
  await ana.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await ana.getByText('No se ha detectado la mesa').waitFor()
}, 120_000)
