/** The kitchen's purchase orders of the last days, and the one that it has begun. */
import type { Query } from '../server/database/index.ts'
import { dayBefore } from './clock.ts'
import { type Product, pantry, type suppliers } from './pantry.ts'
import { restaurantId as local_id } from './restaurant.ts'
import { add, idOf } from './rows.ts'

/** Everything that they usually bring. */
const past: { days: number; from: (keyof typeof suppliers)[]; estado: 'enviado' | 'recibido' }[] = [
  { days: 12, from: ['Bodegas del Estrecho', 'Ultramarinos Bahía'], estado: 'recibido' },
  { days: 8, from: ['Pescados La Lonja', 'Frutas y Verduras Remedios'], estado: 'recibido' },
  { days: 4, from: ['Carnes de la Sierra', 'Lácteos El Prado'], estado: 'recibido' },
  { days: 1, from: ['Bodegas del Estrecho'], estado: 'enviado' },
]

/**
 * Amounts in the unit in which each product is bought, kilos for all five. They replace the usual
 * amount, so a product without `pide`, like 'Pimiento de Padrón', can be ordered too.
 */
const begun: { [Name in Product]?: number } = {
  Tomate: 20,
  Patata: 50,
  'Pimiento de Padrón': 4,
  Gamba: 6,
  Boquerón: 5,
}

/**
 * Orders are added before their lines, which refer to them by `pedido_id`.
 */
export async function addPurchases(query: Query, now: number) {
  const draft = idOf('purchase', 'draft')
  // The id of a past order comes from its `days`, so no two may share a number. The one of 8 days
  // ago is begun at 17:00, sent at 18:20 and received at 9:40 on the next day.
  await add(query, 'pedidos_cocina', [
    ...past.map(({ days, estado }) => ({
      id: idOf('purchase', `${days}`),
      local_id,
      estado,
      creado_el: dayBefore(now, days).at(17 * 60),
      enviado_el: dayBefore(now, days).at(18 * 60 + 20),
      recibido_el: estado === 'recibido' ? dayBefore(now, days - 1).at(9 * 60 + 40) : null,
    })),
    { id: draft, local_id, estado: 'borrador', creado_el: new Date(now).toISOString() },
  ])
  // Goes through the whole pantry and lets `quantityOf` decide what is ordered; past orders and
  // the draft differ just in that function.
  const linesOf = (pedido_id: string, quantityOf: (product: (typeof pantry)[number]) => number | undefined) =>
    pantry.flatMap(product => {
      const cantidad = quantityOf(product)
      // Undefined and 0 both mean no line; `flatMap` drops the empty list.
      if (!cantidad) return []
      // The id joins order and product, so a product has one line in an order. 6 kilos of 'Gamba'
      // at 13.5 are estimated at 81.
      return {
        id: idOf('purchase line', `${pedido_id} ${product.nombre}`),
        local_id,
        pedido_id,
        ingrediente_id: idOf('ingredient', product.nombre),
        proveedor_id: idOf('supplier', product.supplier),
        cantidad,
        unidad: product.unidad,
        precio_estimado: cantidad * product.precio,
      }
    })
  await add(query, 'pedidos_lineas', [
    ...past.flatMap(({ days, from }) =>
      linesOf(idOf('purchase', `${days}`), ({ supplier, pide }) =>
        from.some(name => name === supplier) ? pide : undefined,
      ),
    ),
    ...linesOf(draft, ({ nombre }) => begun[nombre]),
  ])
  // Ice is not in the pantry, so the line has a name written by hand and no ingredient or price.
  await add(query, 'pedidos_lineas', [
    {
      id: idOf('purchase line', 'ice'),
      local_id,
      pedido_id: draft,
      producto_manual: 'Hielo en escamas',
      proveedor_id: idOf('supplier', 'Pescados La Lonja'),
      cantidad: 2,
      unidad: 'sacos',
      notas: 'Para la vitrina, con el primer reparto.',
      es_recurrente: true,
    },
  ])
}
