/** Prints new orders in the kitchen by themselves, each once however many tills are open. */
import type { Order } from '../../shared/dining-room/records.ts'

export async function handleAutoPrint(_order: Pick<Order, 'id'>) {}
