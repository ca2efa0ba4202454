/** The back office in a real browser: its frame, and the staff that it keeps. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sizes } from '../support/browser.ts'
import { account } from '../support/callers.ts'
import { formGone, newRestaurant, openAsOwner, openOffice } from '../support/office.ts'
import { enterPin } from '../support/pin.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { loseNextAnswer } from '../support/waiter.ts'

startSite()

/**
 * `more` holds further columns of `employees` by name; it can replace the id and the state that
 * `openStaff` gives, but not `created_at`.
 */
type Person = [nombre: string, rol: string, more?: object]

/** A restaurant with these people, the newest last, and its back office as whoever holds the master PIN sees it. */
async function openStaff(people: Person[], size: keyof typeof sizes = 'office') {
  const id = await newRestaurant(service)
  // `jsonb_populate_record` gives null for each column that is not named, and the table's defaults
  // do not step in; so the id and the state are given here. Each person is made a day after the
  // one before, which settles the order of the list.
  for (const [place, [nombre, rol, more]] of people.entries())
    await sql(
      `insert into employees select * from jsonb_populate_record(null::employees, $1::text::jsonb)`,
      JSON.stringify({
        id: crypto.randomUUID(),
        local_id: id,
        nombre,
        rol,
        estado: 'activo',
        ...more,
        created_at: new Date(Date.UTC(2026, 0, 1 + place)),
      }),
    )
  const page = await openOffice({ service, browser }, '#employees', { id, size })
  // Waits for the first person or for the message of an empty list, so tests start with a list
  // that has loaded.
  await page.getByText(people.length ? people[0][0] : 'No se encontraron empleados.').waitFor()
  return { page, id }
}

/**
 * The name has to fit exactly, so `Eliminar` in a question is not mistaken for the button of a
 * card, `Eliminar: Ana`. Of several buttons the first is pressed, so `Editar` opens the newest
 * employee while the list is in its first order.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click()
/**
 * The names in the order in which the page shows them, so that comparing them checks the sorting
 * too.
 */
const names = (page: Page) => page.getByRole('heading', { level: 2 }).allInnerTexts()

test('a new employee signs in with the PIN, and keeps it when the rest is changed', async () => {
  const { page, id } = await openStaff([['Leo', 'Cocina', { pin: '1357' }]])
  await press(page, 'Añadir Empleado')
  await press(page, 'Guardar')
  await page.getByText('El nombre es obligatorio.').waitFor()
  await page.getByText('Selecciona al menos un rol.').waitFor()

  // The spaces around the name must go, and the markup has to appear as plain text. Both are
  // checked in the list and in the stored row.
  await page.getByLabel('Nombre Completo').fill(' Eva <b>"Vega"</b> ')
  // `force` skips Playwright's check that the box itself can be clicked.
  await page.getByRole('checkbox', { name: 'Repartidor' }).check({ force: true })
  await page.getByRole('checkbox', { name: 'Camarero' }).check({ force: true })
  await page.getByLabel('Matricula').fill('1234 ABC')
  // The PIN of the employee who is there already, so the form has to refuse it.
  await page.getByLabel('PIN de Acceso').fill('1357')
  await page.getByRole('button', { name: 'Guardar' }).dblclick()
  await page.getByText('Ese PIN ya está en uso').waitFor()
  await page.getByLabel('PIN de Acceso').fill('2468')
  // The first save loses its answer, the notes are then filled in, and the form is saved again. It
  // has to end as one employee with the notes, which the list of two names and the stored row
  // show.
  await loseNextAnswer(page, '**/rest/employees*')
  await press(page, 'Guardar')
  await page.getByText('No hay conexión con el servidor').waitFor()
  await page.getByLabel('Notas').fill('Zurda')
  await press(page, 'Guardar')
  await formGone(page)
  await page.getByText('Camarero, Repartidor').waitFor()
  await expect.poll(() => names(page)).toEqual(['Eva <b>"Vega"</b>', 'Leo'])

  await press(page, 'Editar')
  await page.getByLabel('Teléfono').fill('+34 600 000 000')
  await press(page, 'Guardar')
  await formGone(page)
  // Shift and vehicle were never entered; they are what the form starts with. The second edit
  // touched only the telephone, so all the rest has to be as it was.
  const [stored] = await sql(
    `select * from employees where local_id = $1::text::uuid and nombre <> 'Leo'`,
    id,
  )
  expect(stored).toMatchObject({
    nombre: 'Eva <b>"Vega"</b>',
    rol: 'Camarero,Repartidor',
    estado: 'activo',
    turno: 'Manana',
    telefono: '+34 600 000 000',
    notas: 'Zurda',
    vehiculo: 'Moto',
    matricula: '1234 ABC',
  })
  // A new context shares no session with the office. Signing in here shows that the PIN outlived
  // an edit that did not mention it.
  const device = await (await browser.newContext({ viewport: sizes.handset })).newPage()
  await enterPin(device, `${service.url}/admin-panel/login?local=${id}`, '2468')
  await device.waitForURL('**/waiter-panel/index')
})

/**
 * The oldest comes first here and last on the page. The second person has two jobs and so belongs
 * to both tabs; the accents of the first one test sorting and search.
 */
const team: Person[] = [
  ['Íñigo', 'Repartidor', { estado: 'inactivo', estado_rider: 'en_ruta' }],
  ['Marta', 'Camarero, Repartidor', { estado_rider: 'disponible', telefono: '+34 600 111 222' }],
  ['Ana', 'Cocina'],
]

test('tabs, search and order choose who is shown, and the address keeps the tab', async () => {
  const { page } = await openStaff(team)
  const figures = page.getByRole('definition')
  await expect.poll(() => figures.allInnerTexts()).toEqual(['2', '2', '1', '1'])
  const search = page.getByPlaceholder('Buscar empleado...')
  const shows = (...expected: string[]) => expect.poll(() => names(page)).toEqual(expected)
  await shows('Ana', 'Marta', 'Íñigo')

  await page.getByRole('link', { name: 'Repartidores' }).click()
  await shows('Marta', 'Íñigo')
  await page.getByLabel('Ordenar').selectOption('Por nombre')
  // An accented capital sorts beside its plain letter, so this name comes before the M and not
  // after Z.
  await shows('Íñigo', 'Marta')
  await search.fill('INIGO')
  await shows('Íñigo')
  await search.fill('cocina')
  // With no names given, the list has to be empty: the one who works in the kitchen is not in this
  // tab.
  await shows()
  await press(page, 'Borrar la búsqueda')

  await page.getByRole('link', { name: 'Sala & Cocina' }).click()
  await shows('Ana', 'Marta')
  await page.reload()
  await shows('Ana', 'Marta')
  await page.getByRole('link', { name: 'Llevar y Reparto' }).click()
  await page.getByText('Configura canales de reparto').waitFor()
  // Each tab is a step in the browser's history: the first step back leads to the tab before, the
  // second to the one before that.
  await page.goBack()
  await shows('Ana', 'Marta')
  await page.goBack()
  // Newest first again, so the order by name did not outlast the reload.
  await shows('Marta', 'Íñigo')
})

test('what is typed and not saved is asked for before another view comes or the tab goes', async () => {
  const id = await newRestaurant(service)
  const page = await openOffice({ service, browser }, '#settings', { id })
  const [phone, view] = [page.getByLabel('Teléfono'), page.getByRole('link', { name: 'Carta', exact: true })]
  await phone.fill('956 1')
  // The wait starts before the closing, or the question could come with nobody listening. With
  // `runBeforeUnload`, `close` does not wait until the page is gone.
  const closing = page.waitForEvent('dialog')
  await page.close({ runBeforeUnload: true })
  const question = await closing
  expect(question.type()).toBe('beforeunload')
  // Dismissing means staying, so the test goes on with the same page and what was typed in it.
  await question.dismiss()

  await view.click()
  await press(page, 'Cancelar')
  expect(await phone.inputValue()).toBe('956 1')
  await view.click()
  await press(page, 'Salir')
  await page.getByText('Gestión de Productos').waitFor()
  // gone for good: nobody is asked about it again
  await page.goBack()
  expect(await phone.inputValue()).toBe('')
  // Nothing is unsaved now, so no question may hold the page back. The closing is polled for, as
  // `close` does not wait for it here.
  await page.close({ runBeforeUnload: true })
  await expect.poll(() => page.isClosed()).toBe(true)
})

test('two who edit one employee both keep their changes, and a form of somebody deleted says so', async () => {
  const { page, id } = await openStaff(team)
  // Opened from within the page, so that the second tab belongs to the same context and session.
  // `void` keeps `evaluate` from returning the window, and the wait for the new tab starts along
  // with the opening.
  const [other] = await Promise.all([
    page.context().waitForEvent('page'),
    page.evaluate(() => void window.open(location.href)),
  ])
  // Both forms are open before either is saved, so the second one still holds the old telephone
  // when it saves the notes.
  for (const tab of [page, other]) {
    await tab.getByRole('button', { name: 'Marta', exact: true }).click()
    await tab.getByRole('dialog').getByRole('button', { name: 'Editar' }).click()
  }
  await page.getByLabel('Teléfono').fill('956 000 112')
  await press(page, 'Guardar')
  await formGone(page)
  await other.getByLabel('Notas').fill('Alergia al látex')
  await press(other, 'Guardar')
  await formGone(other)
  const [marta] = await sql(
    `select * from employees where local_id = $1::text::uuid and nombre = 'Marta'`,
    id,
  )
  // Both changes are there, so the later save did not write back the old telephone it had loaded.
  expect(marta).toMatchObject({ telefono: '956 000 112', notas: 'Alergia al látex' })

  // This opens the newest employee, the very one whom the other tab deletes next.
  await press(page, 'Editar')
  await page.getByLabel('Notas').fill('Solo mañanas')
  await other.getByRole('button', { name: 'Eliminar: Ana' }).click()
  await press(other, 'Eliminar')
  await expect.poll(() => names(other)).toEqual(['Marta', 'Íñigo'])
  await press(page, 'Guardar')
  await page.getByText('ya no existe').waitFor()
  // leaving what was typed asks first, and so does the way back
  await page.keyboard.press('Escape')
  await page.getByText('Hay cambios sin guardar').waitFor()
  // The second Escape closes only the question; the form and its text stay.
  await page.keyboard.press('Escape')
  expect(await page.getByLabel('Notas').inputValue()).toBe('Solo mañanas')
  await page.goBack()
  await press(page, 'Salir')
  await formGone(page)
  await expect.poll(() => names(page)).toEqual(['Marta', 'Íñigo'])
})

test('a list out of reach offers another try, and an empty one the first step', async () => {
  const { page } = await openStaff([])
  await page.route('**/rest/employees*', route => route.abort())
  await page.reload()
  await page.getByText('Error al cargar empleados.').waitFor()
  // Lifted before the next press, so that the second attempt reaches the server and finds a
  // restaurant without employees.
  await page.unroute('**/rest/employees*')
  await press(page, '🔄 Reintentar')
  await press(page, 'Añadir primer empleado')
  await page.getByText('Nuevo Empleado').waitFor()
})

test('a photo is stored small and upright, and goes with its employee', async () => {
  const { page, id } = await openStaff(team)
  // Read from the table and not from the page, so a file that no employee shows any more would
  // still be noticed.
  const photos = () =>
    sql<{ path: string }>(`select path from private.files where belongs_to = $1::text::uuid`, id)
  await press(page, 'Editar')
  await page
    .getByLabel('Carrete')
    .setInputFiles({ name: 'foto.jpg', mimeType: 'image/jpeg', buffer: await photo(page) })
  await press(page, 'Guardar')
  await formGone(page)
  const shown = page.locator('article img')
  // The picture is 2000 by 1000 and marked as turned, so upright it is 1000 by 2000. Stored small,
  // that becomes 320 by 640, in the same proportion.
  await expect
    .poll(() => shown.evaluate((image: HTMLImageElement) => [image.naturalWidth, image.naturalHeight]))
    .toEqual([320, 640])
  const [first] = await photos()

  await press(page, 'Editar')
  // A file that is no picture is refused, and the form stays open for another choice.
  const notes = { name: 'notas.txt', mimeType: 'text/plain', buffer: Buffer.from('Hola') }
  await page.getByLabel('Carrete').setInputFiles(notes)
  await page.getByText('No se ha podido abrir la imagen.').waitFor()
  await page
    .getByLabel('Carrete')
    .setInputFiles({ name: 'foto.jpg', mimeType: 'image/jpeg', buffer: await photo(page) })
  await press(page, 'Guardar')
  await formGone(page)
  // One file with another path: the new photo took the place of the old one, which did not stay
  // behind.
  const second = await photos()
  expect(second).toHaveLength(1)
  expect(second).not.toContainEqual(first)

  await press(page, 'Eliminar: Ana')
  await press(page, 'Eliminar')
  await expect.poll(photos).toEqual([])
})

/** A picture of 2000 by 1000 that a phone took upright: it says that it is to be turned. */
async function photo(page: Page) {
  // Drawn by the browser, so the test needs no picture file of its own. Only what follows the
  // comma of the data address is base64.
  const plain = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 2000, height: 1000 })
    return canvas.toDataURL('image/jpeg').split(',')[1]
  })
  const jpeg = Buffer.from(plain, 'base64')
  const turned = Buffer.from(
    'ffe1002245786966000049492a0008000000010012010300010000000600000000000000',
    'hex',
  )
  // The mark goes right behind the two bytes with which a JPEG starts; the picture itself is not
  // changed.
  return Buffer.concat([jpeg.subarray(0, 2), turned, jpeg.subarray(2)])
}

test('an owner takes back the PINs that a former sales rep has made', async () => {
  const id = await newRestaurant(service)
  const rep = await account(service.ground.db, 'diana@zantivo.test')
  // The recorded sale ties the rep to this restaurant, and the test counts the rep as a former one
  // once it is deleted.
  await sql(
    `with rep as (insert into comerciales (nombre, email) values ('Diana', 'diana@zantivo.test') returning id)
     insert into comercial_ventas (local_id, comercial_id, plan_vendido, precio_mensual)
     select $1::text::uuid, id, 'Básico', 39 from rep`,
    id,
  )
  // Runs with the rep's own rights, unlike the plain `sql` calls around it. It has to come before
  // the sale is deleted, while the rep still has to do with the restaurant.
  await service.ground.db.as(rep, query =>
    query(
      `insert into employees (local_id, nombre, rol, pin) values ($1::text::uuid, 'Luis', 'Camarero', '2000')`,
      [id],
    ),
  )
  await sql('delete from comercial_ventas')
  // Opened as the owner and not with the master PIN, as it is the owner who takes the PINs back.
  const page = await openAsOwner({ service, browser }, '#employees', { id })
  await page.getByRole('button', { name: 'Ver los PIN' }).waitFor()
  await page.getByRole('button', { name: 'Ver los PIN' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByText('Luis').click()
  await dialog.getByRole('button', { name: 'Retirar' }).click()
  await page.getByRole('button', { name: 'Ver los PIN' }).waitFor({ state: 'detached' })
  // The row of the PIN stays, but no longer points to an employee.
  expect(await sql('select employee_id from private.pins where local_id = $1::text::uuid', id)).toEqual([
    { employee_id: null },
  ])
})

test('whoever has another job is led to the own page, and reads why', async () => {
  // Used here just for a new restaurant; the page it opens plays no part in what follows.
  const { id } = await openStaff([])
  await sql(
    `insert into employees (local_id, nombre, rol, pin) values ($1::text::uuid, 'Rita', 'Cocina', '8246')`,
    id,
  )
  const device = await (await browser.newContext({ viewport: sizes.till })).newPage()
  await enterPin(device, `${service.url}/admin-panel/login?local=${id}`, '8246')
  await device.waitForURL('**/kitchen-panel/index')
  // The session is that of the kitchen, so the address of the office leads back to the kitchen's
  // page, this time with the reason.
  await device.goto(`${service.url}/admin-panel/index#invoices`)
  await device.waitForURL('**/kitchen-panel/index')
  await device.getByText('Tu puesto (Cocina) no entra en «Panel Admin».').waitFor()
})
