/** Mails the books of a quarter to the restaurant's accountant, with the documents that belong to them. */
import { fullDate } from '../../domain/calendar.ts'
import { plainName } from '../../domain/plain-name.ts'
import type { BookMoney, Voucher } from '../../domain/quarter-books/books.ts'
import { packageName } from '../../domain/quarter-books/package.ts'
import { aside } from '../server/aside/index.ts'
import type { Caller, Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import type { Ground } from '../server/ground.ts'
import { httpFunction } from '../server/http-function.ts'
import { type Signature, sendForRestaurant } from '../server/restaurant-mails.ts'
import { booksOf, type Quarter } from './generate-aeat-book.ts'

/** Most mail servers take 25 MB, and a mail writes a file a third longer. */
const largest = 18 * 1024 * 1024

/**
 * Mails the quarter to the accountant in the restaurant's settings, with what is stored here: so nobody sends strangers files of
 * their own in our name, and a phone does not upload what it has just loaded.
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
  const wish = { restaurant: restaurant.id, kind: 'accountant', to, caller } as const
  const left = { faltan: 0, no_caben: 0 }
  const send = (room: number) =>
    sendForRestaurant(ground, wish, signature =>
      oneAtATime(async () => {
        const { content, missing, tooMuch, sums } = await packed(quarter, room, caller, ground)
        Object.assign(left, { faltan: missing, no_caben: tooMuch.length })
        return mailOf(quarter, signature, content, tooMuch, sums.dinero)
      }),
    )
  await send(largest).catch(error => {
    if (error.code !== 'not_sent') throw error
    // this mail server takes less than most do: the books go alone
    return send(0)
  })
  return { enviado: true, ...left }
})

const mailOf = (
  { anio, trimestre }: Quarter,
  { name, hasWords }: Signature,
  content: Buffer,
  tooMuch: Voucher[],
  money: BookMoney,
) => ({
  subject: `Cierre Q${trimestre} ${anio} de ${name}`,
  text: [
    'Hola:',
    `Aquí tienes los libros de ${money.impuesto} de ${name} del trimestre ${trimestre} de ${anio}, con los documentos originales.`,
    ...(tooMuch.length
      ? [
          `Estos no caben en un correo. Pídeselos a ${name}: están en el ZIP del trimestre, que se descarga en su panel.`,
          tooMuch.map(voucher => `- ${wordsFor(voucher, hasWords, money)}`).join('\n'),
        ]
      : []),
  ].join('\n\n'),
  attachments: [{ filename: packageName(anio, trimestre), content }],
})

const wordsFor = ({ fecha, proveedor, total }: Voucher, hasWords: boolean, { decimales }: BookMoney) =>
  [
    fecha && fullDate(fecha),
    hasWords && plainName(proveedor, 'Sin proveedor'),
    (total ?? 0).toFixed(decimales),
  ]
    .filter(Boolean)
    .join(' · ')

/** The books always go, and with them as many documents as there is room for. */
async function packed(quarter: Quarter, most: number, caller: Caller, ground: Ground) {
  const { sums, vouchers, books } = await booksOf(quarter, caller, ground)
  let room = most - books.recibidas.length - books.emitidas.length - books.resumen.length
  const fitting = new Set<Voucher>()
  const stored = vouchers.filter(({ bytes }) => bytes !== null)
  for (const voucher of stored.toSorted((one, other) => Number(one.bytes) - Number(other.bytes))) {
    room -= Number(voucher.bytes)
    if (room >= 0) fitting.add(voucher)
  }
  const files: { voucher: Voucher; content: Uint8Array }[] = []
  for (const voucher of fitting) {
    const content = await fileOf(voucher, caller, ground.db)
    if (content) files.push({ voucher, content })
  }
  const { anio, trimestre } = quarter
  const archive = await aside(caller, 'packQuarter', {
    year: anio,
    quarter: trimestre,
    books,
    sums,
    vouchers: files,
  })
  const tooMuch = stored.filter(voucher => !fitting.has(voucher))
  return {
    content: Buffer.from(archive),
    missing: vouchers.length - files.length - tooMuch.length,
    tooMuch,
    sums,
  }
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

/** A queue: each mail holds all its documents in memory, and all quarters end on the same day. */
function oneAtATime<Result>(work: () => Promise<Result>) {
  const mine = last.then(work)
  last = mine.catch(() => {})
  return mine
}
