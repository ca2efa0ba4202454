/** The privacy policy that new members agree to. */
import { html } from 'lit-html'
import { backendClient } from '../backend/index.ts'

export const privacyPolicy = () =>
  html`<a class="underline" href=${backendClient.settings.privacyUrl ?? ''} target="_blank" rel="noopener">política de privacidad</a>`
