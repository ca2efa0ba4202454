/**
 * Keeps a data folder to one process: two on one embedded database would destroy it. The process listens at an
 * address named after the folder, which is free again as soon as the process is gone, however it ended.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, realpathSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { SettingsError } from '../settings.ts'

/** Answers how to let the folder go. */
export async function lockFolder(folder: string): Promise<() => Promise<void>> {
  mkdirSync(folder, { recursive: true })
  const name = `zantivo-${createHash('sha256').update(realpathSync(folder)).digest('hex').slice(0, 16)}`
  const address = process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), `${name}.sock`)
  if (await answers(address))
    throw new SettingsError(
      `DATA_DIR: otro proceso de Zantivo ya trabaja con la carpeta ${folder}. ` +
        'Detén ese, indica otra carpeta, o usa un servidor Postgres (DATABASE_URL) para varios procesos.',
    )
  if (process.platform !== 'win32') rmSync(address, { force: true })
  const lock = createServer(visitor => visitor.destroy())
  await new Promise<void>((listening, failed) => lock.once('error', failed).listen(address, listening))
  lock.unref()
  return () => new Promise(closed => lock.close(() => closed()))
}

function answers(address: string): Promise<boolean> {
  return new Promise(told => {
    const visitor = connect(address)
    visitor.once('connect', () => {
      visitor.destroy()
      told(true)
    })
    visitor.once('error', () => told(false))
  })
}
