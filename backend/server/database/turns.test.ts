/*
 * Works push their names to a list whose order is then checked, or race against a deadline, all in
 * real time. `take` starts work synchronously while a place is free, so the first call of each
 * test runs at once and only later ones compete.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { takeTurns } from './turns.ts'

test('one at a time, the urgent first and otherwise in their order; one that fails holds up nobody', async () => {
  const turns = takeTurns()
  const done: string[] = []
  let atWork = 0
  const work = (name: string) => async () => {
    expect(++atWork).toBe(1)
    await Promise.resolve()
    atWork--
    if (name === 'refused') throw new Error(name)
    done.push(name)
  }
  const all = [
    turns.take({ rank: 1 }, work('list')),
    turns.take({ rank: 1 }, work('other list')),
    turns.take({ rank: 4 }, work("stranger's list")),
    turns.take({ rank: 0 }, work('order')),
    turns.take({ rank: 0 }, work('refused')).catch(({ message }) => done.push(message)),
    turns.take({ rank: 0 }, work('payment')),
  ]
  expect([turns.isWanted(0), turns.isWanted(1)]).toEqual([false, true])
  await Promise.all(all)
  expect(done).toEqual(['list', 'order', 'refused', 'payment', 'other list', "stranger's list"])
  await turns.take({ rank: 1 }, work('later'))
  expect(done.at(-1)).toBe('later')
})

test('whoever asks for a thousand things at once waits for them alone', async () => {
  const turns = takeTurns()
  const done: string[] = []
  const ask = (rank: number, who: string) =>
    turns.take({ rank, later: 3, who }, async () => {
      done.push(who)
    })
  // Each request uses up 10 ms of an allowance of 200, so about 20 stay at rank 0 and the rest
  // sink to rank 3. At rank 0 the names alternate: flood, flood, Ana, flood, Ana, which puts her
  // last at index 4. Bea follows once those 20 or so are through.
  const heap = Array.from({ length: 1000 }, () => ask(0, 'flood'))
  await Promise.all([ask(0, 'Ana'), ask(1, 'Bea'), ask(0, 'Ana')])
  expect(done.lastIndexOf('Ana')).toBeLessThan(6)
  // orders go before lists, but not those of a flood
  expect(done.indexOf('Bea')).toBeLessThan(30)
  await Promise.all(heap)
})

test('whoever has held others up for long lets them go first for longer', async () => {
  const turns = takeTurns()
  const done: string[] = []
  const ask = (rank: number, who: string, milliseconds: number) =>
    turns.take({ rank, who }, async () => {
      await pause(milliseconds)
      done.push(who)
    })
  // The first takes 250 ms, which counts as 1250 against a limit of 1000, while an order waits. So
  // the name rests for 4 × 250 = 1000 ms, and the five orders are through long before that.
  const heap = Array.from({ length: 2 }, () => ask(2, 'heap', 250))
  for (let order = 0; order < 5; order++) await Promise.all([ask(0, 'order', 1), pause(20)])
  expect(done.filter(who => who === 'heap')).toHaveLength(1)
  expect(done.indexOf('heap')).toBe(0)
  // it does get its turn
  await Promise.all(heap)
})

test('orders without end, from however many restaurants, leave some time for lists', async () => {
  const turns = takeTurns()
  let isOver = false
  const flood = Array.from({ length: 20 }, async (_, n) => {
    while (!isOver) await turns.take({ rank: 0, later: 1, who: `restaurant ${n}` }, () => pause(10))
  })
  // Each 10 ms turn at rank 0 leaves 2.5 ms to the ranks waiting behind it, so they pass the mark
  // of 100 after some 40 turns, about 0.4 seconds.
  const lists = Promise.all([1, 1, 1, 2, 4].map(rank => turns.take({ rank, who: 'Ana' }, () => pause(1))))
  const outcome = await Promise.race([lists.then(() => 'read'), pause(4000, 'still waiting')])
  isOver = true
  await Promise.all([...flood, lists])
  expect(outcome).toBe('read')
})

test('however many lists are read at once, an order finds a place', async () => {
  const turns = takeTurns(20)
  const started: string[] = []
  const endless = (name: string) => () => {
    started.push(name)
    return new Promise(() => {})
  }
  // One device gets 20 / 4 = 5 places. Rank 4 stops at 20 - 4 × 2 = 12 busy, so 7 more start; rank
  // 1 stops at 18, so 6 more; the order is the nineteenth. Nothing finishes, so no place is freed
  // in between.
  for (let n = 0; n < 9; n++) void turns.take({ rank: 1, who: 'greedy' }, endless('greedy'))
  for (let n = 0; n < 30; n++) void turns.take({ rank: 4 }, endless("stranger's list"))
  for (let n = 0; n < 30; n++) void turns.take({ rank: 1 }, endless('list'))
  void turns.take({ rank: 0 }, endless('order'))
  await Promise.resolve()
  expect(started.filter(name => name === 'greedy')).toHaveLength(5)
  expect(started.filter(name => name === "stranger's list")).toHaveLength(7)
  expect(started.filter(name => name === 'list')).toHaveLength(6)
  expect(started.at(-1)).toBe('order')
})
