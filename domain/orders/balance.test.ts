/*
 * Checks the amounts that balanceOf derives from a total, the paid flag and what is noted about
 * the customer. The table keeps the total at 35.8, so its rows differ only in how the order was
 * paid.
 */
import { expect, test } from 'vitest'
import { balanceOf } from './balance.ts'
import type { CustomerBag } from './order-line.ts'

const note: CustomerBag = { cambio_de: 50 }

test('who has paid the rider more than the order costs by now has the rest back', () => {
  const changed = { total: 35.8, pagado: false, datos_cliente: { cobrado_en_puerta: 50.3 } }
  expect(balanceOf(changed)).toMatchObject({ owed: 35.8, toCollect: 0, toReturn: 14.5 })
})

// For the order that grew after payment, 6.9 is owed: 35.8 - 6.9 = 28.9 counts as paid, and the
// note of 50 leaves 43.1.
test.each<
  [
    string,
    boolean,
    CustomerBag,
    [owed: number, toCollect: number, paid: number, change: number | null, lacking?: number],
  ]
>([
  ['not paid', false, note, [35.8, 35.8, 0, 14.2]],
  ['with a note that is not enough any more', false, { cambio_de: 20 }, [35.8, 35.8, 0, 0, 15.8]],
  [
    'by card, though a note was named before',
    false,
    { ...note, metodo_pago_cliente: 'Tarjeta' },
    [35.8, 35.8, 0, null],
  ],
  ['paid', true, note, [0, 0, 35.8, null]],
  ['paid by card online, and larger since', true, { ...note, por_cobrar: 6.9 }, [6.9, 6.9, 28.9, 43.1]],
  ['paid, and smaller since', true, { por_cobrar: -6 }, [0, 0, 35.8, null]],
  ['delivered, and brought another dish', false, { cobrado_en_puerta: 28.9 }, [35.8, 6.9, 28.9, null]],
  ['collected by the platform', false, { ...note, tipo_cobro: 'plataforma' }, [0, 0, 35.8, null]],
])('an order %s', (_, pagado, datos_cliente, amounts) => {
  const { owed, toCollect, paid, change, lacking } = balanceOf({ total: 35.8, pagado, datos_cliente })
  // The fifth amount is appended only when it isn't 0, so a row of four also demands that nothing
  // is lacking.
  expect([owed, toCollect, paid, change, ...(lacking ? [lacking] : [])]).toEqual(amounts)
})
