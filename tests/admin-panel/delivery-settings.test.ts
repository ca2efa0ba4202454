/** Takeaway and delivery as the back office sets them up, in a real browser. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sizes } from '../support/browser.ts'
import { mapsKey, playMaps } from '../support/maps-service.ts'
import { formGone } from '../support/office.ts'
import { enterPin } from '../support/pin.ts'
import { testService } from '../support/service.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

startSite()

/**
 * The default is read at each call, when the shared service is running. The last test passes a
 * service of its own instead.
 */
async function newRestaurant({ ground } = service) {
  return ground.db.withAllRights(async query => {
    const [{ id }] = await query<{ id: string }>(
      `insert into locales (nombre, config_servicio) values ('Casa Paca', '{"salon": true}') returning id`,
    )
    await query(`select private.set_pin($1::text::uuid, null, '9999')`, [id])
    return id
  })
}

async function openSettings(restaurant: string, tab: string, { url } = service) {
  // A context has cookies of its own, so two pages opened this way are two separate logins, as the
  // test with two people needs.
  const context = await browser.newContext({ viewport: sizes.office })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await enterPin(page, `${url}/admin-panel/login?local=${restaurant}`, '9999')
  // The login has to be complete before the address with the tab is opened.
  await page.waitForURL('**/index')
  await page.goto(`${url}/admin-panel/index#delivery-config/${tab}`)
  await page.getByText('Reparto Propio').waitFor()
  return page
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * The locator is looked up anew at each use, so it still works when a plain field gives way to the
 * one with suggestions under the same name.
 */
const addressIn = (page: Page, name: string) => page.getByRole('textbox', { name })

async function addZone(page: Page, fields: Record<string, string>) {
  await press(page, 'Añadir Zona')
  for (const [label, value] of Object.entries(fields)) await page.getByLabel(label).fill(value)
  await page.getByRole('dialog').getByRole('button', { name: 'Guardar' }).click()
  await formGone(page)
}

test('with the restaurant on the map and its zones drawn, an address says what its delivery costs', async () => {
  const id = await newRestaurant()
  const page = await openSettings(id, 'zonas')
  const own = addressIn(page, 'Dirección del restaurante')
  const tried = addressIn(page, 'Probar dirección')
  // The page can hold several status elements, and the result of the tried address is the last.
  const result = page.getByRole('status').last()
  // the streets have come, and taken the place of the plain fields
  await page.locator('#dc-test-address__pae').waitFor()
  // The tried address is found, but without a place for the restaurant there is nothing to measure
  // a distance from.
  await tried.fill('cabildo')
  await page.getByRole('button', { name: 'Plaza del Cabildo' }).click()
  await page.getByText('Configura primero la dirección del restaurante.').waitFor()

  // a street that was only typed has no place on the map
  await own.fill('calle ancha 5')
  // Escape closes the suggestions without choosing one, so the text has no coordinates and is
  // refused.
  await page.keyboard.press('Escape')
  await press(page, 'Guardar')
  await page.getByText('Elige una dirección del desplegable').waitFor()
  await own.fill('calle ancha 5')
  // Enter takes a suggestion, and with it the coordinates shown next.
  await page.keyboard.press('Enter')
  await page.getByText('Listo para guardar: 36.77870, -6.35355').waitFor()
  await press(page, 'Guardar')
  await page.getByText('✓ Configurada').waitFor()
  // The address tried earlier is worked out again without being typed again, and now lacks only
  // the zones.
  await result.getByText('No hay zonas configuradas.').waitFor()

  // The outer zone is added first, while the query below sorts by km_min. Its upper limit is left
  // as the form offers it, 5 km.
  await addZone(page, { 'Nombre de la zona': 'Afueras', 'Km mínimo': '3' })
  await addZone(page, {
    'Nombre de la zona': 'Centro',
    'Km máximo': '3',
    'Envío (€)': '2,50',
    'Mín. (€)': '12',
    'Envío gratis a partir de (€)': '0',
  })
  // The place lies between 0.10 and 0.20 km away, so Centro, from 0 to 3 km, applies with its
  // 2.50.
  await result.getByText(/✓ Zona Centro · 0\.1\d km · Coste 2\.50€ · Mín\.\s+12\.00€ · ETA 30 min/).waitFor()
  await tried.fill('isaac peral')
  await page.keyboard.press('Enter')
  // More than 8 km is beyond both zones. The message names the furthest limit, which is the 5 km
  // of Afueras and not the 3 km of Centro.
  await result.getByText(/Fuera de zona — 8\.\d\d km\.\s+La zona más lejana es 5\.00 km/).waitFor()

  const stored = await sql(
    `select nombre, km_min::float, km_max::float, coste_envio::float, tiempo_estimado_min, envio_gratis_desde, activo
     from zonas_reparto where local_id = $1::text::uuid order by km_min`,
    id,
  )
  // Shared by both zones. The 0 typed for free delivery in Centro is stored as null, as if it had
  // been left empty; otherwise every order would reach that amount.
  const usual = { tiempo_estimado_min: 30, envio_gratis_desde: null, activo: true }
  expect(stored).toEqual([
    { nombre: 'Centro', km_min: 0, km_max: 3, coste_envio: 2.5, ...usual },
    { nombre: 'Afueras', km_min: 3, km_max: 5, coste_envio: 0, ...usual },
  ])
})

test('who switches the delivery on is told what the web page still lacks for it', async () => {
  const id = await newRestaurant()
  const page = await openSettings(id, 'zonas')
  const note = page.getByRole('note')
  // The note names one thing at a time: first the payments, then the zones, and it goes once both
  // are settled.
  await page.getByRole('switch', { name: 'Reparto Propio' }).click()
  await note.getByRole('link', { name: 'Pagos y Terminales' }).waitFor()
  // Written behind the page, hence the reload. That the note is still there afterwards shows that
  // the switch itself was stored.
  await sql(
    `update locales set config_impresoras = '{"integraciones": {"stripe_key": "sk_test_1", "stripe_enabled": true}}'
     where id = $1::text::uuid`,
    id,
  )
  await page.reload()
  await note.getByRole('link', { name: 'Zonas de Envío' }).waitFor()
  // Postcodes do as well as drawn zones: the note disappears without any zone.
  await page.getByLabel('Códigos postales').fill('11540')
  await press(page, 'Guardar Códigos')
  await note.waitFor({ state: 'detached' })
})

test('a restaurant without a place on the map delivers to the postcodes that it lists', async () => {
  const id = await newRestaurant()
  const page = await openSettings(id, 'zonas')
  // Semicolon, comma and blank all separate, and the comma at the end adds no empty postcode.
  await page.getByLabel('Códigos postales').fill('11540; 11550,')
  await page.getByLabel('Envío (€)').fill('2,50')
  await press(page, 'Guardar Códigos')
  await page.getByText('Códigos postales guardados').waitFor()
  const [{ config_servicio }] = await sql(`select config_servicio from locales where id = $1::text::uuid`, id)
  // The whole object is compared, so salon, set when the restaurant was made, has to be kept and
  // nothing else may be added.
  expect(config_servicio).toEqual({
    salon: true,
    codigos_postales_permitidos: ['11540', '11550'],
    tarifa_envio: 2.5,
  })
})

test('a channel that the platform pays has its days; one that is refused stays as it was', async () => {
  const id = await newRestaurant()
  const page = await openSettings(id, '')
  // Reads the one channel of this restaurant afresh, or gives undefined while there is none.
  const stored = async () =>
    (await sql(`select * from canales_reparto where local_id = $1::text::uuid`, id))[0]
  await press(page, 'Añadir Canal')
  // The name is empty and the commission above 100. Both messages have to come from one attempt,
  // not one after the other.
  await page.getByLabel('Comisión %').fill('130')
  await press(page, 'Guardar')
  await page.getByText('Introduce un nombre').waitFor()
  await page.getByText('Entre 0 y 100.').waitFor()
  await page.getByLabel('Nombre *').fill('Rápido')
  await page.getByLabel('Comisión %').fill('27,5')
  // Finds the label around a field and not the field itself, since a click on the label switches
  // it. The exact name keeps "Nombre" apart from "Nombre *".
  const chip = (name: string) =>
    page
      .getByRole('dialog')
      .locator('label')
      .filter({ has: page.getByLabel(name, { exact: true }) })
  // These three start switched on, so a click on each leaves none required. An empty list has to
  // be stored as such and not replaced by the usual ones.
  for (const field of ['Nombre', 'Teléfono', 'Dirección de entrega']) await chip(field).click()
  // force skips Playwright's check that the radio button itself can be seen and clicked.
  await page.getByRole('radio', { name: 'Paga plataforma' }).check({ force: true })
  await page.getByLabel('Frecuencia pago').selectOption('Semanal')
  await press(page, 'Guardar')
  await formGone(page)
  await page.getByText('27.5% comisión').waitFor()
  // No day was chosen: with weekly payment the day is 1.
  expect(await stored()).toMatchObject({
    tipo_cobro: 'plataforma',
    frecuencia_pago: 'semanal',
    dia_cobro: 1,
    campos_requeridos: [],
  })

  await press(page, 'Editar')
  await page.getByRole('radio', { name: 'Cobro directo' }).check({ force: true })
  await press(page, 'Guardar')
  await formGone(page)
  // When the restaurant collects directly, the frequency and day of the platform's payment are
  // cleared. The empty list of required fields survives a second save.
  expect(await stored()).toMatchObject({ frecuencia_pago: null, dia_cobro: null, campos_requeridos: [] })

  const isOn = page.getByRole('switch', { name: 'Activo: Rápido' })
  // Drops requests for a channel by its id, which includes the one that the switch sends. The
  // switch must return to on, as it is stored.
  await page.route('**/rest/canales_reparto?id=*', route => route.abort())
  await isOn.click()
  await page.getByText('Error al guardar').waitFor()
  await expect.poll(() => isOn.isChecked()).toBe(true)
  // Takes the same pattern as route did, or the requests would go on being dropped.
  await page.unroute('**/rest/canales_reparto?id=*')
  await isOn.click()
  await expect.poll(async () => await stored()).toMatchObject({ activo: false })
})

test('two who change hours and ways of paying at once both keep theirs, also after a failure', async () => {
  const id = await newRestaurant()
  // Both have loaded the hours before either changes them: Monday is changed in one and Tuesday in
  // the other.
  const [one, other] = await Promise.all([openSettings(id, 'horario'), openSettings(id, 'horario')])
  await one.getByRole('switch', { name: 'Lunes' }).click()
  await one.getByLabel('Lunes, desde').fill('12:30')
  await other.getByRole('switch', { name: 'Martes' }).click()
  await other.getByLabel('Martes: + Turno noche').check()
  // A shift may end after midnight: from 20:00 to 01:00 is accepted as it is.
  await other.getByLabel('Martes, turno 2 hasta').fill('01:00')
  // Preparation takes at most 240 minutes. The 300 is brought down to that, as the other page
  // shows later.
  await other.getByLabel('Tiempo de preparación').fill('300')
  await press(other, 'Guardar Horario')
  await other.getByText('Horario y tiempo de preparación guardados').waitFor()

  // The save is made to fail after the other one has been stored. What was typed has to stay, so
  // that a second attempt can send it.
  await one.route('**/rest/locales*', route => route.abort())
  await press(one, 'Guardar Horario')
  await one.getByText('Error al guardar').waitFor()
  await one.unroute('**/rest/locales*')
  expect(await one.getByLabel('Lunes, desde').inputValue()).toBe('12:30')
  await press(one, 'Guardar Horario')
  await one.getByText('Horario y tiempo de preparación guardados').waitFor()
  // what the other one has stored is shown by now
  await expect.poll(() => one.getByLabel('Tiempo de preparación').inputValue()).toBe('240')

  // Both tick their method before either saves, so the second save starts from a list without the
  // first one's. as const keeps each pair a tuple, so that page and method have types of their
  // own.
  for (const [page, method] of [
    [one, 'Efectivo'],
    [other, 'Datáfono Banco'],
  ] as const) {
    await page.getByRole('link', { name: 'Métodos de Pago' }).click()
    await page.getByRole('group', { name: 'Domicilio' }).getByLabel(method).check()
  }
  // They save one after the other, which settles the order of the stored list: Efectivo, then
  // Datáfono Banco.
  for (const page of [one, other]) {
    await press(page, 'Guardar Métodos de Pago')
    await page.getByText('Métodos de pago guardados').waitFor()
  }
  const [stored] = await sql<Record<string, unknown>>(`select * from locales where id = $1::text::uuid`, id)
  // Checks the named parts only. Monday's 23:00 and the 20:00 of the second shift were not typed
  // but come from the form, and salon has to outlive both saves.
  expect(stored).toMatchObject({
    tiempo_preparacion_min: 240,
    horario_reparto: {
      lunes: { activo: true, desde: '12:30', hasta: '23:00' },
      martes: { activo: true, turno2: { activo: true, desde: '20:00', hasta: '01:00' } },
      domingo: { activo: false },
    },
    config_servicio: { salon: true, metodos_pago_domicilio: ['Efectivo', 'Datáfono Banco'] },
  })
})

test('what a platform owes is settled once, and leaves the open ones when it has been paid', async () => {
  const id = await newRestaurant()
  // Forty days back is before the current month on whatever day the test runs. Two at 20 make 40,
  // of which the 25% commission is 10, so the platform owes 30. The order refers to its channel
  // within datos_cliente.
  await sql(
    `with channel as (insert into canales_reparto (local_id, nombre, comision_pct, tipo_cobro, frecuencia_pago)
       values ($1::text::uuid, 'Rápido', 25, 'plataforma', 'mensual') returning id)
     insert into comandas (local_id, tipo, estado, pagado, creado_el, items, datos_cliente)
     select $1::text::uuid, 'Domicilio', 'pagada', true, now() - interval '40 days',
       '[{"nombre": "Paella", "cantidad": 2, "precio_unitario": 20, "estado_item": "servido"}]',
       jsonb_build_object('canal_reparto', id) from channel`,
    id,
  )
  const page = await openSettings(id, 'liquidaciones')
  // Three figures, in this order: sales, commission as a negative amount, and what is left.
  const totals = () => page.getByRole('definition').allInnerTexts()
  await press(page, 'Generar Liquidación')
  await page.getByText('1 liquidación(es) creada(s)').waitFor()
  await page.getByText(/^Rápido .*: 1 pedidos · 40\.00€$/).waitFor()
  await press(page, 'Aceptar')
  await expect.poll(totals).toEqual(['40.00€', '-10.00€', '30.00€'])

  // The second run finds the order already settled. Were it counted again, the totals below would
  // be 80 and not 40.
  await press(page, 'Generar Liquidación')
  await page.getByText('Liquidaciones', { exact: true }).last().waitFor()
  await press(page, 'Aceptar')
  await press(page, 'Cobrada')
  // The list shows the open settlements by default, so one that has been paid is found only after
  // the filter is changed.
  await page.getByText('Sin liquidaciones.').waitFor()
  await page.getByLabel('Estado').selectOption('Cobradas')
  await expect.poll(totals).toEqual(['40.00€', '-10.00€', '30.00€'])
  await press(page, 'Eliminar liquidación')
  await page.getByText('Los pedidos originales no se borran').waitFor()
  await press(page, 'Eliminar')
  // With the settlement gone, the totals fall to zero even under the filter that showed it.
  await expect.poll(totals).toEqual(['0.00€', '0.00€', '0.00€'])
})

test('with its key the maps service finds the places', async () => {
  // The key is a setting of the service, so this test starts one of its own with a database apart
  // from the shared one.
  const withMaps = await testService({ pages: true, settings: { MAPS_BROWSER_KEY: mapsKey } })
  try {
    const id = await newRestaurant(withMaps)
    const page = await openSettings(id, '', withMaps)
    const asked = await playMaps(page, withMaps.url)
    await page.getByRole('link', { name: 'Zonas de Envío' }).click()
    await page.locator('#dc-rest-address__pae').waitFor()
    await addressIn(page, 'Dirección del restaurante').fill('Real 7?')
    await page.getByText('Listo para guardar: 40.40000, -3.70000').waitFor()
    await press(page, 'Guardar')
    await page.getByText('✓ Configurada').waitFor()
    // The maps service was asked once, with the key from the settings.
    expect(asked).toEqual([mapsKey])
    const [{ address }] = await withMaps.ground.db.withAllRights(query =>
      query<{ address: string }>(
        'select delivery_direccion_formato as address from locales where id = $1::text::uuid',
        [id],
      ),
    )
    // The address stored is the one the maps service gives for the place, not the text that was
    // typed.
    expect(address).toBe('C. Real, 7, 28013 Madrid (ES)')
  } finally {
    // Closed also when an expectation fails, since nothing else in this file closes this service.
    await withMaps.close()
  }
})
