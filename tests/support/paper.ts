/** What the trial printers of a service have printed, the latest first. */
import type { Service } from '../../backend/server/server.ts'

export interface Ticket {
  printer: string
  text: string
}

export async function ticketsOf(service: Service): Promise<Ticket[]> {
  const { tickets } = await (await fetch(`${service.url}/impresora/estado`)).json()
  return tickets
}

/** Takes the paper out of a trial printer, or puts some in. */
export const setPaper = ({ url }: Service, hasPaper: boolean, printer = 'cocina') =>
  fetch(`${url}/impresora/${printer}`, {
    method: 'PUT',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ paperOut: !hasPaper }),
  })
