/** What the floor, the kitchen and a table's bill ask for, after a year of orders beside after a day. */
import { pins } from '../../backend/demo/restaurant.ts'
import { type Figure, median } from './figures.ts'
import { recordRequests } from './pages.ts'
import { fullHouse, wholeYear } from './restaurant.ts'
import { ask, signIn, startService } from './service.ts'

const rounds = 100
const names = { floor: 'la sala', kitchen: 'la cocina', bill: 'la cuenta' }

export async function measureYear(): Promise<Figure[]> {
  const day = await startService(await fullHouse())
  const year = await startService(await wholeYear())
  const requests = await recordRequests(day.url)
  const services = await Promise.all(
    [day, year].map(async ({ url }) => ({
      url,
      token: await signIn(url, pins.waiter),
      times: [] as number[],
    })),
  )
  const figures: Figure[] = []
  for (const [app, name] of Object.entries(names)) {
    for (const service of services) service.times = []
    // in turns, so that whatever else the machine does slows both down
    for (let round = 0; round < rounds; round++)
      for (const { url, token, times } of services) {
        const from = performance.now()
        for (const path of requests[app as keyof typeof names]) await ask(url, path, token)
        times.push(performance.now() - from)
      }
    const [afterDay, afterYear] = services.map(({ times }) => median(times))
    figures.push(
      { what: `Lo que pide ${name}, con un día`, measured: afterDay, unit: 'ms' },
      { what: `Lo que pide ${name}, con un año`, measured: afterYear, most: 1.5 * afterDay, unit: 'ms' },
    )
  }
  const { most } = year.memory()
  await Promise.all([day.stop(), year.stop()])
  return [...figures, { what: 'Memoria con los datos de un año', measured: most, most: 800, unit: 'MB' }]
}
