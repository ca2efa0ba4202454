/** Mails the books of a quarter to the restaurant's accountant, with the documents that belong to them. */
import { packageName, packQuarter, type Voucher } from '../../domain/quarter-books/package.ts'
import { plainName } from '../outside/mail.ts'
import type { Caller, Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import type { HttpFunction } from '../server/functions.ts'
import type { Ground } from '../server/ground.ts'
import { booksOf, type Quarter } from './generate-aeat-book.ts'

/** Most mail servers take 25 MB, and a mail writes a file a third longer. */
const largest = 18 * 1024 * 1024

/**
 * It goes to the address in the restaurant's settings, with what is stored here: so nobody sends strangers files of their own
 * in our name, and a phone does not upload what it has just loaded. `enviado` is false without a mail server;
 * `faltan` counts the documents that could not be added.
 */
const sendGestorEmail: HttpFunction<Quarter> = async (quarter, caller, ground) => {
  const { db, mail, settings } = ground
  const [restaurant] = await db.as(caller, query =>
    query<{ nombre: string; email: string | null }>(
      `select nombre, config_servicio ->> 'gestor_email' as email from public.locales
       where id = $1::text::uuid and id in (select access.managed())`,
      [quarter.local_id ?? null],
    ),
  )
  if (!restaurant) throw new RequestError(403, '42501', 'No tienes permiso en este restaurante.')
  const { email } = restaurant
  if (!email) throw new RequestError(400, 'no_address', 'Falta el email del gestor.')
  if (!settings.mailUrl) return { enviado: false }
  const [{ may }] = await db.withAllRights(query =>
    query<{ may: boolean }>(
      `select private.may_try('closing mail', $1, 10, interval '1 day')
         and private.may_try('closing mails', lower($2), 60, interval '1 day') as may`,
      [quarter.local_id ?? null, email],
    ),
  )
  if (!may)
    throw new RequestError(429, 'too_many', 'Ya se han enviado demasiados correos hoy. Descarga el ZIP.')
  const { anio = 0, trimestre = 0 } = quarter
  const name = plainName(restaurant.nombre)
  const faltan = await oneAtATime(async () => {
    const { content, missing } = await packed(quarter, caller, ground)
    const sent = mail.send({
      to: email,
      subject: `Cierre Q${trimestre} ${anio} de ${name}`,
      text: `Hola:

Aquí tienes los libros de IVA de ${name} del trimestre ${trimestre} de ${anio}, con los documentos originales.`,
      attachments: [{ filename: packageName(anio, trimestre), content }],
    })
    await sent.catch(notSent)
    return missing
  })
  return { enviado: true, faltan }
}

export default sendGestorEmail

function notSent(error: unknown) {
  console.error('[send-gestor-email] mail', error)
  throw new RequestError(
    502,
    'not_sent',
    'El servidor de correo no lo ha aceptado. Descarga el ZIP y envíalo tú.',
  )
}

async function packed(quarter: Quarter, caller: Caller, ground: Ground) {
  const { sums, vouchers, books } = await booksOf(quarter, caller, ground)
  const files: { voucher: Voucher; content: Uint8Array }[] = []
  let size = 0
  for (const voucher of vouchers) {
    const content = await fileOf(voucher, caller, ground.db)
    if (!content) continue
    files.push({ voucher, content })
    size += content.length
    if (size > largest)
      throw new RequestError(
        413,
        'too_large',
        'Los documentos no caben en un correo. Descarga el ZIP y compártelo.',
      )
  }
  const { anio = 0, trimestre = 0 } = quarter
  const archive = await packQuarter({ year: anio, quarter: trimestre, books, sums, vouchers: files })
  return { content: Buffer.from(archive), missing: vouchers.length - files.length }
}

async function fileOf({ archivo_url }: Voucher, caller: Caller, db: Database) {
  const [file] = await db.as(caller, query =>
    query<{ content: string }>(`select content from access.read_private_file('facturas', $1, '')`, [
      archivo_url.split('/facturas/')[1] ?? '',
    ]),
  )
  return file && Buffer.from(file.content, 'base64')
}

let last: Promise<unknown> = Promise.resolve()

/** Each holds all its documents in memory, and all quarters end on the same day. */
function oneAtATime<Result>(work: () => Promise<Result>) {
  const mine = last.then(work)
  last = mine.catch(() => {})
  return mine
}
