/** How long the service takes to start, and its memory. */
import { type Figure, median } from './figures.ts'
import { demo, wholeYear } from './restaurant.ts'
import { startService } from './service.ts'

/**
 * Measures one start on an empty folder, and then three each on the demo's data and on a year's,
 * of which the medians count. Each start works on its own copy of the data, so none finds what an
 * earlier one wrote.
 */
const times = 3

export async function measureStart(): Promise<Figure[]> {
  const first = await startService()
  // Memory is read from the running process, so it has to come before the stop.
  const memory = first.memory()
  await first.stop()
  return [
    { what: 'Memoria del primer arranque, que crea los datos', measured: memory, most: 800, unit: 'MB' },
    ...(await startOn(await demo(), 'los datos de la demostración')),
    ...(await startOn(await wholeYear(), 'los datos de un año')),
  ]
}

/**
 * Starts one service at a time and stops it before the next, so they never share the machine.
 */
async function startOn(data: string, name: string): Promise<Figure[]> {
  const seconds: number[] = []
  const memory: number[] = []
  for (let time = 0; time < times; time++) {
    const service = await startService(data)
    seconds.push(service.startedIn / 1000)
    memory.push(service.memory())
    await service.stop()
  }
  return [
    { what: `Arranque con ${name}`, measured: median(seconds), most: 4, unit: 's' },
    { what: `Memoria tras arrancar con ${name}`, measured: median(memory), most: 800, unit: 'MB' },
  ]
}
