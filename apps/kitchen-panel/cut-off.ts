/** A board that cannot be read looks as if there were nothing new: this says so, in the place of the strip of tables. */
import { html } from 'lit-html'
import { hourAndMinutes } from '../../domain/tickets/texts.ts'
import { serviceTime } from '../shared/clock.ts'
import { icon } from '../shared/icon.ts'
import { page } from './state.ts'

/** A few reads may fail before anybody need care. */
const patience = 10_000

export const isCutOff = () => page.start === 'running' && serviceTime() - page.readAt > patience

export const cutOffNotice = () => html`
  <p
    class="mx-4 my-1 flex h-14 items-center gap-3 rounded-box bg-error px-4 py-1 leading-tight sm:text-lg font-semibold text-error-content"
    role="alert"
  >
    ${icon('wifi_off')}
    Sin conexión desde las ${hourAndMinutes(new Date(page.readAt))}: no llegan pedidos. Lo que marques se guardará
    al volver.
  </p>`
