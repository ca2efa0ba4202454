/** The floor plan in a real browser: drawn in the back office and on its own page while people work on that floor. */
import { unzipSync } from 'fflate'
import type { Page } from 'playwright-core'
import decodeQR from 'qr/decode.js'
import { expect, test } from 'vitest'
import type { sizes } from '../support/browser.ts'
import { formGone, newRestaurant, openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openWaiterPage } from '../support/waiter.ts'

// Each test builds its own restaurant, works on the plan through real mouse, key or touch input,
// and then reads the table's row from the database. What the screen shows and what is stored are
// checked separately, because a plan can look right without being saved. The helpers measure in
// screen pixels, while the rows hold plan units; at office size the two agree, as a move of 50
// adds 50.
startSite()

/** The room "Comedor" with tables 1 and 2 and a wall between them, and its plan in the back office. */
async function openFloor(size: keyof typeof sizes = 'office') {
  const id = await newRestaurant(service)
  // The form reads shape:width:height:degrees, so table 1 is a square of 80 by 80 that is not
  // turned. The wall is a row of the same table, with a name in place of a number.
  await sql(
    `with room as (insert into salones (local_id, nombre) values ($1::text::uuid, 'Comedor') returning *)
     insert into mesas (local_id, salon_id, numero_mesa, capacidad, pos_x, pos_y, forma)
     select local_id, id, number, 4, x, 100, forma from room, (values
       ('1', 100, 'cuadrada:80:80:0'), ('2', 400, 'circular:80:80:0'), ('MUR', 300, 'wall_h:20:200:0')
     ) piece (number, x, forma)`,
    id,
  )
  await sql(
    `insert into employees (local_id, nombre, rol, pin) values ($1::text::uuid, 'Eva', 'Camarero', '2468')`,
    id,
  )
  await sql(`insert into apertura_caja (local_id, fondo_caja) values ($1::text::uuid, 100)`, id)
  const page = await openOffice({ service, browser }, '#tables', { id, size })
  // The plan is drawn once its first table is there; measuring earlier would find nothing to take
  // hold of.
  await piece(page, 'Mesa 1').waitFor()
  // they move what stands above the plan
  await page.evaluate(async () => void (await document.fonts.ready))
  return { page, id }
}

/**
 * The exact name keeps Mesa 1 apart from Mesa 12.
 */
const piece = (page: Page, name: string) => page.getByRole('group', { name, exact: true })
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/**
 * Looks the row up by its present number, so after a rename it has to be asked for by the new one.
 * Without such a row the result is undefined, which the last test uses to prove a deletion.
 */
const stored = async (restaurant: string, number: string) =>
  (
    await sql<Record<string, unknown>>(
      `select pos_x, pos_y, forma, capacidad, estado, pax, version from mesas
       where local_id = $1::text::uuid and numero_mesa = $2`,
      restaurant,
      number,
    )
  )[0]

/**
 * The hover comes first because it scrolls the piece into view and waits until it stands still. A
 * box taken before that could give a place where the piece no longer is.
 */
async function middleOf(page: Page, name: string) {
  await piece(page, name).hover()
  const box = await piece(page, name).boundingBox()
  if (!box) throw new Error(`${name} is not on the plan`)
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
}

/** Takes hold of what lies at a place and brings it elsewhere. */
async function bring(page: Page, { x, y }: { x: number; y: number }, right: number, down: number) {
  await page.mouse.move(x, y)
  await page.mouse.down()
  // The way is split into several moves, so the page sees a drag in progress and not one jump from
  // start to end.
  await page.mouse.move(x + right / 2, y + down / 2, { steps: 3 })
  await page.mouse.move(x + right, y + down)
  await page.mouse.up()
}

// Waiter and office write to the same row from two pages. Each change to the drawing must leave
// the status and the number of guests as the waiter set them.
test('a table is moved, stretched and turned while a waiter seats its guests, who stay', async () => {
  const { page, id } = await openFloor()
  const waiter = await openWaiterPage(browser, service, id)
  const [{ table }] = await sql<{ table: string }>(
    `select id::text as table from mesas where local_id = $1::text::uuid and numero_mesa = '1'`,
    id,
  )
  await waiter.locator(`#mesa-${table}`).click()
  await waiter.getByRole('button', { name: '3', exact: true }).click()
  await waiter.getByRole('button', { name: 'ABRIR MESA' }).click()
  // The snapshot below is worth comparing with only once the seating has been stored.
  await expect.poll(() => stored(id, '1')).toMatchObject({ estado: 'ocupada' })
  const guests = await stored(id, '1')

  const middle = await middleOf(page, 'Mesa 1')
  // From 100, 100 the table goes to 100 + 50 = 150 and 100 + 120 = 220.
  await bring(page, middle, 50, 120)
  await expect.poll(() => stored(id, '1')).toMatchObject({ pos_x: 150, pos_y: 220 })
  const corner = await piece(page, 'Mesa 1').locator('.cursor-nwse-resize').last().boundingBox()
  // The grip is taken 8 pixels inside its edge. 80 + 40 = 120 wide and 80 + 10 = 90 high, while
  // the left side stays at 150.
  await bring(page, { x: (corner?.x ?? 0) + 8, y: (corner?.y ?? 0) + 8 }, 40, 10)
  await expect.poll(() => stored(id, '1')).toMatchObject({ forma: 'cuadrada:120:90:0', pos_x: 150 })
  const turn = await page.getByRole('button', { name: 'Girar' }).boundingBox()
  // from below the table to its left: a quarter
  await bring(page, { x: (turn?.x ?? 0) + 22, y: (turn?.y ?? 0) + 22 }, -90, -81)
  // Some 80 to 99 degrees are accepted, since the angle follows from where the pointer ends, to
  // the pixel.
  await expect
    .poll(() => stored(id, '1'))
    .toMatchObject({ forma: expect.stringMatching(/^cuadrada:120:90:(8|9)\d$/) })
  const { estado, pax } = guests
  // Moving, stretching and turning are done by now, and the guests are compared with the snapshot
  // from before them.
  expect(await stored(id, '1')).toMatchObject({ estado, pax })

  await page.getByRole('button', { name: 'Ajustes: Mesa 1' }).click()
  await page.getByLabel('Nombre / Número').fill('')
  // Leaving the field is what brings up the complaint about the empty name.
  await page.getByLabel('Pax').focus()
  await page.getByText('Escribe un número o un nombre.').waitFor()
  await page.getByLabel('Nombre / Número').fill('Ventana')
  await waiter.getByText('Mesa Ventana').waitFor()
  // Two buttons that differ by one capital: the first asks, the second, in the question, confirms.
  // Exact names are case-sensitive, so neither press can hit the other.
  await press(page, 'Eliminar Mesa')
  await press(page, 'Eliminar mesa')
  await page.getByText('La mesa Ventana tiene clientes').waitFor()
  // The deletion was refused on account of the guests, so the row is still there under its new
  // name.
  expect(await stored(id, 'Ventana')).toMatchObject({ estado: 'ocupada', capacidad: 4 })
})

test('what is refused goes back to its place, and says why', async () => {
  const { page, id } = await openFloor()
  const middle = await middleOf(page, 'Mesa 2')
  // Only writing fails. Reads go on to the server, so the page can still fetch what is really
  // stored.
  await page.route('**/rest/mesas*', route =>
    route.request().method() === 'PATCH' ? route.abort() : route.fallback(),
  )
  await bring(page, middle, 60, 0)
  await page.getByText('Error al guardar').waitFor()
  // Compared with the place measured before the drag, to the pixel.
  await expect.poll(() => middleOf(page, 'Mesa 2')).toEqual(middle)
  await press(page, 'Ajustes: Mesa 2')
  await page.getByLabel('Pax').fill('9')
  // The 9 was not stored, so the field returns to the 4 that the table was created with.
  await expect.poll(() => page.getByLabel('Pax').inputValue()).toBe('4')
  await press(page, 'Cerrar')
  await formGone(page)
  // Lifted before the keys are pressed, as their moves have to be saved.
  await page.unroute('**/rest/mesas*')

  await piece(page, 'Mesa 2').focus()
  // An arrow moves by ten and Shift makes it one: 400 + 10 + 10 - 1 = 419 across and 100 + 10 =
  // 110 down. It also shows that the failed drag left nothing behind, as that would have added 60.
  for (const key of ['ArrowRight', 'ArrowRight', 'ArrowDown', 'Shift+ArrowLeft'])
    await page.keyboard.press(key)
  await expect.poll(() => stored(id, '2')).toMatchObject({ pos_x: 419, pos_y: 110 })
})

test('a finger moves a table on a phone', async () => {
  const { page, id } = await openFloor('handset')
  // Playwright's own touch support can tap but not drag, so the gesture is sent through Chromium's
  // debugging protocol.
  const finger = await page.context().newCDPSession(page)
  await finger.send('Emulation.setTouchEmulationEnabled', { enabled: true })
  // A small table leaves little room between its handles, which is the hard case for a finger. The
  // reload below makes the plan draw it at this size.
  await sql(
    `update mesas set forma = 'cuadrada:50:50:0' where local_id = $1::text::uuid and numero_mesa = '1'`,
    id,
  )
  await page.reload()
  // The points are the fingers still on the glass, hence the empty list when the touch ends.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', points: { x: number; y: number }[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: points })
  const pull = async ({ x, y }: { x: number; y: number }) => {
    await touch('touchStart', [{ x, y }])
    // One after the other, so that the page gets the moves in the order of the way: 10, 25, then
    // 40 pixels down.
    for (const way of [10, 25, 40]) await touch('touchMove', [{ x, y: y + way }])
    await touch('touchEnd', [])
  }
  await pull(await middleOf(page, 'Mesa 1'))
  // It began at 100, so a pull of 40 pixels must have carried it more than 35 down.
  await expect.poll(async () => Number((await stored(id, '1')).pos_y)).toBeGreaterThan(135)
  // the finger need not hit the middle: the handles that stand there by now stay out of its way
  const { x, y } = await middleOf(page, 'Mesa 1')
  const { pos_y } = await stored(id, '1')
  await pull({ x: x - 6, y: y - 6 })
  await expect.poll(async () => (await stored(id, '1')).pos_y).not.toBe(pos_y)
  // The second pull moved the table as well; had it caught a handle, the size would have changed.
  expect(await stored(id, '1')).toMatchObject({ forma: 'cuadrada:50:50:0' })
  // The finger moved the table and did not scroll the page along with it.
  expect(await page.evaluate(() => scrollY)).toBe(0)
})

// ---------------------------------------------------------------- QR codes

/** What a phone reads in a picture, without the address of this machine, which has several. */
async function scan(page: Page, address: string) {
  // The drawing happens inside the browser, which can decode the picture. The pixels come back as
  // a plain array because the result of evaluate is serialized, and they become bytes again before
  // the decoder reads them.
  const { width, height, data } = await page.evaluate(async source => {
    const picture = Object.assign(new Image(), { src: source })
    // Without waiting for the decoding, the width could be 0 and the canvas empty.
    await picture.decode()
    const paper = new OffscreenCanvas(picture.width, picture.height).getContext('2d')
    paper?.drawImage(picture, 0, 0)
    const pixels = paper?.getImageData(0, 0, picture.width, picture.height)
    return { width: picture.width, height: picture.height, data: [...(pixels?.data ?? [])] }
  }, address)
  const { origin, href } = new URL(decodeQR({ width, height, data: new Uint8Array(data) }))
  return { width, link: href.replace(origin, '') }
}

test('a new room is drawn, and the QR code of each of its tables leads to that table', async () => {
  const { page, id } = await openFloor()
  await press(page, 'Nueva Zona')
  await page.getByRole('dialog').getByRole('textbox').fill('Jardín #2')
  await press(page, 'Aceptar')
  await page.getByText('Esta zona está vacía.').waitFor()
  // With no table in the room there is nothing to pack, and the page says so.
  await press(page, 'Exportar QRs')
  await page.getByText('No hay mesas en este salón').waitFor()
  // Counting goes on from tables 1 and 2 of the other room, and the wall does not take a number.
  for (const number of [3, 4]) {
    await press(page, '+ Mesa')
    await piece(page, `Mesa ${number}`).waitFor()
  }
  // the second does not hide the first
  await expect.poll(() => stored(id, '4')).toMatchObject({ pos_x: 220, pos_y: 100 })
  // Gives both tables the number 3 behind the page's back, so that their pictures would get the
  // same file name. After the reload the room has to be chosen again.
  await sql(`update mesas set numero_mesa = '3' where local_id = $1::text::uuid and numero_mesa = '4'`, id)
  await page.reload()
  await page.getByRole('button', { name: 'Jardín #2', exact: true }).click()

  const tokens = await sql<{ qr_code_data: string }>(
    `select qr_code_data from mesas where local_id = $1::text::uuid and numero_mesa = '3' order by qr_code_data`,
    id,
  )
  const links = tokens.map(({ qr_code_data }) => `/customer-app/index.html?token=${qr_code_data}`)
  // The wait for the download starts along with the click, or a quick one could be missed.
  const [file] = await Promise.all([page.waitForEvent('download'), press(page, 'Exportar QRs')])
  // The # of the room's name is left out of the file name.
  expect(file.suggestedFilename()).toBe('Jardín 2_QRs.zip')
  await page.getByText('✅ ZIP con 2 QRs descargado correctamente.').waitFor()
  const chunks: Buffer[] = []
  for await (const chunk of await file.createReadStream()) chunks.push(chunk as Buffer)
  const pictures = unzipSync(Buffer.concat(chunks))
  // The folder is an entry too and comes first. The second picture gets a (2), without which it
  // would take the place of the first.
  expect(Object.keys(pictures)).toEqual(['Jardín 2/', 'Jardín 2/QR_Mesa_3.png', 'Jardín 2/QR_Mesa_3 (2).png'])
  const read: string[] = []
  // Skips the folder, which holds no picture.
  for (const png of Object.values(pictures).slice(1)) {
    const { width, link } = await scan(page, `data:image/png;base64,${Buffer.from(png).toString('base64')}`)
    expect(width).toBe(500)
    read.push(link)
  }
  // Both tables are called 3, so the file names do not tell which code is whose. Sorting compares
  // the two sets of links, and a code used twice would still be noticed.
  expect(read.sort()).toEqual(links)

  await page.getByRole('button', { name: 'Ajustes: Mesa 3' }).last().click()
  const shown = await page.getByRole('img', { name: 'Código QR' }).getAttribute('src')
  // Either link will do, for the same reason; what counts is that the code in the settings is one
  // of those exported.
  expect(links).toContain((await scan(page, shown ?? '')).link)
})

// ---------------------------------------------------------------- the editor of its own

test('both editors change one table, and each keeps what the other did', async () => {
  const { page, id } = await openFloor()
  // Opened from the office page, the editor shares its browser context and with it the session.
  const [alone] = await Promise.all([
    page.context().waitForEvent('page'),
    page.evaluate(() => void window.open('/floor-plan-admin/')),
  ])
  await press(alone, 'Configurar: Mesa 2')

  await press(page, 'Ajustes: Mesa 2')
  await page.getByLabel('Pax').fill('6')
  await page.getByLabel('Ancho').fill('100')
  await page.getByLabel('Nombre / Número').fill('1')
  // A number already taken by table 1 is reported while typing. Going back to 2 lets the other
  // changes be stored under the old number.
  await page.getByText('Nº DUPLICADO').waitFor()
  await page.getByLabel('Nombre / Número').fill('2')
  await expect.poll(() => stored(id, '2')).toMatchObject({ capacidad: 6, forma: 'circular:100:80:0' })

  // the number waits for its button, the rest goes along with the next move
  await alone.getByLabel('Identificador').fill('1')
  await alone.getByText('Nº DUPLICADO').waitFor()
  // The plan shows the new number at once, but the row keeps 2 until the button is pressed. That
  // is why the piece is sought as Mesa 12 below and the row still as 2.
  await alone.getByLabel('Identificador').fill('12')
  await alone.getByLabel('Alto').fill('')
  await bring(alone, await middleOf(alone, 'Mesa 12'), 30, 60)
  // 400 + 30 = 430 is this editor's move, and the emptied height becomes 20. The width of 100 and
  // the 6 seats come from the other editor and must survive.
  await expect
    .poll(() => stored(id, '2'))
    .toMatchObject({
      pos_x: 430,
      forma: 'circular:100:20:0',
      capacidad: 6,
    })
  // The save fails, so the new number remains unsaved and the page has a reason to ask before it
  // closes.
  await alone.route('**/rest/mesas*', route => route.abort())
  await press(alone, 'Guardar')
  await alone.getByText('Error al guardar').waitFor()
  await alone.unroute('**/rest/mesas*')
  // Listening starts before the closing. With runBeforeUnload the close does not wait for the page
  // to go, and dismissing the question keeps it open for the second attempt.
  const question = alone.waitForEvent('dialog')
  await alone.close({ runBeforeUnload: true })
  await (await question).dismiss()
  await press(alone, 'Guardar')
  await alone.getByText('¡Maquetación guardada con éxito!').waitFor()
  // Now the row answers to 12, with the seats and the size from both editors intact.
  await expect.poll(() => stored(id, '12')).toMatchObject({ capacidad: 6, forma: 'circular:100:20:0' })

  await press(alone, 'Añadir Muro')
  await expect.poll(() => alone.getByLabel('Identificador').inputValue()).toBe('muro')
  // A wall is removed with the same button as a table.
  await press(alone, 'Eliminar Mesa')
  await alone.locator('#zv-confirm-ok').click()
  await expect.poll(() => stored(id, 'muro')).toBeUndefined()
})
