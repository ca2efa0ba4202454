/** Tells the customer of an online order by mail that it is ready. */
import type { CustomerBag } from '../../domain/orders/order-line.ts'
import { RequestError } from '../server/errors.ts'
import type { HttpFunction } from '../server/functions.ts'

interface Ready {
  tipo: string
  datos_cliente: CustomerBag
  restaurante: string
}

/** Only those who work with the order can send it, and only to the address that the order holds. */
const sendOrderReady: HttpFunction<{ comanda_id?: string }> = async (
  { comanda_id },
  caller,
  { db, mail },
) => {
  const [order] = await db.as(caller, query =>
    query<Ready>(
      `select o.tipo, o.datos_cliente, l.nombre as restaurante
       from public.comandas o join public.locales l on l.id = o.local_id
       where o.id = $1::text::uuid and o.estado = 'listo'`,
      [comanda_id ?? null],
    ),
  )
  const { canal_reparto, email, nombre } = order?.datos_cliente ?? {}
  if (canal_reparto !== 'web' || !email)
    throw new RequestError(404, 'not_found', 'No hay ningún pedido online listo con ese número.')
  await mail.send({
    to: email,
    subject: `Tu pedido de ${order.restaurante} está listo`,
    text: `Hola${nombre ? `, ${nombre}` : ''}:

Tu pedido de ${order.restaurante} está listo. ${order.tipo === 'Domicilio' ? 'Sale enseguida hacia tu dirección.' : 'Ya puedes pasar a recogerlo.'}

¡Que aproveche!`,
  })
  return { enviado: true }
}

export default sendOrderReady
