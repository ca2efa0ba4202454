/*
 * Checks which currency a page takes from the browser's storage and how it writes prices. The
 * module reads storage while it loads, so `open` sets the stubs first and imports it afterwards.
 */
import { beforeEach, expect, test, vi } from 'vitest'

// The module keeps its currency in a variable; without the reset, the next import would return the
// copy that the case before has set.
beforeEach(() => vi.resetModules())

/** The page's currency with these records in the browser. */
async function open(session: object | null, kept: object | null = null) {
  const storage = (records: Record<string, object | null>) => ({
    getItem: (key: string) => (records[key] ? JSON.stringify(records[key]) : null),
  })
  vi.stubGlobal('sessionStorage', storage({ zv_session: session && { local_id: 'casa-ana', ...session } }))
  vi.stubGlobal('localStorage', storage({ zv_currency_cache: kept }))
  return import('./currency.ts')
}

const euros = { moneda_simbolo: '€' }
const pounds = { code: 'GBP', symbol: '£', taxName: 'VAT', taxPct: 20, decimals: 2 }

// -1234.5 without decimals gives -1235, as `toFixed` rounds this half away from zero. `pounds`
// names no restaurant, so it counts here; with casa-luis it is passed over.
test.each([
  { of: 'no session', session: null, amount: 12.5, shown: '12.50€' },
  { of: 'a text', session: null, amount: '7.5', shown: '7.50€' },
  { of: 'nothing', session: null, amount: null, shown: '0.00€' },
  {
    of: 'no decimals',
    session: { moneda_simbolo: '$', moneda_decimales: 0 },
    amount: -1234.5,
    shown: '-1235$',
  },
  { of: 'a session without a symbol', session: { moneda_codigo: 'MXN' }, amount: 3, shown: '3.00€' },
  { of: 'a saved change', session: euros, kept: pounds, amount: 3, shown: '3.00£' },
  {
    of: 'a change saved for another restaurant',
    session: euros,
    kept: { ...pounds, localId: 'casa-luis' },
    amount: 3,
    shown: '3.00€',
  },
])('the price with $of', async ({ session, kept, amount, shown }) => {
  expect((await open(session, kept)).formatPrice(amount)).toBe(shown)
})

// Zero must survive the default of 10, which is for a missing rate.
test('a country without tax stays without tax', async () => {
  const { currency } = await open({ moneda_simbolo: '$', impuesto_pct: 0 })
  expect(currency().taxPct).toBe(0)
})
