/*
 * Checks that lost bookings are counted from the local date, not the UTC one, with a stubbed
 * `fetch` answering as the database.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { connectBackend } from '../backend/index.ts'
import { lostBookings, type Piece } from './floor.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
})

test('tonight’s bookings are lost with their table, though it is tomorrow in Greenwich by now', async () => {
  vi.stubEnv('TZ', 'America/Mexico_City')
  // This is still 19:00 on 1 March in Mexico City. Only `Date` is faked, so real timers keep
  // running.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-02T01:00Z') })
  vi.stubGlobal('location', new URL('http://localhost'))
  vi.stubGlobal('localStorage', { getItem: () => null, setItem() {}, removeItem() {} })
  const booked = '2027-03-01'
  vi.stubGlobal('fetch', async (path: string) => {
    const from = new URL(path, location.href).searchParams.get('fecha')?.replace('gte.', '')
    // A filter starting on 2 March would miss the booking and give an empty text.
    const count = from && from <= booked ? 1 : 0
    return Response.json({}, { headers: { 'content-range': `*/${count}` } })
  })
  await connectBackend()
  expect(await lostBookings([{ id: '1' } as Piece])).toBe('\nUna reserva se quedará sin mesa.')
})
