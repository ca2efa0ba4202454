/** An operator takes on a sales rep, who sells, sets a restaurant up, and is paid for it. */
import { beforeEach, expect, test } from 'vitest'
import { account, aRestaurant, callFunction } from '../support/callers.ts'
import { openConsole, operator } from '../support/console.ts'
import { browser, db, service, sql, startSite } from '../support/site.ts'

/**
 * A price of null means that it is agreed for each sale, as the form below demands for "Cadena".
 * The bonus goes into the monthly settlement.
 */
const prices = JSON.stringify([
  { nombre: 'Gratis', precio: 0 },
  { nombre: 'Básico', precio: 39, bonus: 50 },
  { nombre: 'Cadena', precio: null, bonus: 200 },
])
startSite({ settings: { OPERATORS: operator, PRICE_LIST: prices } })
// the console shows all there are
beforeEach(async () => {
  await sql('delete from comerciales')
  await sql('delete from locales')
})

test('a new rep sells to a restaurant, sets it up, and is paid for the month when it is over', async () => {
  await aRestaurant(db)
  const page = await openConsole({ service, browser }, 'comerciales')
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const told = (words: string) => page.getByRole('status').filter({ hasText: words }).waitFor()
  const card = (title: string) =>
    page.locator('section.card').filter({ has: page.getByRole('heading', { name: title, exact: true }) })
  await page.getByText('Sin comerciales. Crea el primero arriba.').waitFor()

  await page.getByLabel('Nombre').fill('Ana')
  // The address is typed with a capital; further down the rep acts under the same one in small
  // letters.
  await page.getByLabel('Email').fill('Ana@Zantivo.test')
  await button('Crear').click()
  await told('Comercial creado ✓')

  // The cards for sales and for set-ups both have fields named "Restaurante" and "Comercial", so
  // each field is looked for within its own card.
  const sale = card('Asignar Venta a Comercial')
  await sale.getByLabel('Restaurante').selectOption('Casa Paca')
  await sale.getByLabel('Comercial').selectOption('Ana')
  await sale.getByLabel('Plan vendido').selectOption('Cadena')
  await button('Asignar').click()
  await page.getByText('Indica el precio mensual acordado del plan Cadena').waitFor()
  // The amount is typed with a decimal comma. It has to be read as 120.50, which the rep's card
  // rounds to 121€.
  await sale.getByLabel('Precio mensual acordado').fill('120,50')
  await button('Asignar').click()
  await told('Venta asignada ✓')
  await page.getByRole('article').filter({ hasText: '1 Cadena' }).getByText('121€').waitFor()

  const setUps = card('Setups (Puesta en marcha)')
  // Without exact, "Comercial" would match "Pago comercial" as well, and two fields are one too
  // many for selectOption.
  await setUps.getByLabel('Comercial', { exact: true }).selectOption('Ana')
  await setUps.getByLabel('Restaurante').selectOption('Casa Paca')
  // Zero is a valid payment and must not be taken for an empty field. The sum that counts later,
  // 80, is written into the table below.
  await setUps.getByLabel('Pago comercial').fill('0')
  await button('Asignar setup').click()
  await told('Setup asignado ✓')
  await setUps.getByRole('row', { name: /Ana.*0.00€.*PENDIENTE/s }).waitFor()
  await sql('update comercial_setups set pago_comercial = 80')
  const [job] = await sql<{ id: string; rep: string }>(
    'select id::text, comercial_id::text as rep from comercial_setups',
  )
  // The rep reports the set-up as done under the rep's own account; the operator can approve it
  // after that.
  await callFunction(db, await account(db, 'ana@zantivo.test'), 'comercial_mark_setup_completed', {
    p_setup_id: job.id,
    p_comercial_id: job.rep,
  })
  // The console knows nothing of a change made outside of it until it loads again.
  await page.reload()
  // The button with the tick opens the question and the one without it answers; exact names keep
  // the two apart.
  await button('✓ Aprobar').click()
  await button('Aprobar').click()
  await told('Setup aprobado ✓')

  const settlements = card('Liquidaciones Mensuales')
  await button('Generar').click()
  // The sum is 200 bonus for "Cadena", 80 for the approved set-up, and 10% of 120.50, which is
  // 12.05: 292.05 together. A month still running cannot be paid yet.
  await settlements.getByRole('row', { name: /Ana.*292.05€.*Mes en curso/s }).waitFor()
  await expect.poll(() => page.getByRole('article').innerText()).toContain('292€')

  // a month later
  await sql(`update comercial_liquidaciones set mes = '2026-03'`)
  await sql(`update comerciales set creado_el = '2026-03-01'`)
  await sql(`update comercial_ventas set fecha_venta = '2026-03-02'`)
  await sql(`update comercial_setups set fecha_aprobado = '2026-03-03'`)
  await settlements.getByLabel('Mes').selectOption('2026-03')
  // Generating again for the past month has to come to the same 292.05, now with a button to pay
  // it.
  await button('Generar').click()
  await button('Pagar').click()
  await button('Marcar pagada').click()
  await told('Marcada como pagada ✓')
  await settlements.getByRole('row', { name: /Ana.*292.05€.*✓ \d/s }).waitFor()

  await page.reload()
  await button('Ver restaurantes →').click()
  await button('Ficha').click()
  await page.getByText(/ · Registrado \d/).waitFor()
})

test('who leaves may lose the restaurants too, and comes back without them', async () => {
  const restaurant = await aRestaurant(db)
  await sql(`insert into comerciales (nombre, email) values ('Berta', 'berta@zantivo.test')`)
  // The select gives one sale for each rep in the table; there is just Berta, so it is one row.
  await sql(
    `insert into comercial_ventas (local_id, comercial_id, plan_vendido, precio_mensual)
     select $1::text::uuid, id, 'Básico', 39 from comerciales`,
    restaurant,
  )
  const page = await openConsole({ service, browser }, 'comerciales', { size: 'handset' })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await button('Dar de baja').click()
  // The question names the number of restaurants at stake. A second one follows, and its button is
  // found by the name "OK".
  await page.getByText('Tiene 1 cliente(s) asignado(s).').waitFor()
  await page.locator('#zv-confirm-ok').click()
  await button('OK').click()
  await page.getByText('Baja + 1 cliente(s) desasignado(s) ✓').waitFor()
  await button('Reactivar').click()
  await page.getByText('Comercial reactivado ✓').waitFor()
  // Coming back clears the date of leaving as well as setting the rep active.
  expect(await sql('select activo, fecha_baja from comerciales')).toEqual([
    { activo: true, fecha_baja: null },
  ])
  // The sale given up on leaving is not restored by coming back.
  expect(await sql('select 1 from comercial_ventas')).toEqual([])
})
