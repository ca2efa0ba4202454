/** The check of the tickets' chain: whether the series of this year still is as it was issued. */
import { html, nothing } from 'lit-html'
import type { Functions } from '../../../../domain/rows.ts'
import { momentOf } from '../../../../domain/wall-clock.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { serviceTime } from '../../../shared/clock.ts'
import { isBusy, once } from '../../../shared/kit/index.ts'
import { restaurant } from '../../restaurant.ts'
import { page } from '../../state.ts'

/**
 * Asks the database to verify one series for the current year and shows what it answers. `check`
 * keeps the answer in `outcome`, which `chainCheck` draws through `told`. As `outcome` belongs to
 * the module, it outlives the dialog, and `forgetCheck` has to clear it before the next opening.
 */
type Tickets = Functions['rpc_verificar_cadena_fiscal']['answer']

/** The result of the last check, and its series. */
let outcome: { series: string; tickets: Tickets; failure?: string } | null = null
export const forgetCheck = () => {
  outcome = null
}

/**
 * `check` is also the key under which `once` runs it, and `isBusy(check)` below asks for the same
 * one; they must stay equal for 'Verificando...' to show.
 */
const check = (series: string) =>
  once(check, async () => {
    // The year is the restaurant's: at 23:30 UTC on 31 December it is already 1 January in Madrid,
    // and the new year's series is checked.
    const today = momentOf(new Date(serviceTime()), restaurant.row?.zona_horaria)
    const { data, error } = await backendClient.rpc('rpc_verificar_cadena_fiscal', {
      p_local_id: page.adminLocalId,
      p_codigo_serie: series,
      p_ejercicio: Number(today.date.slice(0, 4)),
    })
    outcome = { series, tickets: data ?? [], failure: error?.message }
  })

/**
 * A result shows only beside the series it was made for, so typing another code hides it.
 */
export const chainCheck = (series: string) => html`
  <p class="text-sm opacity-75">
    Verifica que los hashes encadenados no se han modificado. Si alguien cambiara en la base de datos el número, la fecha,
    el NIF, la cuota o el total de un ticket, o lo borrara, aparecería aquí.
  </p>
  <button class="btn h-auto min-h-(--size) justify-self-start py-2" type="button" @click=${() => check(series)}>
    Verificar cadena de la serie actual
  </button>
  <div class="text-sm empty:hidden" role="status">
    ${isBusy(check) ? 'Verificando...' : outcome?.series === series ? told(outcome) : nothing}
  </div>`

function told({ tickets, failure }: NonNullable<typeof outcome>) {
  // Comes first because a failed call leaves `tickets` empty too, and would otherwise read as a
  // series without tickets.
  if (failure) return alarm(`Error: ${failure}`)
  if (!tickets.length) return 'Sin tickets en esta serie/ejercicio todavía.'
  const failing = tickets.filter(({ ok }) => !ok)
  if (!failing.length)
    return html`<p class="rounded-field bg-success/10 p-3">
      ✓ Cadena íntegra: ${tickets.length} tickets verificados, todos los hashes coinciden.
    </p>`
  // Counts all failures but lists five at most: 8 bad tickets of 120 give '8/120' and five lines.
  return alarm(
    html`⚠ ${failing.length}/${tickets.length} tickets fallan verificación. Posible manipulación manual en BD. Contacta con
      Zantivo.
      <ul class="mt-2 list-disc pl-5">
        ${failing.slice(0, 5).map(({ numero, motivo }) => html`<li>Nº ${numero}: ${motivo}</li>`)}
      </ul>`,
  )
}

const alarm = (words: unknown) =>
  html`<div class="rounded-field bg-error/10 p-3 wrap-break-word">${words}</div>`
