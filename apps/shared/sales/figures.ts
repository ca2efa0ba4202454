/** The ranges of time for which the sales are summed up, and what is said when the figures cannot be read. */
import { html, nothing } from 'lit-html'
import type { Functions } from '../../../domain/rows.ts'
import { hourAndMinutes } from '../../../domain/tickets/texts.ts'
import { busyLabel, once } from '../kit/index.ts'

/** A row of what a function of the database answers. */
export type Figures<Name extends keyof Functions> = Functions[Name]['answer'] extends (infer Row)[]
  ? Row
  : never

/** By their part of the address: "week" are the 7 days before today and today, "month" the 30 days. */
export const ranges: Record<string, string> = { '': 'Hoy', week: 'Semana', month: 'Mes' }

/** As the database calls it. An address may be typed by hand. */
export const rangeOf = (tab: string) => (tab && tab in ranges ? tab : 'today')

interface NotRead {
  failure: string
  /** Of which range the figures are that are still shown, and when they were read. Empty while there are none. */
  range: string
  readAt?: number
  retry: () => Promise<unknown>
}

export const notRead = ({ failure, range, readAt, retry }: NotRead) => html`
  <div class="alert mb-4 bg-base-100" role="alert">
    <span class="min-w-0 wrap-break-word">
      No se han podido leer las cifras: ${failure}
      ${range ? html`<b class="block">Se muestran las de «${ranges[range] ?? 'Hoy'}»${readAt ? `, ${hourAndMinutes(new Date(readAt))}` : ''}.</b>` : nothing}
    </span>
    <button class="btn btn-sm" @click=${() => once('retry', retry)}>
      ${busyLabel('retry', '🔄 Reintentar', 'Reintentando…')}
    </button>
  </div>`
