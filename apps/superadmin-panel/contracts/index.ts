/** Which sales reps have signed their contract, and what they signed. */
import { html } from 'lit-html'
import type { Functions } from '../../../domain/rows.ts'
import { stamp } from '../../../domain/tickets/texts.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { type Contract, contractText, printContract, signer } from '../../shared/console/contract.ts'
import { figureCard } from '../../shared/console/figure-card.ts'
import type { ConsoleView } from '../../shared/console/index.ts'
import { stateBadge } from '../../shared/console/state-badge.ts'
import { accountNumber, mailAddress } from '../../shared/console/written.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { newList, openDialog, stepOutOfDialog } from '../../shared/kit/index.ts'
import { tableView } from '../../shared/kit/table.ts'

/**
 * Counts the sales reps' contracts as signed or unsigned, lists them in a table and opens one in a
 * dialog to read or print. The rows live in `contracts`, from which the figure cards, the table
 * and the menu count are taken. The button on a signed row leads to openContratoDetail, which
 * fetches the full contract into `shown`; the dialog and the print button both read it from there.
 */
type Listed = Functions['superadmin_get_contratos']['answer'][number]

const contracts = newList({
  read: async () => {
    const answer = await backendClient.rpc('superadmin_get_contratos')
    // An error answer is handed on as it is, before anything tries to map its data.
    if (answer.error) return answer
    // Each row keeps its own fields and gets an `id` copied from contrato_id.
    return { ...answer, data: answer.data.map(row => ({ ...row, id: row.contrato_id })) }
  },
})

/** Its count stands in the menu from the start. */
export const loadContratos = () => contracts.load()

/**
 * Gives 0 while the rows are unread, so the cards look at contracts.rows first and draw a dash
 * instead.
 */
const signedOnes = () => contracts.rows?.filter(({ firmado_el }) => firmado_el).length ?? 0
/**
 * Whatever is not signed is waiting: of 5 rows with 2 signed, 3 remain. Before the first load it
 * is 0 - 0.
 */
const waiting = () => (contracts.rows?.length ?? 0) - signedOnes()

export const contractsView: ConsoleView = {
  key: 'contratos',
  label: 'Contratos',
  title: 'Contratos',
  sign: 'contract',
  waiting,
  open: loadContratos,
  // A dash means not read yet, while 0 means read and none found.
  draw: () => html`
    <div class="mb-6 grid grid-cols-2 gap-4 lg:grid-cols-4">
      ${figureCard('Comerciales', contracts.rows?.length ?? '—')}
      ${figureCard('Contratos firmados', contracts.rows ? signedOnes() : '—')}
      ${figureCard('Pendientes de firma', contracts.rows ? waiting() : '—')}
    </div>
    <h2 class="mb-3 text-xl font-bold">Contratos firmados / pendientes</h2>
    ${tableView(contracts, {
      columns: {
        Comercial: { draw: ({ comercial_nombre }) => comercial_nombre || '—' },
        Email: { draw: ({ comercial_email }) => mailAddress(comercial_email) },
        Estado: {
          width: '9rem',
          phone: 'beside',
          draw: ({ firmado_el }) =>
            stateBadge(firmado_el ? ['✓ FIRMADO', 'badge-success'] : ['⏳ PENDIENTE', 'badge-warning']),
        },
        Firmado: { width: '7rem', kind: 'number', draw: ({ firmado_el }) => dayInFull(firmado_el) },
        NIF: { width: '7rem', draw: ({ nif_dni }) => nif_dni || '—' },
        IBAN: { draw: ({ iban }) => accountNumber(iban) },
        '': {
          width: '9rem',
          kind: 'buttons',
          draw: row =>
            row.firmado_el
              ? html`<button class="btn" @click=${() => openContratoDetail(row.contrato_id)}>Ver firmado</button>`
              : html`<span class="opacity-75">Esperando firma</span>`,
        },
      },
      empty: 'Aún no hay comerciales creados.',
      sign: 'contract',
      isWide: true,
    })}`,
}

/**
 * Keeps what stamp writes before its first comma; an unsigned contract gets a dash.
 */
const dayInFull = (moment: Listed['firmado_el']) => (moment ? stamp(moment).split(',')[0] : '—')

/** The open one. */
const shown = { contract: null as Contract | null, failure: '' }

async function openContratoDetail(id: string) {
  // Emptied first, or the dialog would show the previous contract until the new one arrives.
  Object.assign(shown, { contract: null, failure: '' })
  // The dialog gets a function, not finished content, so each draw looks at `shown` again: a
  // contract wins, then a failure, and with neither it is still loading.
  openDialog(close => ({
    title: shown.contract
      ? `Contrato — ${shown.contract.nombre_completo || 'Sin firmar'}`
      : 'Cargando contrato...',
    size: 'large',
    close,
    body: shown.contract ? detail(shown.contract) : shown.failure ? `Error: ${shown.failure}` : 'Cargando...',
    actions: html`
        <button class="btn btn-ghost btn-lg" @click=${() => close()}>Cerrar</button>
        <button class="btn btn-primary btn-lg" @click=${imprimirContratoSuperadmin}>📄 Imprimir / PDF</button>`,
  }))
  const { data, error } = await backendClient.rpc('superadmin_get_contrato_full', { p_contrato_id: id })
  // Both fields are set together; without an error the failure becomes '' again.
  Object.assign(shown, { contract: data, failure: error?.message ?? '' })
  // Changing `shown` draws nothing by itself, so the open dialog needs this to leave its loading
  // text.
  redraw()
}

/**
 * The signer's block, with IP and the first 32 characters of the hash, is drawn for a signed
 * contract alone.
 */
const detail = (contract: Contract) => html`
  <div class="grid gap-5">
    <p class="opacity-75">${contract.firmado_el ? `Firmado el ${stamp(contract.firmado_el)}` : 'Pendiente de firma'}</p>
    ${contractText(contract, 'h-[40dvh]')}
    ${
      contract.firmado_el
        ? signer(
            contract,
            html`<p>IP: ${contract.firma_ip || '—'}</p>
              <p>Hash: ${contract.hash_documento?.slice(0, 32)}...</p>`,
          )
        : ''
    }
  </div>`

/**
 * Takes no id: it passes on whatever `shown` holds at the click, which is null until the answer is
 * in.
 */
const imprimirContratoSuperadmin = () =>
  printContract(shown.contract, { blocked: 'El navegador bloqueó la ventana de impresión' })

publish({
  loadContratos,
  openContratoDetail,
  closeContratoDetailModal: stepOutOfDialog,
  imprimirContratoSuperadmin,
})
