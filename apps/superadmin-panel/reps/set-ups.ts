/** Set-up jobs: given to a rep, approved when they are done, and then paid with the month. */
import { html, nothing } from 'lit-html'
import type { Functions } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { type StateLook, stateBadge } from '../../shared/console/state-badge.ts'
import { dayOf, euros } from '../../shared/console/written.ts'
import { publish } from '../../shared/handlers.ts'
import {
  agreesTo,
  amountIn,
  askText,
  busyLabel,
  choice,
  newForm,
  newList,
  numberField,
  once,
  submits,
} from '../../shared/kit/index.ts'
import { areRight } from '../../shared/kit/page-form.ts'
import { tableView } from '../../shared/kit/table.ts'
import { showToast } from '../../shared/toast.ts'
import { activeReps, restaurantNames } from './data.ts'

/**
 * Lists the set-up jobs page by page, with a form below to add one, and sends each decision about
 * them to the backend. No row is changed by hand: after a job is created, approved or rejected the
 * whole list is read again. The key given to once is also the one busyLabel asks about, the form
 * for a new job and the job's id for an answer, so the two must stay the same.
 */
type SetUp = Functions['superadmin_get_setups']['answer'][number]

const setUps = newList<SetUp>({ read: () => backendClient.rpc('superadmin_get_setups'), perPage: 20 })

/**
 * Reads the list and reports a failure in the console and in a toast. The failure is taken from
 * the list itself once load has ended, and is not thrown on, so whoever waits for this carries on
 * either way.
 */
export async function loadSetups() {
  await setUps.load()
  if (!setUps.failure) return
  console.error('Error loading setups:', setUps.failure)
  showToast(`Error: ${setUps.failure}`, 'error')
}

// ---------------------------------------------------------------- what can be done

const usual = { price: 250, pay: 100 }
/**
 * Amounts are kept as the text of their fields, hence 250 and 100 as strings. The same usual
 * amounts fill in for blank fields on sending.
 */
const form = newForm('setup', {
  rep: '',
  restaurant: '',
  price: `${usual.price}`,
  pay: `${usual.pay}`,
})

/**
 * Both choices and the field checks come before the request, so bad input never reaches the
 * backend. A refusal by the backend leaves the form as it was filled in.
 */
const createSetup = () =>
  once(form, async () => {
    const { rep, restaurant, price, pay } = form.values
    if (!rep || !restaurant) return showToast('Selecciona comercial y local', 'error')
    if (!areRight(form)) return
    // An amount of nothing but spaces counts as blank and becomes the usual one, 250 for the price
    // or 100 for the pay. A typed "0" is not blank, so it goes through amountIn and is not
    // replaced.
    const { error } = await backendClient.rpc('superadmin_create_setup', {
      p_comercial_id: rep,
      p_local_id: restaurant,
      p_precio_cobrado: price.trim() ? amountIn(price) : usual.price,
      p_pago_comercial: pay.trim() ? amountIn(pay) : usual.pay,
      p_notas: null,
    })
    if (error) return showToast(`Error: ${error.message}`, 'error')
    // Rep and amounts stay, so several restaurants can be given to the same rep in a row.
    form.values.restaurant = ''
    showToast('Setup asignado ✓')
    await loadSetups()
  })

/**
 * Asks first and enters once only after a yes, so the row is not busy while the question is open.
 */
async function approveSetup(id: string) {
  const question = '¿Aprobar este setup? El importe se añadirá a la liquidación del mes.'
  if (await agreesTo(question, '✅', 'Aprobar'))
    await answer(id, 'Setup aprobado ✓', () =>
      backendClient.rpc('superadmin_approve_setup', { p_setup_id: id }),
    )
}

/**
 * Tells a cancelled question from an empty answer: undefined stops here, while empty text still
 * rejects the job and is sent as null, since the reason is optional.
 */
async function rejectSetup(id: string) {
  const reason = await askText('Motivo del rechazo (opcional):')
  if (reason !== undefined)
    await answer(id, 'Setup rechazado', () =>
      backendClient.rpc('superadmin_reject_setup', { p_setup_id: id, p_motivo: reason || null }),
    )
}

/** Where a colleague was faster, the list shows what was answered. */
const answer = (id: string, done: string, send: () => PromiseLike<{ error: { message: string } | null }>) =>
  once(id, async () => {
    // The request comes in as a function, so it starts only when once runs this step and not when
    // the answer is prepared.
    const { error } = await send()
    if (error) showToast(`Error: ${error.message}`, 'error')
    else showToast(done)
    await loadSetups()
  })

publish({ loadSetups, createSetup, approveSetup, rejectSetup })

// ---------------------------------------------------------------- drawing

const states: Record<string, StateLook> = {
  pendiente: ['PENDIENTE', ''],
  completado_por_comercial: ['PENDIENTE APROBAR', 'badge-warning'],
  aprobado: ['APROBADO', 'badge-success'],
  rechazado: ['RECHAZADO', 'badge-error'],
}

/**
 * Only a job in the state completado_por_comercial can be answered. One that is still pendiente,
 * or already aprobado or rechazado, gets no buttons.
 */
const actions = ({ id, estado, comercial_nombre: rep }: SetUp) =>
  estado === 'completado_por_comercial'
    ? html`<button class="btn btn-soft btn-success" @click=${() => approveSetup(id)}>${busyLabel(id, '✓ Aprobar', '')}</button>
        <button class="btn btn-square" aria-label="Rechazar el setup de ${rep}" @click=${() => rejectSetup(id)}>✗</button>`
    : nothing

/**
 * Clears the checks before the fields below are built, so those of an earlier drawing do not pile
 * up. A state that is missing from the table of looks is shown by its raw name with a plain badge,
 * so a new one does not break the list.
 */
export function setUpCard() {
  form.checks.clear()
  return html`<section class="card gap-4 bg-base-100 py-5">
    <header class="px-5">
      <h2 class="text-lg font-bold">Setups (Puesta en marcha)</h2>
      <p class="text-sm opacity-75">${euros(usual.pay, 0)} neto por setup completado · Aprobación manual</p>
    </header>
    ${tableView(setUps, {
      columns: {
        Comercial: { draw: ({ comercial_nombre }) => comercial_nombre },
        Restaurante: { draw: ({ local_nombre }) => local_nombre || '—' },
        Asignado: { width: '6rem', draw: ({ fecha_asignado }) => dayOf(fecha_asignado) },
        Completado: { width: '6rem', draw: ({ fecha_completado }) => dayOf(fecha_completado) },
        Pago: { width: '6rem', kind: 'amount', draw: ({ pago_comercial }) => euros(pago_comercial) },
        Estado: {
          width: '11rem',
          phone: 'beside',
          draw: ({ estado }) => stateBadge(states[estado] ?? [estado, '']),
        },
        Acciones: { width: '10rem', kind: 'buttons', draw: actions },
      },
      empty: 'Sin setups asignados. Crea el primero desde abajo.',
      sign: 'handyman',
      isWide: true,
      isInCard: true,
    })}
    <form
      class="grid items-end gap-4 border-t border-base-300 px-5 pt-5 sm:grid-cols-2 xl:grid-cols-[1fr_1fr_9rem_9rem_auto]"
      novalidate
      @submit=${submits(createSetup)}
    >
      ${choice(form, 'rep', { label: 'Comercial', options: { '': 'Seleccionar...', ...activeReps() } })}
      ${choice(form, 'restaurant', { label: 'Restaurante', options: { '': 'Seleccionar...', ...restaurantNames() } })}
      ${numberField(form, 'price', { label: 'Precio (€)', atOnce: false })}
      ${numberField(form, 'pay', { label: 'Pago comercial (€)', atOnce: false })}
      <button class="btn sm:max-xl:justify-self-start">${busyLabel(form, 'Asignar setup', 'Asignando…')}</button>
    </form>
  </section>`
}
