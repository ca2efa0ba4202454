/** Tickets through the browser's print dialog, where there is no receipt printer. */
import { render } from 'lit-html'
import type { Part } from '../../../domain/tickets/document.ts'
import { restaurant } from '../dining-room/restaurant.ts'
import { ticketOnPage } from '../ticket-on-page.ts'
import { showToast } from '../toast.ts'

/** Only a tap may open a window: it is opened before anything is waited for. */
export function openPaper() {
  const paper = open('', '_blank', 'width=400,height=720')
  if (!paper)
    showToast(
      '⚠️ Impresión bloqueada por el navegador. Activa las ventanas emergentes para imprimir tickets.',
      'warning',
      8000,
    )
  return paper
}

/** A window for a ticket that is only written once the backend has answered. */
export function reservePaper(words: string) {
  const paper = openPaper()
  if (paper) paper.document.body.textContent = words
  return paper
}

export async function printOnPaper(paper: Window, title: string, ticket: Part[]) {
  showToast(`🖨️ Generando ${title}...`, 'info')
  const lines = await ticketOnPage(ticket, restaurant.logoUrl)
  paper.document.title = title
  paper.document.body.replaceChildren()
  render(lines, paper.document.body)
  paper.focus()
  // the pictures are drawn by then
  setTimeout(() => paper.print(), 500)
}
