/** Stores an expense as it was read and reviewed, together with its document. */
import { expenseReading } from '../../domain/expense-reading.ts'
import { httpFunction } from '../server/http-function.ts'

/**
 * The figures come from the reading, but the ids, type, invoice number, category and deductibility
 * from the reviewed request. Being spread first, the reading cannot overwrite them.
 */
export default httpFunction('store-expense', async (reviewed, caller, { db }) => {
  const { leida, escandallos, archivo = null } = reviewed
  // From 10:00 UTC on, `furthestDay` gives the next date.
  const { lineas, fecha, ...read } = expenseReading(leida, furthestDay())
  const { id, local_id, tipo, numero_factura, categoria_id, deducible } = reviewed
  const expense = {
    ...read,
    fecha_factura: fecha,
    id,
    local_id,
    tipo,
    numero_factura,
    categoria_id,
    deducible,
  }
  // Without `escandallos` an empty list goes along, and a missing document goes as JSON null.
  await db.as(caller, query =>
    query('select access.store_expense($1::text::jsonb, $2::text::jsonb, $3::text::jsonb)', [
      JSON.stringify(expense),
      JSON.stringify(escandallos ? lineas : []),
      JSON.stringify(archivo),
    ]),
  )
  return {}
})

/** Somewhere it is tomorrow already. */
const furthestDay = () => new Date(Date.now() + 14 * 60 * 60 * 1000).toISOString().slice(0, 10)
