/** The rep's contract: read, signed here once, and printed. */
import { html, nothing } from 'lit-html'
import { stamp } from '../../../domain/tickets/texts.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { type Contract, contractText, printContract, signer } from '../../shared/console/contract.ts'
import { type ConsoleView, isShown, showView } from '../../shared/console/index.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { busyLabel, newForm, once, text } from '../../shared/kit/index.ts'
import { notRead } from '../../shared/kit/notice.ts'
import { showToast } from '../../shared/toast.ts'
import { drawnSignature, isSigned, limpiarFirma, signatureField } from './pad.ts'

/**
 * What banner, the mark in the menu and the view all draw from. A null contract means that none
 * has been read yet, or that reading failed; failure tells the two apart.
 */
const page = { contract: null as Contract | null, failure: '' }
const form = newForm('contrato', { nombre: '', nif: '', telefono: '', direccion: '', iban: '' })

/**
 * An unread contract does not count as pending, so neither the banner nor the '!' appears before
 * the backend has answered.
 */
const isPending = () => page.contract !== null && !page.contract.firmado_el

/**
 * Runs when the view opens, when the rep tries again after a failure, and when signing fails
 * because the contract has changed.
 */
export async function readContract() {
  const { data, error } = await backendClient.rpc('comercial_get_my_contrato')
  // A failed read leaves the contract of an earlier one in place, so the rep can go on reading it
  // under the notice.
  if (data) page.contract = data
  // Emptied by a good read, so the notice of an earlier failure goes away.
  page.failure = error?.message ?? ''
  redraw()
}

/** Over every other view until it is signed. */
export const banner = () =>
  isPending() && !isShown('contrato')
    ? html`<button
        class="card mb-4 w-full bg-warning/20 px-5 py-3 text-left font-medium"
        @click=${() => showView('contrato')}
      >⚠️ Tienes un contrato pendiente de firmar — Pulsa aquí para firmarlo</button>`
    : nothing

export const contractView: ConsoleView = {
  key: 'contrato',
  label: 'Mi Contrato',
  short: 'Contrato',
  title: 'Mi Contrato',
  sign: 'contract',
  waiting: () => (isPending() ? '!' : ''),
  open: readContract,
  // There are four cases: a contract with a date of signing is shown as signed, one without it can
  // be signed, no contract after a failure leaves just the notice, and no contract without a
  // failure means that it is still loading.
  draw: () => {
    const { contract, failure } = page
    return html`
      ${notRead('No se ha podido leer el contrato.', failure, readContract, { isThere: contract !== null })}
      ${
        contract
          ? contract.firmado_el
            ? signed(contract, contract.firmado_el)
            : pending(contract)
          : failure
            ? nothing
            : html`<p>Cargando contrato...</p>`
      }`
  },
}

/**
 * The date comes as an argument of its own because the check in draw has proved it to be there,
 * while in Contract it may be missing.
 */
const signed = (contract: Contract, signedOn: string) => html`
  <section class="card gap-5 bg-base-100 p-5">
    <div class="flex flex-wrap items-center justify-between gap-3">
      <div>
        <h2 class="text-xl font-bold">Contrato firmado</h2>
        <p class="opacity-75">Firmado el ${stamp(signedOn)}</p>
      </div>
      <button class="btn" @click=${imprimirContrato}>📄 Imprimir / PDF</button>
    </div>
    ${contractText(contract, 'h-[50dvh]')} ${signer(contract)}
  </section>`

/**
 * The fields write into form, and firmarContrato reads them from there when the button is pressed.
 * The uppercase class changes only how NIF and IBAN look; the real capitals are made on sending.
 * The button's key 'sign' must stay the same as the one given to once.
 */
const pending = (contract: Contract) => html`
  <div class="grid gap-5">
    <div class="card bg-warning/15 px-5 py-4">
      <h2 class="font-bold">Contrato pendiente de firma</h2>
      <p>Lee el contrato, completa los datos al final y firma para activar el cobro de tus comisiones.</p>
    </div>
    <section class="card gap-3 bg-base-100 p-5">
      <h2 class="text-xl font-bold">Contrato</h2>
      ${contractText(contract, 'h-[50dvh]')}
    </section>
    <section class="card gap-4 bg-base-100 p-5">
      <h2 class="text-xl font-bold">Tus datos para el contrato</h2>
      <div class="grid gap-4 sm:grid-cols-2">
        ${text(form, 'nombre', { label: 'Nombre completo *', placeholder: 'Como aparece en tu DNI', capitals: 'words', atOnce: false })}
        <div class="contents [&_input]:uppercase">${text(form, 'nif', { label: 'NIF / DNI *', capitals: 'characters' })}</div>
        ${text(form, 'telefono', { label: 'Teléfono', type: 'tel' })}
        ${text(form, 'direccion', {
          label: 'Dirección fiscal',
          placeholder: 'Calle, número, piso, código postal, ciudad',
        })}
        <div class="contents [&_input]:uppercase">${text(form, 'iban', { label: 'IBAN para cobros', capitals: 'characters' })}</div>
      </div>
    </section>
    <section class="card gap-3 bg-base-100 p-5">
      <div class="flex items-center justify-between gap-3">
        <h2 class="text-xl font-bold">Firma manuscrita</h2>
        <button class="btn btn-ghost" @click=${limpiarFirma}>Limpiar</button>
      </div>
      <p>Dibuja tu firma aquí abajo (con el dedo en móvil/iPad o el ratón en PC):</p>
      ${signatureField()}
    </section>
    <div class="flex flex-wrap justify-end gap-3">
      <button class="btn btn-lg" @click=${imprimirContrato}>Imprimir / Guardar PDF</button>
      <button class="btn btn-primary btn-lg" @click=${firmarContrato}>${busyLabel('sign', '✓ Firmar contrato', 'Firmando...')}</button>
    </div>
  </div>`

/**
 * The checks come in the order of the page: name, NIF, drawing. The first that fails shows its
 * toast and ends the attempt, before once is called, so nothing is sent.
 */
function firmarContrato() {
  const { values } = form
  // Trimmed and put in capitals before its length is measured, so what is checked is what is sent:
  // ' 1234z ' becomes '1234Z', five characters, and passes.
  const nif = values.nif.trim().toUpperCase()
  if (values.nombre.trim().length < 3) return showToast('Introduce tu nombre completo', 'error')
  if (nif.length < 5) return showToast('Introduce tu NIF/DNI', 'error')
  if (!isSigned()) return showToast('Dibuja tu firma en el recuadro', 'error')
  return once('sign', async () => {
    // Optional fields left blank go as null. The IBAN loses the spaces inside it as well: 'es12
    // 3456' is sent as 'ES123456'. The hash is that of the contract now held in page, so the
    // signature goes out with the text the rep had on screen.
    const { data, error } = await backendClient.rpc('comercial_sign_contrato', {
      p_firma_b64: drawnSignature(),
      p_nombre: values.nombre.trim(),
      p_nif: nif,
      p_direccion: values.direccion.trim() || null,
      p_iban: values.iban.replace(/\s/g, '').toUpperCase() || null,
      p_telefono: values.telefono.trim() || null,
      p_user_agent: navigator.userAgent,
      p_hash_documento: page.contract?.hash_documento ?? null,
    })
    // The form and the drawing are left as they are, so the rep can try again without filling them
    // in anew. If the contract has changed, it is read again first: the rep sees the new text, and
    // the next attempt carries its hash.
    if (error) {
      showToast(`Error al firmar: ${error.message}`, 'error')
      if (error.details === 'contract_changed') await readContract()
      return
    }
    // The answer takes the place of the contract held so far. With its date of signing, the view
    // turns to the signed contract, and the banner and the '!' go, without another read.
    page.contract = data
    // The button is at the foot of a long page, while the signed contract has its heading at the
    // top.
    scrollTo(0, 0)
    showToast('✓ Contrato firmado correctamente')
  })
}

/**
 * Serves both the signed and the pending view, hence the words for a contract that is not signed
 * yet.
 */
const imprimirContrato = () =>
  printContract(page.contract, {
    blocked: 'Tu navegador bloqueó la ventana de impresión',
    unsigned: 'Este contrato aún no ha sido firmado por el Comercial.',
  })

publish({ limpiarFirma, firmarContrato, imprimirContrato })
