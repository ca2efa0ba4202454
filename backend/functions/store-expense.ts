/** Stores an expense as it was read and reviewed, together with its document. */
import { expenseReading } from '../../domain/expense-reading.ts'
import type { HttpFunction } from '../server/functions.ts'

interface Reviewed {
  /** Made by the page: an expense that is sent twice is stored once. */
  id?: string
  local_id?: string
  leida?: Record<string, unknown>
  tipo?: string
  numero_factura?: string | null
  categoria_id?: string | null
  deducible?: boolean
  /** Its products are for the kitchen: the lines are stored too. */
  escandallos?: boolean
  /** The content in Base64. */
  archivo?: { nombre: string; tipo: string; contenido: string } | null
}

const storeExpense: HttpFunction<Reviewed> = async (
  { leida = {}, escandallos, archivo = null, id, local_id, tipo, numero_factura, categoria_id, deducible },
  caller,
  { db },
) => {
  const { lineas, fecha, ...read } = expenseReading(leida, furthestDay())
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
  await db.as(caller, query =>
    query('select access.store_expense($1::text::jsonb, $2::text::jsonb, $3::text::jsonb)', [
      JSON.stringify(expense),
      JSON.stringify(escandallos ? lineas : []),
      JSON.stringify(archivo),
    ]),
  )
}

/** Somewhere it is tomorrow already. */
const furthestDay = () => new Date(Date.now() + 14 * 60 * 60 * 1000).toISOString().slice(0, 10)

export default storeExpense
