/**
 * Mails to customers of the web page: their order is there, or their money comes back. Who never returns from the card page
 * learns it here alone.
 */
import { invoiceLines } from '../../domain/invoices/invoice.ts'
import { inCurrency } from '../../domain/money.ts'
import { plainName } from '../../domain/plain-name.ts'
import { refundInWords, type WebReceipt } from '../../domain/web-orders.ts'
import type { Mailer } from '../outside/mail.ts'
import type { Database } from '../server/database/index.ts'
import { type Signature, sendForRestaurant } from '../server/restaurant-mails.ts'
import type { Settings } from '../server/settings.ts'
import type { WebOrder } from '../server/web-orders.ts'
import { readReceipt } from '../server/web-receipt.ts'
import type { CardCheckouts } from './card-checkouts.ts'
import type { Job } from './run.ts'

interface News {
  id: string
  local_id: string
  estado: string
  importe: number
  /** The amount to refund, if any. */
  to_return: number
  /** What the card has not taken back, so that the restaurant gives it. */
  by_hand: number | null
  currency: string
  pedido: WebOrder
  motivo: string | null
  numero_ticket: string | null
  is_cancelled: boolean
  is_told: boolean
}

export const webOrderMails = (
  db: Database,
  mail: Mailer,
  settings: Settings,
  checkouts: CardCheckouts,
): Job => ({
  name: 'emails de pedidos web',
  every: 1000,
  due: 'private.web_customers_to_tell()',
  together: 5,
  /** Mails once for each thing that happens, with retries for a day. */
  async work(id) {
    // the provider may refuse a refund, and then the mail must not promise it
    await checkouts.checkOwn(id)
    const change = <Row>(sql: string) => db.withAllRights(query => query<Row>(sql, [id]))
    const [news] = await change<News>(
      `update pending_table_payments c set avisado = true from locales l
       where l.id = c.local_id and c.id = $1::text::uuid and not avisado and pedido is not null
       returning c.id::text, c.local_id::text, estado, importe::float, private.to_give_back(c)::float as to_return, pedido, motivo,
         (select d.importe::float from cobros_datafono d where d.id = c.id and c.estado = 'en_caja') as by_hand,
         coalesce(config_fiscal ->> 'moneda', 'EUR') as currency,
         (select numero_ticket from pagos where id = c.pago_id) as numero_ticket,
         exists (select from pagos p join comandas o on o.id = p.comanda_id
           where p.id = c.pago_id and o.estado = 'cancelada') as is_cancelled,
         private.hears_of_order(l, importe, c.cliente_id, pedido #>> '{datos_cliente,email}') as is_told`,
    )
    const to = news?.pedido.datos_cliente.email
    if (!to || !(news.is_told || mail.isKept)) return
    const wish = { restaurant: news.local_id, kind: 'order', to } as const
    try {
      const receipt = await db.withAllRights(query => readReceipt(query, id))
      await sendForRestaurant({ db, mail, settings }, wish, signature => {
        const words = wordsFor(news, signature)
        if (!receipt || !signature.isNamed) return words
        const more = signature.hasWords ? details(receipt) : []
        return { ...words, text: [words.text, ...more, pageOf(receipt, news, settings.siteUrl)].join('\n\n') }
      })
    } catch (error) {
      await change(
        `update pending_table_payments set avisado = false
         where id = $1::text::uuid and creado_el > now() - interval '1 day'`,
      )
      throw error
    }
  },
})

function wordsFor(news: News, { name, hasWords }: Signature) {
  const { estado, importe, to_return, by_hand, currency, pedido, motivo, numero_ticket, is_cancelled } = news
  const money = (amount: number) => inCurrency(amount, currency)
  const back = refundInWords(to_return ? money(by_hand ?? to_return) : null, by_hand !== null)
  if (estado === 'registrado')
    return {
      subject: 'Hemos recibido tu pedido',
      text: `Hola:

Tu pedido en ${name} está pagado (${money(importe)}) y apuntado. ${whenReady(pedido.datos_cliente.hora_recogida)}${isPlainNumber(numero_ticket) ? `\n\nTu ticket es el ${numero_ticket}.` : ''}`,
    }
  if (motivo)
    return {
      subject: 'No hemos podido hacer tu pedido',
      text: `Hola:

Lo sentimos: tu pedido en ${name} no se ha hecho. ${hasWords ? plainName(motivo, '', 160) : ''}

${back}`,
    }
  return {
    subject: is_cancelled ? 'Tu pedido se ha cancelado' : 'Tu pedido ha cambiado',
    text: `Hola:

${is_cancelled ? `El pedido que hiciste en ${name} se ha cancelado.` : `El pedido que hiciste en ${name} cuesta ahora menos.`}

${back}`,
  }
}

/** The restaurant names the series before the year. */
const isPlainNumber = (ticket: string | null) => /^[\p{L}\d-]{1,6}-\d{4}\/\d+$/u.test(ticket ?? '')

function whenReady(hour?: string | null) {
  if (!hour) return 'Te avisaremos cuando esté listo.'
  const [day, time] = hour.split('T')
  return `Es para el ${day.split('-').reverse().join('/')} a las ${time}.`
}

/** The dishes, where they are picked up, and whom to call. */
function details({ tipo, restaurante, ticket, vendedor }: WebReceipt) {
  // taken together, a house number and a postcode look like a telephone
  const place = restaurante.direccion
    .split(',')
    .map(part => plainName(part, ''))
    .filter(Boolean)
    .join(', ')
  const telephone = restaurante.telefono.replace(/[^\d+ ]/g, '').trim()
  return [
    invoiceLines(ticket.items, vendedor)
      .map(({ units, name }) => `${units} x ${plainName(name, 'Producto')}`)
      .join('\n'),
    tipo !== 'Domicilio' && place && `Recógelo en: ${place}`,
    telephone && `Teléfono del restaurante: ${telephone.slice(0, 20)}`,
  ].filter(Boolean)
}

/** The link to the order's page, with its ticket and invoice. */
const pageOf = ({ tipo }: WebReceipt, { id, local_id }: News, siteUrl: string) =>
  `Tu pedido, el ticket y la factura:\n${siteUrl}/${tipo === 'Domicilio' ? 'domicilio' : 'llevar'}/?local=${local_id}&pedido=${id}`
