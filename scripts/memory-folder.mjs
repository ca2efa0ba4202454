/** A folder for the data of tests. */
import { existsSync, mkdirSync, readdirSync, rmSync, statfsSync } from 'node:fs'
import { join } from 'node:path'

const inMemory = '/dev/shm'
const name = 'zantivo-tests-'

/**
 * A database has a thousand small files. Where the machine has memory to spare, they never come to the disk; elsewhere the
 * answer is null. It belongs to this process, and what one that was ended in the middle has left goes.
 */
export function folderInMemory() {
  if (!existsSync(inMemory)) return null
  for (const left of readdirSync(inMemory))
    if (left.startsWith(name) && !existsSync(`/proc/${left.slice(name.length)}`))
      rmSync(join(inMemory, left), { recursive: true, force: true })
  const { bavail, bsize } = statfsSync(inMemory)
  if (bavail * bsize < 4 * 1024 ** 3) return null
  const folder = join(inMemory, name + process.pid)
  // a Postgres server goes by another user
  mkdirSync(folder, { mode: 0o711 })
  return folder
}
