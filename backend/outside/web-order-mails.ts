/**
 * What customers of the web page hear by mail: that their order is there, or that their money comes back. Who never returns from
 * the card page learns it here alone.
 */
import type { Database } from '../server/database/index.ts'
import type { CardCheckout } from './card-checkouts.ts'
import { type Mailer, plainName } from './mail.ts'

interface News {
  nombre: string
  is_cancelled: boolean
}

type Told = Pick<
  CardCheckout,
  'id' | 'estado' | 'importe' | 'to_return' | 'currency' | 'pedido' | 'motivo' | 'numero_ticket'
>

/** Once for each thing that happens. A mail that fails is tried again for a day. */
export async function tellCustomer(db: Database, mail: Mailer, checkout: Told) {
  const change = <Row>(sql: string) => db.withAllRights(query => query<Row>(sql, [checkout.id]))
  const [news] = await change<News>(
    `update pending_table_payments c set avisado = true
     from locales l where l.id = c.local_id and c.id = $1::text::uuid and not avisado
       and c.estado not in ('pendiente', 'caducado')
     returning l.nombre, exists (
       select from pagos p join comandas o on o.id = p.comanda_id where p.id = c.pago_id and o.estado = 'cancelada'
     ) as is_cancelled`,
  )
  const to = checkout.pedido?.datos_cliente.email
  try {
    if (news && to) await mail.send({ to, ...wordsFor(checkout, news) })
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

function wordsFor(checkout: Told, { nombre, is_cancelled }: News) {
  const { estado, importe, to_return, currency, pedido, motivo, numero_ticket } = checkout
  const money = (amount: number) =>
    new Intl.NumberFormat('es-ES', { style: 'currency', currency }).format(amount)
  const restaurant = plainName(nombre)
  const back = to_return
    ? `Te devolvemos ${money(to_return)} a la tarjeta. Según tu banco, tarda unos días en aparecer.`
    : 'No se te ha cobrado nada.'
  if (estado === 'registrado')
    return {
      subject: 'Hemos recibido tu pedido',
      text: `Hola:

Tu pedido en ${restaurant} está pagado (${money(importe)}) y apuntado. ${whenReady(pedido?.datos_cliente.hora_recogida)}

Tu ticket es el ${numero_ticket}.`,
    }
  if (motivo)
    return {
      subject: 'No hemos podido hacer tu pedido',
      text: `Hola:

Lo sentimos: tu pedido en ${restaurant} no se ha hecho. ${plainReason(motivo)}

${back}`,
    }
  return {
    subject: is_cancelled ? 'Tu pedido se ha cancelado' : 'Tu pedido ha cambiado',
    text: `Hola:

${is_cancelled ? `El pedido que hiciste en ${restaurant} se ha cancelado.` : `El pedido que hiciste en ${restaurant} cuesta ahora menos.`}

${back}`,
  }
}

/** It may name a dish, or hold what the restaurant has written: nothing in it becomes a link. */
const plainReason = (reason: string) => reason.replace(/[^\p{L}\p{N} «»,;:'’()-]+/gu, ' ').trim()

function whenReady(hour?: string | null) {
  if (!hour) return 'Te avisaremos cuando esté listo.'
  const [day, time] = hour.split('T')
  return `Es para el ${day.split('-').reverse().join('/')} a las ${time}.`
}
