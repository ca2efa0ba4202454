/** Asks the cashier before something happens that is no deletion. */
import { html } from 'lit-html'
import { openDialog } from '../shared/kit/index.ts'

export const ask = (title: string, words: unknown, yes: string, no = 'Cancelar') =>
  openDialog<boolean>(close => ({
    title,
    size: 'small',
    close,
    body: html`<p>${words}</p>`,
    actions: html`
      <button class="btn btn-lg" @click=${() => close()}>${no}</button>
      <button class="btn btn-primary btn-lg" @click=${() => close(true)}>${yes}</button>`,
  }))
