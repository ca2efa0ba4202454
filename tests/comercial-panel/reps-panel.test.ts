/** A sales rep from the first sign-in to the first payment. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { account, callFunction } from '../support/callers.ts'
import { mails } from '../support/mail.ts'
import { browser, db, service, sql, startSite } from '../support/site.ts'

// The operator account below is opened with this same address; the two have to agree.
startSite({ demo: true, settings: { OPERATORS: 'operadora@zantivo.test' } })

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const see = (page: Page, text: string) => page.getByText(text).first().waitFor()
/**
 * Looks only inside the section menu, so a button of the same name in the page itself is not hit.
 */
const enter = (page: Page, view: string) =>
  page.getByRole('navigation', { name: 'Secciones' }).getByRole('button', { name: view }).click()

test('a rep shows whose address it is, signs the contract, gets a restaurant, and is paid for it', async () => {
  const operator = await account(db, 'operadora@zantivo.test')
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
  await page.goto(`${service.url}/comercial-panel/`)
  await page.waitForURL('**/comercial-panel/login')
  await press(page, 'Crear cuenta')

  // Runs twice with the same entries: first refused because no rep has this address, then accepted
  // once the operator has created one.
  async function signUp() {
    // the form before it asks for the address too
    await page.getByLabel('Contraseña (mínimo 6 caracteres)').fill('secreta')
    await page.getByLabel('Email').fill('berta@zantivo.test')
    await page.getByLabel('Repetir contraseña').fill('secreta')
    await press(page, 'Crear cuenta y entrar')
  }
  await signUp()
  await see(page, 'Este email no está registrado como comercial. Contacta con el superadmin.')

  await callFunction(db, operator, 'superadmin_create_comercial', {
    p_email: 'berta@zantivo.test',
    p_nombre: 'Berta Gil',
  })
  await signUp()
  await see(page, 'Confirma tu correo')
  // whoever only types the address of a rep comes no further
  await press(page, 'Ya lo he confirmado')
  await see(page, 'Confirma tu correo')
  const link = (await mails(service)).at(-1)?.match(/http\S+confirm\S+/)?.[0] ?? ''
  // A page from browser.newPage() has its own context, so the link is opened without the rep's
  // sign-in, and the password has to be given there.
  const mailbox = await browser.newPage()
  await mailbox.goto(link)
  await mailbox.getByLabel('La contraseña de la cuenta').fill('secreta')
  await press(mailbox, 'Confirmar mi correo')
  await see(mailbox, 'Correo confirmado')
  await mailbox.close()
  await press(page, 'Ya lo he confirmado')

  await page.waitForURL('**/comercial-panel/')
  await see(page, 'te faltan 1 cliente')
  await press(page, '⚠️ Tienes un contrato pendiente de firmar — Pulsa aquí para firmarlo')
  await page.getByLabel('Nombre completo').fill('Berta Gil Soto')
  await page.getByLabel('NIF / DNI').fill('12345678z')
  await press(page, '✓ Firmar contrato')
  await see(page, 'Dibuja tu firma en el recuadro')
  // Hovering puts the mouse in the middle of the field, so the stroke starts inside it. The five
  // steps send moves in between, as a drawing hand would. Name and NIF alone were refused just
  // before.
  await page.getByLabel('Dibuja tu firma aquí').hover()
  await page.mouse.down()
  await page.mouse.move(700, 500, { steps: 5 })
  await page.mouse.up()
  await press(page, '✓ Firmar contrato')
  await see(page, 'Contrato firmado')
  // The small z typed above is stored as a capital, and exactly one contract is signed.
  expect(await sql(`select nif_dni from comercial_contratos where firmado_el is not null`)).toEqual([
    { nif_dni: '12345678Z' },
  ])

  // sold in December
  const [{ rep, bodega }] = await sql<{ rep: string; bodega: string }>(
    'select c.id::text as rep, l.id::text as bodega from comerciales c, locales l',
  )
  await sql(
    `insert into planes (nombre, orden, tipo, precio_mensual, bonus_euros) values ('Básico', 1, 'fijo', 39, 40)`,
  )
  await callFunction(db, operator, 'superadmin_assign_venta', {
    p_local_id: bodega,
    p_comercial_id: rep,
    p_plan: 'Básico',
    p_periodo: 'mensual',
  })
  // The sale is moved back one month, and the month's label comes back from the same statement.
  // The settlement and the table row are then both found by that label.
  const [{ mes }] = await sql<{ mes: string }>(
    `update comercial_ventas set fecha_venta = now() - interval '1 month' returning private.month_of(fecha_venta) as mes`,
  )
  // The rep has to be older than the sale, which now lies a month back.
  await sql(`update comerciales set creado_el = now() - interval '2 months'`)
  await callFunction(db, operator, 'superadmin_generate_liquidacion', { p_mes: mes })
  await enter(page, 'Mis Comisiones')
  await see(page, 'Pendiente')
  const [{ id }] = await sql<{ id: string }>('select id::text from comercial_liquidaciones')
  await callFunction(db, operator, 'superadmin_mark_liquidacion_paid', { p_liquidacion_id: id })
  // The section is entered again before the new state is looked for; the test does not count on
  // the open table changing by itself.
  await enter(page, 'Mis Comisiones')
  await see(page, 'Pagado')
  // The plan's bonus of 40.00 and 3.90, a tenth of the monthly 39, add up to 43.90.
  expect(await page.getByRole('row', { name: mes }).innerText()).toMatch(/40\.00€\s+3\.90€\s+43\.90€/)

  await enter(page, 'Mis Clientes')
  // The wait for the popup starts before the click; started afterwards, it could miss a window
  // that opens at once.
  const [office] = await Promise.all([page.waitForEvent('popup'), press(page, 'Entrar al panel del cliente')])
  await see(office, '[SUPERADMIN] Bodega del Puerto')
  // as a manager, who does not keep the owner's settings
  await see(office, 'Empleados')
  // count() does not wait, so the menu must be there already, which the line before makes sure of.
  expect(await office.getByRole('link', { name: 'Configuración', exact: true }).count()).toBe(0)

  // the open panel hears of it
  await callFunction(db, operator, 'superadmin_unassign_venta', { p_local_id: bodega })
  // No click comes between the call and this text: the list of clients has to empty itself while
  // it is open.
  await see(page, 'Aun no tienes clientes asignados')
  await callFunction(db, operator, 'superadmin_dar_baja_comercial', { p_comercial_id: rep })
  await enter(page, 'Dashboard')
  // A rep who has been dismissed loses the panel at the next step, menu included.
  await page.getByRole('button', { name: 'Dashboard' }).first().waitFor({ state: 'detached' })
})
