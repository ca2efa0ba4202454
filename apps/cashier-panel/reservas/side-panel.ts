/** Beside the bookings: the calendar, who waits for a table, lunch and dinner. A phone opens it over the page. */
import { html, nothing } from 'lit-html'
import type { Service } from '../../../domain/booking-day.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { calendar } from './calendar.ts'
import { page, turnService } from './state.ts'
import { waiting, waitingList } from './waiting-list.ts'

/** A finger that leaves the screen has not gone elsewhere. The waiting list stays in sight. */
const fold =
  (isFolded: boolean) =>
  ({ pointerType }: PointerEvent) => {
    if (pointerType !== 'mouse' || page.showsWaiting || page.isFolded === isFolded) return
    page.isFolded = isFolded
    redraw()
  }

export const sidePanel = () => html`
  <aside
    class="shrink-0 overflow-x-hidden overflow-y-auto border-r border-base-300 bg-base-100 transition-[width] max-lg:hidden ${page.isFolded ? 'w-16' : 'w-83'}"
    @pointerenter=${fold(false)}
    @pointerleave=${fold(true)}
  >${page.isFolded ? folded() : html`<div class="grid w-83 gap-6 p-3">${content()}</div>`}</aside>`

const folded = () => html`<div class="grid justify-items-center gap-4 py-5">
  ${icon('calendar_month', 'text-2xl')}
  ${waiting().length ? html`<span class="badge badge-accent money">${waiting().length}</span>` : nothing}
</div>`

/** `chosen` is for a phone, which has the waiting list only here. */
const content = (chosen?: () => void) => html`
  ${calendar(chosen)} ${page.showsWaiting || chosen ? waitingList() : nothing}
  <section class="grid gap-2">
    <h2 class="font-bold">Filtros de Servicio</h2>
    <div class="grid grid-cols-2 gap-2">
      ${serviceSwitch('almuerzo', 'Almuerzo', 'light_mode')} ${serviceSwitch('cena', 'Cena', 'dark_mode')}
    </div>
  </section>`

const serviceSwitch = (service: Service, words: string, sign: string) => html`
  <button
    class="btn btn-lg px-2 text-base ${page.services[service] ? 'btn-primary btn-soft' : 'opacity-70'}"
    aria-pressed=${page.services[service]}
    @click=${() => {
      turnService(service)
      redraw()
    }}
  >${icon(sign)} ${words}</button>`

export const openSidePanel = () =>
  openDialog(close => ({
    title: 'Calendario',
    close,
    body: html`<div class="grid gap-6 pb-5">${content(close)}</div>`,
  }))
