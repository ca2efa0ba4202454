/** The choice of dishes in a set menu. */
import type { Larder, SetMenu } from '../../domain/set-menus/index.ts'
import type { Query } from './database/index.ts'

/** The menu's products that are not sold out, with their options. */
export async function larderFor(query: Query, menu: SetMenu): Promise<Larder> {
  // A course without `menu_items` counts as one without dishes.
  const dishes = menu.menu_pases.flatMap(({ menu_items = [] }) => menu_items)
  // A dish brings its own product and those of its options. Either id may be missing; the
  // `filter(Boolean)` below drops such gaps, which would otherwise leave empty places in the
  // array.
  const products = dishes.flatMap(({ producto_id, opciones_productos }) => [
    producto_id,
    ...(opciones_productos ?? []).map(choice => choice.producto_id),
  ])
  // The ids travel as the text of one Postgres array, such as `{a,b}`. A menu without products
  // sends `{}` and still gets its one row, with two empty lists: `jsonb_agg` over nothing is null,
  // which `coalesce` turns into `[]`.
  const [{ larder }] = await query<{ larder: Larder }>(
    `with offered as (
      select id, nombre, modificadores_ids, estacion_id, estaciones_ids from public.productos
      where local_id = (select access.table_restaurant()) and activo and id in (select unnest($1::text::uuid[]))
    )
    select jsonb_build_object(
      'products', (select coalesce(jsonb_agg(to_jsonb(o)), '[]') from offered o),
      'groups', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'nombre', nombre, 'tipo', tipo, 'opciones', opciones)), '[]')
        from public.modificadores where local_id = (select access.table_restaurant())
          and id in (select unnest(modificadores_ids) from offered))) as larder`,
    [`{${products.filter(Boolean).join()}}`],
  )
  return larder
}
