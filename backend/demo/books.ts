/** The books of a day that is over: its orders, tickets and payments, and the closing of its till. */
import { groupBy } from '../../domain/group-by.ts'
import { roundMoney, sumMoney } from '../../domain/money.ts'
import type { CustomerBag, OrderLine } from '../../domain/orders/order-line.ts'
import { totalOf, unitPrice } from '../../domain/orders/prices.ts'
import type { Rows } from '../../domain/rows.ts'
import { fiscalNumber } from '../../domain/tickets/fiscal-number.ts'
import { type WayOfPaying, wayOfPaying } from '../../domain/ways-of-paying.ts'
import type { Day } from './clock.ts'
import { tableId } from './floor.ts'
import { type Bill, cashierOn } from './past-guests.ts'
import { issuer, restaurantId, taxRate } from './restaurant.ts'
import { idOf } from './rows.ts'

/**
 * Builds the rows of one finished day in memory, without touching the database. Each bill becomes
 * a sale with its order, and each sale yields one to three receipts, which are sorted by time and
 * numbered before anything else is made of them. Orders, tickets and payments are then drawn from
 * the same receipts, and the closing adds up those payments and tickets. The rows find each other
 * because idOf is asked again with the same kind and key.
 */
const local_id = restaurantId
const series = '001'
const terminal = 'Caja 1'
/**
 * Must equal the pieces in conteo_apertura: 80 + 60 + 40 + 10 + 10 = 200.
 */
const float = 200

/** A bill with its order. */
interface Sold {
  bill: Bill
  orderId: string
  /**
   * Null for a bill without a table; no row of mesa_sesiones is then made.
   */
  seatingId: string | null
  /** Columns of all its rows. */
  shared: { local_id: string; mesa_id: string | null; metodo_pago: string }
  /**
   * Stands as tipo_venta on the ticket and as tipo_pago on the payment, where the closing tells
   * its three totals apart by it.
   */
  kind: string
}

/** Money that came in, or went back (`corrects`), with its ticket. */
interface Receipt {
  /**
   * The ticket's id is derived from this one. A correction has an id for that purpose only, since
   * it gets no row in pagos.
   */
  id: string
  sold: Sold
  at: string
  items: OrderLine[]
  /**
   * The id of the receipt that is taken back; missing on a sale and on what replaces it.
   */
  corrects?: string
  /** Of its ticket. */
  number: number
  numero_ticket: string
}

/**
 * Apart from the ids inside datos_cliente, rows refer only to their own table or to tables named
 * before it here.
 */
export type Book = {
  [Table in
    | 'apertura_caja'
    | 'mesa_sesiones'
    | 'comandas'
    | 'tickets_fiscales'
    | 'pagos'
    | 'cierre_caja']: Partial<Rows[Table]>[]
}

/** `lastNumber` is that of the last ticket of its year, `difference` what the cashier has counted too much. */
export function bookOf(day: Day, bills: Bill[], lastNumber: number, difference: number): Book {
  // The ids hang on the date and the place in the list, so the same bills in another order would
  // get other ids.
  const sales = bills.map((bill, place): Sold => {
    const orderId = idOf('past order', `${day.date} ${place}`)
    const mesa_id = bill.mesa ? tableId(bill.mesa) : null
    return {
      bill,
      orderId,
      seatingId: mesa_id && idOf('seating', orderId),
      shared: { local_id, mesa_id, metodo_pago: bill.metodo },
      kind: { Mesa: 'completo', 'Para Llevar': 'takeaway', Domicilio: 'domicilio' }[bill.tipo],
    }
  })
  const year = Number(day.date.slice(0, 4))
  // Numbers are given after sorting, so that they rise with time across all bills: a correction
  // made late in the evening comes after the sales before it. The times are ISO texts of one form,
  // which sort as text.
  const receipts = sales
    .flatMap((sold, place) => moneyOf(sold, day, place))
    .sort((one, other) => one.at.localeCompare(other.at))
    .map((moved, place): Receipt => {
      // With a lastNumber of 40 the first receipt is 41. The next day has to go on from the last
      // ticket, not from the count of bills, since a changed bill uses up to three numbers.
      const number = lastNumber + place + 1
      const numero_ticket = fiscalNumber({ codigo_serie: series, ejercicio: year, numero_ticket: number })
      return { ...moved, number, numero_ticket }
    })

  // The closing time varies with the number of bills, from 23:50 to 23:57: 43 bills leave a
  // remainder of 3 and close at 23:53.
  const till = {
    id: idOf('till', day.date),
    local_id,
    activa: false,
    terminal_id: terminal,
    es_principal: true,
    cajero_nombre: cashierOn(day),
    fondo_caja: float,
    conteo_apertura: { 20: 4, 10: 6, 5: 8, 2: 5, 1: 10 },
    abierto_el: day.at(11 * 60 + 45),
    cerrado_el: day.at(23 * 60 + 50 + (bills.length % 8)),
  }
  const comandas = sales.map(sold => orderOf(sold, receipts, day))
  const tickets_fiscales = receipts.map(receipt => ticketOf(receipt, day))
  // A correction has a ticket but no payment. The whole list is still handed over, because the
  // payment looks there for what has cancelled it.
  const pagos = receipts
    .filter(({ corrects }) => !corrects)
    .map(receipt => paymentOf(receipt, receipts, till.id))
  const num_comandas = comandas.filter(({ pagado }) => pagado).length
  return {
    apertura_caja: [till],
    mesa_sesiones: sales.flatMap(({ bill, seatingId: id, shared: { mesa_id } }) =>
      id && mesa_id ? [{ id, local_id, mesa_id, estado: 'cerrada', creado_el: day.at(bill.pedido - 4) }] : [],
    ),
    comandas,
    tickets_fiscales,
    pagos,
    cierre_caja: [{ ...closingOf(till, pagos, tickets_fiscales, difference), num_comandas }],
  }
}

/** Delivery is a line of its own on the bill. */
const charged = ({ cliente }: Bill, items: OrderLine[]): OrderLine[] =>
  cliente.coste_envio
    ? [...items, { nombre: 'Envío', cantidad: 1, precio_unitario: cliente.coste_envio }]
    : items

/**
 * Gives the sale alone, the sale and its return if the bill was cancelled, or these two and a new
 * sale if it was changed. The place of the bill is added in seconds: the bill at place 30 is paid
 * 30 seconds after its minute.
 */
function moneyOf(sold: Sold, day: Day, place: number): Omit<Receipt, 'number' | 'numero_ticket'>[] {
  const { bill, orderId } = sold
  // no two at once
  const at = (minutes: number) => day.at(minutes + place / 60)
  const sale = {
    id: idOf('payment', orderId),
    sold,
    at: at(bill.cobrado),
    items: charged(bill, bill.items),
  }
  if (!bill.cambio) return [sale]
  const { hora, items } = bill.cambio
  // Quantities stay and unit prices turn negative. It starts from the lines of the sale, so the
  // delivery is given back as well.
  const back = {
    id: idOf('payment back', orderId),
    sold,
    at: at(hora),
    corrects: sale.id,
    items: sale.items.map(line => ({ ...line, precio_unitario: -unitPrice(line) })),
  }
  if (!items.length) return [sale, back]
  // 0.01 of a minute is 0.6 seconds, enough for the new sale to be sorted and numbered after the
  // return.
  const again = { id: idOf('payment again', orderId), sold, at: at(hora + 0.01) }
  return [sale, back, { ...again, items: charged(bill, items) }]
}

const paidBy = ({ sold, at }: Receipt) => ({
  metodo_pago: sold.bill.metodo,
  pagado_el: at,
  pagado_en: at,
  cobrado_por_terminal: terminal,
})

function ticketOf({ id, number, sold, at, items, corrects }: Receipt, day: Day) {
  const total = totalOf(items)
  // Prices include the tax, so the base is worked out backwards, and the tax is what remains
  // rather than a second rounding: at a rate of 10, a total of 25 gives 22.73 and 2.27, which add
  // up to 25 again.
  const base = roundMoney(total / (1 + taxRate / 100))
  const cuota = sumMoney([total, -base])
  return {
    id: idOf('ticket', id),
    ...sold.shared,
    codigo_serie: series,
    numero_ticket: number,
    ...issuer,
    ejercicio: Number(day.date.slice(0, 4)),
    fecha: day.date,
    fecha_emision: at,
    total,
    base_imponible: base,
    cuota_iva: cuota,
    iva_desglose: [{ tipo: taxRate, base, cuota }],
    items,
    comandas_ids: [sold.orderId],
    tipo_venta: sold.kind,
    verifactu_modo: 'no_verifactu',
    usuario_id: idOf('employee', cashierOn(day)),
    rectifica_id: corrects ? idOf('ticket', corrects) : null,
    motivo: corrects ? (sold.bill.cambio?.motivo ?? null) : null,
  }
}

/**
 * A sale that was taken back keeps its full amount and is marked "anulado", with the time of the
 * correction; the closing leaves it out by that state. What replaced it is "confirmado".
 */
function paymentOf(receipt: Receipt, receipts: Receipt[], till: string) {
  const { id, sold, at, items, numero_ticket } = receipt
  const { cliente, propina } = sold.bill
  const back = receipts.find(({ corrects }) => corrects === id)
  return {
    id,
    ...sold.shared,
    tipo_pago: sold.kind,
    items,
    importe: totalOf(items),
    creado_el: at,
    comanda_id: sold.orderId,
    mesa_sesion_id: sold.seatingId,
    numero_ticket,
    ticket_fiscal_id: idOf('ticket', id),
    estado: back ? 'anulado' : 'confirmado',
    anulado_el: back?.at ?? null,
    apertura_id: till,
    devuelto_apertura_id: back ? till : null,
    datos_cliente: { ...cliente, ...paidBy(receipt), ...(propina && { propina }) },
  }
}

function orderOf(sold: Sold, receipts: Receipt[], day: Day) {
  const { cambio, items, cliente, pedido, tipo, mesa } = sold.bill
  // Compared by identity, so receipts must carry the very object of the sale. They are in order of
  // time: the first is the original sale and the last what replaced it, or the same one if nothing
  // did.
  const paid = receipts.filter(receipt => receipt.sold === sold && !receipt.corrects)
  const [first, last] = [paid[0], paid[paid.length - 1]]
  const isCancelled = cambio?.items.length === 0
  const total = totalOf(last.items)
  // What the guest got back: 30 changed to 24 gives 6, and a cancelled order the whole 30. Without
  // a change it is 0, and devuelto is left out.
  const back = sumMoney([totalOf(first.items), isCancelled ? 0 : -total])
  // The items are those of the bill, without the line for delivery, while the total includes it. A
  // cancelled order keeps its total but does not count as paid.
  return {
    id: sold.orderId,
    ...sold.shared,
    sesion_id: sold.seatingId,
    tipo,
    total,
    estado: isCancelled ? 'cancelada' : 'pagada',
    pagado: !isCancelled,
    pagado_el: first.at,
    items: cambio && !isCancelled ? cambio.items : items,
    nombre_cliente: cliente.nombre ?? null,
    datos_cliente: {
      ...cliente,
      ...paidBy(last),
      numero_ticket: last.numero_ticket,
      ticket_fiscal_id: idOf('ticket', last.id),
      pago_id: last.id,
      ...(back && { devuelto: [{ metodo: sold.bill.metodo, importe: back }] }),
    },
    creado_el: day.at(pedido),
    listo_el: day.at(pedido + 11 + (items.length % 9)),
    entregado_el: mesa ? null : (cliente.entregado_el ?? last.at),
    numero_ticket: last.numero_ticket,
    cobrado_por_terminal: terminal,
    kds_archivada: true,
    impresa: true,
  }
}

// ---------------------------------------------------------------- the closing

type Till = Pick<Rows['apertura_caja'], 'id' | 'cerrado_el' | 'cajero_nombre' | 'terminal_id' | 'fondo_caja'>
type Payment = Pick<Rows['pagos'], 'tipo_pago' | 'metodo_pago' | 'importe' | 'estado' | 'datos_cliente'>
type Ticket = Pick<Rows['tickets_fiscales'], 'base_imponible' | 'cuota_iva'>

/**
 * Sales come from confirmed payments only, the tax from all tickets, where a correction offsets
 * its sale. Expected cash includes the float: 200 and 150 taken make 350, and a difference of -2
 * means that 348 were counted.
 */
function closingOf(till: Till, payments: Payment[], tickets: Ticket[], difference: number) {
  const kept = payments.filter(({ estado }) => estado === 'confirmado')
  const taken = (counts: (payment: Payment) => boolean) =>
    sumMoney(kept.filter(counts).map(({ importe }) => importe))
  const by = (way: WayOfPaying) => taken(({ metodo_pago }) => wayOfPaying(metodo_pago) === way)
  const [cash, card] = [by('cash'), by('card')]
  const total = taken(() => true)
  const expected = sumMoney([float, cash])
  const counted = sumMoney([expected, difference])
  // what went back is in the corrections
  const base = sumMoney(tickets.map(ticket => ticket.base_imponible))
  const cuota = sumMoney(tickets.map(ticket => ticket.cuota_iva))
  // The date is cut from a UTC time. The till closes before midnight in Madrid, which is ahead of
  // UTC, so the day is the same. Bizum gets whatever is neither cash nor card.
  return {
    id: idOf('closing', till.id),
    local_id,
    apertura_id: till.id,
    cajero_nombre: till.cajero_nombre,
    terminal_id: till.terminal_id,
    cerrado_el: till.cerrado_el as string,
    fecha: (till.cerrado_el as string).slice(0, 10),
    total_ventas: total,
    total_efectivo: expected,
    total_tarjeta: card,
    total_bizum: sumMoney([total, -cash, -card]),
    total_mesa: taken(({ tipo_pago }) => tipo_pago === 'completo'),
    total_takeaway: taken(({ tipo_pago }) => tipo_pago === 'takeaway'),
    total_domicilio: taken(({ tipo_pago }) => tipo_pago === 'domicilio'),
    fondo_apertura: till.fondo_caja,
    conteo_caja: piecesOf(counted),
    efectivo_contado: counted,
    diferencia: difference,
    total_retiradas: 0,
    retiradas: [],
    notas: '',
    telefono_jefe: '',
    base_imponible_total: base,
    cuota_iva_total: cuota,
    iva_desglose: [{ tipo: taxRate, base, cuota }],
    por_metodo: byMethod(kept, ({ importe }) => importe),
    tarjetas_regalo: [],
    propinas: byMethod(kept, ({ datos_cliente }) => (datos_cliente as CustomerBag).propina ?? 0),
  }
}

/**
 * Amounts of 0 are dropped before grouping, so a method without tips has no entry. It groups by
 * the method as written on the payment, not by wayOfPaying.
 */
const byMethod = (payments: Payment[], amountOf: (payment: Payment) => number) =>
  [...groupBy(payments.filter(amountOf), ({ metodo_pago }) => metodo_pago)].map(([nombre, ofMethod]) => ({
    nombre,
    importe: sumMoney(ofMethod.map(amountOf)),
  }))

/** Cents, from the largest note down. */
const denominations = [5000, 2000, 1000, 500, 200, 100, 50, 20, 10, 5, 2, 1]

/**
 * Takes as many of the largest piece as fit and goes on with the rest: 348.35 becomes 6 of 50, 2
 * of 20 and one each of 5, 2, 1, 0.2, 0.1 and 0.05. The amount must not be negative, as Math.floor
 * would then count pieces below zero.
 */
function piecesOf(amount: number) {
  // Whole cents, because fractions of a euro would leave tiny remainders and lose the last coin.
  let cents = roundMoney(amount * 100, 0)
  const pieces: Record<string, number> = {}
  for (const denomination of denominations) {
    const number = Math.floor(cents / denomination)
    if (number) pieces[denomination / 100] = number
    cents -= number * denomination
  }
  return pieces
}
