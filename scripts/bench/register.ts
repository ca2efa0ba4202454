/** The till at its busiest: a large table pays, and the register of a full day is closed. */
import { cpSync } from 'node:fs'
import { pins, restaurantId } from '../../backend/demo/restaurant.ts'
import { startService } from '../../backend/server/server.ts'
import { readSettings } from '../../backend/server/settings.ts'
import type { TableBill } from '../../domain/orders/table-bill.ts'
import type { TillSummary } from '../../domain/till.ts'
import { type Figure, median } from './figures.ts'
import { wholeYear } from './restaurant.ts'
import { ask, signIn, temporaryFolder } from './service.ts'

/**
 * Fills a till with 400 payments and then closes it, timing each payment and the closing. Unlike
 * the benchmarks that spawn a process, it runs the server inside its own, because it needs the
 * database to move the start of the open till. The order of calls matters: the till is emptied of
 * pending orders, then each round orders, reads the bill and pays it, and the closing comes last,
 * with the totals of a summary read just before.
 */
const payments = 400
const linesOfTable = 40

export async function measureRegister(): Promise<Figure[]> {
  const folder = temporaryFolder()
  // The folder of the year is made once and shared by the benchmarks, so this one, which writes to
  // its data, works on a copy.
  cpSync(await wholeYear(), folder, { recursive: true })
  const service = await startService(readSettings({ PORT: '0', DATA_DIR: folder }))
  const token = await signIn(service.url, pins.cashier)
  // An empty answer is read as null, since JSON.parse would throw on an empty string.
  const call = async <Answer>(name: string, given: object): Promise<Answer> =>
    JSON.parse((await ask(service.url, `/rest/rpc/${name}`, token, given)) || 'null')

  // the day that is measured begins now
  const [till] = await service.ground.db.withAllRights(query =>
    query<{ id: string }>(
      `update apertura_caja set abierto_el = now() where local_id = $1::text::uuid and activa returning id`,
      [restaurantId],
    ),
  )
  // The amount pending has to be read first: the cancellation is sent together with what was seen.
  const { pendientes } = await call<TillSummary>('rpc_resumen_caja', { p_apertura_id: till.id })
  await call('rpc_cancelar_pendientes', { p_apertura_id: till.id, p_visto: pendientes })
  const { id: table } = await call<{ id: string }>('rpc_crear_mesa_virtual', { p_local_id: restaurantId })
  const charging: number[] = []
  for (let payment = 0; payment < payments; payment++) {
    const items = Array.from({ length: linesOfTable }, (_, place) => ({
      nombre: `Plato ${place}`,
      precio_unitario: 3.35,
    }))
    // Forty lines of 3.35 make an order of 134.00. Neither this request nor the bill after it
    // counts towards the time of the payment.
    await ask(service.url, '/rest/comandas', token, { local_id: restaurantId, mesa_id: table, items })
    // Read anew in each round, because the session, the orders and the amount due that the payment
    // sends all come from this answer. The payment's number serves as its key, so no two payments
    // share one.
    const bill = await call<TableBill>('rpc_cuenta_mesa', { p_mesa_id: table })
    charging.push(
      await timeOf(() =>
        call('rpc_cobrar_mesa', {
          p_mesa_id: table,
          p_sesion_id: bill.sesion_id,
          p_comandas: bill.comandas.map(({ id }) => id),
          p_importe: bill.pendiente,
          p_metodo_pago: 'Efectivo',
          p_idempotency_key: String(payment),
        }),
      ),
    )
  }

  // The time covers the summary as well as the closing itself. Fewer than 400 payments in it stop
  // the run, so that no figure is given for a till emptier than its label says.
  const closing = await timeOf(async () => {
    const seen = await call<TillSummary>('rpc_resumen_caja', { p_apertura_id: till.id })
    if (seen.pagos_count < payments) throw new Error(`The till counts ${seen.pagos_count} payments`)
    await call('rpc_cerrar_caja', {
      p_id: crypto.randomUUID(),
      p_apertura_id: till.id,
      p_conteo: {},
      p_tarjeta: 0,
      p_otros: 0,
      p_ventas: seen.total_ventas,
      p_efectivo: seen.efectivo_teorico,
    })
  })
  await service.close()
  return [
    {
      what: `Cobro de una mesa con ${linesOfTable} líneas, con su ticket`,
      measured: median(charging),
      unit: 'ms',
      most: 30,
    },
    { what: `Cierre de una caja con ${payments} tickets`, measured: closing, unit: 'ms', most: 1000 },
  ]
}

/**
 * Work that fails passes its error on and gives no time.
 */
async function timeOf(work: () => Promise<unknown>) {
  const from = performance.now()
  await work()
  return performance.now() - from
}
