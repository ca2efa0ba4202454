/** The demo restaurant's expenses of the last weeks, and those of every month. */
import { roundMoney } from '../../domain/money.ts'
import type { Query } from '../server/database/index.ts'
import { dayBefore } from './clock.ts'
import { restaurantId } from './restaurant.ts'
import { add, idOf } from './rows.ts'

/**
 * Each rate has its own pair of columns in the invoice, such as `base_10` and `iva_10`. A further
 * rate needs a further pair in `addExpenses`.
 */
type Rate = 4 | 10 | 21
/**
 * Each base becomes one invoice. A supplier has a single rate, so no invoice mixes rates.
 */
const suppliers: {
  proveedor: string
  nif: string
  categoria: string
  rate: Rate
  /** Without tax, the newest first. They come `every` so many days. */
  bases: number[]
  /**
   * With 6 days and five bases the invoices lie 1, 7, 13, 19 and 25 days back.
   */
  every: number
}[] = [
  {
    proveedor: 'Pescados La Lonja',
    nif: 'B11000017',
    categoria: 'Alimentación',
    rate: 10,
    bases: [412.5, 388.2, 455.9, 397.4, 430],
    every: 6,
  },
  {
    proveedor: 'Frutas y Verduras Remedios',
    nif: 'B11000025',
    categoria: 'Alimentación',
    rate: 4,
    bases: [96.3, 118.75, 104.1, 87.6, 121.4],
    every: 5,
  },
  {
    proveedor: 'Bodegas del Estrecho',
    nif: 'B11000033',
    categoria: 'Bebidas',
    rate: 21,
    bases: [342, 296.5],
    every: 14,
  },
  {
    proveedor: 'Higiene Hostelera Sur',
    nif: 'B11000041',
    categoria: 'Limpieza y desechables',
    rate: 21,
    bases: [64.8],
    every: 9,
  },
]

/**
 * Amounts without tax; the rate is stored beside them in `iva_pct`, and the same 21 goes for both.
 */
const everyMonth = [
  { nombre: 'Alquiler del local', categoria: 'Alquiler', importe_base: 1450 },
  { nombre: 'Fibra y teléfono', categoria: 'Teléfono e internet', importe_base: 49.5 },
]

export async function addExpenses(query: Query, now: number) {
  const categories = await query<{ id: string; nombre: string }>(
    'select id::text, nombre from public.gastos_categorias where local_id = $1::text::uuid',
    [restaurantId],
  )
  // Matches the exact name. A category the restaurant lacks gives null instead of an error, so the
  // names above must be spelled as in `gastos_categorias`.
  const categoryOf = (name: string) => categories.find(({ nombre }) => nombre === name)?.id ?? null
  await add(
    query,
    'facturas_gastos',
    suppliers.flatMap(({ proveedor, nif, categoria, rate, bases, every }) =>
      bases.map((base, place) => {
        // The total is built from the rounded tax, so that base and tax add up to it: 412.5 at 10
        // % gives 41.25 of tax and a total of 453.75.
        const tax = roundMoney((base * rate) / 100)
        // Puts an amount in the column of the supplier's rate and 0 in the other two: at rate 10,
        // `at(10, 412.5)` is 412.5 and `at(4, 412.5)` is 0.
        const at = (one: Rate, amount: number) => (one === rate ? amount : 0)
        // The id needs the supplier's name, as places start from 0 for each of them. Invoice
        // numbers fall with age, F-340, F-333, F-326, and repeat from one supplier to the next.
        return {
          id: idOf('expense', `${proveedor} ${place}`),
          local_id: restaurantId,
          proveedor,
          nif,
          numero_factura: `F-${340 - place * 7}`,
          fecha_factura: dayBefore(now, 1 + place * every).date,
          categoria_id: categoryOf(categoria),
          base_4: at(4, base),
          base_10: at(10, base),
          base_21: at(21, base),
          iva_4: at(4, tax),
          iva_10: at(10, tax),
          iva_21: at(21, tax),
          base_imponible: base,
          iva_total: tax,
          total: roundMoney(base + tax),
          tipo: 'factura',
          estado: 'archivado',
          deducible: true,
        }
      }),
    ),
  )
  // Created 40 days back, before the oldest invoice above, which is 25 days old.
  await add(
    query,
    'gastos_recurrentes',
    everyMonth.map(({ nombre, categoria, importe_base }) => ({
      id: idOf('monthly expense', nombre),
      local_id: restaurantId,
      nombre,
      categoria_id: categoryOf(categoria),
      importe_base,
      frecuencia: 'mensual',
      dia_del_mes: 1,
      iva_pct: 21,
      activo: true,
      creado_el: dayBefore(now, 40).at(600),
    })),
  )
}
