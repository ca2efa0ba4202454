/** The guests of a table divide its bill from their own phones. */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { aRestaurant, callFunction, nobody, staff } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'

startService()

test('a bill is divided once, however many ask; nobody takes it back once a part is paid', async () => {
  const restaurant = await aRestaurant(db)
  const cashier = await staff(db, restaurant, 'Cajero')
  // The token is the one stored in qr_code_data below, which ties these calls to the table.
  const atTable = { ...nobody, tableToken: randomUUID() }
  const [{ id: table }] = await sql<{ id: string }>(
    'insert into mesas (local_id, qr_code_data) values ($1::text::uuid, $2) returning id::text',
    restaurant,
    atTable.tableToken,
  )
  // Each guest gets a device id of their own, kept in the returned function, so ana and luis each
  // speak for one phone. A number asks for that many parts, null asks to take the division back.
  const join = async (p_nombre: string) => {
    const p_device_id = randomUUID()
    await callFunction(db, atTable, 'rpc_unirse_mesa', { p_nombre, p_device_id })
    return (p_partes: number | null) =>
      callFunction(db, atTable, 'rpc_dividir_entre_comensales', { p_device_id, p_partes })
  }
  const [ana, luis] = [await join('Ana'), await join('Luis')]
  await expect(ana(2)).rejects.toThrow('no debe nada')
  await sql(
    `insert into comandas (local_id, mesa_id, items) select local_id, id, '[{"nombre": "Paella", "precio_unitario": 30}]'
      from mesas where id = $1::text::uuid`,
    table,
  )
  const bill = () => callFunction<TableBill>(db, atTable, 'rpc_cuenta_mesa', { p_mesa_id: table })

  // Promise.all fails the test if either phone is refused, so asking at the same moment must
  // succeed for both. The dish of 30 in 2 parts gives 15 and 15.
  await Promise.all([ana(2), luis(2)])
  const { division, sesion_id } = await bill()
  expect(division?.partes.map(({ importe }) => importe)).toEqual([15, 15])
  // The same number again is accepted and leaves the division's id as it was, while another number
  // is refused.
  await luis(2)
  expect((await bill()).division?.id).toBe(division?.id)
  await expect(luis(3)).rejects.toThrow('ya habéis dividido')

  await callFunction(db, cashier, 'rpc_cobrar_parte', {
    p_mesa_id: table,
    p_sesion_id: sesion_id,
    p_division: division?.id,
    p_parte: 1,
    p_importe: 15,
    p_metodo_pago: 'Efectivo',
    p_idempotency_key: randomUUID(),
  })
  await expect(ana(null)).rejects.toThrow('Ya se ha pagado una parte')
})
