/** By which rules the tickets are issued. */
import { html } from 'lit-html'
import { change, type Form } from '../../../shared/kit/index.ts'
import type { Issuer } from './issuer.ts'

export const modes: Record<string, { label: string; about: string }> = {
  no_verifactu: {
    label: 'No Verifactu (recomendado para empezar)',
    about:
      'Emisión local con hash encadenado + QR. Cumple RD 1007/2023 sin envío en tiempo real a AEAT. Los registros quedan guardados e inmutables y se aportan si AEAT los requiere.',
  },
  // nothing sends tickets yet, so this one must not sound as if it did
  verifactu: {
    label: 'Verifactu (envío en tiempo real a AEAT)',
    about:
      'Todavía no disponible: requiere el certificado digital del emisor y la conexión con AEAT, que aún no se pueden configurar. Si lo eliges, los tickets se emiten igual que en «No Verifactu»: ninguno se envía a AEAT ni lleva CSV.',
  },
  desactivado: {
    label: 'Desactivado',
    about:
      'No se emiten tickets fiscales. Solo para desarrollo o locales no obligados. Los cobros llevan un número de recibo («RECIBO-…»).',
  },
}

export const modeChoice = (form: Form<Issuer>) => html`
  <div class="grid gap-2" role="radiogroup" aria-label="Modo Verifactu">
    ${Object.entries(modes).map(
      ([mode, { label, about }]) => html`<label
        class="flex cursor-pointer gap-3 rounded-field border border-base-300 p-3 has-checked:border-primary has-checked:bg-primary/10"
      >
        <input
          class="radio radio-primary mt-0.5 shrink-0"
          type="radio"
          name="issuer-modo"
          .checked=${form.values.modo === mode}
          @change=${() => change(form, 'modo', mode)}
        />
        <span class="min-w-0">
          <span class="font-medium">${label}</span>
          <span class="block text-sm opacity-75">${about}</span>
        </span>
      </label>`,
    )}
  </div>`
