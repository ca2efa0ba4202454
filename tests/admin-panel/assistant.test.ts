/** What an AI model does for the back office, in a real browser: the stand-in answers, or a model of our own. */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { newRestaurant, openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { loseNextAnswer } from '../support/waiter.ts'

/** The keys that the model's service has been sent. */
let keys: (string | undefined)[] = []
/**
 * Gives every request the same answer, whatever was asked, and notes the key it came with. The
 * dish in double brackets is in capitals and has a space at its end, unlike the `Arroz negro`
 * stored further down, so the page has to match it loosely to make a button of it.
 */
const model = createServer((request, reply) => {
  keys.push(request.headers.authorization)
  reply.end(JSON.stringify({ choices: [{ message: { content: 'Hoy, *paella* y [[ARROZ NEGRO ]].' } }] }))
}).listen(0, '127.0.0.1')
// Port 0 lets the system choose a free one, which is known only once the server listens. The site
// needs it for its settings, so this wait has to come before `startSite`.
await once(model, 'listening')
afterAll(() => model.close())

startSite({ settings: { AI_URL: `http://127.0.0.1:${(model.address() as AddressInfo).port}` } })

const office = (view: string, id: string) => openOffice({ service, browser }, view, { id })
/**
 * The name matches in part and in any case, and Playwright fails if two buttons fit. Names given
 * here have to be long enough to fit just one.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name }).click()

test('a photographed menu becomes dishes, once, also when the first answer is lost', async () => {
  const id = await newRestaurant(service)
  // One dish of the sample menu is there already, written with other capitals and a space at its
  // end. It has to be recognised all the same: 11 dishes found, less 1 unticked, are 10 to import,
  // and less this one 9 remain.
  await sql(`insert into productos (local_id, nombre) values ($1::text::uuid, 'choco FRITO ')`, id)
  await sql(`insert into categorias (local_id, nombre) values ($1::text::uuid, 'Pizarra')`, id)
  const page = await office('#menu', id)
  await press(page, 'Carga IA')
  const photo = page.locator('input[type=file]')
  await photo.setInputFiles({
    name: 'carta.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.from('%PDF-1.4'),
  })
  await page.getByText('Un PDF no se puede leer').waitFor()
  // The refused file must not count as a chosen one, so there is nothing to analyse yet.
  expect(await page.getByRole('button', { name: 'Analizar con IA' }).isDisabled()).toBe(true)

  await press(page, 'Usar la carta de muestra')
  await press(page, 'Analizar con IA')
  await page.getByText('Se detectaron 11 platos').waitFor()
  await page.getByRole('checkbox', { name: 'Ensaladilla' }).uncheck()
  await page.getByLabel('Categoría por defecto').selectOption('Pizarra')
  // Set up before the press whose answer it is to lose. The page then reports an error, and the
  // same import is pressed again.
  await loseNextAnswer(page, '**/rest/productos*')
  await press(page, 'Importar 10 a la carta')
  await page.getByText('Error importando').waitFor()
  await press(page, 'Importar 10 a la carta')
  await page.getByText('9 platos importados en "Pizarra". (1 ya existían y se omitieron)').waitFor()
  const stored = await sql<{ nombre: string; precio: number }>(
    `select p.nombre, precio_base::float as precio from productos p join categorias c on c.id = categoria_id
     where p.local_id = $1::text::uuid and c.nombre = 'Pizarra' order by 1`,
    id,
  )
  // Exactly 9 after two attempts: neither the lost answer nor the second press may leave a dish
  // twice.
  expect(stored).toHaveLength(9)
  expect(stored).toContainEqual({ nombre: 'Salmorejo', precio: 6.9 })
})

test('dishes of a photographed menu go to the categories of its headings; those without a price wait for one', async () => {
  const id = await newRestaurant(service)
  // The sample menu has a heading for this category. The result below has four categories and not
  // five, so the existing one was used and kept its capitals.
  await sql(`insert into categorias (local_id, nombre) values ($1::text::uuid, 'DEL MAR')`, id)
  const page = await office('#menu', id)
  await press(page, 'Carga IA')
  await press(page, 'Usar la carta de muestra')
  await press(page, 'Analizar con IA')
  await press(page, 'Importar todos a la carta')
  await page.getByText('11 platos importados en sus categorías').waitFor()
  // `string_agg` with a filter gives null where no row passes it, which is why three categories
  // expect null for `inactivos`. The counts add up to the 11 dishes: 4, 4, 2 and 1.
  const stored = await sql(
    `select c.nombre, count(*)::int as platos, string_agg(p.nombre, ',') filter (where not activo) as inactivos
     from productos p join categorias c on c.id = categoria_id where p.local_id = $1::text::uuid group by c.id order by c.orden`,
    id,
  )
  expect(stored).toEqual([
    { nombre: 'DEL MAR', platos: 4, inactivos: 'Pescado del día' },
    { nombre: 'Para empezar', platos: 4, inactivos: null },
    { nombre: 'De la tierra', platos: 2, inactivos: null },
    { nombre: 'Para terminar', platos: 1, inactivos: null },
  ])
})

test('a language switched on has the whole menu translated, and what is changed later anew', async () => {
  const id = await newRestaurant(service)
  // The join with the series makes 50 dishes in one category, more than a single round of
  // translation handles.
  await sql(
    `with tapas as (insert into categorias (local_id, nombre, traducciones) values ($1::text::uuid, 'Tapas', '{"en": {}}') returning id)
     insert into productos (local_id, categoria_id, nombre, precio_base)
     select $1::text::uuid, id, 'Plato ' || n, 9 from tapas, generate_series(1, 50) n`,
    id,
  )
  // Only dishes that have the language as a key are counted, so the length of the list is the
  // number of translated dishes.
  const translations = (language: string) =>
    sql<{ name: string }>(
      `select traducciones -> $2 ->> 'nombre' as name from productos
       where local_id = $1::text::uuid and traducciones ? $2 order by 1`,
      id,
      language,
    )
  const page = await office('#settings', id)
  // the page is left in the middle of it
  await page.route('**/functions/translate-carta', async route =>
    (await translations('en')).length ? route.abort() : route.continue(),
  )
  // The first request goes through, as no dish has English yet. Once some are stored the route
  // cuts off the requests, so the count stops at 40 of 50, and 10 are left after the reload.
  await page.getByRole('switch', { name: 'English' }).click()
  await page.getByText('40 de 50').waitFor()
  await page.reload()
  await page.unroute('**/functions/translate-carta')
  await page.getByText('Faltan 10 textos').waitFor()
  await press(page, 'Traducir')
  // 10 and not 50: what was translated before the reload is not done again.
  await page.getByText('✓ Carta traducida a EN (10 elementos).').waitFor()
  expect(await translations('en')).toHaveLength(50)

  await page.goto(`${service.url}/admin-panel/index#menu`)
  await press(page, 'Editar: Plato 7')
  await page.getByLabel('Nombre del Plato').fill('Paella')
  await press(page, 'Guardar')
  // The new translation is made after saving, without a press on `Traducir`, so the test polls for
  // it. The count below shows that it replaced the old one.
  await expect.poll(() => translations('en')).toContainEqual({ name: 'Paella [en]' })
  expect(await translations('en')).toHaveLength(50)

  await press(page, 'Categorías')
  await press(page, 'Renombrar categoría')
  await page.getByRole('textbox', { name: 'Nuevo nombre' }).fill('Raciones')
  await press(page, 'Aceptar')
  const categories = page.getByRole('dialog', { name: 'Categorías' })
  await categories.getByText('Raciones').waitFor()
  await categories.getByRole('button', { name: 'Cerrar' }).click()
  const heading = () =>
    sql(`select traducciones #>> '{en,nombre}' as name from categorias where local_id = $1::text::uuid`, id)
  await expect.poll(heading).toEqual([{ name: 'Raciones [en]' }])
})

test('a key is set, used and replaced, and never comes back', async () => {
  const id = await newRestaurant(service)
  await sql(`insert into productos (local_id, nombre) values ($1::text::uuid, 'Arroz negro')`, id)
  const page = await office('#ai-config', id)
  const answers: string[] = []
  // Listens before anything is asked, so that the bodies of all later answers can be searched for
  // the keys. An answer whose body cannot be read counts as empty.
  page.on('response', async answer => answers.push(await answer.text().catch(() => '')))
  const key = page.getByRole('textbox', { name: 'API Key' })
  const ask = async () => {
    await page.getByPlaceholder('Escribe algo...').fill('¿Qué hay?')
    await page.keyboard.press('Enter')
  }
  await page.getByText('Sin API Key contesta').waitFor()
  // The list is shared by the whole file; emptied here, it holds only what this test causes.
  keys = []
  // tried before it is saved
  await key.fill('sk-primera')
  await ask()
  await page.getByRole('button', { name: 'ARROZ NEGRO' }).waitFor()
  await page.getByLabel('Gasto ideal').fill('0')
  await press(page, 'Guardar Configuración')
  await page.getByText('actualizados con éxito').waitFor()
  await expect.poll(() => key.inputValue()).toBe('')

  await page.reload()
  await page.getByPlaceholder('guardada; escribe otra').waitFor()
  // The 0 entered above is not what comes back: the field shows 25 after the reload.
  await expect.poll(() => page.getByLabel('Gasto ideal').inputValue()).toBe('25')
  // The key field is empty after the reload, so this question can only go out with the stored key.
  // It is the second `sk-primera` in the list below.
  await ask()
  await page.getByRole('button', { name: 'ARROZ NEGRO' }).waitFor()
  await key.fill('sk-segunda')
  // other settings that cannot be read, or a refused write, are no success
  await page.route('**/rest/ai_config*', route => route.abort())
  await press(page, 'Guardar Configuración')
  await page.getByText('Error al guardar la configuración').waitFor()
  // What was typed survives the failed attempt, so saving again needs no second entry.
  expect(await key.inputValue()).toBe('sk-segunda')
  await page.unroute('**/rest/ai_config*')
  await press(page, 'Guardar Configuración')
  await page.getByText('actualizados con éxito').waitFor()
  await ask()
  // One key for each question, in this order: tried unsaved, read from the store, and replaced.
  await expect.poll(() => keys).toEqual(['Bearer sk-primera', 'Bearer sk-primera', 'Bearer sk-segunda'])
  expect(answers.filter(answer => /sk-(primera|segunda)/.test(answer))).toEqual([])

  await page.getByRole('switch', { name: 'Llamada' }).click()
  // The switch takes effect without a press on save, and leaves the other one as it was.
  await expect
    .poll(() => sql('select bot_active, waiter_call_active from locales where id = $1::text::uuid', id))
    .toEqual([{ bot_active: true, waiter_call_active: false }])
})
