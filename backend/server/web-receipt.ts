/** The receipt of a paid order from the web page, shown there and sent by mail. */
import { profileOf } from '../../domain/restaurant-profile.ts'
import type { Rows } from '../../domain/rows.ts'
import type { WebReceipt } from '../../domain/web-orders.ts'
import type { Query } from './database/index.ts'

type Stored = Omit<WebReceipt, 'restaurante'> & { restaurant: Rows['locales'] }

/** Undefined as long as nothing has been paid. */
export async function readReceipt(query: Query, checkout: string): Promise<WebReceipt | undefined> {
  const [sold] = await query<Stored>(
    `select o.tipo, to_jsonb(l) as restaurant, private.issuer(l, private.tax_rate(l)) as vendedor,
       case when p.importe > 0 then private.invoice_link(o.id) end::text as factura,
       jsonb_build_object('numero_ticket', p.numero_ticket, 'importe', p.importe, 'items', p.items, 'creado_el', p.creado_el,
         'fiscal', case when t.id is not null then jsonb_build_object(
           'cuota_iva', t.cuota_iva, 'iva_desglose', t.iva_desglose, 'qr_contenido', t.qr_contenido) end) as ticket
     from public.pending_table_payments c join public.pagos p on p.id = c.pago_id join public.comandas o on o.id = p.comanda_id
       join public.locales l on l.id = c.local_id left join public.tickets_fiscales t on t.id = p.ticket_fiscal_id
     where c.id = $1::text::uuid`,
    [checkout],
  )
  if (!sold) return
  const { restaurant, ...receipt } = sold
  const { nombre, address, phone } = profileOf(restaurant)
  // the tax address may be an office elsewhere
  const direccion = restaurant.delivery_direccion_formato || address
  return { ...receipt, restaurante: { nombre, direccion, telefono: phone } }
}
