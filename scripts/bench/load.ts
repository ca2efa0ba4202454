/**
 * What one restaurant takes on the embedded database, and what many take on one Postgres server: processors, the time of an order,
 * and the data plan of a handset. Beside each figure stands that of an earlier version, from its commit in `BEFORE`; `HOUSES`
 * says how many restaurants are open.
 */
import { execFileSync } from 'node:child_process'
import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { postgresPrograms, startPostgres } from '../postgres.mjs'
import { type Figure, median, quantile } from './figures.ts'
import { openStreet, recordReads } from './open-street.ts'
import { processorSeconds } from './processors.ts'
import { startService, temporaryFolder } from './service.ts'

/** The last version in which the database planned its rules anew for each request. */
const { BEFORE = '7f4239bd', HOUSES = '100,2000' } = process.env
const housesOfProcess = 500
const seconds = { warm: 30, measured: 60 }

const thisVersion = join(import.meta.dirname, '../..')

export async function measureLoad(): Promise<Figure[]> {
  const before = BEFORE && unpack(BEFORE)
  const figures: Figure[] = []
  for (const measure of [ofOne, ...HOUSES.split(',').map(houses => ofMany(Number(houses)))]) {
    const now = await measure(thisVersion)
    const earlier = before ? await measure(before) : []
    figures.push(
      ...now.flatMap((figure, place) => [
        figure,
        ...earlier
          .slice(place, place + 1)
          .map(({ what, measured, unit }) => ({ what: `${what}, en ${BEFORE}`, measured, unit })),
      ]),
    )
  }
  return figures
}

/** The files of another version, ready to start. */
function unpack(commit: string) {
  const folder = temporaryFolder()
  const packed = execFileSync('git', ['archive', commit], { cwd: thisVersion, maxBuffer: 1e9 })
  execFileSync('tar', ['x', '-C', folder], { input: packed })
  symlinkSync(join(thisVersion, 'node_modules'), join(folder, 'node_modules'))
  return folder
}

async function ofOne(version: string): Promise<Figure[]> {
  const { measureFeed }: typeof import('./feed.ts') = await import(join(version, 'scripts/bench/feed.ts'))
  return (await measureFeed()).map(figure => ({ ...figure, what: `Un bar: ${figure.what}` }))
}

const ofMany = (houses: number) => async (version: string) => {
  const programs = postgresPrograms()
  if (!programs) return []
  const postgres = await startPostgres(programs, { max_connections: 100 })
  try {
    return await measureMany(houses, version, postgres)
  } finally {
    await postgres.stop()
  }
}

async function measureMany(
  houses: number,
  version: string,
  postgres: Awaited<ReturnType<typeof startPostgres>>,
): Promise<Figure[]> {
  const databaseUrl = `${postgres.url}/postgres`
  const { fillStreet }: typeof import('./street.ts') = await import(join(version, 'scripts/bench/street.ts'))
  const street = await fillStreet(databaseUrl, houses)
  const start = () => startService(undefined, { DATABASE_URL: databaseUrl, PROXIES: '1' }, version)
  const services = [await start()]
  while (services.length * housesOfProcess < houses) services.push(await start())
  const open = openStreet(street, services, await recordReads(services[0].url))
  await open.open(houses)
  // a service that has just started is still learning which of its code is busy
  await open.measure(seconds.warm)
  const worked = () => processorSeconds(postgres.pid(), ...services.map(({ pid }) => pid))
  const [from, workedBefore] = [performance.now(), worked()]
  const { orders, handsetBytes, failed } = await open.measure(seconds.measured)
  const processors = ((worked() - workedBefore) * 1000) / (performance.now() - from)
  await open.open(0)
  for (const service of services) await service.stop()
  const name = `${houses.toLocaleString('es')} restaurantes`
  return [
    { what: `${name}: procesadores`, measured: processors, most: houses / 500, unit: '' },
    { what: `${name}: del pedido a la cocina, mediana`, measured: median(orders), unit: 'ms' },
    {
      what: `${name}: del pedido a la cocina, 99 de 100`,
      measured: quantile(orders, 0.99),
      most: 100,
      unit: 'ms',
    },
    { what: `${name}: peticiones sin respuesta`, measured: failed, most: 0, unit: '' },
    {
      what: `${name}: lo que recibe un comandero en una hora`,
      measured: (handsetBytes * 3600) / seconds.measured / 1e6,
      most: 3,
      unit: 'MB',
    },
  ]
}
