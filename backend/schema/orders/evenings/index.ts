/** Plays an evening: whatever happens, in any order, and after each moment what is stored has to be what was seen. */
import { dice } from '../../../../tests/support/dice.ts'
import { bills } from './bills.ts'
import { retell } from './books.ts'
import { changes } from './changes.ts'
import { counter, riders } from './counter.ts'
import { guests, waiters } from './floor.ts'
import { openHouse } from './house.ts'
import { atThePass, cooks } from './kitchen.ts'
import { paper } from './paper.ts'
import { phones } from './phones.ts'
import { requestsOf } from './requests.ts'
import type { Moments } from './scene.ts'
import { setMenus } from './set-menus.ts'
import { tills } from './tills.ts'
import { time } from './time.ts'
import { newWitness } from './witness.ts'

const moments: Moments = {
  ...guests,
  ...phones,
  ...waiters,
  ...bills,
  ...changes,
  ...cooks,
  ...counter,
  ...riders,
  ...tills,
  ...time,
  ...paper,
  ...setMenus,
  ...atThePass,
}

/** How many moments an evening has at most. */
const longest = 250

interface Evening {
  /** How many moments were played. */
  played: number
  /** What is stored otherwise than it was seen; nothing when all is well. */
  wrong: string[]
  /** What had happened, the latest last. */
  log: string[]
}

/** The same evening for the same seed, as far as a database does at once what is asked at once. */
export async function playEvening(seed: number): Promise<Evening> {
  const { upTo, often, one } = dice(seed)
  const house = await openHouse()
  const log: string[] = []
  let [witness, shown] = [newWitness(), await house.look()]

  async function happen(name: string) {
    const words = [name]
    const own = dice(1 + upTo(2 ** 31 - 2))
    const ask = requestsOf(house.restaurant, own.often(0.2))
    const scene = { ...own, house, ask, shown, witness, tell: (word: string) => words.push(word) }
    const outcome = await moments[name](scene).catch(refusalOf)
    const sight = outcome === undefined || typeof outcome === 'string' ? [] : [outcome].flat()
    return { sight, words: [...words, sight.length ? '' : `(${outcome ?? 'nothing'})`].join(' ') }
  }

  for (let played = 1; played <= longest; played++) {
    const names = Array.from({ length: often(0.2) ? 2 : 1 }, () => one(Object.keys(moments)))
    // meanwhile nothing else happens
    const happened = await Promise.all((names.includes('wait') ? ['wait'] : names).map(happen))
    log.push(happened.map(({ words }) => words).join(' & '))
    shown = await house.look()
    const told = retell(
      witness,
      happened.flatMap(({ sight }) => sight),
      shown,
    )
    if (told.wrong.length) return { played, wrong: told.wrong, log }
    witness = told.witness
  }
  return { played: longest, wrong: [], log }
}

/** People hear in words why they may not do something. Anything else is a fault. */
function refusalOf(error: Error & { code?: string; status?: number }) {
  // a colleague has opened the same till
  if (error.code !== 'P0001' && error.code !== '23505' && !error.status) throw error
  return error.message
}
