/*
 * Calls the menu handler as a plain function with a restaurant and staff created in the database.
 * The picture is just ten bytes long, so the expected dishes come from the trial answer, which
 * `prueba: true` marks. A bad picture is then tried as a manager, and a good one as a waiter, so
 * each refusal has one cause.
 */
import { expect, test } from 'vitest'
import { aRestaurant, staff } from '../../tests/support/callers.ts'
import { db, service, startService } from '../../tests/support/site.ts'
import processMenu from './process-menu.ts'

startService()

test('managers have a picture read; prices come as numbers', async () => {
  const localId = await aRestaurant(db)
  const manager = await staff(db, localId, 'Manager')
  const image = Buffer.from('ffd8ffe000104a464946', 'hex').toString('base64')
  expect(await processMenu({ localId, image }, manager, service.ground)).toMatchObject({
    prueba: true,
    platos: expect.arrayContaining([
      { nombre: 'Choco frito', descripcion: '', precio: 12.5, seccion: 'Del mar' },
      expect.objectContaining({
        nombre: 'Pescado del día',
        descripcion: 'Pregunta al camarero',
        precio: null,
      }),
    ]),
  })
  // The third fails on the quote after its last character; the fourth begins correctly but is
  // longer than 2,097,152 characters.
  for (const wrong of ['', 'JVBERi0xLjQ=', `${image}"`, `/9j/${'A'.repeat(3_000_000)}`])
    await expect(processMenu({ localId, image: wrong }, manager, service.ground)).rejects.toThrow(
      'Solo se leen',
    )
  const waiter = await staff(db, localId, 'Camarero')
  await expect(processMenu({ localId, image }, waiter, service.ground)).rejects.toMatchObject({
    code: '42501',
  })
})
