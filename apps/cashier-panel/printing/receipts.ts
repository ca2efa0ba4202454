/** The till's receipts: pro-forma and receipt go to the printer that stands beside it. */
import { html } from 'lit-html'
import type { Part } from '../../../domain/tickets/document.ts'
import type { Receipt } from '../../../domain/tickets/receipt.ts'
import { formatPrice } from '../../shared/currency.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { printReceipt, type ReceiptPrinter, receiptOf } from '../../shared/printing/receipts.ts'
import { _syncTerminalToBackend, receiptPrinter } from './terminal.ts'

/** Asks whether the customer wants the ticket, and prints it. */
export async function askPrintTicket(receipt: Receipt) {
  // The payment may be missing; the question is then asked without an amount.
  if (await wantsTicket(receipt.payment?.importe)) await printTicket(receipt)
}

/**
 * Resolves to true only through the print button. An amount of 0 is shown as a price, while
 * undefined leaves the line empty.
 */
export const wantsTicket = (amount?: number) =>
  openDialog<boolean>(close => ({
    title: '¿Imprimir ticket de venta para el cliente?',
    size: 'small',
    close,
    body: html`<p class="money py-2 text-center text-4xl">${amount === undefined ? '' : formatPrice(amount)}</p>`,
    actions: html`
      <button class="btn btn-xl flex-1" @click=${() => close(false)}>No, gracias</button>
      <button class="btn btn-primary btn-xl flex-1" @click=${() => close(true)}>Sí, imprimir</button>`,
  }))

/**
 * The receipt is handed over as a function, so its parts are not put together before printReceipt
 * asks for them.
 */
export const printTicket = (receipt: Receipt, paidAt?: Date) =>
  printForCustomer(receipt.title, () => receiptOf(receipt, paidAt))

/**
 * What a caller passes as printer is spread last and wins over the till's own: the takeaway papers
 * bring their own find, yet keep lookAgain, which registers the till again.
 */
export const printForCustomer = (
  name: string,
  write: () => Promise<Part[]>,
  printer: Partial<ReceiptPrinter> = {},
) => printReceipt(name, write, { find: receiptPrinter, lookAgain: _syncTerminalToBackend, ...printer })
