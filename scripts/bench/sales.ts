/** What the owner's start page asks for, after a year of orders. */
import { pins, restaurantId } from '../../backend/demo/restaurant.ts'
import { type Figure, median } from './figures.ts'
import { wholeYear } from './restaurant.ts'
import { ask, signIn, startService } from './service.ts'

/**
 * Starts the service on a copy of the year's data, signs in as master and asks for each set of
 * figures twenty times, one request after another. What is reported is the median, so a slow first
 * round hardly weighs. Figures with a limit can be judged; the one over years is only shown.
 */
const rounds = 20

export async function measureSales(): Promise<Figure[]> {
  const service = await startService(await wholeYear())
  const token = await signIn(service.url, pins.master)
  // Most figures take a list of restaurants, but the live ones take a single id, hence the
  // replaceable part of the body. The time runs until the whole answer has been read.
  const timeOf = async (name: string, p_rango: string, where: object = { p_locales: [restaurantId] }) => {
    const times: number[] = []
    for (let round = 0; round < rounds; round++) {
      const from = performance.now()
      await ask(service.url, `/rest/rpc/${name}`, token, { ...where, p_rango })
      times.push(performance.now() - from)
    }
    return median(times)
  }
  // The calls inside the list are awaited in turn, so no two questions compete for the service.
  const figures: Figure[] = [
    { what: 'Las cifras de hoy', measured: await timeOf('cifras_ventas', 'today'), most: 100, unit: 'ms' },
    { what: 'Las cifras de un mes', measured: await timeOf('cifras_ventas', 'month'), most: 300, unit: 'ms' },
    {
      what: 'El servicio de un mes, en vivo',
      measured: await timeOf('cifras_en_vivo', 'month', { p_local_id: restaurantId }),
      most: 300,
      unit: 'ms',
    },
    {
      what: 'Las ventas por hora de dos años',
      measured: await timeOf('ventas_por_hora', 'years'),
      unit: 'ms',
    },
  ]
  await service.stop()
  return figures
}
