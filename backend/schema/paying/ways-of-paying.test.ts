/** Pages and database must judge a way of paying alike: a drawer that one of them fills is counted by the other. */
import { expect, test } from 'vitest'
import { type WayOfPaying, wayOfPaying } from '../../../domain/ways-of-paying.ts'
import { sql, startService } from '../../../tests/support/site.ts'

startService()

/**
 * Several kinds share their first word, so a match on the beginning alone cannot pass: 'Tarjeta'
 * is card, 'Tarjeta (QR)' web, 'Tarjeta Regalo' gift card and 'Tarjeta regalo en papel' other.
 */
const ways: Record<WayOfPaying, string[]> = {
  cash: ['Efectivo', ' efectivo ', 'EFECTIVO USD', 'Metálico'],
  card: [
    'Tarjeta',
    'Tarjeta (Datáfono Banco)',
    'Datáfono Banco',
    'Datáfono',
    'myPOS Terminal',
    'myPOS Blanco',
    'Stripe Terminal',
    'NFC / Tap to Pay',
    'Tap to Pay (NFC)',
    'Este Móvil (NFC)',
    'TPV barra',
    'Visa',
  ],
  phone: ['Bizum', 'BIZUM de Ana', 'Pago móvil'],
  'gift card': ['Tarjeta Regalo', 'tarjeta regalo'],
  platform: ['Plataforma'],
  web: ['Tarjeta (QR)', 'Tarjeta (Web)'],
  other: ['Transferencia', 'Cheque regalo', 'Tarjeta regalo en papel', 'A cuenta de Ricardo', 'Mixto', ''],
}
const cases = Object.entries(ways).flatMap(([way, names]) => names.map(name => ({ name, way })))

test('a way of paying has one kind, on the pages and in the database', async () => {
  // Ordinality and the order by keep the names in the order in which they were sent, since toEqual
  // compares the two lists place by place.
  const judged = await sql(
    `select name, private.way_of_paying(name) as way from jsonb_array_elements_text($1::text::jsonb) with ordinality names (name, place)
       order by place`,
    JSON.stringify(cases.map(({ name }) => name)),
  )
  expect(judged).toEqual(cases)
  // Both judges answer to the same list, so a name that one of them reads differently fails either
  // here or one step above.
  expect(cases.map(({ name }) => ({ name, way: wayOfPaying(name) }))).toEqual(cases)
})
