/** The folder of the embedded database: made once, by this version, and used by one process. */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { lockFolder } from '../folder-lock.mjs'
import { SettingsError } from '../settings.ts'

/** The Postgres version of the embedded database; another version's files cannot be opened. */
const postgresVersion = '19'

/** Opens the database in a folder that is this process's own until `unlock`. */
export async function openFolder<Database>(dataDir: string, open: (folder: string) => Promise<Database>) {
  const folder = join(dataDir, 'postgres')
  refuseOtherVersion(folder)
  let unlock: (() => void) | undefined
  try {
    unlock = await keepToOurselves(dataDir)
    await makeDatabase(folder)
    return { database: await open(folder), unlock }
  } catch (error) {
    unlock?.()
    throw error instanceof SettingsError ? error : cannotOpen(folder, error as Error)
  }
}

/** Two processes on one embedded database would destroy it. */
async function keepToOurselves(dataDir: string) {
  const inUse = new SettingsError(
    `DATA_DIR: otro proceso de Zantivo ya trabaja con la carpeta ${dataDir}. ` +
      'Detén ese, indica otra carpeta, o usa un servidor Postgres (DATABASE_URL) para varios procesos.',
  )
  const lost = () => {
    console.error(inUse.message)
    process.exit(1)
  }
  const unlock = await lockFolder(dataDir, { lost })
  if (!unlock) throw inUse
  return unlock
}

/** A new database gets its name once it is whole, so that a start that was cut short leaves none behind. */
async function makeDatabase(folder: string) {
  if (existsSync(folder)) return
  const unfinished = `${folder}.new`
  rmSync(unfinished, { recursive: true, force: true })
  const maker = fork(join(import.meta.dirname, 'embedded-new.mjs'), [unfinished])
  let problem: object = new Error('no se ha podido crear')
  maker.once('message', told => {
    problem = told as object
  })
  const [[code, signal]] = await Promise.all([once(maker, 'exit'), once(maker, 'disconnect')])
  // the system ends whoever takes too much
  if (signal) throw new Error('falta memoria: la primera vez hace falta 1 GB')
  if (code !== 0) throw problem
  renameSync(unfinished, folder)
}

/** `errno` 51 is the embedded system's word for a full disk. */
const cannotOpen = (folder: string, { message, errno }: { message?: string; errno?: number }) =>
  new SettingsError(
    `DATA_DIR: no se puede abrir la base de datos en ${folder}: ${errno === 51 ? 'el disco está lleno' : message}.`,
  )

function refuseOtherVersion(folder: string) {
  const file = join(folder, 'PG_VERSION')
  if (!existsSync(file)) return
  const found = readFileSync(file, 'utf8').trim()
  if (found === postgresVersion) return
  throw new SettingsError(
    `DATA_DIR: la carpeta ${folder} es de otra versión de la base de datos (${found}, aquí ${postgresVersion}). ` +
      'No se ha tocado. Arranca con la versión de Zantivo que la creó, o indica otra carpeta en DATA_DIR.',
  )
}
