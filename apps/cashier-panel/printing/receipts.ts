/** The customer's tickets: pro-forma and receipt. */
import { html } from 'lit-html'
import type { Part } from '../../../domain/tickets/document.ts'
import { letterheadOf } from '../../../domain/tickets/letterhead.ts'
import { isProforma, type Receipt, receiptTicket } from '../../../domain/tickets/receipt.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { currency } from '../../shared/currency.ts'
import { print, problemOf } from '../../shared/dining-room/printers.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { openPaper, printOnPaper } from './browser-paper.ts'
import { prepareLogoRaster } from './logo.ts'
import { _syncTerminalToBackend, receiptPrinter } from './terminal.ts'

/** Asks whether the customer wants the ticket, and prints it. */
export async function askPrintTicket(receipt: Receipt) {
  if (await wantsTicket(receipt.payment?.importe)) await printTicket(receipt)
}

export const wantsTicket = (amount?: number) =>
  openDialog<boolean>(close => ({
    title: '¿Imprimir ticket de venta para el cliente?',
    size: 'small',
    close,
    body: html`<p class="money py-2 text-center text-4xl">
      ${amount === undefined ? '' : `${amount.toFixed(currency().decimals)} ${currency().symbol}`}
    </p>`,
    actions: html`
      <button class="btn btn-xl flex-1" @click=${() => close(false)}>No, gracias</button>
      <button class="btn btn-primary btn-xl flex-1" @click=${() => close(true)}>Sí, imprimir</button>`,
  }))

export const printTicket = (receipt: Receipt) => printForCustomer(receipt.title, () => receiptOf(receipt))

async function receiptOf(receipt: Receipt) {
  const { payment } = receipt
  const [logo, issued] = await Promise.all([
    prepareLogoRaster(restaurant.logoUrl),
    isProforma(receipt) ? null : fiscalTicket(payment?.ticket_fiscal_id),
  ])
  return receiptTicket(
    receipt,
    {
      head: letterheadOf(restaurant),
      money: currency(),
      logo,
      issued,
      invoiceAddress: payment?.comanda_id ? invoiceAddressOf(payment.comanda_id) : undefined,
    },
    new Date(serviceTime()),
  )
}

/** Where the customer of an order asks for an invoice. */
export const invoiceAddressOf = (order: string) => `${location.origin}/factura/?id=${order}`

/** Without an answer the receipt goes without the tax agency's part: the customer is waiting. */
async function fiscalTicket(id: string | null | undefined) {
  if (!id) return null
  const { data, error } = await backendClient.from('tickets_fiscales').select().eq('id', id).maybeSingle()
  if (error) console.error('[PRINT] No se ha podido leer el ticket fiscal:', error.message)
  return data
}

// ---------------------------------------------------------------- on paper

/** On the receipt printer; a person decides what happens when it does not print. Without one, by the browser. */
export async function printForCustomer(
  name: string,
  write: () => Promise<Part[]>,
  findPrinter = receiptPrinter,
): Promise<void> {
  const { address, copies } = findPrinter()
  if (!address) {
    const paper = openPaper()
    if (paper) await printOnPaper(paper, name, await write())
    return
  }
  const ticket = await write()
  const result = await print(address, copies === 2 ? [...ticket, ...ticket] : ticket)
  if (result.outcome === 'printed') return
  // its address may have been changed in the back office
  const known = _syncTerminalToBackend()
  const title = result.outcome === 'doubt' ? '¿Ha salido el ticket?' : 'El ticket no ha salido'
  await askWhatNow(title, problemOf(address, result), {
    retry: () => known.then(() => printForCustomer(name, write, findPrinter)),
    byBrowser: () => {
      const paper = openPaper()
      return paper && printOnPaper(paper, name, ticket)
    },
  })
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
