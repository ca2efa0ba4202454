/** Hours, services, taxes and ways of paying as the back office sets them, and what the till makes of them, in a real browser. */
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { openCardProvider } from '../support/card-provider.ts'
import { formGone, newRestaurant, openAsOwner, openOffice, refuseChanges } from '../support/office.ts'
import { ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'
import { openRestaurant } from '../support/waiter.ts'

/**
 * The card provider has to be listening before the site starts, because its address goes into the
 * settings on the next line.
 */
const cards = await openCardProvider()
startSite({ settings: { STRIPE_URL: cards.url } })
afterAll(cards.close)

/**
 * The whole name has to match, so 'Añadir' does not also find 'Añadir día'. A click fails when two
 * buttons bear the name, which is why buttons inside a dialog are looked up from the dialog.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * Part of the text is enough, and the wait ends at the first match that is visible. A message
 * still standing from an earlier step would therefore end it at once.
 */
const see = (page: Page, text: string) => page.getByText(text).first().waitFor()
/**
 * Reads the row from the database, so an expectation concerns what was stored and not what a page
 * shows. An unknown id gives undefined, which fails toMatchObject.
 */
const storedOf = async (id: string) =>
  (await sql<Record<string, never>>('select * from locales where id = $1::text::uuid', id))[0]
const open = (id: string, view: string) => openOffice({ service, browser }, view, { id })

/**
 * Keeps the closed days and bookings in the future on whatever day the tests run.
 */
const nextYear = new Date().getFullYear() + 1

/**
 * Adds a closed day to the form only; 'Guardar Servicio' stores it. Without hours the day stays
 * closed as a whole, with hours that box is unticked first. It does not wait for the dialog to go,
 * since the hours may be refused, as with 17:00 to 17:00 below; callers use formGone when they
 * need that.
 */
async function closeOn(page: Page, fecha: string, hours?: [string, string]) {
  await press(page, 'Añadir día')
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Fecha').fill(fecha)
  if (hours) {
    await dialog.getByLabel('Cerrar todo el día').uncheck()
    await dialog.getByLabel('Cerrado desde').fill(hours[0])
    await dialog.getByLabel('Hasta').fill(hours[1])
  }
  await dialog.getByRole('button', { name: 'Añadir' }).click()
}

test('two people in the same hours and services both keep theirs, also after a failure', async () => {
  const id = await newRestaurant(service)
  // Both pages are open before either changes anything, so each starts from the same hours and
  // services.
  const [ana, eva] = await Promise.all([open(id, '#settings/horarios'), open(id, '#settings/horarios')])
  // an hour that is being replaced takes nothing else with it, and is not saved as another one
  await ana.getByLabel('Lunes, hasta').press('Backspace')
  await press(ana, 'Guardar Horarios')
  await see(ana, 'Falta una parte')
  // An end before the start is accepted here: 13:00 to 02:00 runs past midnight and is stored as
  // it stands. The hours of a closed day follow another rule, where the start must come first.
  await ana.getByLabel('Lunes, hasta').fill('02:00')
  await eva.getByLabel('Lunes: Turno 2').check()
  await eva.getByRole('switch', { name: 'Domingo' }).uncheck()
  await eva.getByLabel('Zona horaria').selectOption('España: Canarias')
  // Eva saves first. Ana's form was opened before that, so if her save sent all she once loaded,
  // it would undo Eva's second shift, her closed Sunday and her time zone.
  for (const page of [eva, ana]) {
    await press(page, 'Guardar Horarios')
    await see(page, 'Horarios guardados ✓')
  }
  // Ana's page takes over what Eva stored, without a reload. The shift is polled because it may
  // appear after the message; the time zone is then read once, so it has to arrive along with the
  // shift.
  await expect.poll(() => ana.getByLabel('Lunes: Turno 2').isChecked()).toBe(true)
  expect(await ana.getByLabel('Zona horaria').inputValue()).toBe('Atlantic/Canary')

  for (const page of [ana, eva]) await page.getByRole('link', { name: 'Servicio' }).click()
  await ana.getByRole('switch', { name: 'Delivery / Domicilio' }).check()
  await closeOn(ana, `${nextYear}-12-25`)
  // Equal hours are refused, as the start must be strictly earlier than the end. The dialog stays
  // open with what was typed, so correcting the end to 23:59 is enough.
  await closeOn(eva, `${nextYear}-01-05`, ['17:00', '17:00'])
  await see(eva, 'La hora "desde" debe ser anterior a "hasta"')
  await eva.getByRole('dialog').getByLabel('Hasta').fill('23:59')
  await eva.getByRole('dialog').getByRole('button', { name: 'Añadir' }).click()
  // as long as it is open, what is typed goes there
  await formGone(eva)
  await eva.getByLabel('Max. comensales').fill('20')
  await press(eva, 'Guardar Servicio')
  await see(eva, 'Configuración de servicio guardada ✓')

  // While changes are refused, Ana's save fails and her edits must stay in the form as unsaved.
  // After reconnect the same button stores them with nothing typed again, and without losing what
  // Eva saved in between.
  const reconnect = await refuseChanges(ana)
  await press(ana, 'Guardar Servicio')
  await see(ana, 'Error al guardar')
  await see(ana, 'Hay cambios sin guardar.')
  await reconnect()
  await press(ana, 'Guardar Servicio')
  await see(ana, 'Configuración de servicio guardada ✓')
  await see(ana, `05/01/${nextYear} • 17:00 – 23:59`)

  // toMatchObject allows further fields in an object, but a list must agree in length and order,
  // so exactly these two days may be there. A day closed in part carries desde and hasta, a whole
  // day cerrado_completo.
  expect(await storedOf(id)).toMatchObject({
    horarios: {
      lunes: { abierto: true, inicio: '13:00', fin: '02:00', turno2: { activo: true, inicio: '20:00' } },
      domingo: { abierto: false },
    },
    config_servicio: { delivery: true, max_pax_reserva: 20 },
    dias_cerrados: [
      { fecha: `${nextYear}-01-05`, motivo: '', desde: '17:00', hasta: '23:59' },
      { fecha: `${nextYear}-12-25`, motivo: '', cerrado_completo: true },
    ],
  })
})

test('who closes a day reads first whom it has promised a table or a dinner', async () => {
  const id = await newRestaurant(service)
  const fecha = `${nextYear}-12-24`
  // Four promises on one day, closed below from 18:00 to 23:59. Marta at 21:00 and Eva's order for
  // 20:30 fall within it; Luis at 14:00 is too early, and Rosa at 21:30 has cancelled.
  await sql(
    `with booking as (
       insert into reservas (local_id, fecha, hora, pax, nombre_cliente, telefono_cliente, estado)
       select $1::text::uuid, $2::text::date, hora, 4, name, '600111222', state
       from (values ('21:00', 'Marta', 'confirmada'), ('14:00', 'Luis', 'confirmada'), ('21:30', 'Rosa', 'cancelada')) b (hora, name, state)
     )
     insert into comandas (local_id, tipo, estado, items, datos_cliente)
     values ($1::text::uuid, 'Para Llevar', 'pendiente_pago', '[{"nombre": "Paella", "precio_unitario": 20}]',
       jsonb_build_object('nombre', 'Eva', 'canal_reparto', 'web', 'hora_recogida', $2::text || 'T20:30'))`,
    id,
    fecha,
  )
  const page = await open(id, '#settings/servicio')
  await closeOn(page, fecha, ['18:00', '23:59'])
  await formGone(page)
  await press(page, 'Guardar Servicio')
  const warning = page.locator('#zv-confirm-msg')
  await warning.getByText('20:30: Eva (pedido de 20.00€)').waitFor()
  // The text is read once, after Eva's line has appeared. Read sooner, it could be empty, and the
  // check that Luis and Rosa are missing would pass without proving anything.
  const words = await warning.innerText()
  expect(words).toContain('21:00: Marta, 600111222 (reserva, 4 personas)')
  expect(words).not.toMatch(/Luis|Rosa/)
  // Cancelling stores nothing but keeps the day in the form, so the next save asks the same
  // question again and can be confirmed.
  await press(page, 'Cancelar')
  await see(page, 'Hay cambios sin guardar.')
  expect(await storedOf(id)).toMatchObject({ dias_cerrados: [] })
  await press(page, 'Guardar Servicio')
  await press(page, 'Cerrar igualmente')
  await see(page, 'Configuración de servicio guardada ✓')
  expect(await storedOf(id)).toMatchObject({ dias_cerrados: [{ fecha }] })

  // what is closed already is not asked about again
  await page.getByRole('link', { name: 'Horarios' }).click()
  // The weekday of 24 December changes with the year: in 2026 it is 'jueves'. With a time the date
  // is read as local; a bare date would count as UTC and could fall on the day before. The match
  // ignores case because the switches are written with a capital.
  const weekday = new Date(`${fecha}T12:00`).toLocaleDateString('es-ES', { weekday: 'long' })
  await page.getByRole('switch', { name: new RegExp(weekday, 'i') }).uncheck()
  await press(page, 'Guardar Horarios')
  // Switching off the weekday closes the whole day, so Luis at 14:00 is now affected. Marta at
  // 21:00 already falls in the stored closure from 18:00.
  await warning.getByText('14:00: Luis').waitFor()
  expect(await warning.innerText()).not.toContain('Marta')
  await press(page, 'Cancelar')
  await page.close()
})

/** A restaurant with a till at work. */
async function openWithTill(config_fiscal: object) {
  const id = await openRestaurant(service)
  await sql(
    `update locales set config_fiscal = $2::text::jsonb where id = $1::text::uuid`,
    id,
    JSON.stringify(config_fiscal),
  )
  await sql(`select private.set_pin($1::text::uuid, null, '9999')`, id)
  // The order is there before the till opens, so the selected table has an amount due from the
  // start.
  await sql(
    `insert into comandas (local_id, mesa_id, items)
     select local_id, id, '[{"nombre": "Bandeja paisa", "precio_unitario": 38000}]' from mesas
     where local_id = $1::text::uuid and numero_mesa = '1'`,
    id,
  )
  const till = await openTill(browser, service, id)
  // The comma keeps a table such as 10 from matching.
  await till.getByRole('button', { name: /^Mesa 1,/ }).click()
  return { id, till }
}

test('pesos and their tax survive a save; when they change, the open till goes on with the new ones', async () => {
  const colombia = {
    iva: 19,
    moneda: 'COP',
    moneda_simbolo: '$',
    moneda_decimales: 0,
    impuesto_nombre: 'IVA',
  }
  const { id, till } = await openWithTill(colombia)
  // The locator is evaluated anew at each use. '38000' is part of both '38000$' and '38000.00$',
  // so it finds the amount before and after the currency changes.
  const due = till.getByRole('status').filter({ hasText: '38000' })
  await due.getByText('38000$', { exact: true }).waitFor()
  const office = await open(id, '#settings/fiscal')
  await office.getByLabel('Pie de Ticket').fill('¡Vuelvan pronto!')
  await press(office, 'Guardar Fiscal')
  await see(office, 'Configuración fiscal guardada ✓')
  expect(await storedOf(id)).toMatchObject({
    config_fiscal: { ...colombia, pie_ticket: '¡Vuelvan pronto!' },
  })

  // Choosing the currency also sets its symbol and decimals. Amounts are not converted: 38000
  // pesos become 38000.00 dollars.
  await office.getByLabel('Moneda').selectOption('USD')
  await office.getByLabel('IVA por Defecto').selectOption('0')
  await press(office, 'Guardar Fiscal')
  await see(till, 'ahora USD, IVA 0%')
  await due.getByText('38000.00$', { exact: true }).waitFor()
  await see(till, 'IVA (0%)')
  expect(await storedOf(id)).toMatchObject({
    config_fiscal: { iva: 0, moneda: 'USD', moneda_simbolo: '$', moneda_decimales: 2 },
  })
  await till.getByRole('button', { name: /^Mesa 1, .*38000\.00/ }).waitFor()
  // on paper as on the screen
  await sql(
    `update locales set config_impresoras = '{"bar": "/impresora/barra", "bar_epos": true}' where id = $1::text::uuid`,
    id,
  )
  // The till must have taken over the printer before it prints; otherwise the receipt would be
  // made with the earlier printer settings.
  await see(till, 'Configuración de impresoras actualizada')
  await till.evaluate(() => {
    const { printTicket } = globalThis as unknown as { printTicket: (receipt: object) => void }
    printTicket({ title: 'PROFORMA', lines: [{ nombre: 'Paella', precio_unitario: 12.5 }] })
  })
  await expect.poll(async () => (await ticketsOf(service))[0]?.text).toContain('IVA (0%)')
  // After a reload the till has to read the currency from what is stored, no longer from the
  // change it was told of while open.
  await till.reload()
  await till.getByRole('button', { name: /^Mesa 1, .*38000\.00/ }).waitFor()
})

test('the rest of the service, for which a till pauses takeaway, lasts until the hour that is set here', async () => {
  const { id, till } = await openWithTill({})
  const office = await open(id, '#settings/horarios')
  // Matches the closing hour of each day, since the test may run on any weekday. The first field
  // is awaited because all() does not wait and would give an empty list on a page still loading.
  const ends = office.getByLabel(/, hasta$/)
  await ends.first().waitFor()
  for (const end of await ends.all()) await end.fill('23:59')
  await press(office, 'Guardar Horarios')
  await see(office, 'Horarios guardados ✓')
  await press(till, 'Ajustes')
  // nobody has switched it on here
  await till.getByRole('article').filter({ hasText: 'Domicilio' }).getByText('Apagado en el panel').waitFor()
  await till
    .getByRole('article')
    .filter({ hasText: 'Para llevar' })
    .getByRole('button', { name: 'Pausar' })
    .click()
  await till.getByText('Resto del servicio').click()
  await till.getByRole('dialog').last().getByRole('button', { name: 'Pausar' }).click()
  await see(till, 'Reactiva a las 23:59')
})

test('a terminal that is set up here takes cards at the till; the key of a service never comes back', async () => {
  const { id, till } = await openWithTill({})
  const office = await openAsOwner({ service, browser }, '#payments', { id })
  const atTill = (name: string) => till.getByRole('button', { name })
  // count() does not wait, so the payment buttons must be on screen first; otherwise zero
  // terminals would also be true of an empty page.
  await atTill('Efectivo').waitFor()
  expect(await atTill('myPOS Terminal').count()).toBe(0)

  // The spaces around the number are dropped on saving: '80000001' is expected below.
  await office.getByLabel('Terminal ID').fill(' 80000001 ')
  await see(office, 'Faltan datos')
  await office.getByLabel('Store ID').fill('4000')
  await office.getByLabel('API Username').fill('paca')
  await office.getByRole('switch', { name: 'myPOS' }).check()
  await see(office, 'listo para recibir pagos')
  await office.getByLabel('Stripe Secret Key').fill('sk_test_1')
  // somebody changes a printer meanwhile
  await sql(
    `update locales set config_impresoras = config_impresoras || '{"kitchen": "10.0.0.9"}' where id = $1::text::uuid`,
    id,
  )
  // The kitchen address was written after this form was opened. It shares a column with the
  // integrations, so the save has to merge its part in and not replace the whole.
  await press(office, 'Guardar Cambios')
  await see(office, 'Integraciones actualizadas con éxito.')
  await atTill('myPOS Terminal').waitFor()
  // The key itself is kept in private.secrets. The restaurant's row holds only dots in its place,
  // and the field is emptied after saving.
  const keys = () => sql(`select value from private.secrets where local_id = $1::text::uuid`, id)
  expect(await keys()).toEqual([{ value: 'sk_test_1' }])
  await expect.poll(() => office.getByLabel('Stripe Secret Key').inputValue()).toBe('')
  expect(await storedOf(id)).toMatchObject({
    config_impresoras: {
      kitchen: '10.0.0.9',
      ticket_design: { name: 'Casa Paca' },
      integraciones: {
        mypos_tid: '80000001',
        mypos_model: 'go2',
        bank_enabled: true,
        stripe_key: '••••••••',
      },
    },
  })

  // the rest is saved without touching the key
  await office.getByRole('switch', { name: 'Tap to Pay' }).check()
  await press(office, 'Guardar Cambios')
  await atTill('TAP TO PAY / NFC').waitFor()
  expect(await keys()).toEqual([{ value: 'sk_test_1' }])
  // Saving with an empty field keeps the key, as just shown, so removing it takes a button of its
  // own and a confirmation.
  await press(office, 'Quitar')
  await office.getByRole('dialog').getByRole('button', { name: 'Quitar' }).click()
  await see(office, 'Clave quitada')
  expect(await keys()).toEqual([])
})

test('where no terminals are driven, the office says so and the till notes what was charged by hand', async () => {
  const { id, till } = await openWithTill({})
  await sql('update locales set es_demo = false where id = $1::text::uuid', id)
  const office = await openAsOwner({ service, browser }, '#payments', { id })
  await see(office, 'Este servicio no maneja datáfonos')
  expect(await office.getByLabel('Terminal ID').count()).toBe(0)
  // No terminal data is filled in here: the switch alone brings the button to the till, which then
  // asks whether the 30.00€ were paid.
  await office.getByRole('switch', { name: 'myPOS' }).check()
  await press(office, 'Guardar Cambios')
  await sql(
    `insert into comandas (local_id, mesa_id, items)
    select local_id, id, '[{"nombre": "Paella", "precio_unitario": 30}]' from mesas
    where local_id = $1::text::uuid and numero_mesa = '2'`,
    id,
  )
  await till.getByRole('button', { name: /^Mesa 2, .*30/ }).click()
  await till.getByRole('button', { name: 'myPOS Terminal' }).click()
  await see(till, '¿Confirmar pago de 30.00€ con myPOS Terminal?')
  await press(till, 'Cobrar')
  await see(till, 'Pago registrado correctamente')
})
