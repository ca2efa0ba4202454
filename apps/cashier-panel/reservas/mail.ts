/** The guest hears by mail that the table is booked. */
import { backendClient } from '../../shared/backend/index.ts'

/** The address that the mail went to. A booking is none the worse for a mail that was not sent. */
export async function mailConfirmation(reserva_id: string, from: string) {
  const { data, error } = await backendClient.functions.invoke('send-reservation-confirmation', {
    reserva_id,
  })
  if (error) console.error(`[${from}] email failed:`, error.message)
  return data?.success ? data.email : undefined
}
