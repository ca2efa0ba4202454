/** A menu that is translated while it changes. */
import { beforeEach, expect, test } from 'vitest'
import { aRestaurant, callFunction, nobody, staff } from '../../tests/support/callers.ts'
import { db, service, startService } from '../../tests/support/site.ts'
import type { Ai } from '../outside/ai.ts'
import type { Caller } from '../server/database/index.ts'
import translateCarta from './translate-carta.ts'

startService()

let restaurant: string
let manager: Caller
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  manager = await staff(db, restaurant, 'Manager')
  await sql(`update locales set idiomas_carta = '{es,en}' where id = $1::text::uuid`)
  // The second item has no name of its own, so there is nothing in it to translate and it is not
  // counted.
  await sql(`with menu as (insert into menus (local_id, nombre) values ($1::text::uuid, 'Menú del día') returning id),
      course as (insert into menu_pases (local_id, menu_id, nombre, orden) select $1::text::uuid, id, 'Primeros', 1 from menu returning id)
    insert into menu_items (local_id, pase_id, nombre_libre) select $1::text::uuid, id, name from course, unnest(array['Sopa', null]) name`)
  await sql(`insert into categorias (local_id, nombre) values ($1::text::uuid, 'Postres')`)
  await sql(`insert into productos (local_id, nombre, descripcion) values
    ($1::text::uuid, 'Flan', 'Casero'), ($1::text::uuid, 'Arroz', '')`)
})

/**
 * Postgres refuses a parameter that the statement does not use, so the restaurant is passed only
 * where $1 occurs.
 */
const sql = (text: string) => db.withAllRights(query => query(text, text.includes('$1') ? [restaurant] : []))
const translate = (ai: Partial<Ai> = {}, caller = manager, target_lang = 'en') =>
  translateCarta({ local_id: restaurant, target_lang }, caller, {
    ...service.ground,
    ai: { ...service.ground.ai, ...ai },
  })
const left = () => callFunction(db, manager, 'carta_por_traducir', { p_local_id: restaurant })

test('everything that has a text is translated once; what changed meanwhile, or came back as nonsense, later', async () => {
  // Two products, a category, a menu, a course and the item Sopa make six. Spanish is among the
  // menu's languages too but has no count.
  expect(await left()).toEqual({ en: 6 })
  // Flan changes while the model is at work, so the answer belongs to a text that is gone. Sopa
  // comes back empty. Neither may be stored.
  const ask: Ai['ask'] = async question => {
    await sql(
      `update productos set descripcion = 'Con leche' where nombre = 'Flan' and local_id = $1::text::uuid`,
    )
    const [{ text }] = question.talk
    return {
      text: text.replace('Sopa', '').replaceAll('Casero', 'Home-made').replace('Postres', 'Desserts'),
      isFree: true,
      isTrial: false,
    }
  }
  // Four of the six are stored, so two remain: Flan and the item Sopa. Arroz counts as translated
  // although its name came back unchanged.
  expect(await translate({ ask })).toEqual({
    ok: true,
    quedan: 2,
    prueba: false,
    traducidos: { productos: 1, categorias: 1, menus: 1, menu_pases: 1, menu_items: 0 },
  })
  expect(
    await sql(`select nombre, traducciones from productos where local_id = $1::text::uuid order by nombre`),
  ).toEqual([
    { nombre: 'Arroz', traducciones: { en: { nombre: 'Arroz' } } },
    { nombre: 'Flan', traducciones: {} },
  ])
  // The second run takes up just the two left over, and the translation of Flan follows the new
  // description.
  expect(await translate()).toMatchObject({
    traducidos: { productos: 1, menu_items: 1 },
    quedan: 0,
    prueba: true,
  })
  expect(
    await sql(`select traducciones from productos where nombre = 'Flan' and local_id = $1::text::uuid`),
  ).toEqual([{ traducciones: { en: { nombre: 'Flan [en]', descripcion: 'Con leche [en]' } } }])
  // This model fails when asked, so the run below succeeds only if it does not ask at all.
  const never = () => Promise.reject(new Error('nothing is left to ask'))
  expect(await translate({ ask: never })).toMatchObject({ traducidos: { productos: 0 } })

  // a new price keeps the translation, a new name does not
  await sql(`update productos set precio_base = 4 where local_id = $1::text::uuid`)
  expect(await left()).toEqual({ en: 0 })
  await sql(
    `update productos set nombre = 'Flan de huevo' where nombre = 'Flan' and local_id = $1::text::uuid`,
  )
  expect(await left()).toEqual({ en: 1 })
})

test('with a key, what the stand-in has translated is translated anew', async () => {
  // The model here repeats each text but says that it is no trial, so all six count as properly
  // translated.
  await translate({
    ask: async ({ talk: [{ text }] }) => ({ text, isFree: true, isTrial: false }),
  })
  await sql(
    `update productos set nombre = 'Flan de huevo' where nombre = 'Flan' and local_id = $1::text::uuid`,
  )
  await sql(
    `update menu_items set nombre_libre = 'Crema' where nombre_libre = 'Sopa' and local_id = $1::text::uuid`,
  )
  await translate()
  expect(await left()).toEqual({ en: 0 })
  await sql(`insert into ai_config (local_id, openrouter_api_key) values ($1::text::uuid, 'sk-casa')`)
  // The restaurant's own key makes the two trial translations count as missing again. Arroz keeps
  // its translation, while that of Flan de huevo is already emptied.
  expect(await left()).toEqual({ en: 2 })
  expect(
    await sql(`select nombre, traducciones from productos where local_id = $1::text::uuid order by nombre`),
  ).toEqual([
    { nombre: 'Arroz', traducciones: { en: { nombre: 'Arroz' } } },
    { nombre: 'Flan de huevo', traducciones: {} },
  ])
})

test('only managers have the menu translated, into the languages of menus', async () => {
  const waiter = await staff(db, restaurant, 'Camarero')
  const stranger = await staff(db, await aRestaurant(db), 'Manager')
  // A waiter of the restaurant, a manager of another one and somebody with no role at all get the
  // same refusal.
  for (const caller of [waiter, stranger, nobody])
    await expect(translate({}, caller)).rejects.toMatchObject({ code: '42501' })
  // Spanish is the language the menu is written in. The word "constructor" is a property that
  // plain JavaScript objects inherit, so a bare lookup by name could take it for a known language.
  for (const language of ['es', 'constructor', ''])
    await expect(translate({}, manager, language)).rejects.toThrow('no se puede traducir')
})
