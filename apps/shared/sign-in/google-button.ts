/** The way in with a Google account, as Google wants it to look. */
import { html } from 'lit-html'

/**
 * `type="button"` keeps a press from submitting a form around it; what happens next is up to
 * `press`. `googleSign` stands below, which works because it is read when the button is drawn,
 * after the module has run.
 */
export const googleButton = (press: () => unknown) => html`
  <button class="btn btn-lg btn-block border-base-300 bg-base-100" type="button" @click=${press}>
    ${googleSign} Continuar con Google
  </button>`

/**
 * Hidden from screen readers, as the button's words already name Google.
 */
const googleSign = html`<svg class="size-5" viewBox="0 0 24 24" aria-hidden="true">
  <path fill="#4285F4" d="M22.6 12.2c0-.8-.1-1.5-.2-2.2H12v4.300h6a5.1 5.1 0 0 1-2.2 3.300v2.800h3.600c2.1-1.9 3.2-4.8 3.2-8.200z" />
  <path fill="#34A853" d="M12 23c3 0 5.5-1 7.3-2.600l-3.6-2.800c-1 .7-2.2 1.1-3.7 1.1-2.9 0-5.3-1.9-6.2-4.500H2.100v2.800A11 11 0 0 0 12 23z" />
  <path fill="#FBBC05" d="M5.8 14.200a6.6 6.6 0 0 1 0-4.300V7H2.100a11 11 0 0 0 0 10z" />
  <path fill="#EA4335" d="M12 5.400c1.6 0 3.1.6 4.2 1.600l3.2-3.100A11 11 0 0 0 2.1 7l3.7 2.900C6.7 7.3 9.1 5.4 12 5.400z" />
</svg>`
