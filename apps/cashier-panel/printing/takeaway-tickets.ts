/** What is printed with an order that is taken along or delivered. */
import { letterheadOf } from '../../../domain/tickets/letterhead.ts'
import {
  type Bag,
  bagChecklist,
  type TakeawaySale,
  takeawayReceipt,
} from '../../../domain/tickets/takeaway-tickets.ts'
import { serviceTime } from '../../shared/clock.ts'
import { currency } from '../../shared/currency.ts'
import { barPrinter, kitchenPrinter } from '../../shared/dining-room/printers.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { prepareLogoRaster } from '../../shared/printing/logo.ts'
import { invoiceAddressOf } from '../../shared/printing/receipts.ts'
import { mostrarNotificacion } from '../notice.ts'
import { printForCustomer } from './receipts.ts'

const printer = () => ({ address: barPrinter() ?? kitchenPrinter(), copies: 1 })

export async function _printTakeawayTicket(sale: TakeawaySale) {
  if (printer().address) return printForCustomer('TICKET', () => receiptOf(sale), printer)
  if (sale.isProforma) mostrarNotificacion('⚠️ No hay impresora ePOS configurada para pre-cuenta', 'warning')
}

const receiptOf = async (sale: TakeawaySale) =>
  takeawayReceipt(
    sale,
    {
      head: letterheadOf(restaurant),
      money: currency(),
      logo: await prepareLogoRaster(restaurant.logoUrl),
      invoiceAddress: await invoiceAddressOf(sale.id),
    },
    new Date(serviceTime()),
  )

/** Called within the tap that sends the order: without a printer the list comes in a window of the browser. */
export const _printTakeawayChecklist = (bag: Bag) =>
  printForCustomer(
    `Checklist ${bag.tipo ?? ''}`,
    async () => bagChecklist(bag, currency(), new Date(serviceTime())),
    printer,
  )
