/** A house in Chile, from its sign-up to the closed till: money, tax, phones and tickets are those of its country. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sizes } from './support/browser.ts'
import { sendOrder } from './support/kitchen.ts'
import { ticketsOf } from './support/paper.ts'
import { enterPin } from './support/pin.ts'
import { browser, service, sql, startSite } from './support/site.ts'
import { agreeTo } from './support/waiter.ts'

startSite({ settings: { WHATSAPP_URL: 'https://chat.example' } })

async function newPage(size: keyof typeof sizes) {
  // the clock of a phone that was bought in Spain
  const context = await browser.newContext({
    viewport: sizes[size],
    hasTouch: true,
    locale: 'es-419',
    timezoneId: 'Europe/Madrid',
  })
  context.setDefaultTimeout(20_000)
  // Runs before the scripts of every page in the context, so the terminal has its name from the
  // first load on.
  await context.addInitScript(() => {
    localStorage.setItem('terminal_id', 'Caja 1')
    // the drawer is opened by printing, which would wait for a person
    window.print = () => {}
  })
  // Set on the context and not on a page, so it also covers tabs opened by the app. The answer is
  // given here and no request goes out.
  await context.route('https://chat.example/**', route => route.fulfill({ body: 'WhatsApp' }))
  return context.newPage()
}

const press = (page: Page, name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click()

/** Answers the new restaurant's master PIN. */
async function signUp() {
  const page = await newPage('handset')
  await page.goto(`${service.url}/registro`)
  await page.getByLabel('Nombre del Local').fill('Picada Los Andes')
  await page.getByLabel('Correo electrónico').fill('rosa@picada.cl')
  await page.getByLabel('Contraseña').fill('cazuela')
  await press(page, 'Crear cuenta y Continuar')
  // The first press cannot finish the sign-up: 'es-419' stands for Latin America as a whole and
  // names no country, so the page has to ask. The button is then pressed again.
  await page.getByText('Elige el país de tu restaurante:').waitFor()
  await page.getByLabel('País').selectOption('Chile')
  await press(page, 'Crear cuenta y Continuar')
  return (await page.getByText(/^\s*\d{4}\s*$/).innerText()).trim()
}

/** The newest ticket in which this stands, as soon as it is printed. */
async function printed(words: string) {
  // `look` leaves the text here while the poll sees only whether there is one; after the poll it
  // holds the ticket that was found.
  let text = ''
  const look = async () => {
    text = (await ticketsOf(service)).find(ticket => ticket.text.includes(words))?.text ?? ''
    return text !== ''
  }
  await expect.poll(look).toBe(true)
  // Columns are padded with spaces, so runs of them become one. Line breaks stay, as the pattern
  // for the receipt relies on them.
  return text.replace(/ +/g, ' ')
}

test('a house in Chile takes, counts and prints pesos, and calls Chilean phones', async () => {
  const pin = await signUp()
  // There is no `where`, as the sign-up has made the only restaurant. The time zone read back must
  // follow the chosen country, not the device's Europe/Madrid.
  const [house] = await sql<{ id: string }>(
    `update locales set nif_fiscal = '76.123.456-0', config_impresoras = '{"bar": "/impresora/barra", "bar_epos": true}'
     returning id::text, zona_horaria`,
  )
  expect(house).toMatchObject({ zona_horaria: 'America/Santiago' })
  await sql(`with room as (insert into salones (local_id, nombre) select id, 'Patio' from locales returning id, local_id)
    insert into mesas (local_id, salon_id, numero_mesa, pos_x, pos_y) select local_id, id, '1', 100, 100 from room`)

  const till = await newPage('handset')
  await enterPin(till, `${service.url}/admin-panel/login?local=${house.id}`, pin)
  // on a phone everybody begins with the orders
  await press(till, /cambiar de panel/)
  await till.getByRole('link', { name: 'Caja' }).click()
  await press(till, /Continuar de todas formas/)
  await agreeTo(till, () => press(till, /^Mesa 1,/))
  // Three notes of 20000 put 60000 into the drawer at the start.
  await press(till, /^20000\$ /)
  await press(till, '3')
  await press(till, 'Confirmar Apertura')
  await till.getByText('Caja abierta').waitFor()

  await sendOrder(service, '1', [{ nombre: 'Pastel de choclo', precio_unitario: 11900 }])
  await press(till, /^Mesa 1, .*11900\$/)
  await press(till, 'Efectivo')
  // 20000 given for 11900 makes 8100 of change, without decimals.
  await press(till, '20000$')
  await press(till, 'Cobrar Efectivo')
  await till.getByRole('dialog', { name: 'CAMBIO' }).getByText('8100$').waitFor()
  await press(till, 'HE ENTREGADO EL CAMBIO')
  await press(till, /^Sí/)
  const receipt = await printed('Pagado con: Efectivo')
  // Prices include the tax: 11900 / 1.19 = 10000 as the base, which leaves 1900 for the 19%.
  expect(receipt).toMatch(
    /RUT: 76\.123\.456-0[\s\S]*Base imponible 10000 \$\nIVA \(19%\) 1900 \$[\s\S]*TOTAL 11900 \$/,
  )
  expect(receipt).not.toMatch(/AEAT|1007|Verifactu/i)

  await press(till, 'Regalo')
  await till.getByLabel('WhatsApp del Comprador').fill('9 8765 0001')
  await press(till, 'Cobrar y Generar Tarjeta')
  // The gift card is paid by card, so its 50000 must not raise the expected cash later on.
  await press(till, /Tarjeta$/)
  await press(till, 'Cobrar')
  const card = till.getByRole('link', { name: 'Enviar por WhatsApp' })
  // The link may get its address late, so it is polled. Decoding is needed because the text in it
  // is percent-encoded; the number typed without a prefix must have gained Chile's 56.
  await expect
    .poll(async () => decodeURIComponent((await card.getAttribute('href')) ?? ''))
    .toMatch(/\/56987650001\?text=.*50000 CLP/)
  await till.keyboard.press('Escape')

  await press(till, 'Retirada')
  // The dot separates thousands here: this is 5000, and the report below would show it if it were
  // read as 5.
  await till.getByLabel('Importe Retirado ($)').fill('5.000')
  await till.getByLabel('Motivo').fill('Hielo')
  await press(till, 'Registrar Retirada')
  await till.getByText('Retirada registrada correctamente.').waitFor()

  await press(till, 'Caja')
  await press(till, /^20000\$ /)
  await press(till, '3')
  await press(till, 'Confirmar Conteo')
  await till.getByLabel('Total Tarjeta').fill('50.000')
  await press(till, 'Siguiente')
  await press(till, 'Continuar')
  await till.getByLabel('Teléfono del Jefe').fill('9 8765 0001')
  // The wait begins before the press; otherwise the new tab could open before anyone listens for
  // it.
  const message = till.context().waitForEvent('page')
  await press(till, 'Guardar, Imprimir y Enviar')
  expect(new URL((await message).url()).pathname).toBe('/56987650001')
  await till.getByText(/^Cierre de caja —/).waitFor()
  const report = await printed('CIERRE DE CAJA Z')
  // Expected cash is 60000 at the start plus 11900 taken minus 5000 withdrawn, so 66900. Three
  // notes of 20000 were counted, 60000, which leaves a difference of -6900. The gift card stands
  // apart from the sales.
  for (const line of [
    'TOTAL VENTAS 11900 CLP',
    'TARJETAS REGALO VENDIDAS 50000 CLP',
    'Cuota 19% 1900 CLP',
    'EFECTIVO TEORICO 66900 CLP',
    'Retiradas 5000 CLP',
    'DIFERENCIA -6900 CLP',
  ])
    expect(report).toContain(line)
}, 120_000)
