/** What the dishes are made of, who supplies it, and the order that the kitchen has begun. */
import type { Query } from '../server/database/index.ts'
import { restaurantId } from './restaurant.ts'
import { add, idOf } from './rows.ts'

const local_id = restaurantId
const ingredient = (name: string) => idOf('ingredient', name)
const supplier = (name: string) => idOf('supplier', name)

export async function addRecipes(query: Query) {
  await add(query, 'proveedores', [
    { id: supplier('Huerta del Turia'), local_id, nombre: 'Huerta del Turia', telefono: '+34 600 100 201' },
  ])
  await add(query, 'ingredientes', [
    {
      id: ingredient('Tomate'),
      local_id,
      nombre: 'Tomate',
      coste_unidad: 2.4,
      unidad_medida: 'kg',
      merma_pct: 5,
      proveedor_id: supplier('Huerta del Turia'),
    },
  ])
  await add(query, 'recetas_componente', [
    {
      id: idOf('component', 'Sofrito'),
      local_id,
      nombre: 'Sofrito',
      rendimiento_cantidad: 2,
      rendimiento_unidad: 'kg',
    },
  ])
  await add(query, 'receta_ingredientes', [
    {
      receta_id: idOf('component', 'Sofrito'),
      ingrediente_id: ingredient('Tomate'),
      cantidad_necesaria: 2.5,
    },
  ])
  await query(
    `insert into public.escandallos (producto_id, receta_id, cantidad_necesaria)
     select id, $2::text::uuid, 0.05 from public.productos where local_id = $1::text::uuid and nombre ilike 'paella%'`,
    [local_id, idOf('component', 'Sofrito')],
  )
  await add(query, 'recetas', [{ id: idOf('recipe', 'Gazpacho'), local_id, nombre: 'Gazpacho' }])
  await add(query, 'pedidos_cocina', [{ id: idOf('purchase', 'draft'), local_id }])
  await add(query, 'pedidos_lineas', [
    {
      local_id,
      pedido_id: idOf('purchase', 'draft'),
      ingrediente_id: ingredient('Tomate'),
      proveedor_id: supplier('Huerta del Turia'),
      cantidad: 10,
    },
  ])
}
