/** Copies of the embedded data, put aside before a new version changes them. */
import { constants, readdirSync, renameSync, rmSync, statfsSync, statSync } from 'node:fs'
import { cp, open } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { SettingsError } from '../settings.ts'
import type { Driver } from './index.ts'

/** A year's data of a busy restaurant take more than 1 GB. */
const mostCopies = 2

/** Answers where the copy is. Another one with that name makes way once the new one is whole. */
export async function putAside(driver: Driver, dataDir: string, name: string) {
  const data = join(dataDir, 'postgres')
  const copy = join(dataDir, 'earlier', name)
  const unfinished = `${copy}.new`
  removeCopy(unfinished)
  refuseWithoutRoom(dataDir, data)
  // inside a transaction nothing else works on the data
  await driver.withAllRights(async query => {
    await query('checkpoint')
    await cp(data, unfinished, { recursive: true, mode: constants.COPYFILE_FICLONE })
  })
  await writeThrough(unfinished)
  removeCopy(copy)
  renameSync(unfinished, copy)
  return copy
}

export const removeCopy = (copy: string) => rmSync(copy, { recursive: true, force: true })

/** Keeps the newest, and this one. */
export function removeOldCopies(newest: string) {
  const folder = dirname(newest)
  const copies = readdirSync(folder).map(name => join(folder, name))
  const newestFirst = copies.sort((one, other) => statSync(other).mtimeMs - statSync(one).mtimeMs)
  newestFirst.slice(mostCopies).forEach(removeCopy)
}

/** The copy takes as much as the data, and the change may write every row anew. */
function refuseWithoutRoom(dataDir: string, data: string) {
  const needed = 2 * filesIn(data).reduce((sum, file) => sum + statSync(file).size, 0)
  const { bavail, bsize } = statfsSync(dataDir)
  if (bavail * bsize >= needed) return
  const inMb = (bytes: number) => `${Math.ceil(bytes / 1e6).toLocaleString('es')} MB`
  throw new SettingsError(
    `DATA_DIR: para poner los datos al día hacen falta ${inMb(needed)} libres en el disco, y hay ${inMb(bavail * bsize)}. ` +
      'No se ha tocado nada. Haz sitio y vuelve a arrancar, o sigue con la versión anterior de Zantivo.',
  )
}

/** Until then a power cut may take the copy with it. */
async function writeThrough(folder: string) {
  for (const name of filesIn(folder)) {
    const file = await open(name, 'r+')
    await file.sync()
    await file.close()
  }
}

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name))
