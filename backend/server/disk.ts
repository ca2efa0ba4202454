/** The disk on which the data lie, where this process can see it. */
import { statfs } from 'node:fs/promises'
import type { Ground } from './ground.ts'

/** A database writes nothing any more before the last byte is taken. */
const least = 32 * 1024 * 1024
/** The disk of some databases is out of sight: then the database's own refusals count for so long. */
const remembered = 60_000
let refusedAt = -Infinity

/** The database has had no room for something. */
export const noteFullDisk = () => {
  refusedAt = performance.now()
}

type Seen = Pick<Ground, 'db' | 'settings'>

export async function isDiskFull(seen: Seen) {
  if (performance.now() - refusedAt < remembered) return true
  const disk = await diskOf(seen)
  return disk !== null && disk.free < least
}

/** The bytes that are free, and which part of all they are. */
export async function diskOf({ db, settings }: Seen) {
  try {
    const folder = settings.databaseUrl ? await folderOfServer(db) : settings.dataDir
    if (!folder) return null
    const { bavail, bfree, blocks, bsize } = await statfs(folder)
    return { free: bavail * bsize, part: bavail / (blocks - bfree + bavail) }
  } catch {
    return null
  }
}

/** The folder of a Postgres server on this machine, if it lets us know. */
async function folderOfServer(db: Seen['db']) {
  const [found] = await db.withAllRights(query =>
    query<{ folder: string }>(
      `select setting as folder from pg_settings
       where name = 'data_directory' and inet_server_addr() is not distinct from inet_client_addr()`,
    ),
  )
  return found?.folder
}
