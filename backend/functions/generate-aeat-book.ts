/** Makes the books of a quarter for the tax agency, as spreadsheets. */
import type { BodyOf } from '../../domain/http-functions/index.ts'
import type { QuarterSums } from '../../domain/quarter-books/books.ts'
import { quarterRange } from '../../domain/quarters.ts'
import type { Functions } from '../../domain/rows.ts'
import { aside } from '../server/aside/index.ts'
import type { Caller } from '../server/database/index.ts'
import type { Ground } from '../server/ground.ts'
import { httpFunction } from '../server/http-function.ts'

/**
 * What a request must bring: the restaurant, the year and the quarter, as they are declared for
 * this function among the HTTP functions.
 */
export type Quarter = BodyOf<'generate-aeat-book'>

/** Only managers get them: the database checks it. */
export async function booksOf({ local_id, anio, trimestre }: Quarter, caller: Caller, { db }: Ground) {
  const { from, to } = quarterRange(anio, trimestre)
  // all in one question: what is sold meanwhile is in none of it
  const [{ stored }] = await db.list<{ stored: Functions['libros_iva']['answer'] }>(caller, () => ({
    sql: 'select public.libros_iva($1::text::uuid, $2::text::date, $3::text::date) as stored',
    values: [local_id, from, to],
  }))
  // A single row holds the totals, the lines of both books and the vouchers, all read at the same
  // moment.
  const { sumas, emitidas: issued, recibidas: received } = stored
  // An issued invoice may fill several lines, so its numbers are counted once each, and a line
  // without a number counts by its sale. Lines numbered 7, 7 and none make 2.
  const sums: QuarterSums = {
    desde: from,
    hasta: to,
    recibidas_count: sumas.facturas,
    emitidas_count: new Set(issued.map(line => line.numero ?? line.venta_id)).size,
    gastos: sumas.gastos,
    ventas: sumas.ventas,
    iva_soportado: sumas.soportado,
    iva_soportado_deducible: sumas.deducible,
    iva_repercutido: sumas.repercutido,
    resultado: sumas.resultado,
    dinero: stored.dinero,
    sin_fecha: stored.sin_fecha,
  }
  // The spreadsheets are made from these same sums and lines, so that they agree with the figures
  // in the answer.
  return {
    sums,
    vouchers: stored.soportes,
    books: await aside(caller, 'quarterBooks', { sums, issued, received }),
  }
}

export default httpFunction('generate-aeat-book', async (quarter, caller, ground) => {
  const { sums, vouchers, books } = await booksOf(quarter, caller, ground)
  return {
    recibidas_b64: base64(books.recibidas),
    emitidas_b64: base64(books.emitidas),
    resumen_b64: base64(books.resumen),
    soportes: vouchers,
    stats: sums,
  }
})

/**
 * It has to be a Buffer first: on a plain Uint8Array, toString ignores the encoding and gives
 * numbers with commas.
 */
const base64 = (file: Uint8Array) => Buffer.from(file).toString('base64')
