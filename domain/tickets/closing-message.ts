/** The message to the boss's phone about a closing; asterisks are bold there. */
import { type Country, otherWays } from '../countries.ts'
import { type Closing, salesByWay, whoseSales } from './register-tickets.ts'
import { stamp } from './texts.ts'

/**
 * Only builds the text. Each empty string in the list becomes an empty line when all are joined,
 * and amounts of the closing that are null or missing show as zero.
 */
export function closingMessage(
  closing: Closing,
  money: (amount: number) => string,
  now: Date,
  country: Country,
) {
  const of = (amount: number | null) => money(amount ?? 0)
  const { cash, card, others } = salesByWay(closing)
  // The cast checks nothing: every entry needs a text as `motivo`, since `trim` is called on it.
  // With no entries the whole block goes, its total included.
  const withdrawals = (closing.retiradas ?? []) as { motivo: string; importe: number }[]
  return [
    '🏪 *CIERRE DE CAJA — ZANTIVO*',
    `📅 ${stamp(now)}`,
    `👤 Cajero: *${closing.cajero_nombre || 'Cajero'}*`,
    `🖥️ Terminal: *${closing.terminal_id || 'Caja 1'}*`,
    '',
    `💰 *VENTAS TOTALES: ${of(closing.total_ventas)}* (${whoseSales})`,
    '',
    '📊 *Por Método:*',
    `- Efectivo: ${of(cash)}`,
    `- Tarjeta (TPV): ${of(card)}`,
    `- ${otherWays(country)}: ${of(others)}`,
    '',
    '📍 *Por Canal:*',
    `- Mesa: ${of(closing.total_mesa)}`,
    `- Llevar: ${of(closing.total_takeaway)}`,
    `- Domicilio: ${of(closing.total_domicilio)}`,
    '',
    '🏦 *ARQUEO DE CAJA:*',
    `Fondo base: ${of(closing.fondo_apertura)}`,
    ...(withdrawals.length
      ? [
          `💸 *Retiradas:* ${of(closing.total_retiradas)}`,
          ...withdrawals.map(({ motivo, importe }) => `  - ${motivo.trim()}: ${money(importe)}`),
        ]
      : []),
    `Efectivo teórico: ${of(closing.total_efectivo)}`,
    `Efectivo contado: *${of(closing.efectivo_contado)}*`,
    `📌 Diferencia: *${difference(closing.diferencia ?? 0, money)}*`,
    '',
    `📝 *Notas:* ${closing.notas || 'Sin incidencias'}`,
  ].join('\n')
}

/**
 * The difference comes from the closing and is not worked out from the counted cash. A surplus of
 * 5 gets its "+" here; for a shortage of -5 the minus sign is left to `money`. A missing
 * difference arrives as 0 and reads as exact.
 */
function difference(amount: number, money: (amount: number) => string) {
  if (amount > 0) return `+${money(amount)} ✅ (Sobra)`
  return amount < 0 ? `${money(amount)} ⚠️ (Falta)` : `${money(0)} ✅ (Cuadra exacto)`
}
