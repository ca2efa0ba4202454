/** The fields of an account: e-mail and password, with the way out for whoever has forgotten it. */
import { html } from 'lit-html'
import { field } from '../../shared/sign-in/fields.ts'
import { openForgot } from './forgot.ts'
import { page } from './state.ts'

export const credentials = () => html`
  ${field({ name: 'email', label: 'Email', type: 'email', value: page.email, autocomplete: 'username' })}
  ${field({ name: 'password', label: 'Contraseña', type: 'password', autocomplete: 'current-password' })}
  <button class="link link-hover -my-2 self-end py-3 text-sm" type="button" @click=${openForgot}>
    ¿Olvidaste tu contraseña?
  </button>`
