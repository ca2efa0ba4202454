/** A restaurant's master PIN: made at random, and shown to its owner. */
import { html } from 'lit-html'
import { icon } from './icon.ts'

/**
 * The remainder lies between 0 and 9999, and the padding keeps four digits: 42 becomes "0042".
 * Hence a string, as a number would lose the zeros.
 */
export const newPin = () => String(crypto.getRandomValues(new Uint32Array(1))[0] % 10_000).padStart(4, '0')

/**
 * Only draws: `isMailed` has to tell what has really happened, since without it the owner is urged
 * to write the PIN down now.
 */
export const masterPin = (digits: string, isMailed: boolean) => html`
  <p class="text-sm">Este es tu PIN maestro. Con él entras como encargado en los dispositivos del restaurante.</p>
  <p class="money rounded-box bg-base-200 px-8 py-4 text-5xl tracking-[.3em] indent-[.3em]">${digits}</p>
  <p class="flex items-center gap-2 text-left text-sm">
    ${
      isMailed
        ? html`${icon('mail', 'text-success')}<span>Te lo hemos enviado también a tu correo.</span>`
        : html`${icon('edit_note', 'text-warning')}
            <span>Anótalo ahora: no te lo hemos enviado por correo y no se vuelve a mostrar.</span>`
    }
  </p>`
