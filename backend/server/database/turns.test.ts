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
    turns.take(1, work('list')),
    turns.take(1, work('other list')),
    turns.take(4, work("stranger's list")),
    turns.take(0, work('order')),
    turns.take(0, work('refused')).catch(({ message }) => done.push(message)),
    turns.take(0, work('payment')),
  ]
  expect([turns.isWanted(0), turns.isWanted(1)]).toEqual([false, true])
  await Promise.all(all)
  expect(done).toEqual(['list', 'order', 'refused', 'payment', 'other list', "stranger's list"])
  await turns.take(1, work('later'))
  expect(done.at(-1)).toBe('later')
})

test('however many lists are read at once, an order finds a place', async () => {
  const turns = takeTurns(20)
  const started: string[] = []
  const endless = (name: string) => () => {
    started.push(name)
    return new Promise(() => {})
  }
  for (let n = 0; n < 30; n++) void turns.take(4, endless("stranger's list"))
  for (let n = 0; n < 30; n++) void turns.take(1, endless('list'))
  void turns.take(0, endless('order'))
  await Promise.resolve()
  expect(started.filter(name => name === "stranger's list")).toHaveLength(12)
  expect(started.filter(name => name === 'list')).toHaveLength(6)
  expect(started.at(-1)).toBe('order')
})
