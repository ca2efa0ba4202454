/*
 * Drives `reference` with two made-up parts whose answers each test changes as it goes, under fake
 * timers. A fake channel hands its listeners to the test, which calls them as if a row had
 * changed. What was read collects in a list that is emptied at each look, so every check sees just
 * the reads since the one before.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { Channel } from './backend/channel.ts'
import type { BackendError } from './backend/request.ts'
import { reference } from './reference.ts'

afterEach(() => void vi.useRealTimers())

const lost: BackendError = { code: 'network', message: 'Sin conexión', details: null, hint: null }

/** What each part answers from now on; it is told in `asked` that it was read. */
function menu() {
  vi.useFakeTimers()
  const answers = { productos: null as BackendError | null, modificadores: null as BackendError | null }
  const asked: string[] = []
  // The answer is looked up at the time of reading, so a test can change it between two tries.
  const reading = (part: keyof typeof answers) => async () => {
    asked.push(part)
    return answers[part]
  }
  const card = reference(
    { productos: reading('productos'), modificadores: reading('modificadores') },
    () => void card.read(),
  )
  const changes: Record<string, () => void> = {}
  const channel = {
    onChange({ table }: { table: string }, listen: () => void) {
      changes[table] = listen
    },
  } as unknown as Channel
  card.follow(channel, 'paca')
  // Sorted, so that checks do not depend on the order of reading.
  const said = () => asked.splice(0).sort()
  return { card, answers, changes, said }
}

test('a lost answer is asked for again until the page has all, and the rest is not', async () => {
  const { card, answers, said } = menu()
  card.hearStatus('SUBSCRIBED')
  await card.read()
  said()

  answers.modificadores = lost
  expect(await card.readAgain()).toEqual({ part: 'modificadores', error: lost })
  said()
  // A pause lasts from 2 to just under 3 seconds, so 3 seconds hold exactly one further try.
  await vi.advanceTimersByTimeAsync(3000)
  expect(said()).toEqual(['modificadores'])
  answers.modificadores = null
  await vi.advanceTimersByTimeAsync(10_000)
  expect(said()).toEqual(['modificadores'])
})

test('a page begins with all parts, after however many tries', async () => {
  const { card, answers } = menu()
  answers.productos = lost
  let begun = false
  void card.there.then(() => {
    begun = true
  })
  await card.read()
  // At least two more tries fail in this time, and the next is less than 3 seconds away.
  await vi.advanceTimersByTimeAsync(7000)
  expect([begun, card.isThere()]).toEqual([false, false])
  answers.productos = null
  await vi.advanceTimersByTimeAsync(3000)
  expect([begun, card.isThere()]).toEqual([true, true])
})

test('only what has changed is read again, and all of it as long as nobody tells what changes', async () => {
  const { card, changes, said } = menu()
  await card.read()
  await card.read()
  // Two reads of two parts, since nobody is subscribed yet.
  expect(said()).toHaveLength(4)

  card.hearStatus('SUBSCRIBED')
  // Subscribing marks both parts as outdated, for changes may have been missed before it.
  await vi.runAllTimersAsync()
  expect(said()).toHaveLength(2)
  await card.read()
  expect(said()).toEqual([])
  changes.productos()
  // once more while it is being read
  changes.productos()
  await vi.runAllTimersAsync()
  expect(said()).toEqual(['productos', 'productos'])

  card.hearStatus('CLOSED')
  await card.read()
  expect(said()).toHaveLength(2)
})
