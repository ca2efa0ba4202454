/** The set-up jobs of the rep: each is marked as done here, and approved by an operator. */
import { html, nothing } from 'lit-html'
import { backendClient } from '../shared/backend/index.ts'
import type { ConsoleView } from '../shared/console/index.ts'
import { type StateLook, stateBadge } from '../shared/console/state-badge.ts'
import { dayOf, euros } from '../shared/console/written.ts'
import { publish } from '../shared/handlers.ts'
import { agreesTo, busyLabel, newList, once } from '../shared/kit/index.ts'
import { tableView } from '../shared/kit/table.ts'
import { showToast } from '../shared/toast.ts'
import { rep } from './session.ts'

/**
 * One list serves the whole view: the table draws it, `waiting` counts it, and marking a job
 * reloads it.
 */
const jobs = newList({
  // The rep is looked up at each load, not once for the module; null is sent when `rep()` gives
  // nobody.
  read: () => backendClient.rpc('comercial_get_setups', { p_comercial_id: rep()?.id ?? null }),
})

export const loadSetups = () => jobs.load()

/**
 * Keyed by `estado`. A state without an entry is still drawn, under its raw name and with no badge
 * class.
 */
const states: Record<string, StateLook> = {
  pendiente: ['PENDIENTE', 'badge-warning'],
  completado_por_comercial: ['ESPERANDO APROBACIÓN', 'badge-primary'],
  aprobado: ['APROBADO ✓', 'badge-success'],
  rechazado: ['RECHAZADO', 'badge-error'],
}

/**
 * Asks first, then writes, tells the outcome and reloads. The job's id is the key both of `once`
 * and of the button's `busyLabel`, which ties "Guardando…" to this row.
 */
async function markSetupCompleted(id: string) {
  const question =
    '¿Marcar este setup como completado? El superadmin lo revisará y aprobará para que se añada a tu próxima liquidación.'
  if (!(await agreesTo(question, '✅', 'Marcar completado'))) return
  await once(id, async () => {
    const { error } = await backendClient.rpc('comercial_mark_setup_completed', {
      p_setup_id: id,
      p_comercial_id: rep()?.id ?? null,
    })
    // A refusal comes back as `error` and is not thrown here, so the reload below follows either
    // outcome.
    if (error) showToast(`Error: ${error.message}`, 'error')
    else showToast('Setup marcado como completado ✓')
    // Awaited inside `once`, so the work on this job ends only after the reload. Otherwise the
    // button could be ready again on a row that still reads "pendiente".
    await jobs.load()
  })
}

publish({ markSetupCompleted })

export const setups: ConsoleView = {
  key: 'setups',
  label: 'Mis Setups',
  short: 'Setups',
  title: 'Mis Setups',
  sign: 'handyman',
  // 0 until rows are there. With the states pendiente, aprobado, pendiente it gives 2; jobs that
  // await approval are not counted.
  waiting: () => jobs.rows?.filter(({ estado }) => estado === 'pendiente').length ?? 0,
  open: jobs.load,
  draw: () => html`
    <h2 class="text-xl font-bold">Mis Setups asignados</h2>
    <p class="mb-3 opacity-75">Marca como completado cuando termines</p>
    ${tableView(jobs, {
      columns: {
        Restaurante: { draw: ({ local_nombre }) => local_nombre || '—' },
        Asignado: { width: '7rem', kind: 'number', draw: ({ fecha_asignado }) => dayOf(fecha_asignado) },
        Pago: { width: '7rem', kind: 'amount', draw: ({ pago_comercial }) => euros(pago_comercial) },
        Estado: {
          width: '14rem',
          phone: 'wide',
          draw: ({ estado }) => stateBadge(states[estado] ?? [estado, '']),
        },
        Notas: { draw: ({ notas }) => notas || '—' },
        '': {
          width: '13rem',
          kind: 'buttons',
          draw: ({ id, estado }) =>
            estado === 'pendiente'
              ? html`<button class="btn" @click=${() => markSetupCompleted(id)}>${busyLabel(id, '✓ Marcar completado', 'Guardando…')}</button>`
              : nothing,
        },
      },
      empty: 'No tienes setups asignados',
      sign: 'handyman',
      isWide: true,
    })}`,
}
