/** Issues the invoice, and gives it to the guest as a PDF and by mail. */
import { taxIdIn } from '../../domain/countries.ts'
import type { Invoice } from '../../domain/invoices/invoice.ts'
import { invoke } from '../shared/backend/functions.ts'
import { callFunction } from '../shared/backend/rows.ts'
import { asStranger } from '../shared/backend/stranger.ts'
import { country } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { downloadInvoice } from '../shared/invoice.ts'
import { page } from './state.ts'

/** Nothing on an invoice can be changed: so its data are shown first. After a lost answer the same data bring the same invoice. */
export async function generarFactura() {
  if (page.isIssuing) return
  const { nif, name, address, email } = page.customer
  page.error =
    nif.trim() && name.trim() ? '' : `${taxIdIn(country(), 'CIF/NIF')} y Razon Social son obligatorios`
  if (page.error || !page.isReviewing) {
    page.isReviewing = !page.error
    return redraw()
  }
  page.isIssuing = true
  redraw()
  const { data, error } = await callFunction(asStranger, 'crear_factura_cliente', {
    p_comanda_id: page.id,
    p_cliente_nif: nif.trim(),
    p_cliente_nombre: name.trim(),
    p_cliente_direccion: address.trim(),
    p_cliente_email: email.trim(),
  })
  if (error) {
    page.error = error.message
    // what is refused can only be mended in the form
    page.isReviewing = error.inDoubt === true
  } else {
    page.invoice = data
    await Promise.all([givePdf(), sendByMail(data)])
  }
  page.isIssuing = false
  redraw()
}

export async function givePdf() {
  if (!page.invoice) return
  try {
    await downloadInvoice(page.invoice)
    page.pdf = 'given'
  } catch (error) {
    console.error('El PDF no se ha podido hacer:', error)
    page.pdf = 'missing'
  }
  redraw()
}

async function sendByMail({ id, cliente_email }: Invoice) {
  if (!cliente_email) return
  const { data } = await invoke(asStranger, 'send-invoice', { id })
  page.isMailed = data?.enviado === true
  redraw()
}
