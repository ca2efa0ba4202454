/**
 * Runs once before all tests: unpacks the browser, so that test files that start together find it whole, and makes a place
 * for their data, on the Postgres server a database to copy.
 */
import { existsSync, mkdirSync, readdirSync, rmSync, statfsSync } from 'node:fs'
import { join } from 'node:path'
import { browserPath } from './browser.ts'
import { makeReadyDatabase } from './service.ts'

/** Of each run there, and of none that was ended in the middle. */
const inMemory = '/dev/shm'
const name = 'zantivo-tests-'

export async function setup() {
  await browserPath()
  const server = process.env.TEST_DATABASE_URL
  if (server) await makeReadyDatabase(server)
  const folder = folderInMemory()
  if (!folder) return
  process.env.TEST_DATA = folder
  return () => rmSync(folder, { recursive: true, force: true })
}

/** A data folder has a thousand small files. Where the machine has memory to spare, they never come to the disk. */
function folderInMemory() {
  if (!existsSync(inMemory)) return
  for (const left of readdirSync(inMemory))
    if (left.startsWith(name) && !existsSync(`/proc/${left.slice(name.length)}`))
      rmSync(join(inMemory, left), { recursive: true, force: true })
  const { bavail, bsize } = statfsSync(inMemory)
  if (bavail * bsize < 4 * 1024 ** 3) return
  const folder = join(inMemory, name + process.pid)
  mkdirSync(folder)
  return folder
}
