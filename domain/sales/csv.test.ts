/*
 * Checks the CSV text that buildTicketsCsv makes from sales, table settings and a generation date.
 * The first test pins the whole output, the second only the lines that change when tax rates
 * differ. Both split on CRLF and compare by position, so an added or moved line breaks them.
 */
import { expect, test } from 'vitest'
import { buildTicketsCsv } from './csv.ts'
import type { Sale } from './history.ts'

/**
 * 23:30 UTC on 31 December is 00:30 on 1 January in Madrid, so a date taken in UTC would show the
 * wrong day and year.
 */
const sale = (given: Partial<Sale>): Sale => ({
  id: 'abcdefgh-1',
  local_id: '',
  clase: 'venta',
  movido_el: '2026-12-31T23:30:00Z',
  importe: 11,
  base_imponible: null,
  metodo_pago: 'Efectivo',
  tipo: 'Mesa',
  numero_ticket: '001-2026/0107',
  corregido_por: null,
  numero_mesa: '4',
  cliente: null,
  cajero: 'Carla',
  motivo: null,
  comanda_id: null,
  pago_id: null,
  devuelto_el: null,
  zona_horaria: 'Europe/Madrid',
  simbolo: '€',
  decimales: 2,
  ...given,
})

test('a spreadsheet gets each sale with its tax, by the restaurant’s clock, and the sum of what was kept', () => {
  const csv = buildTicketsCsv(
    [
      sale({ cliente: 'Ana "la Rubia"; mesa' }),
      sale({ cliente: '=HYPERLINK("http://x")', importe: 1234.5, numero_ticket: null }),
      sale({ clase: 'devolucion', importe: -11, numero_ticket: '001-2026/0108', metodo_pago: '' }),
    ],
    {
      company: 'Casa Paca',
      period: 'Hoy',
      money: { symbol: '€', taxName: 'IVA', taxPct: 10 },
    },
    new Date('2027-01-01T11:00:00Z'),
  )
  // With a null base, the 10% rate gives it: 1234.5 / 1.10 = 1122.27, leaving 112.23 of tax. The
  // refund's -11 cancels the first sale's 11 in the total. The apostrophe before =HYPERLINK makes
  // a spreadsheet read text, not a formula.
  expect(csv.split('\r\n')).toEqual([
    '"Empresa";"Casa Paca"',
    '"Período";"Hoy"',
    '"Generado el";"1/1/2027, 12:00:00"',
    '"Tipo IVA";"Restauración 10%"',
    '"Nº tickets";"3"',
    '',
    '"Nº Ticket";"Fecha";"Hora";"Tipo Venta";"Cliente";"Método Pago";"Cajero";"Estado";"Total (€)";"Base Imponible 10% (€)";"IVA 10% (€)"',
    '"001-2026/0107";"1/1/2027";"00:30";"Mesa";"Ana ""la Rubia""; mesa";"Efectivo";"Carla";"Pagado";"11,00";"10,00";"1,00"',
    `"abcdefgh";"1/1/2027";"00:30";"Mesa";"'=HYPERLINK(""http://x"")";"Efectivo";"Carla";"Pagado";"1234,50";"1122,27";"112,23"`,
    '"001-2026/0108";"1/1/2027";"00:30";"Mesa";"";"—";"Carla";"Devuelto";"-11,00";"-10,00";"-1,00"',
    '',
    '"TOTAL";"";"";"";"";"";"";"";"1234,50";"1122,27";"112,23"',
  ])
})

test('a ticket of another tax rate keeps its tax, and no column says that all have today’s', () => {
  const table = { company: '', period: '', money: { symbol: '€', taxName: 'IVA', taxPct: 10 } }
  // The stored base wins over the 10% rate: 11 - 9.09 = 1.91. The other sale falls back to 10.00
  // and 1.00, hence 19.09 and 2.91.
  const lines = buildTicketsCsv([sale({ base_imponible: 9.09 }), sale({})], table, new Date()).split('\r\n')
  expect(lines[3]).toBe('"Tipo IVA";"El de cada ticket"')
  expect(lines[6]).toContain('"Total (€)";"Base Imponible (€)";"IVA (€)"')
  expect(lines[7]).toContain('"11,00";"9,09";"1,91"')
  expect(lines.at(-1)).toContain('"22,00";"19,09";"2,91"')
})
