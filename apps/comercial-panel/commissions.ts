/** The rep's commissions, month by month. They are paid once the contract is signed. */
import { html, nothing } from 'lit-html'
import { backendClient } from '../shared/backend/index.ts'
import { type ConsoleView, showView } from '../shared/console/index.ts'
import { dayOf, euros } from '../shared/console/written.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { newList } from '../shared/kit/index.ts'
import { tableView } from '../shared/kit/table.ts'
import { rep } from './session.ts'

const months = newList({
  read: () => backendClient.rpc('comercial_get_liquidaciones', { p_comercial_id: rep()?.id ?? null }),
})
/**
 * False until the first answer, so that nobody reads of a lock before it is known. It is kept
 * apart from the list of months, as it concerns the rep and not a single month.
 */
let isLocked = false

/**
 * Afterwards the lock depends on the first answer alone: true opens it, false locks it, and an
 * error locks it too unless its code is 'network'.
 */
async function loadCommissions() {
  // Asked together, so the wait is as long as the slower one. The result of months.load is not
  // picked up here, because the list keeps its own rows.
  const [{ data: may, error }] = await Promise.all([
    backendClient.rpc('comercial_can_cobrar_comisiones'),
    months.load(),
  ])
  // without a connection nobody knows, and who has signed must not read that it is missing
  isLocked = may !== true && error?.code !== 'network'
  // A change of isLocked draws nothing by itself, and the months may have been drawn before it was
  // known.
  redraw()
}

export const commissions: ConsoleView = {
  key: 'comisiones',
  label: 'Mis Comisiones',
  short: 'Comisiones',
  title: 'Mis Comisiones',
  sign: 'payments',
  open: loadCommissions,
  // The lock shows in three places: the notice on top, the fainter table and the Estado column.
  // There it goes before the state of the month, so even a month that is 'pagado' reads
  // 'Bloqueado'. Without the lock, whatever is not 'pagado' reads 'Pendiente'.
  draw: () => html`
    <h2 class="mb-3 text-xl font-bold">Historial de Comisiones</h2>
    ${isLocked ? locked() : nothing}
    <div class=${isLocked ? 'opacity-90' : ''}>
      ${tableView(months, {
        columns: {
          Mes: { draw: ({ mes }) => mes },
          Bonus: { width: '6rem', kind: 'amount', draw: ({ total_bonus }) => euros(total_bonus) },
          Recurrente: {
            width: '6rem',
            kind: 'amount',
            draw: ({ total_recurrente }) => euros(total_recurrente),
          },
          Total: { width: '6rem', kind: 'amount', draw: ({ total }) => euros(total) },
          Estado: {
            width: '8rem',
            phone: 'beside',
            draw: ({ estado }) => (isLocked ? '🔒 Bloqueado' : estado === 'pagado' ? 'Pagado' : 'Pendiente'),
          },
          'Fecha pago': { width: '6rem', kind: 'number', draw: ({ pagado_el }) => dayOf(pagado_el) },
        },
        empty: 'Sin liquidaciones aun',
        sign: 'payments',
      })}
    </div>`,
}

/**
 * 'contrato' is the key of contractView in contract/index.ts; if one is renamed without the other,
 * this button no longer leads there.
 */
const locked = () => html`
  <div class="card mb-4 flex-row flex-wrap items-center gap-4 bg-warning/15 px-5 py-4">
    ${icon('lock', 'text-3xl')}
    <div class="min-w-0 flex-1 basis-60">
      <h3 class="font-bold">Comisiones bloqueadas</h3>
      <p>Para cobrar tus comisiones necesitas firmar el contrato. Pulsa el botón para ir a firmarlo.</p>
    </div>
    <button class="btn btn-primary" @click=${() => showView('contrato')}>Firmar contrato →</button>
  </div>`
