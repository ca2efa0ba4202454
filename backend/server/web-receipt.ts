/** The receipt of a paid order from the web page, shown there and sent by mail. */
import { profileOf } from '../../domain/restaurant-profile.ts'
import type { Rows } from '../../domain/rows.ts'
import type { WebReceipt } from '../../domain/web-orders.ts'
import type { Query } from './database/index.ts'

type Stored = Omit<WebReceipt, 'restaurante'> & { restaurant: Rows['locales'] }

/**
 * Undefined as long as nothing has been paid. What is left of an order that was changed is a payment of its own, with its own
 * ticket.
 */
export async function readReceipt(query: Query, checkout: string): Promise<WebReceipt | undefined> {
  const [sold] = await query<Stored>(
    `select o.tipo, to_jsonb(l) as restaurant, private.issuer(l, private.tax_rate(l)) as vendedor,
       case when p.importe > 0 then private.invoice_link(o.id) end::text as factura,
       jsonb_build_object('numero_ticket', p.numero_ticket, 'importe', p.importe, 'items', p.items, 'creado_el', p.creado_el,
         'fiscal', case when t.id is not null then jsonb_build_object(
           'cuota_iva', t.cuota_iva, 'iva_desglose', t.iva_desglose, 'qr_contenido', t.qr_contenido) end) as ticket
     from private.web_order_of($1::text::uuid) o join public.locales l on l.id = o.local_id
       join public.pagos p on p.comanda_id = o.id and p.estado = 'confirmado' and private.way_of_paying(p.metodo_pago) = 'web'
       left join public.tickets_fiscales t on t.id = p.ticket_fiscal_id`,
    [checkout],
  )
  if (!sold) return
  const { restaurant, ...receipt } = sold
  const { nombre, address, phone } = profileOf(restaurant)
  // the tax address may be an office elsewhere
  const direccion = restaurant.delivery_direccion_formato || address
  return { ...receipt, restaurante: { nombre, direccion, telefono: phone } }
}
