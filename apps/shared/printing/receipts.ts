/** The customer's tickets, from whichever page: written with the restaurant's letterhead, and on their way to paper. */
import { html } from 'lit-html'
import type { Part } from '../../../domain/tickets/document.ts'
import { letterheadOf } from '../../../domain/tickets/letterhead.ts'
import { isProforma, type Receipt, receiptTicket } from '../../../domain/tickets/receipt.ts'
import { backendClient } from '../backend/index.ts'
import { serviceTime } from '../clock.ts'
import { currency } from '../currency.ts'
import { barPrinter, print, problemOf } from '../dining-room/printers.ts'
import { readSettings } from '../dining-room/reads.ts'
import { restaurant } from '../dining-room/restaurant.ts'
import { openDialog } from '../kit/index.ts'
import { siteAddress } from '../site-address.ts'
import { prepareLogoRaster } from './logo.ts'
import { openPaper, printOnPaper } from './paper.ts'

/**
 * `paidAt` is written on a receipt without a fiscal ticket; the others say when theirs was issued. `money` is that of the
 * restaurant, which may be another one than the page's.
 */
export async function receiptOf(receipt: Receipt, paidAt = new Date(serviceTime()), money = currency()) {
  const { payment } = receipt
  const [logo, issued, invoiceAddress] = await Promise.all([
    prepareLogoRaster(restaurant.logoUrl),
    isProforma(receipt) ? null : fiscalTicket(payment?.ticket_fiscal_id),
    invoiceAddressOf(payment?.id ?? payment?.comanda_id),
  ])
  return receiptTicket(
    receipt,
    {
      head: letterheadOf(restaurant),
      money,
      logo,
      issued,
      invoiceAddress,
      timeZone: restaurant.timeZone,
    },
    paidAt,
  )
}

/**
 * Where the customer of a payment, or of an order that is taken along, asks for the invoice. Without an answer the receipt goes
 * without it: the customer is waiting.
 */
export async function invoiceAddressOf(sale: string | null | undefined) {
  if (!sale) return
  const { data, error } = await backendClient.rpc('rpc_enlace_factura', { p_venta_id: sale })
  if (error) console.error('[PRINT] No se ha podido leer el enlace de la factura:', error.message)
  return data ? `${siteAddress()}/factura/?id=${data}` : undefined
}

/** Without an answer the receipt goes without the tax agency's part. */
async function fiscalTicket(id: string | null | undefined) {
  if (!id) return null
  const { data, error } = await backendClient.from('tickets_fiscales').select().eq('id', id).maybeSingle()
  if (error) console.error('[PRINT] No se ha podido leer el ticket fiscal:', error.message)
  return data
}

// ---------------------------------------------------------------- on paper

export interface ReceiptPrinter {
  /** Asked before each try: it may have been changed meanwhile. */
  find: () => { address?: string; copies: number }
  /** Learns what is set for it by now. */
  lookAgain: () => Promise<unknown>
  /** The window that was opened for this ticket, in which it is printed where there is no such printer. */
  reserved?: Window | null
}

/** The restaurant's own, for pages that stand beside no till. */
export const barReceipts: ReceiptPrinter = {
  find: () => ({ address: barPrinter(), copies: 1 }),
  lookAgain: readSettings,
}

/**
 * On the receipt printer; a person decides what happens when it does not print. Without one, by the browser. Answers whether the
 * printer has it.
 */
export async function printReceipt(
  name: string,
  write: () => Promise<Part[]>,
  { reserved, ...printer }: ReceiptPrinter,
): Promise<boolean> {
  const { address, copies } = printer.find()
  if (!address) {
    const paper = reserved && !reserved.closed ? reserved : openPaper()
    if (paper) await printOnPaper(paper, name, await write())
    return false
  }
  reserved?.close()
  const ticket = await write()
  const result = await print(address, copies === 2 ? [...ticket, ...ticket] : ticket)
  if (result.outcome === 'printed') return true
  // its address may have been changed in the back office
  const known = printer.lookAgain()
  const title = result.outcome === 'doubt' ? '¿Ha salido el ticket?' : 'El ticket no ha salido'
  await askWhatNow(title, problemOf(address, result), {
    retry: () => known.then(() => printReceipt(name, write, printer)),
    byBrowser: () => {
      const paper = openPaper()
      return paper && printOnPaper(paper, name, ticket)
    },
  })
  return false
}

const askWhatNow = (title: string, problem: string, ways: Record<'retry' | 'byBrowser', () => unknown>) =>
  openDialog(close => {
    const choose = (way: keyof typeof ways) => () => {
      close()
      ways[way]()
    }
    return {
      title,
      close,
      body: html`<p class="text-lg wrap-break-word">${problem}</p>`,
      actions: html`
        <button class="btn btn-xl flex-1" @click=${choose('byBrowser')}>Con el navegador</button>
        <button class="btn btn-primary btn-xl flex-1" @click=${choose('retry')}>Reintentar</button>`,
    }
  })
