/** Tickets through the browser's print dialog, where there is no receipt printer. */
import { html, render } from 'lit-html'
import type { Part } from '../../../domain/tickets/document.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { mostrarNotificacion } from '../notice.ts'

/** Only a tap may open a window: it is opened before anything is waited for. */
export function openPaper() {
  // The window starts empty and `printOnPaper` fills it later. A blocked one is null, which the
  // caller gets back after the notice.
  const paper = open('', '_blank', 'width=400,height=720')
  if (!paper)
    mostrarNotificacion(
      '⚠️ Impresión bloqueada por el navegador. Activa las ventanas emergentes para imprimir tickets.',
      'warning',
      8000,
    )
  return paper
}

export async function printOnPaper(paper: Window, title: string, ticket: Part[]) {
  mostrarNotificacion(`🖨️ Generando ${title}...`)
  // The parts are drawn at the same time but keep the ticket's order. If one fails, this throws
  // before anything is written into the window.
  const lines = await Promise.all(ticket.map(draw))
  paper.document.title = title
  render(
    html`<div style="width: 42ch; margin: 0 auto; font: 12px/1.35 ui-monospace, Menlo, Consolas, monospace; white-space: pre-wrap; overflow-wrap: anywhere">${lines}</div>`,
    paper.document.body,
  )
  paper.focus()
  // the pictures are drawn by then
  setTimeout(() => paper.print(), 500)
}

async function draw(part: Part) {
  if ('text' in part) {
    const { align = 'left', font, width = 1, em, reverse } = part.style
    // Font b is 9px whatever the width; otherwise a width of 2 gives 24px.
    const size = font === 'b' ? 9 : 12 * width
    // Browsers may leave out backgrounds in print, and white text would then vanish on white
    // paper; `exact` asks them to keep the black.
    const colours = reverse ? 'background: black; color: white; print-color-adjust: exact' : ''
    return html`<div style="text-align: ${align}; font-size: ${size}px; font-weight: ${em ? 'bold' : 'normal'}"><span style=${colours}>${part.text}</span></div>`
  }
  if (part.picture)
    return html`<img alt="" src=${restaurant.logoUrl} style="display: block; margin: 0 auto; max-width: 110px" />`
  // The QR library is loaded only when a ticket has a code to draw. The picture comes as a data
  // URL, so the new window fetches nothing for it.
  if (part.qr) {
    const { toDataURL } = await import('qrcode')
    return html`<img alt=${part.qr} src=${await toDataURL(part.qr, { margin: 1 })} style="display: block; margin: 0 auto; width: 130px" />`
  }
  // What is left is a feed: one break for any number of lines above 0, and nothing for 0.
  return part.lines ? html`<br />` : ''
}
