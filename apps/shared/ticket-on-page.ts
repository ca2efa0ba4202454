/** Draws a ticket on a page as it comes out of a receipt printer: 80 mm wide, with 42 columns of letters. */
import { html } from 'lit-html'
import type { Part } from '../../domain/tickets/document.ts'

/** Its styles stand in the markup: it is also drawn in windows that have none. */
export const ticketOnPage = async (ticket: Part[], logoUrl: string) => html`
  <div style="width: 42ch; margin: 0 auto; font: 12px/1.35 ui-monospace, Menlo, Consolas, monospace; white-space: pre-wrap; overflow-wrap: anywhere">${await Promise.all(ticket.map(part => draw(part, logoUrl)))}</div>`

async function draw(part: Part, logoUrl: string) {
  if ('text' in part) {
    const { align = 'left', font, width = 1, em, reverse } = part.style
    const size = font === 'b' ? 9 : 12 * width
    // a letter is a little wider here and there: what fits on the paper is never broken
    const fits = part.text.split('\n').every(text => text.length * size <= 42 * 12)
    const colours = reverse ? 'background: black; color: white; print-color-adjust: exact' : ''
    return html`<div style="text-align: ${align}; font-size: ${size}px; font-weight: ${em ? 'bold' : 'normal'}; white-space: ${fits ? 'pre' : 'pre-wrap'}"><span style=${colours}>${part.text}</span></div>`
  }
  if (part.picture)
    return html`<img alt="" src=${logoUrl} style="display: block; margin: 0 auto; max-width: 110px" />`
  if (part.qr) {
    const { encodeQR } = await import('qr')
    return html`<img alt=${part.qr} src=${encodeQR(part.qr, 'data-url', { border: 1, scale: 4 })} style="display: block; margin: 0 auto; width: 130px" />`
  }
  return part.lines ? html`<br />` : ''
}
