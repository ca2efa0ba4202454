/** The menu of a restaurant's web page, as strangers read it. */
import { expect, test } from 'vitest'
import { aRestaurant, nobody } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'

startService()

// Each product below differs from a plain one in a single respect or so, which ties its presence
// or absence in the lists to that respect.
test('only what has one price of its own is for sale, and no category is empty', async () => {
  const restaurant = await aRestaurant(db)
  await db.withAllRights(async query => {
    // Ordinality gives Vinos, Platos and Vacía the places 1, 2 and 3.
    await query(
      `insert into categorias (local_id, nombre, orden) select $1::text::uuid, name, place
       from unnest('{Vinos,Platos,Vacía}'::text[]) with ordinality as named (name, place)`,
      [restaurant],
    )
    // The 9 would put Tintos last if the list went by orden alone.
    await query(
      `insert into categorias (local_id, nombre, parent_id, orden)
       select local_id, 'Tintos', id, 9 from categorias where nombre = 'Vinos' and local_id = $1::text::uuid`,
      [restaurant],
    )
    // Products find their category by name, so the categories must exist first: the join drops a
    // product whose category is not found. The prize gets 100 points as its cost, the others null.
    await query(
      `insert into productos (local_id, categoria_id, nombre, precio_base, activo, solo_menus, precio_tipo, es_premio, puntos_coste)
       select $1::text::uuid, c.id, p.nombre, precio, activo, solo_menus, tipo, premio, case when premio then 100 end
       from (values
         ('Éclair', 'Platos', 4, true, false, 'fijo', false),
         ('Rioja', 'Tintos', 12, true, false, 'fijo', false),
         ('Cava', 'Vinos', 15, true, false, 'fijo', false),
         ('Camiseta', 'Vacía', 0, true, false, 'fijo', true),
         ('Sin precio', 'Platos', 0, true, false, 'fijo', false),
         ('Agotado', 'Platos', 4, false, false, 'fijo', false),
         ('Del menú', 'Platos', 4, true, true, 'fijo', false),
         ('Gambas', 'Platos', 4, true, false, 'peso', false)
       ) p (nombre, categoria, precio, activo, solo_menus, tipo, premio)
       join categorias c on c.nombre = p.categoria and c.local_id = $1::text::uuid`,
      [restaurant],
    )
  })
  const names = (what: string) =>
    db.as(nobody, async query =>
      (
        await query<{ nombre: string }>(`select nombre from get_public_${what}($1::text::uuid)`, [restaurant])
      ).map(({ nombre }) => nombre),
    )
  // Camiseta is in despite its price of 0, as a prize with a cost in points. The inactive one, the
  // one for menus alone, the one sold by weight and the one without a price are out. Éclair sorts
  // as if it began with a plain E.
  expect(await names('products')).toEqual(['Camiseta', 'Cava', 'Éclair', 'Rioja'])
  // Tintos follows its parent and comes before Platos. Vacía is missing although it holds
  // Camiseta: a prize does not fill a category.
  expect(await names('categories')).toEqual(['Vinos', 'Tintos', 'Platos'])

  await sql('update locales set eliminado_el = now() where id = $1::text::uuid', restaurant)
  // A restaurant marked as deleted gives empty lists and no error, even though its rows are still
  // there.
  expect([await names('products'), await names('categories')]).toEqual([[], []])
})
