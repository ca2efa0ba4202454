import { setTimeout as pause } from 'node:timers/promises'
import { groupBy } from '../../domain/group-by.ts'
import { postgresPrograms, startPostgres } from '../postgres.mjs'
import type { Figure } from './figures.ts'
import { mostCarried, openStreet, recordReads, type Street } from './open-street.ts'
import { type Service, startService } from './service.ts'
import { fillStreet } from './street.ts'

/** `aim` is how many restaurants one process is to carry. What more of them carry shows the group `load`. */
export async function measureEvening(aim = 200): Promise<Figure[]> {
  const programs = postgresPrograms()
  if (!programs) {
    console.log('\nNo hay ningún servidor Postgres instalado: no se mide una tarde con muchos restaurantes.')
    return []
  }
  // with as many connections as it has when it is installed
  const postgres = await startPostgres(programs, { max_connections: 100 })
  try {
    return await measureOn(`${postgres.url}/postgres`, aim)
  } finally {
    await postgres.stop()
  }
}

async function measureOn(databaseUrl: string, aim: number): Promise<Figure[]> {
  const houses = await fillStreet(databaseUrl, 2 * aim)
  const start = () => startService(undefined, { DATABASE_URL: databaseUrl, PROXIES: '1' })
  const services = [await start()]
  const reads = await recordReads(services[0].url)
  const one = await mostCarried(openStreet(houses, services, reads), aim, 2 * aim)
  services.push(await start())
  const two = await mostCarried(openStreet(houses, services, reads), 2 * aim, 2 * aim)
  const left = await loseOne(openStreet(houses.slice(0, aim), services, reads), services)
  await services[0].stop()
  return [
    { what: 'Restaurantes que lleva un proceso', measured: one, least: aim, unit: '' },
    { what: 'Restaurantes que llevan dos procesos', measured: two, least: 2 * aim, unit: '' },
    ...left,
  ]
}

// ---------------------------------------------------------------- what is measured

/** One of two processes dies; the load balancer leads its devices to the other. */
async function loseOne(street: Street, services: Service[]): Promise<Figure[]> {
  await street.open(Infinity)
  // lines that have just been opened come back at once
  await pause(15_000)
  const lost = services.pop() as Service
  const measuring = street.measure(12)
  await pause(2000)
  await lost.stop('SIGKILL')
  street.leave(lost.url)
  const { orders, lines } = await measuring
  await street.open(0)
  const bySecond = groupBy(lines, at => Math.floor(at / 1000))
  return [
    {
      what: 'Al morir uno de dos procesos: el pedido que más tarda',
      measured: Math.max(...orders) / 1000,
      most: 5,
      unit: 's',
    },
    {
      what: `Al morir uno de dos procesos: vuelven en un segundo, de ${lines.length}`,
      measured: Math.max(...[...bySecond.values()].map(returning => returning.length)),
      most: lines.length / 3,
      unit: '',
    },
  ]
}
