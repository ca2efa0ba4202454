/** The way back to ticket and invoice, for who has paid something and still sits there. */
import { html, nothing } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { openScreen } from '../open-screen.ts'
import { me, page } from '../state.ts'
import { showPaid } from './farewell.ts'

export const ownTickets = () =>
  me()?.ha_pagado
    ? html`<button class="btn btn-ghost btn-lg w-full text-base" type="button" @click=${() => openScreen('tickets', show)}>
        ${icon('receipt_long')}Mis tickets y facturas
      </button>`
    : nothing

async function show() {
  if (!(await showPaid(page.now.sesion?.id as string, true))) throw new Error('No answer')
}
