/** Customers of the restaurant's web page hear by mail that their order is ready, whichever screen says so first. */
import { backendClient } from '../backend/index.ts'
import type { Order } from './records.ts'

export async function tellReady({ id, datos_cliente }: Pick<Order, 'id' | 'datos_cliente'>) {
  if (datos_cliente.canal_reparto !== 'web') return
  const { error } = await backendClient.functions.invoke('send-order-ready', { comanda_id: id })
  if (error) console.error('[send-order-ready]', error)
}
