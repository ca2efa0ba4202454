/** Reads what the link leads to. */
import { callFunction } from '../shared/backend/rows.ts'
import { asStranger, isBrokenLink } from '../shared/backend/stranger.ts'
import { takeCurrencyOf } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { paint } from '../shared/paint.ts'
import { page } from './state.ts'

/**
 * Clears the last error first, so it can run again for a retry. The returns in askForSale lead
 * back here, so loading ends after a reported error as it does after a sale.
 */
export async function loadSale() {
  Object.assign(page, { isLoading: true, error: '', mayRetry: false })
  redraw()
  if (page.id) await askForSale()
  else page.error = 'Enlace no valido. Escanea el QR de tu ticket.'
  page.isLoading = false
  redraw()
}

async function askForSale() {
  const { data, error } = await callFunction(asStranger, 'get_comanda_para_factura', {
    p_comanda_id: page.id,
  })
  // A broken link is no reason to try again, so it isn't treated as an error here.
  if (error && !isBrokenLink(error)) {
    page.error = `Error: ${error.message}`
    page.mayRetry = error.inDoubt === true
    return
  }
  if (!data) {
    page.error = 'Pedido no encontrado. El enlace puede haber caducado.'
    return
  }
  page.restaurant = data.local
  paint(data.local.color_primario)
  takeCurrencyOf(data.local.config_fiscal)
  // The answer has three shapes, told apart by their key: a sale still without invoice, an
  // invoice, or one that already existed.
  if ('comanda' in data) page.sold = data
  else if ('factura' in data) page.invoice = data.factura
  else page.existing = data.factura_existente
}
