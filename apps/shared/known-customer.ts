/** Before somebody is kept as a new customer. */
import { backendClient } from './backend/index.ts'

/** The customer who is kept already, by the same phone however it is written, else by the same e-mail. */
export async function knownCustomer(restaurant: string, phone = '', email = '') {
  const asked = { p_local_id: restaurant, p_telefono: phone, p_email: email }
  const { data, error } = await backendClient.rpc('rpc_cliente_conocido', asked)
  if (error) console.error('[clientes]', error.message)
  return data ?? null
}
