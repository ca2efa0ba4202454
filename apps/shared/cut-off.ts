/** A page that cannot read any more looks as if nothing were new: this says so, and since when. */
import { html } from 'lit-html'
import { hourAndMinutes } from '../../domain/tickets/texts.ts'
import { serviceTime } from './clock.ts'
import { icon } from './icon.ts'

/** A few reads may fail before anybody need care. */
export const patience = 10_000

/** Whether it is time to speak of a line that has been silent since then. */
export const isCutOff = (since: number) => serviceTime() - since > patience

/** Without a time nothing could be read since the page was opened. */
export const cutOffNotice = (readAt: number, consequences: string) => html`
  <p
    class="mx-4 my-1 flex min-h-14 items-center gap-3 rounded-box bg-error px-4 py-1 text-sm leading-tight font-semibold sm:text-lg text-error-content"
    role="alert"
  >
    ${icon('wifi_off')} Sin conexión${readAt ? ` desde las ${hourAndMinutes(new Date(readAt))}` : ''}: ${consequences}
  </p>`
