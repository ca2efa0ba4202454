import { expect, test } from 'vitest'
import { takeTurns } from './turns.ts'

test('one at a time in their order, patient work last; one that fails holds up nobody', async () => {
  const inTurn = takeTurns()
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
    inTurn(work('list'), true),
    inTurn(work('other list'), true),
    inTurn(work('order')),
    inTurn(work('refused')).catch(({ message }) => done.push(message)),
    inTurn(work('payment')),
  ]
  await Promise.all(all)
  expect(done).toEqual(['list', 'order', 'refused', 'payment', 'other list'])
  await inTurn(work('later'))
  expect(done.at(-1)).toBe('later')
})
