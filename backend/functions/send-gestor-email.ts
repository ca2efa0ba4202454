/** Mails the books of a quarter to the restaurant's accountant, with the documents that belong to them. */
import type { Voucher } from '../../domain/quarter-books/books.ts'
import { packageName } from '../../domain/quarter-books/package.ts'
import { aside } from '../server/aside/index.ts'
import type { Caller, Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import type { Ground } from '../server/ground.ts'
import { httpFunction } from '../server/http-function.ts'
import { sendForRestaurant } from '../server/restaurant-mails.ts'
import { booksOf, type Quarter } from './generate-aeat-book.ts'

/** Most mail servers take 25 MB, and a mail writes a file a third longer. */
const largest = 18 * 1024 * 1024

/**
 * It goes to the address in the restaurant's settings, with what is stored here: so nobody sends strangers files of their own
 * in our name, and a phone does not upload what it has just loaded.
 */
export default httpFunction('send-gestor-email', async (quarter, caller, ground) => {
  const { db, settings } = ground
  const [restaurant] = await db.as(caller, query =>
    query<{ id: string; to: string | null }>(
      `select id, config_servicio ->> 'gestor_email' as to from public.locales
       where id = $1::text::uuid and id in (select access.managed())`,
      [quarter.local_id],
    ),
  )
  if (!restaurant) throw new RequestError(403, '42501', 'No tienes permiso en este restaurante.')
  const { to } = restaurant
  if (!to) throw new RequestError(400, 'no_address', 'Falta el email del gestor.')
  if (!settings.mailUrl) return { enviado: false }
  const { anio, trimestre } = quarter
  let faltan = 0
  await sendForRestaurant(ground, { restaurant: restaurant.id, kind: 'accountant', to, caller }, ({ name }) =>
    oneAtATime(async () => {
      const { content, missing } = await packed(quarter, caller, ground)
      faltan = missing
      return {
        subject: `Cierre Q${trimestre} ${anio} de ${name}`,
        text: `Hola:

Aquí tienes los libros de IVA de ${name} del trimestre ${trimestre} de ${anio}, con los documentos originales.`,
        attachments: [{ filename: packageName(anio, trimestre), content }],
      }
    }),
  )
  return { enviado: true, faltan }
})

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
  const { anio, trimestre } = quarter
  const archive = await aside(caller, 'packQuarter', {
    year: anio,
    quarter: trimestre,
    books,
    sums,
    vouchers: files,
  })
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
