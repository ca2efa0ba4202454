/** The mails of a service without a mail server, which keeps them as files. */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Service } from '../../backend/server/server.ts'

/** The codes in them, oldest first; a mail without one gives an empty text. */
export async function mailedCodes({ ground }: Service) {
  const folder = join(ground.settings.dataDir, 'mail')
  const mails = await readdir(folder).catch(() => [])
  const texts = await Promise.all(mails.sort().map(mail => readFile(join(folder, mail), 'utf8')))
  return texts.map(text => text.match(/^\d{6}$/m)?.[0] ?? '')
}
