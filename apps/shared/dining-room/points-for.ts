/** Says to whoever charges a table who earns the club's points. */
import { html, nothing } from 'lit-html'
import type { TableBill } from '../../../domain/orders/table-bill.ts'

/** With a photograph of the table's code one enters the club at this table from anywhere: the guests are asked. */
export const pointsFor = (member: TableBill['socio'] | undefined) =>
  member
    ? html`<p>Puntos del Club para <b>${member.nombre}</b>${member.desde_movil ? ', que ha entrado desde un móvil' : nothing}</p>`
    : nothing
