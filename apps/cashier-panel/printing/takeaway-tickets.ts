/** The papers that are printed with an order that is taken along or delivered. */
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
import { reservePaper } from '../../shared/printing/paper.ts'
import { invoiceAddressOf } from '../../shared/printing/receipts.ts'
import { mostrarNotificacion } from '../notice.ts'
import { printForCustomer } from './receipts.ts'

const printer = () => ({ address: barPrinter() ?? kitchenPrinter(), copies: 1 })

/** Where the list of the bag comes out when there is no printer. */
let paper: Window | null = null

/** To be called within the tap that sends the order: once its answer is there, browsers open no window any more. */
export function reserveBagPaper() {
  if (!printer().address)
    paper ??= reservePaper('La lista de la bolsa sale aquí en cuanto el pedido está guardado.')
}

export function giveUpBagPaper() {
  paper?.close()
  paper = null
}

export async function _printTakeawayTicket(sale: TakeawaySale) {
  if (printer().address) return printForCustomer('TICKET', () => receiptOf(sale), { find: printer })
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

export function _printTakeawayChecklist(bag: Bag) {
  const reserved = paper
  paper = null
  return printForCustomer(
    `Checklist ${bag.tipo ?? ''}`,
    async () => bagChecklist(bag, currency(), new Date(serviceTime())),
    { find: printer, reserved },
  )
}
