/**
 * Evenings on which anything happens, by everybody and in any order. Each portion has to be cooked once, for those who have ordered
 * it, and charged to them. `EVENINGS=20000 npx vitest run …` plays so many moments, and `EVENING=7` the one with that seed.
 */
import { beforeAll, expect, test } from 'vitest'
import { db, startService } from '../../../../tests/support/site.ts'
import { playEvening } from './index.ts'
import { knownFaults } from './known-faults.ts'

startService()

beforeAll(async () => {
  // guests come back from the card page when the evening says so
  await db.withAllRights(query =>
    query(`alter table pending_table_payments alter preguntar_el set default now() + interval '1 day'`),
  )
})

const { EVENING, EVENINGS } = process.env
const today = Math.floor(Date.now() / 86_400_000)

/** Always the same ones; whoever asks for many looks for new faults, and gets others every day. */
const seedOf = (place: number) => Number(EVENING) || (EVENINGS ? today * 1000 : 1) + place

const isKnown = (wrong: string) => Object.values(knownFaults).some(fault => fault.test(wrong))

test('whatever happens on an evening, all get what they have ordered and pay for nothing else', async () => {
  const until = Date.now() + 20_000
  const isOn = (played: number) => (EVENINGS ? played < Number(EVENINGS) : Date.now() < until)
  for (let place = 0, played = 0; isOn(played); place++) {
    const seed = seedOf(place)
    const evening = await playEvening(seed)
    played += evening.played
    if (!evening.wrong.some(isKnown))
      expect(evening.wrong, `EVENING=${seed}\n${evening.log.slice(-12).join('\n')}`).toEqual([])
    if (EVENING) return
  }
}, 36_000_000)
