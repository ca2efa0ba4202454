/**
 * What customers of the web page hear by mail: that their order is there, or that their money comes back. Who never returns from
 * the card page learns it here alone.
 */
import { invoiceLines } from '../../domain/invoices/invoice.ts'
import { plainName } from '../../domain/plain-name.ts'
import type { WebReceipt } from '../../domain/web-orders.ts'
import type { Database } from '../server/database/index.ts'
import { type Signature, sendForRestaurant } from '../server/restaurant-mails.ts'
import { readReceipt } from '../server/web-receipt.ts'
import type { CardCheckout } from './card-checkouts.ts'
import type { Mailer } from './mail.ts'

interface News {
  is_cancelled: boolean
}

type Told = Pick<
  CardCheckout,
  'id' | 'local_id' | 'estado' | 'importe' | 'to_return' | 'currency' | 'pedido' | 'motivo' | 'numero_ticket'
>

/** Once for each thing that happens. A mail that fails is tried again for a day. */
export async function tellCustomer(db: Database, mail: Mailer, siteUrl: string, checkout: Told) {
  const change = <Row>(sql: string) => db.withAllRights(query => query<Row>(sql, [checkout.id]))
  const [news] = await change<News>(
    `update pending_table_payments c set avisado = true
     where c.id = $1::text::uuid and not avisado
       and c.estado not in ('pendiente', 'caducado')
     returning exists (
       select from pagos p join comandas o on o.id = p.comanda_id where p.id = c.pago_id and o.estado = 'cancelada'
     ) as is_cancelled`,
  )
  const to = checkout.pedido?.datos_cliente.email
  try {
    if (news && to) {
      const receipt = await db.withAllRights(query => readReceipt(query, checkout.id))
      await sendForRestaurant(
        { db, mail },
        { restaurant: checkout.local_id, kind: 'order', to },
        signature => {
          const words = wordsFor(checkout, news, signature)
          const isNew = checkout.estado === 'registrado' && receipt && signature.isKnown
          return isNew ? { ...words, text: `${words.text}\n\n${details(receipt, checkout, siteUrl)}` } : words
        },
      )
    }
    // money on its way back is followed until it is there
    await change(
      `update pending_table_payments set preguntar_el = null
       where id = $1::text::uuid and estado not in ('pendiente', 'por_devolver')`,
    )
  } catch (error) {
    await change(
      `update pending_table_payments set avisado = false, preguntar_el = coalesce(preguntar_el, now() + interval '10 minutes')
       where id = $1::text::uuid and creado_el > now() - interval '1 day'`,
    )
    throw error
  }
}

function wordsFor(checkout: Told, { is_cancelled }: News, { name, isKnown }: Signature) {
  const { estado, importe, to_return, currency, pedido, motivo, numero_ticket } = checkout
  const money = (amount: number) =>
    new Intl.NumberFormat('es-ES', { style: 'currency', currency }).format(amount)
  const back = to_return
    ? `Te devolvemos ${money(to_return)} a la tarjeta. Según tu banco, tarda unos días en aparecer.`
    : 'No se te ha cobrado nada.'
  if (estado === 'registrado')
    return {
      subject: 'Hemos recibido tu pedido',
      text: `Hola:

Tu pedido en ${name} está pagado (${money(importe)}) y apuntado. ${whenReady(pedido?.datos_cliente.hora_recogida)}${isPlainNumber(numero_ticket) ? `\n\nTu ticket es el ${numero_ticket}.` : ''}`,
    }
  if (motivo)
    return {
      subject: 'No hemos podido hacer tu pedido',
      text: `Hola:

Lo sentimos: tu pedido en ${name} no se ha hecho. ${isKnown ? plainName(motivo, '', 160) : ''}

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

/** What was ordered, where it is picked up, whom to call, and the page with the ticket and the invoice. */
function details(
  { tipo, restaurante, ticket, vendedor }: WebReceipt,
  { id, local_id }: Told,
  siteUrl: string,
) {
  const page = tipo === 'Domicilio' ? 'domicilio' : 'llevar'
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
    `Tu pedido, el ticket y la factura: ${siteUrl}/${page}/?local=${local_id}&pedido=${id}`,
  ]
    .filter(Boolean)
    .join('\n\n')
}
