/*
 * Calls the invoice handler as a plain function, with a new member of staff for each call. The
 * cook's request gets the trial lines; changing just the media type, or just the role, must turn
 * it into a refusal.
 */
import { expect, test } from 'vitest'
import { aRestaurant, staff } from '../../tests/support/callers.ts'
import { db, service, startService } from '../../tests/support/site.ts'
import readSupplierInvoice from './read-supplier-invoice.ts'

startService()

test('cooks have an invoice read, waiters do not', async () => {
  const local_id = await aRestaurant(db)
  const asked = { local_id, image: '/9j/4AAQ', media_type: 'image/jpeg' }
  const read = async (role: string, more = {}) =>
    readSupplierInvoice({ ...asked, ...more }, await staff(db, local_id, role), service.ground)
  // The subtotal agrees with the line: 10 Kg at 1.8 make 18.
  expect(await read('Cocina')).toMatchObject({
    prueba: true,
    lineas: expect.arrayContaining([
      { name: 'Tomate pera', quantity: 10, price: 1.8, unit: 'Kg', subtotal: 18 },
    ]),
  })
  await expect(read('Cocina', { media_type: 'application/pdf' })).rejects.toThrow('Solo se leen imágenes.')
  await expect(read('Camarero')).rejects.toMatchObject({ code: '42501' })
})
