/** Asks how many sit at a table. */

import { html } from 'lit-html'
import { clearPax, dinersPad, setPax, typedPax } from '../../shared/dining-room/diners-pad.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'

interface Question {
  titulo?: string
  salon?: string
  label?: string
  initial?: number
}

/** Null when the question was left. */
export async function _cashierAskPax({ titulo = 'Mesa --', salon, label = 'ABRIR MESA', initial }: Question) {
  if (initial) setPax(initial)
  else clearPax()
  const diners = await openDialog<number>(close => ({
    title: [titulo, salon].filter(Boolean).join(' · '),
    size: 'small',
    close,
    body: html`<div class="grid gap-3">${dinersPad()}</div>`,
    actions: html`<button
      class="btn btn-primary btn-xl btn-block"
      @click=${() => {
        const typed = typedPax()
        if (typed >= 1) close(typed)
        else mostrarNotificacion('Introduce un número entre 1 y 99', 'warning', 2500)
      }}
    >${label}</button>`,
  }))
  return diners ?? null
}
