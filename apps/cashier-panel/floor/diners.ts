/** Asks how many sit at a table. */
import { html } from 'lit-html'
import { tableLabel } from '../../../domain/tables.ts'
import { clearPax, dinersPad, proposePax, typedPax } from '../../shared/dining-room/diners-pad.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'

/**
 * All optional: a missing title or label gets a default, a missing room is left out of the
 * heading, and `initial` is the number the pad proposes.
 */
interface Question {
  titulo?: string
  salon?: string
  label?: string
  initial?: number
}

/** For a table, by its name and its room. */
export const askDiners = (table: Table, label: string, initial?: number) =>
  _cashierAskPax({
    titulo: `Mesa ${tableLabel(table)}`,
    salon: restaurant.rooms.find(({ id }) => id === table.salon_id)?.nombre,
    label,
    initial,
  })

/** Null when the question was left. */
export async function _cashierAskPax({ titulo = 'Mesa --', salon, label = 'ABRIR MESA', initial }: Question) {
  // The number lives in the pad's module and not in this dialog, so it has to be set before
  // opening. An `initial` of 0 clears the pad just as a missing one does.
  if (initial) proposePax(initial)
  else clearPax()
  // Closes with a number only from 1 up; below that a notice appears and the question stays.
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
  // Turns the undefined of a dialog closed without a number into null.
  return diners ?? null
}
