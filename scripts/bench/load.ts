/**
 * What many restaurants take on one Postgres server: processors, and the data plan of a handset. Beside it stands an earlier
 * version, from its commit in `BEFORE`. `HOUSES` is how many restaurants are open, and `PROCESSES` how many serve them.
 */
import { execFileSync } from 'node:child_process'
import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { postgresPrograms, startPostgres } from '../postgres.mjs'
import type { Reads } from './devices.ts'
import { type Figure, median, quantile } from './figures.ts'
import { openStreet, recordReads } from './open-street.ts'
import { processorSeconds } from './processors.ts'
import { startService, temporaryFolder } from './service.ts'

/** The last version whose devices read all their lists again and again. */
const { BEFORE = 'f2b0eb9', HOUSES = '100', PROCESSES = '1' } = process.env
const houses = Number(HOUSES)
const seconds = 60

const thisVersion = join(import.meta.dirname, '../..')

interface Load {
  processors: number
  megabytes: number
  orders: number[]
}

export async function measureLoad(): Promise<Figure[]> {
  const now = await loadOf(thisVersion)
  const before = BEFORE && (await loadOf(unpack(BEFORE), true))
  if (!now) return []
  return [
    ...figuresOf(now, '', { processors: (before && before.processors / 4) || undefined, megabytes: 3 }),
    ...(before ? figuresOf(before, `, en ${BEFORE}`) : []),
  ]
}

function figuresOf(
  load: Load,
  version: string,
  most: { processors?: number; megabytes?: number } = {},
): Figure[] {
  return [
    {
      what: `Procesadores para ${houses} restaurantes${version}`,
      measured: load.processors,
      most: most.processors,
      unit: '',
    },
    {
      what: `Lo que recibe un comandero en una hora${version}`,
      measured: load.megabytes,
      most: most.megabytes,
      unit: 'MB',
    },
    { what: `Del pedido a la cocina, mediana${version}`, measured: median(load.orders), unit: 'ms' },
    {
      what: `Del pedido a la cocina, 99 de 100${version}`,
      measured: quantile(load.orders, 0.99),
      most: most.megabytes && 100,
      unit: 'ms',
    },
  ]
}

/** The files of another version, ready to start. */
function unpack(commit: string) {
  const folder = temporaryFolder()
  const packed = execFileSync('git', ['archive', commit], { cwd: thisVersion, maxBuffer: 1e9 })
  execFileSync('tar', ['x', '-C', folder], { input: packed })
  symlinkSync(join(thisVersion, 'node_modules'), join(folder, 'node_modules'))
  return folder
}

async function loadOf(version: string, asBefore = false): Promise<Load | null> {
  const programs = postgresPrograms()
  if (!programs) return null
  const postgres = await startPostgres(programs, { max_connections: 100 })
  const databaseUrl = `${postgres.url}/postgres`
  try {
    const { fillStreet }: typeof import('./street.ts') = await import(
      join(version, 'scripts/bench/street.ts')
    )
    const street = await fillStreet(databaseUrl, houses)
    const settings = { DATABASE_URL: databaseUrl, PROXIES: '1' }
    const services = [await startService(undefined, settings, version)]
    while (services.length < Number(PROCESSES))
      services.push(await startService(undefined, settings, version))
    const reads: Reads = { ...(await recordReads(services[0].url)), asBefore }
    const open = openStreet(street, services, reads)
    await open.open(houses)
    // a service that has just started is still learning which of its code is busy
    await open.measure(seconds)
    const worked = () => processorSeconds(postgres.pid(), ...services.map(({ pid }) => pid))
    const [from, workedBefore] = [performance.now(), worked()]
    const { orders, handsetBytes, failed } = await open.measure(seconds)
    const measured = (performance.now() - from) / 1000
    if (failed) console.warn(`${failed} peticiones sin respuesta`)
    const processors = (worked() - workedBefore) / measured
    await open.open(0)
    for (const service of services) await service.stop()
    return { processors, megabytes: (handsetBytes * 3600) / seconds / 1e6, orders }
  } finally {
    await postgres.stop()
  }
}
