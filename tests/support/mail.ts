/** The mails of a service without a mail server, which keeps them as files. */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Service } from '../../backend/server/server.ts'

/** Oldest first. */
export async function mails({ ground }: Service) {
  const folder = join(ground.settings.dataDir, 'mail')
  const names = await readdir(folder).catch(() => [])
  return Promise.all(names.sort().map(name => readFile(join(folder, name), 'utf8')))
}

/** The codes in them; a mail without one gives an empty text. */
export const mailedCodes = async (service: Service) =>
  (await mails(service)).map(text => text.match(/^\d{6}$/m)?.[0] ?? '')
