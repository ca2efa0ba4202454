/** Tells staff that those who run the service have closed their restaurant. */
import { html } from 'lit-html'
import { backendClient } from './backend/index.ts'
import { openDialog } from './modal.ts'

export function whomToAsk() {
  const { contact } = backendClient.settings
  return `Contacta con soporte si crees que es un error${contact ? `: ${contact}` : '.'}`
}

/** The dialog stays: nothing on the page behind it would be stored. */
export const tellClosed = () =>
  openDialog(() => ({
    title: 'Este restaurante está cerrado en Zantivo',
    size: 'small',
    body: html`<p class="wrap-anywhere">Sus mesas y pedidos ya no se pueden abrir. ${whomToAsk()}</p>`,
    actions: html`<button class="btn btn-lg btn-block" @click=${() => location.reload()}>Volver a probar</button>`,
  }))
