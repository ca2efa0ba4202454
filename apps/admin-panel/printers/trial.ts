/** Tries a printer with what stands on its card, saved or not, and says how it went. */
import { html, nothing, render } from 'lit-html'
import { ticketDocument } from '../../../domain/tickets/document.ts'
import { type Trial, trialSheet, trialTicket } from '../../../domain/tickets/trial-tickets.ts'
import { serviceTime } from '../../shared/clock.ts'
import { currency } from '../../shared/currency.ts'
import { problemOf } from '../../shared/dining-room/printers.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, type Form, once, text, toggle } from '../../shared/kit/index.ts'
import { bareAddress, isTrialPrinter, type PrintResult, printToEpson } from '../../shared/printer.ts'
import { ticketOnPage } from '../../shared/ticket-on-page.ts'
import { showToast } from '../../shared/toast.ts'
import { page } from '../state.ts'
import { openSafariPrinterAuth } from './certificate.ts'
import { designOnScreen } from './design.ts'

export interface Tried extends Trial {
  /** The card whose printer it is. */
  card: string
  /** As a person calls it. */
  name: string
  epos: boolean
  isStation?: boolean
}

interface Outcome {
  address: string
  button: string
  /** Why nothing came out. */
  reason: string
}

/** How the last trial of each card went. */
const outcomes = new Map<string, Outcome>()
export const forgetTrials = () => outcomes.clear()

const now = () => new Date(serviceTime())

export function tryPrinter(tried: Tried) {
  const address = tried.address.trim()
  if (!address) return showToast(`❌ No has seleccionado ninguna impresora para ${tried.label}.`, 'error')
  const isReached = /\.|^http/i.test(address) || isTrialPrinter(address)
  return tried.epos && isReached ? sendEposTestPrint(tried) : openTrialSheet({ ...tried, address })
}

const buttons: Record<PrintResult['outcome'], string> = {
  printed: '✅ Enviado',
  refused: '❌ Error Interno',
  failed: '❌ Falla',
  doubt: '❌ Falla',
}

export const sendEposTestPrint = ({ card, name, label, address }: Omit<Tried, 'epos'>) =>
  once(`trial ${card}`, async () => {
    const ip = bareAddress(address)
    const ticket = trialTicket({ label, address: ip }, designOnScreen(), now())
    const result = await printToEpson(ip, ticketDocument(ticket), { timeout: 8000 })
    const reason = result.outcome === 'printed' ? '' : reasonOf(ip, result)
    outcomes.set(card, { address, button: buttons[result.outcome], reason })
    // the printer took its time, and the person may be at something else by now
    const isWaitedFor = page.entry?.key === 'printers'
    const isSilent = result.outcome === 'failed' && !result.status && !result.isForbidden
    if (isWaitedFor && isSilent && !isTrialPrinter(ip)) openSafariPrinterAuth(ip, name, `${reason}.`)
  })

const reasonOf = (ip: string, result: PrintResult) =>
  result.outcome === 'failed' && result.status
    ? `En ${ip} no hay una impresora ePOS (error de red: ${result.status})`
    : problemOf(ip, result)

/** A printer that only this device knows is tried through the browser. */
async function openTrialSheet(tried: Tried) {
  const paper = open('', '_blank', 'width=450,height=600')
  if (!paper) return showToast('❌ Error: El navegador bloqueó la ventana emergente de impresión.', 'error')
  paper.document.title = `Test Impresión Zantivo - ${tried.label}`
  const sheet = await ticketOnPage(trialSheet(tried, currency(), now()), '')
  render(
    html`${sheet}
      <style>
        @media print {
          button {
            display: none;
          }
        }
      </style>
      <button style="width: 100%; margin-top: 16px; padding: 14px; font: bold 16px system-ui" @click=${() => paper.print()}>
        IMPRIMIR TICKET REAL
      </button>`,
    paper.document.body,
  )
}

// ---------------------------------------------------------------- on the card

/** How it went, as long as the card still has the address that was tried. */
const outcomeOf = ({ card, address }: Pick<Tried, 'card' | 'address'>) => {
  const outcome = outcomes.get(card)
  return outcome?.address === address ? outcome : undefined
}

export function trialButton(tried: Tried, label = 'Probar', test: (tried: Tried) => unknown = tryPrinter) {
  const words = outcomeOf(tried)?.button ?? label
  return html`<button class="btn" type="button" aria-label="${words}: ${tried.name}" @click=${() => test(tried)}>
    ${busyLabel(`trial ${tried.card}`, words, 'Probando…')}
  </button>`
}

export function trialOutcome(tried: Tried) {
  const reason = outcomeOf(tried)?.reason
  return reason
    ? html`<p class="flex gap-2 rounded-field bg-error/10 p-3 text-sm" role="alert">
        ${icon('print_error', 'text-error')}<span class="min-w-0 wrap-break-word">${reason}.</span>
      </p>`
    : nothing
}

/** Where a printer is reached and how, and what its last trial has shown. */
export const printerFields = (form: Form<{ address: string; epos: boolean }>, tried: Tried) => html`
  ${text(form, 'address', {
    label: 'IP / Identificador',
    placeholder: '192.168.1.XX',
    capitals: 'none',
    most: 100,
    atOnce: false,
  })}
  ${toggle(form, 'epos', {
    label: 'Modo ePOS Directo',
    hint:
      tried.address.trim() && !tried.epos
        ? 'Sin este modo los tickets no salen por esta impresora.'
        : undefined,
  })}
  ${authorizeButton(tried)} ${trialOutcome(tried)}`

/** The button that leads through the certificate. */
export const authorizeButton = ({ address, name }: Pick<Tried, 'address' | 'name'>) =>
  !address.trim() || isTrialPrinter(address)
    ? nothing
    : html`<button class="btn btn-ghost btn-sm min-h-11 justify-self-start" type="button" @click=${() => openSafariPrinterAuth(address, name)}>
        ${icon('verified_user')} Autorizar en Safari
      </button>`
