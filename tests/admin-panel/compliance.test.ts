/** The issuer of the tickets as the back office sets it, and the next tickets that carry it, in a real browser. */
import { randomUUID } from 'node:crypto'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Functions, Rows } from '../../domain/rows.ts'
import { callFunction, staff } from '../support/callers.ts'
import { newRestaurant, openAsOwner } from '../support/office.ts'
import { browser, service, startSite } from '../support/site.ts'

startSite()

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * Takes the first match, because Playwright refuses to wait for a text found in several places.
 */
const see = (page: Page, text: string) => page.getByText(text).first().waitFor()

/**
 * Fills just the labels given and leaves the other fields as the dialog has them, so an empty
 * object confirms what is already there. It waits for the dialog to close, which makes it unfit
 * for a save that is meant to be refused.
 */
async function save(page: Page, typed: Record<string, string>) {
  const dialog = page.getByRole('dialog')
  for (const [label, value] of Object.entries(typed)) await dialog.getByLabel(label).fill(value)
  await press(page, 'Guardar datos')
  await dialog.waitFor({ state: 'detached' })
}

test('a tax id typed in the profile leads to the fiscal tickets, and the one in force is shown there', async () => {
  const id = await newRestaurant(service)
  const page = await openAsOwner({ service, browser }, '#settings', { id })
  await see(page, 'Todavía no se emiten tickets fiscales.')
  // Kept to the main part of the page, as the dialog has a field with the same label.
  const shown = page.getByRole('main').getByLabel('NIF / CIF')
  await shown.fill('b12345674')
  await press(page, 'Configurar datos fiscales')
  const dialog = page.getByRole('dialog', { name: 'Datos fiscales del local' })
  // The dialog takes over what was typed in the profile before anything is stored. The letter
  // becomes a capital on saving.
  await expect.poll(() => dialog.getByLabel('NIF / CIF').inputValue()).toBe('b12345674')
  await save(page, {})
  await page.getByText('Todavía no se emiten tickets fiscales.').waitFor({ state: 'detached' })
  await expect.poll(() => shown.inputValue()).toBe('B12345674')
  await page.getByText('Hay cambios sin guardar.').waitFor({ state: 'detached' })

  await shown.fill('B87654323')
  // With a tax id in force, the profile does not store another one by itself: it opens the dialog.
  // Closing that without saving must leave the old one in force.
  await press(page, 'Actualizar Ficha')
  await expect.poll(() => dialog.getByLabel('NIF / CIF').inputValue()).toBe('B87654323')
  await dialog.getByRole('button', { name: 'Cerrar' }).first().click()
  await press(page, 'Salir')
  await expect.poll(() => shown.inputValue()).toBe('B12345674')
})

test('what two people set is on the next ticket, and the declaration; the chain of the series is checked', async () => {
  const id = await newRestaurant(service)
  const { db } = service.ground
  const cashier = await staff(db, id, 'Cajero')
  // A new key for each call makes it a payment of its own and not a repeat of the last. Of 121,
  // with 21% included, the tax is 21: 121 / 1.21 = 100.
  const pay = () =>
    callFunction<Functions['rpc_registrar_pago']['answer']>(db, cashier, 'rpc_registrar_pago', {
      p_local_id: id,
      p_tipo_pago: 'otro',
      p_importe: 121,
      p_metodo_pago: 'Efectivo',
      p_items: [{ nombre: 'Regalo', precio_unitario: 121 }],
      p_idempotency_key: randomUUID(),
    })
  const stored = async () => {
    const [row] = await db.withAllRights(query =>
      query<Rows['locales']>('select * from locales where id = $1::text::uuid', [id]),
    )
    return row
  }
  // The footer is there to show that a change of the tax id replaces cif in this object and keeps
  // its neighbours.
  await db.withAllRights(query =>
    query(
      `update locales set config_impresoras = '{"ticket_design": {"cif": "B1", "footer": "Adiós"}}' where id = $1::text::uuid`,
      [id],
    ),
  )
  const year = new Date().getFullYear()
  // Without a tax id a payment gets a receipt number, which is no fiscal ticket: the list of
  // tickets below has two rows for three payments.
  expect((await pay()).numero_ticket).toBe(`RECIBO-${year}/0001`)

  // Both dialogs are open before either is saved, so Eva's still shows the restaurant without the
  // name that Ana gives it.
  const [ana, eva] = await Promise.all(
    ['ana', 'eva'].map(() => openAsOwner({ service, browser }, '#settings/fiscal', { id })),
  )
  for (const page of [ana, eva]) {
    await press(page, 'Configurar datos fiscales')
    await see(page, 'los cobros llevan un número de recibo')
  }
  // Pressed directly, because save would wait for a dialog that stays open after the refusal.
  await press(ana, 'Guardar datos')
  await see(ana, 'El NIF/CIF es obligatorio')
  // Blanks around the tax id are removed. The markup in the name has to come out later as plain
  // text.
  await save(ana, { 'NIF / CIF': ' b12345674 ', 'Razón social': 'Paca & <b>Hijas</b> SL' })
  await eva.getByLabel('Verifactu (envío').check()
  await save(eva, { 'NIF / CIF': 'B12345674', 'Código de serie': 'T', 'IVA por defecto': '21' })
  // A new series starts again from 1.
  expect((await pay()).numero_ticket).toBe(`T-${year}/0001`)
  // the form below has what was set in the dialog
  await expect.poll(() => eva.getByLabel('Serie de Facturas').inputValue()).toBe('T')

  await press(eva, 'Configurar datos fiscales')
  // Zero is a rate of its own and must not be taken for "not set": the second ticket has 0 tax,
  // not 21.
  await save(eva, { 'NIF / CIF': 'B87654321', 'IVA por defecto': '0' })
  await pay()
  const tickets = await db.withAllRights(query =>
    query(
      `select emisor_nif, emisor_razon_social, cuota_iva::float, verifactu_modo, verifactu_csv from tickets_fiscales
       where local_id = $1::text::uuid order by numero_ticket`,
      [id],
    ),
  )
  // nothing reaches the tax agency, whatever was chosen
  const issued = {
    emisor_razon_social: 'Paca & <b>Hijas</b> SL',
    verifactu_modo: 'no_verifactu',
    verifactu_csv: null,
  }
  // Ana's name is on both tickets although Eva saved after her without typing one.
  expect(tickets).toEqual([
    { ...issued, emisor_nif: 'B12345674', cuota_iva: 21 },
    { ...issued, emisor_nif: 'B87654321', cuota_iva: 0 },
  ])

  // the bill before the payment has the same tax id
  expect((await stored()).config_impresoras.ticket_design).toEqual({ cif: 'B87654321', footer: 'Adiós' })

  await press(eva, 'Configurar datos fiscales')
  await press(eva, 'Verificar cadena de la serie actual')
  await see(eva, '✓ Cadena íntegra: 2 tickets verificados')
  // The check goes by the series typed in the form, saved or not. This one has no tickets.
  await eva.getByLabel('Código de serie').fill('001')
  await press(eva, 'Verificar cadena de la serie actual')
  await see(eva, 'Sin tickets en esta serie')

  const declare = 'Descargar declaración responsable (HTML)'
  // A window.open that returns null is what a page sees when the browser blocks the pop-up. The
  // real function is kept on window for the second attempt.
  await eva.evaluate(() => Object.assign(window, { openForReal: window.open, open: () => null }))
  await press(eva, declare)
  await see(eva, 'Ventana bloqueada')
  // No declaration was shown, so none may be recorded as signed.
  expect((await stored()).declaracion_responsable_firmada_el).toBeNull()
  await eva.evaluate(() =>
    Object.assign(window, { open: (window as never as { openForReal: object }).openForReal }),
  )
  // The wait for the new window starts before the press, or the event could pass unheard.
  const [paper] = await Promise.all([eva.waitForEvent('popup'), press(eva, declare)])
  // The tags are legible as text, which shows that the name was escaped. As markup they would not
  // appear.
  await see(paper, 'Paca & <b>Hijas</b> SL')
  await see(paper, 'NIF/CIF: B87654321')
  await see(eva, 'Firmada ')
  expect((await stored()).declaracion_responsable_firmada_el).not.toBeNull()
})
