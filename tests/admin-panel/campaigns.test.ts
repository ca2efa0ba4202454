/** The owner writes to the restaurant's customers: from a template to the mail, and to the customer who has had enough. */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { newRestaurant, openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

// Stands at module level and ahead of the beforeAll below, which already uses service and sql.
startSite()

let id: string
beforeAll(async () => {
  id = await newRestaurant(service)
  // PostgreSQL runs the insert named dish although the main insert never reads it. Ana accepts
  // marketing and Luis does not, so a campaign to both must report one customer.
  await sql(
    `with dish as (insert into productos (local_id, nombre, es_premio) values ($1::text::uuid, 'Flan', true))
       insert into clientes (local_id, nombre, email, acepta_marketing) values
         ($1::text::uuid, 'Ana', 'ana@casa.es', true), ($1::text::uuid, 'Luis', 'luis@casa.es', false)`,
    id,
  )
})

test('a campaign from a template reaches a customer, who then leaves the list', async () => {
  const page = await openOffice({ service, browser }, '#marketing/campanas', { id })
  await page.getByText('Recoge tu pedido listo').waitFor()
  await page.getByRole('button', { name: 'Nueva Campaña' }).click()
  const editor = page.getByRole('dialog', { name: 'Nueva Campaña' })
  await editor.getByLabel('Nombre').fill('Un flan')
  await editor.getByText('Tu decides cuando lanzarla').click()
  // Both customers are counted here, with or without consent; consent counts at sending, where the
  // message says 1.
  await editor.getByText(/Inactivo \(2\)/).click()
  await editor.getByLabel('Asunto').fill('Para ti, {{nombre}}')
  await editor.getByRole('button', { name: 'Plantilla Regalo' }).click()
  // A locator on the dialog does not reach into an iframe, so the body of the mail is found
  // through frameLocator.
  const writing = editor.frameLocator('iframe').locator('body')
  await writing.getByText('¡Tienes un postre gratis!').waitFor()

  // a code for no dish is no gift
  await editor.getByRole('button', { name: 'Lanzar Campaña' }).click()
  await editor.getByText('no dice de qué plato').waitFor()
  // The trial mail is stored as a file as well, with PRUEBA in its name, which is why the search
  // for Ana's mail further down filters that out.
  await editor.getByRole('button', { name: 'Enviar prueba' }).click()
  await page.getByRole('textbox', { name: '¿A qué email' }).fill('paca@casa.es')
  await page.getByRole('button', { name: 'Aceptar' }).click()
  await page
    .getByText('Este servidor no tiene correo: la prueba para paca@casa.es queda guardada en él.')
    .waitFor()
  await editor.getByLabel('Plato').selectOption({ label: 'Flan (0.00€)' })
  await editor.getByRole('button', { name: 'Lanzar Campaña' }).click()
  await page.getByText('🚀 Campaña enviada a 1 clientes.').waitFor()
  await page.getByRole('button', { name: 'Aceptar' }).click()
  await page.getByText('Aperturas: 0 (0%)').waitFor()

  // Without a mail server the mails are files in the data directory, so the test reads what a
  // customer would get.
  const folder = join(service.ground.settings.dataDir, 'mail')
  // Only Ana's mail passes the filter. With none, name is undefined and the next expectation
  // fails.
  const [name] = (await readdir(folder)).filter(file => file.endsWith('.html') && !file.includes('PRUEBA'))
  expect(name).toContain('ana@casa.es Para ti Ana')
  const mail = await readFile(join(folder, name), 'utf8')
  expect(mail).toMatch(/REG-\w{4}-\w{4}/)
  // The pattern stops at a double quote, so the match stays within one link of the HTML, up to the
  // end of its code.
  await page.goto(mail.match(/http[^"]*baja\?c=[\w-]+/)?.[0] ?? '')
  await page.getByRole('button', { name: 'Darse de baja' }).click()
  await page.getByText('Casa Paca no te enviará más emails.').waitFor()

  // who never wanted any has not left
  const after = await openOffice({ service, browser }, '#marketing/campanas', { id })
  // nth counts from zero: this waits for a second figure that is exactly 1, which comes when the
  // leaving has been counted. Luis would make it 2 if refusing from the start counted too.
  await after.getByRole('definition').filter({ hasText: /^1$/ }).nth(1).waitFor()
  await expect.poll(() => after.getByRole('definition').allTextContents()).toEqual(['1', '0%', '1'])

  // a mail that is designed waits until it is used
  await after.getByRole('button', { name: 'Promo', exact: true }).click()
  await after.getByLabel('Asunto').fill('Solo hoy')
  await after.getByRole('button', { name: 'Cerrar', exact: true }).click()
  await after.getByRole('button', { name: 'Seguir con tu email' }).click()
  // The subject is polled, since the editor may be on screen before its fields are filled again.
  await expect.poll(() => after.getByLabel('Asunto').inputValue()).toBe('Solo hoy')
  await after.frameLocator('iframe').getByText('DESCUENTO').first().waitFor()
}, 90_000)
