/** An AI model helps the kitchen with recipes, waste and prices: the stand-in, none, or one that talks nonsense. */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { openKitchen, openKitchenPage } from '../support/kitchen.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

/**
 * Answers every request alike, in the shape of a chat completion. The braces in the sentence are
 * deliberate bait: whoever cuts out the text between them still gets no valid JSON.
 */
const model = createServer((_request, reply) => {
  reply.end(JSON.stringify({ choices: [{ message: { content: 'Con gusto: primero, ríe {mucho}.' } }] }))
}).listen(0, '127.0.0.1')
// Port 0 lets the system choose a free one, which is known once the server listens. The settings
// below read it, so this wait has to come first.
await once(model, 'listening')
afterAll(() => model.close())

startSite({ settings: { AI_URL: `http://127.0.0.1:${(model.address() as AddressInfo).port}` } })

let restaurant: string
let page: Page
beforeAll(async () => {
  restaurant = await openKitchen(service)
  // One kilo at 24 for two portions costs 12 a portion. At a price of 20 that leaves 8, the margin
  // of 40% that the first test expects.
  await sql(
    `with dish as (insert into productos (local_id, nombre, precio_base, receta_raciones)
       values ($1::text::uuid, 'Pulpo a la brasa', 20, 2) returning id),
     bought as (insert into ingredientes (local_id, nombre, coste_unidad, unidad_medida)
       values ($1::text::uuid, 'Pulpo', 24, 'kg') returning id)
     insert into escandallos (producto_id, ingrediente_id, cantidad_necesaria) select dish.id, bought.id, 1 from dish, bought`,
    restaurant,
  )
  page = await openKitchenPage(browser, service, restaurant)
})
// The reload throws away what a test typed but did not save, then the way leads back to the same
// dish. `press` is declared further down, which works because this runs after the whole module has
// been read.
beforeEach(async () => {
  await page.reload()
  await press('Cocina')
  await press('Libro de platos')
  await page.getByRole('button', { name: /^Pulpo a la brasa/ }).click()
})

const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * Reads the value as it is at this moment, without waiting for a change. Where an answer is still
 * on its way, the call goes into a poll.
 */
const field = (name: string) => page.getByLabel(name, { exact: true }).inputValue()
/**
 * What the database holds, as opposed to what the form shows; the cast makes the price a plain
 * number to compare.
 */
const stored = async () => {
  const [dish] = await sql(
    `select precio_base::float as price, receta_pasos from productos where nombre like 'Pulpo%'`,
  )
  return dish
}

test('the stand-in helps wherever the kitchen asks, and the cook decides what is kept', async () => {
  await press('Analizar rentabilidad de la carta con IA')
  await page.getByText('Margen actual: 40%').waitFor()
  await press('Cerrar')

  await press('Generar receta completa con IA')
  await press('Generar')
  await page.getByText('✨ Receta generada: 2 pasos · 2 ingredientes sugeridos').waitFor()
  await expect.poll(() => field('Pasos de preparación')).toMatch(/^1\. .+\n2\. /)
  expect(await field('Notas / tips (opcional)')).toContain('Muestra')
  // its ingredients are those for two, and so is what it costs
  expect(await field('Raciones')).toBe('2')
  // The form is filled, yet nothing is stored: price and steps are as they were before the
  // question.
  expect(await stored()).toEqual({ price: 20, receta_pasos: null })

  await press('Sugerir precio con IA')
  await press('Sugerir')
  // With a cost of 12 a portion, 40.00 means that ingredients take 30% of the price.
  await page.getByText('✨ IA sugiere: 40.00€').waitFor()
  await press('Aplicar')
  await page.getByText('Precio actualizado a 40.00€').waitFor()
  // Applying the price stores it at once, but does not carry the generated steps along, as they
  // are still unsaved.
  expect(await stored()).toEqual({ price: 40, receta_pasos: null })

  await press('Añadir ingrediente al catálogo')
  // Asked without a name, the assistant gives a hint instead of a figure; the same press works
  // once the name is there.
  await press('Sugerir merma con IA')
  await page.getByText('Escribe primero el nombre del ingrediente').waitFor()
  await page.getByLabel('Nombre del ingrediente').fill('Merluza')
  await press('Sugerir merma con IA')
  await expect.poll(() => field('Merma (%)')).toBe('15')
  await page
    .getByRole('dialog', { name: 'Nuevo Ingrediente' })
    .getByRole('button', { name: 'Cancelar' })
    .click()

  await press('Recetario')
  await press('Nueva')
  await press('Generar receta con IA')
  await page.getByText('Pon primero un nombre a la receta').waitFor()
  await page.getByPlaceholder('Nombre de la receta...').fill('Alioli')
  await press('Generar receta con IA')
  await expect.poll(() => field('Categoría')).toBe('salsa')
  expect(await field('Rendimiento')).toBe('500')
})

test('without a key, or with an answer that is no recipe, the card stays as it is', async () => {
  // Kept for the end, to prove that two failed attempts left the steps untouched.
  const steps = await field('Pasos de preparación')
  const ask = async () => {
    await press('Generar receta completa con IA')
    await press('Generar')
  }
  service.ground.settings.trialPrinters = false
  onTestFinished(async () => {
    service.ground.settings.trialPrinters = true
    await sql(`update ai_config set openrouter_api_key = ''`)
  })
  await ask()
  await page.getByText('Error IA: Falta la API Key').waitFor()

  // With a key stored, the question goes out to the server above, whose answer is prose and must
  // be refused.
  await sql(
    `insert into ai_config (local_id, openrouter_api_key) values ($1::text::uuid, 'sk-casa')`,
    restaurant,
  )
  await ask()
  await page.getByText('Error IA: Respuesta sin JSON válido').waitFor()
  expect(await field('Pasos de preparación')).toBe(steps)
})
