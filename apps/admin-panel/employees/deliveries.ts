/** Deliveries of a rider who is deleted: another one has to take them, or their money is still to come. */
import { balanceOf } from '../../../domain/orders/balance.ts'
import { backendClient } from '../../shared/backend/index.ts'
import type { Read } from '../../shared/backend/rows.ts'
import { formatPrice } from '../../shared/currency.ts'
import { page } from '../state.ts'

/**
 * Finds the deliveries that still hang on a rider and puts them into words for the question asked
 * before deletion. The query narrows by restaurant, type and state; the rider is matched
 * afterwards in memory, within datos_cliente. The result has no entry or a single one holding the
 * whole text, so that the caller can spread it in front of its own question. The column list also
 * gives Delivery its type, so the two cannot drift apart.
 */
const deliveryColumns = 'estado, total, pagado, datos_cliente'
type Delivery = Read<'comandas', typeof deliveryColumns>

/** In words; nothing when there are none. */
export async function openDeliveriesOf(rider: string): Promise<string[]> {
  const { data, error } = await backendClient
    .from('comandas')
    .select(deliveryColumns)
    .eq('local_id', page.adminLocalId)
    .eq('tipo', 'Domicilio')
    .in('estado', ['abierta', 'pendiente_pago', 'en_cocina', 'listo', 'en_reparto', 'entregado'])
  // A failed query returns a warning, since an empty array would read as a rider without open
  // deliveries.
  if (error) return ['No se ha podido comprobar si tiene pedidos a domicilio o dinero por traer a caja.']
  const open = data.filter(
    one => one.datos_cliente.repartidor_id === rider && (one.estado !== 'entregado' || hasMoney(one)),
  )
  return open.length ? [['Tiene pedidos a domicilio:', ...open.map(inWords)].join('\n')] : []
}

const hasMoney = (delivery: Delivery) =>
  delivery.datos_cliente.cobrado_por_rider === true && balanceOf(delivery).owed > 0

function inWords(delivery: Delivery) {
  const { estado, datos_cliente: customer } = delivery
  const { owed, toReturn } = balanceOf(delivery)
  const before = customer.cobrado_en_puerta ?? 0
  // With 20 owed and 5 to return the rider brings 25; when nothing is owed, no amount is
  // mentioned.
  const money = owed ? `, con ${formatPrice(owed + toReturn)} por traer a caja` : ''
  const standing =
    estado === 'entregado'
      ? `entregado${money}`
      : estado === 'en_reparto'
        ? `en la calle${money}`
        : `sin recoger: lo llevará otro${before ? `, pero tiene ${formatPrice(before)} del cliente` : ''}`
  return `· ${customer.nombre || 'Sin nombre'}, ${standing}`
}
