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
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { mostrarNotificacion } from '../notice.ts'
import { openPaper, printOnPaper } from './browser-paper.ts'
import { prepareLogoRaster } from './logo.ts'
import { barPrinter, kitchenPrinter, print, problemOf } from './printers.ts'
import { invoiceAddressOf } from './receipts.ts'

export async function _printTakeawayTicket(sale: TakeawaySale) {
  const address = barPrinter() ?? kitchenPrinter()
  if (!address) {
    if (sale.isProforma) mostrarNotificacion('⚠️ No hay impresora ePOS configurada para pre-cuenta', 'warning')
    return
  }
  const paper = {
    head: letterheadOf(restaurant),
    money: currency(),
    logo: await prepareLogoRaster(restaurant.logoUrl),
    invoiceAddress: sale.id && invoiceAddressOf(sale.id),
  }
  const result = await print(address, takeawayReceipt(sale, paper, new Date(serviceTime())))
  if (result.outcome !== 'printed') mostrarNotificacion(`⚠️ ${problemOf(address, result)}`, 'warning', 8000)
}

/** Called within the tap that sends the order: without a printer the list comes in a window of the browser. */
export async function _printTakeawayChecklist(bag: Bag) {
  const address = barPrinter() ?? kitchenPrinter()
  const paper = address ? undefined : openPaper()
  const ticket = bagChecklist(bag, currency(), new Date(serviceTime()))
  if (paper) return printOnPaper(paper, `Checklist ${bag.tipo ?? ''}`, ticket)
  if (!address) return
  const result = await print(address, ticket)
  if (result.outcome !== 'printed') mostrarNotificacion(`⚠️ ${problemOf(address, result)}`, 'warning', 8000)
}
