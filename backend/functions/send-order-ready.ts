/** Tells the customer of an online order by mail that it is ready. */
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'
import { sendForRestaurant } from '../server/restaurant-mails.ts'

interface Ready {
  id: string
  local_id: string
  tipo: string
  email: string
  hora: string
}

/**
 * Only those who work with the order can send it, once, and only to the address that the order holds. The mail has
 * no words of the customer in it: whoever orders would choose what strangers read.
 */
export default httpFunction('send-order-ready', async ({ comanda_id }, caller, ground) => {
  const { db, mail, settings } = ground
  const [order] = await db.as(caller, query =>
    query<Ready>(
      `select o.id, o.local_id, o.tipo, o.datos_cliente ->> 'email' as email,
         to_char(o.creado_el at time zone l.zona_horaria, 'HH24:MI') as hora
       from public.comandas o join public.locales l on l.id = o.local_id
       where o.id = $1::text::uuid and o.estado = 'listo'
         and o.datos_cliente ->> 'canal_reparto' = 'web' and o.datos_cliente ->> 'email' <> ''`,
      [comanda_id],
    ),
  )
  if (!order) throw new RequestError(404, 'not_found', 'No hay ningún pedido online listo con ese número.')
  const [isNews] = await db.withAllRights(query =>
    query(
      `insert into private.told_ready select o.id from public.comandas o join public.locales l on l.id = o.local_id
       where o.id = $1::text::uuid
         and ($2::text::boolean or private.hears_of_order(l, o.total, o.cliente_id, o.datos_cliente ->> 'email'))
       on conflict do nothing returning 1`,
      [order.id, String(mail.isKept)],
    ),
  )
  if (!isNews) return { enviado: false }
  const { local_id: restaurant, email: to } = order
  await sendForRestaurant(ground, { restaurant, kind: 'order', to, caller }, ({ name }) => ({
    subject: 'Tu pedido está listo',
    text: `Hola:

El pedido que hiciste a las ${order.hora} en ${name} está listo. ${order.tipo === 'Domicilio' ? 'Sale enseguida hacia tu dirección.' : 'Ya puedes pasar a recogerlo.'}

¡Que aproveche!`,
  })).catch(async error => {
    await db.withAllRights(query =>
      query('delete from private.told_ready where comanda_id = $1::text::uuid', [order.id]),
    )
    throw error
  })
  return { enviado: settings.mailUrl !== null }
})
