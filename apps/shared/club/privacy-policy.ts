/** What new members agree to: a link, where the service has a page for it. */
import { html } from 'lit-html'
import { backendClient } from '../backend/index.ts'

export function privacyPolicy() {
  const words = 'política de privacidad'
  const address = backendClient.settings.privacyUrl
  return address
    ? html`<a class="underline" href=${address} target="_blank" rel="noopener">${words}</a>`
    : words
}
