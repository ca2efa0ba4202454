/** Fiscal tickets apart from a payment: for orders that were paid without one, and to take one back. */
import { roundMoney, sumMoney } from '../../../domain/money.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { isOwed, lineAmount, quantityOf, unitPrice } from '../../../domain/orders/prices.ts'
import type { Rows } from '../../../domain/rows.ts'
import { fiscalNumber } from '../../../domain/tickets/fiscal-number.ts'
import { letterheadOf } from '../../../domain/tickets/letterhead.ts'
import { momentOf } from '../../../domain/wall-clock.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { currency } from '../../shared/currency.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { mostrarNotificacion } from '../notice.ts'

/**
 * Only items and comandasIds must be given. tipoVenta falls back to 'Mesa' when it is left out,
 * and the other optional fields go to the backend as they came, null or undefined included.
 */
interface Sale {
  items: OrderLine[]
  comandasIds: string[]
  mesaId?: string | null
  tipoVenta?: string
  metodoPago?: string | null
  receptorNif?: string | null
  receptorNombre?: string | null
  receptorDireccion?: string | null
  /** With it, a repeated call answers with the same ticket. */
  idempotencyKey?: string | null
}

/** Issues the fiscal ticket of a sale. Null when there is none: the person has been told why. */
export async function _emitirTicketFiscal({ items, comandasIds, mesaId, tipoVenta = 'Mesa', ...sale }: Sale) {
  // Lines that are not owed are dropped once, here, so that the total and the item list sent below
  // rest on the same lines. With no owed line left, the result is null before the backend is
  // asked.
  const sold = items.filter(isOwed)
  if (!sold.length) return null
  const { decimals } = currency()
  const { iva } = letterheadOf(restaurant)
  const total = sumMoney(
    sold.map(line => lineAmount(line, decimals)),
    decimals,
  )
  // Prices contain the tax, so the base is taken out of the total instead of the tax being added
  // to it. With two decimals, a total of 10.00 at 10 % gives 10 / 1.1 = 9.09.
  const base = roundMoney(total / (1 + iva / 100), decimals)
  // The tax is what remains of the total, not a percentage rounded by itself, so base and tax add
  // up to the total again: 10.00 - 9.09 = 0.91.
  const cuota = roundMoney(total - base, decimals)
  // The fiscal year is cut from the date of the service clock, not from the device's own.
  const { data, error } = await backendClient.rpc('rpc_emitir_ticket_fiscal', {
    p_local_id: restaurant.id,
    p_codigo_serie: '', // the restaurant's own
    p_ejercicio: Number(momentOf(new Date(serviceTime())).date.slice(0, 4)),
    p_total: total,
    p_base_imponible: base,
    p_cuota_iva: cuota,
    p_iva_desglose: [{ tipo: iva, base, cuota }],
    p_items: sold.map(line => ({
      nombre: line.nombre,
      cantidad: quantityOf(line),
      precio_unitario: unitPrice(line),
      iva_pct: line.iva_pct ?? iva,
    })),
    p_comandas_ids: comandasIds,
    p_mesa_id: mesaId,
    p_tipo_venta: tipoVenta,
    p_metodo_pago: sale.metodoPago,
    p_receptor_nif: sale.receptorNif,
    p_receptor_nombre: sale.receptorNombre,
    p_receptor_direccion: sale.receptorDireccion,
    p_idempotency_key: sale.idempotencyKey,
  })
  // The backend reports a failure in error and does not throw it, so both ways out have to be told
  // apart here.
  if (!error) return data
  console.error('[Verifactu]', error.message)
  const { taxId, isVerifactu } = restaurant.country
  const ticket = isVerifactu ? 'ticket Verifactu' : 'ticket fiscal'
  // A missing tax number gets its own text, because the person can mend that in the settings;
  // other failures show the backend's message.
  mostrarNotificacion(
    error.details === 'no_tax_id'
      ? `⚠️ Falta ${taxId} fiscal en Ajustes. El cobro se hizo pero no se emitió ${ticket}.`
      : `⚠️ Error emitiendo ticket fiscal${isVerifactu ? ' Verifactu' : ''}: ${error.message}`,
    'error',
  )
  return null
}

/**
 * Takes the id of the issued ticket, not its printed number. After a failure the notice is shown
 * and data is still returned, so a caller has to check it before use.
 */
export async function _emitirRectificativa(ticket: string, reason = 'Rectificación') {
  const { data, error } = await backendClient.rpc('rpc_emitir_rectificativa', {
    p_ticket_original_id: ticket,
    p_motivo: reason,
  })
  if (error) mostrarNotificacion(`❌ No se pudo emitir la rectificativa: ${error.message}`, 'error')
  return data
}

/** "001-2026/0007" */
export const _formatTicketFiscalNumero = (
  ticket?: Pick<Rows['tickets_fiscales'], 'codigo_serie' | 'ejercicio' | 'numero_ticket'> | null,
) => (ticket ? fiscalNumber(ticket) : '')
