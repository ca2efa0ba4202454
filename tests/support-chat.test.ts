/** A restaurant asks for help in its back office, an operator answers from the console; visitors ask on the first page. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openConsole, operator } from './support/console.ts'
import { newRestaurant, openOffice } from './support/office.ts'
import { browser, service, startSite } from './support/site.ts'

startSite({ settings: { OPERATORS: operator } })

/**
 * A locator looks the panel up anew at each use, so one taken before a reload still works after
 * it.
 */
const panelOf = (page: Page) => page.getByRole('dialog', { name: 'Chat de soporte' })

async function openChat(page: Page) {
  await page.getByRole('button', { name: 'Soporte', exact: true }).click()
  return panelOf(page)
}

async function write(page: Page, text: string) {
  await page.getByPlaceholder('Escribe tu pregunta...').fill(text)
  await page.keyboard.press('Enter')
}

/** A picture as a phone takes it, larger than what a chat keeps. */
const photo = (page: Page) =>
  page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1600, height: 1200 })
    const paper = canvas.getContext('2d') as CanvasRenderingContext2D
    const noise = paper.createImageData(1600, 1200)
    // The factor scatters the values between 0 and 250: byte 0 gets 0, byte 1 gets 138, byte 2
    // gets 25. Such noise hardly compresses, so the PNG stays large, as a plain colour would not.
    for (let at = 0; at < noise.data.length; at++) noise.data[at] = (at * 7919) % 251
    paper.putImageData(noise, 0, 0)
    // What follows the comma of a data URL is the bare base64, which is what Buffer.from needs
    // below.
    return canvas.toDataURL('image/png').split(',')[1]
  })

test('a restaurant asks for help, and the operator’s answer is there live and after a reload', async () => {
  const office = await openOffice({ service, browser }, '', { id: await newRestaurant(service, 'Casa Paca') })
  // The console is open before the first message is written, so the conversation has to appear in
  // it without a reload.
  const desk = await openConsole({ service, browser }, 'chats')
  await desk.getByText('Sin conversaciones').waitFor()

  const panel = await openChat(office)
  // One message tries two things: the markup must stay text, and the address must become a link
  // that keeps its query and ends before the next word.
  await write(office, 'No imprime <b>nada</b>, mira https://casa.es/foto?a=1 por favor')
  await panel.getByText('Soy una respuesta de prueba').waitFor()
  expect(await panel.getByRole('link').getAttribute('href')).toBe('https://casa.es/foto?a=1')
  // An automatic answer came first; the ticket is made when a person is asked for and the kind of
  // trouble is chosen.
  await panel.getByRole('button', { name: 'Hablar con soporte humano' }).click()
  await panel.getByRole('button', { name: 'Avería' }).click()
  await panel.getByText('✅ Ticket #0001 creado (🔧 Avería)').waitFor()
  const file = { name: 'foto.png', mimeType: 'image/png', buffer: Buffer.from(await photo(office), 'base64') }
  // The file is handed over from memory, with its name and type, so no picture has to lie on the
  // disk.
  await panel.getByLabel('Tomar o adjuntar foto').setInputFiles(file)
  await panel.getByRole('img', { name: 'Foto adjunta' }).waitFor()

  // The s flag lets the dot match line breaks, since the name and the ticket number may stand on
  // different lines of the button.
  await desk.getByRole('button', { name: /Casa Paca.*#0001/s }).click()
  await desk.getByText('No imprime <b>nada</b>').waitFor()
  await desk.getByRole('img', { name: 'Foto adjunta' }).waitFor()
  await desk.getByLabel('Escribe tu respuesta...').fill('¿Tiene papel?')
  await desk.keyboard.press('Enter')
  await panel.getByText('¿Tiene papel?').waitFor()
  // somebody may ask for its number on the telephone
  await panel.getByText('✅ Ticket #0001 creado (🔧 Avería)').waitFor()
  await write(office, '¡Era eso!')
  await desk.getByRole('log').getByText('¡Era eso!').waitFor()

  // The panel is closed so that the next answer arrives unseen and has to show as the mark on the
  // button, before and after a reload.
  await panel.getByRole('button', { name: 'Cerrar' }).click()
  await desk.getByLabel('Escribe tu respuesta...').fill('Me alegro')
  await desk.getByRole('button', { name: 'Enviar' }).click()
  await office.locator('#zv-chat-badge:not([hidden])').waitFor()
  await office.reload()
  await office.locator('#zv-chat-badge:not([hidden])').waitFor()
  await openChat(office)
  await panel.getByText('Me alegro').waitFor()
  // This answer came live once and is loaded again after the reload; it must not appear twice.
  // Waiting for the later "Me alegro" first makes sure the history is there.
  expect(await panel.getByText('¿Tiene papel?').count()).toBe(1)

  await desk.getByRole('button', { name: '✓ Resolver' }).click()
  await desk.getByRole('button', { name: 'Resueltos' }).click()
  await desk.getByRole('button', { name: /Casa Paca.*Resuelto/s }).waitFor()
})

test('what is written while answers get lost arrives once, also after a reload', async () => {
  const office = await openOffice({ service, browser }, '', { id: await newRestaurant(service, 'Bar Pepe') })
  const panel = await openChat(office)
  // it arrives, and nobody hears of it
  await office.route('**/functions/soporte-ia', async route => {
    await route.fetch()
    await route.abort()
  })
  await write(office, '¿Cómo abro la caja?')
  await panel.getByText('No hay conexión').waitFor()
  // by another script of the page
  await office.evaluate(() => Reflect.get(globalThis, '__zvChat').openWithMessage('¿Y cómo la cierro?'))
  await office.reload()
  // The route is lifted after the reload, so the waiting messages had to outlast the page that
  // took them.
  await office.unroute('**/functions/soporte-ia')
  await openChat(office)
  // Two questions make two answers. A third would mean that a repeated message was answered anew;
  // the longer timeout leaves room for the page to try again.
  await expect.poll(() => panel.getByText('Soy una respuesta de prueba').count(), { timeout: 15_000 }).toBe(2)
  for (const asked of ['¿Cómo abro la caja?', '¿Y cómo la cierro?'])
    expect(await panel.getByText(asked, { exact: true }).count(), asked).toBe(1)
})

test('on the first page the chat opens by itself, and its answers are there after a reload', async () => {
  // A context of its own starts with empty storage, as for somebody who has not been here before.
  const page = await (await browser.newContext()).newPage()
  // The clock is installed before the page loads, so the timer that opens the chat already runs on
  // it.
  await page.clock.install()
  await page.goto(service.url)
  await page.getByRole('button', { name: 'Soporte', exact: true }).waitFor()
  await page.clock.runFor(10_000)
  // Nobody has pressed the button; ten seconds of the page's time were enough.
  await panelOf(page).getByText('Puedes empezar gratis').waitFor()
  await write(page, '¿Qué impresora necesito?')
  await panelOf(page).getByText('impresora de red').waitFor()

  await page.reload()
  await openChat(page)
  await panelOf(page).getByText('impresora de red').waitFor()
  await panelOf(page).getByRole('button', { name: 'Cerrar' }).click()
  // Twice the time that opened it before goes by. Having been opened and closed by hand, the chat
  // must stay closed.
  await page.clock.runFor(20_000)
  expect(await panelOf(page).count()).toBe(0)

  // another script of the page may have opened it
  await page.reload()
  await page.getByRole('button', { name: 'Soporte', exact: true }).waitFor()
  // The call opens the panel by itself and asks for the kind of trouble.
  await page.evaluate(() => Reflect.get(globalThis, '__zvChat').requestHuman())
  await panelOf(page).getByText('¿Qué tipo de incidencia es?').waitFor()
  // The time in which the chat would open by itself passes with the panel already open; the
  // question in it must not be replaced.
  await page.clock.runFor(20_000)
  await panelOf(page).getByText('¿Qué tipo de incidencia es?').waitFor()
})
