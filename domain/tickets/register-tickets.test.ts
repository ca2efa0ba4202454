/** The register's reports on paper, and the boss's message. */
import { expect, test } from 'vitest'
import { countryOf, otherWays } from '../countries.ts'
import type { TillSummary } from '../till.ts'
import { closingMessage } from './closing-message.ts'
import type { Part } from './document.ts'
import { type Closing, closingTicket, takingsTicket } from './register-tickets.ts'

/**
 * Checks the wording and the sums of the closing report, the report in between and the boss's
 * message. Tickets are flattened to plain text, with parts that hold no text left out, and then
 * matched by patterns that include line breaks and padding. The tests share one closing and spread
 * it into variants instead of changing it.
 */
const textOf = (ticket: Part[]) => ticket.map(part => ('text' in part ? part.text : '')).join('')
/**
 * Months count from zero: this is 4 May, 23:05 by the local clock.
 */
const now = new Date(2027, 4, 4, 23, 5)

const spain = countryOf({})
const euros = { ...spain.money, others: otherWays(spain) }

/**
 * The figures hang together: 100 float + 50 cash sales - 20 withdrawn = 130 expected, and 125
 * counted leaves -5. Fields not listed are undefined, which the report prints as zero or leaves
 * out.
 */
const closing = {
  cerrado_el: now.toISOString(),
  cajero_nombre: '',
  terminal_id: null,
  notas: '',
  total_ventas: 94,
  total_efectivo: 130,
  fondo_apertura: 100,
  total_retiradas: 20,
  retiradas: [],
  efectivo_contado: 125,
  diferencia: -5,
  iva_desglose: null,
} as unknown as Closing

test('a closing says whose sales and whose cash it tells, and leaves out what there is not', () => {
  const text = textOf(closingTicket(closing, euros))
  expect(text).toMatch(/Fecha: 04\/05\/2027, 23:05\nTerminal: Caja 1\n/)
  expect(text).toMatch(/TOTAL VENTAS +94\.00 EUR\n\(todo el restaurante\)\n/)
  // Cash sales are stored nowhere here; the report works them out as 130 - 100 + 20.
  expect(text).toMatch(/ESTA CAJA\nEfectivo \(ventas\) +50\.00 EUR/)
  expect(text).toMatch(/DIFERENCIA +-5\.00 EUR/)
  expect(text).not.toMatch(/IVA|Notas|Cajero/)
  // 42 is the width that `ruler` draws; a label and amount that overran it would fail here.
  expect(Math.max(...text.split('\n').map(line => line.length))).toBe(42)
})

test('a closing adds up by way of paying; gift cards sold and tips stand apart', () => {
  const shares = (amounts: Record<string, number>) =>
    Object.entries(amounts).map(([nombre, importe]) => ({ nombre, importe }))
  // The ways of paying add up to the 94 of `total_ventas`, without the 50 of gift cards and the 2
  // of tips. Tables took 90, so 4 are left for "Otros". The gift cards paid in cash change the
  // label of the drawer's cash line.
  const full: Closing = {
    ...closing,
    total_mesa: 90,
    por_metodo: shares({ Efectivo: 50, 'Tarjeta (Datáfono Banco de la barra)': 30, Visa: 4, Plataforma: 10 }),
    tarjetas_regalo: shares({ Efectivo: 25, Bizum: 25 }),
    propinas: shares({ Visa: 2 }),
  }
  const text = textOf(closingTicket(full, euros))
  // For the long card name, 33 blanks and the nine characters of "30.00 EUR" make a full line of
  // 42.
  for (const line of [
    / - Otros +4\.00 EUR/,
    / Plataforma +10\.00 EUR/,
    // no printer breaks an amount that has no room beside its name
    /de la barra\)\n {33}30\.00 EUR\n/,
    /TARJETAS REGALO VENDIDAS +50\.00 EUR/,
    /PROPINAS +2\.00 EUR/,
    /Efectivo \(ventas y regalos\) +50\.00 EUR/,
  ])
    expect(text).toMatch(line)
  // Visa counts as a card, so 30 + 4 = 34, and "Plataforma" falls to the others. The 25 of gift
  // cards paid by Bizum must not turn up there.
  expect(closingMessage(full, String, now, spain)).toContain(
    '- Efectivo: 50\n- Tarjeta (TPV): 34\n- Bizum/Otros: 10\n',
  )
})

test('a report in between lists kinds and ways of payment as they are stored', () => {
  // The withdrawal's reason is longer than the 28 letters that the report keeps, hence the cut
  // after "ver" below.
  const till = {
    cajero: 'Ana',
    terminal: 'Caja 1',
    abierto_el: now.toISOString(),
    fondo_apertura: 100,
    pagos_count: 3,
    total_ventas: 94,
    ventas_efectivo: 50,
    total_retiradas: 20,
    efectivo_teorico: 130,
    por_tipo_venta: [{ nombre: 'Mesa', importe: 94 }],
    por_metodo: [{ nombre: 'Tarjeta (Datáfono Banco)', importe: 44 }],
    retiradas: [{ importe: 20, motivo: 'Pago al proveedor de las verduras', creado_el: '' }],
    iva_desglose: [{ tipo: 10, base: 85.45, cuota: 8.55 }],
    base_imponible_total: 85.45,
    cuota_iva_total: 8.55,
  } as unknown as TillSummary
  // The number of tickets is passed as text, so it stands without decimals or currency. The
  // opening time loses its year.
  const text = textOf(takingsTicket(till, now, euros))
  for (const line of [
    /Apertura: 04\/05, 23:05\n/,
    / Tickets emitidos +3\n/,
    / - Mesa +94\.00 EUR/,
    / Tarjeta \(Datáfono Banco\) +44\.00 EUR/,
    / - Pago al proveedor de las ver +20\.00 EUR/,
    / Cuota 10% +8\.55 EUR/,
  ])
    expect(text).toMatch(line)
})

// One case for each sign: zero stands without a plus here, while `signed` would put one before it
// on paper. The empty note becomes "Sin incidencias".
test.each([
  [1.5, '+1.50€ ✅ (Sobra)'],
  [-5, '-5.00€ ⚠️ (Falta)'],
  [0, '0.00€ ✅ (Cuadra exacto)'],
])('the boss reads a difference of %s as %s', (diferencia, words) =>
  expect(closingMessage({ ...closing, diferencia }, amount => `${amount.toFixed(2)}€`, now, spain)).toContain(
    `Diferencia: *${words}*\n\n📝 *Notas:* Sin incidencias`,
  ),
)
