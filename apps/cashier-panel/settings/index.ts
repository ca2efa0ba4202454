/** Settings of this till, and what its restaurant offers for now. */
import { html } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { device } from '../device.ts'
import { openTerminalSetupModal } from '../printing/terminal.ts'
import { openHistorialCierres } from '../register/history.ts'
import { methodsSection } from './methods-section.ts'
import { loadPausaServicios } from './pauses.ts'
import { pausesSection } from './pauses-section.ts'

export async function openSettings() {
  // The load is not awaited, so the dialog opens at once. Until the first answer is in,
  // `known.pauses` is null and the pauses section shows its placeholders; loadPausaServicios then
  // redraws. On a later opening the pauses read before stay on show until the new ones replace
  // them.
  loadPausaServicios()
  await openDialog(close => ({
    title: 'Configuración',
    size: 'large',
    close,
    body: html`<div class="grid gap-8 pb-5 md:grid-cols-2">
      <div class="grid content-start gap-8">${methodsSection()} ${terminalSection()}</div>
      ${pausesSection()}
    </div>`,
  }))
}

/**
 * A function and not a constant, so that the terminal's name is taken from `device` at each
 * drawing.
 */
const terminalSection = () => html`
  <section class="grid content-start gap-3">
    <h3 class="text-lg font-semibold">Este terminal</h3>
    <button class="btn btn-lg justify-start text-base" @click=${openTerminalSetupModal}>
      ${icon('point_of_sale')} <span class="min-w-0 truncate">${device.terminal ?? 'Sin nombre'}</span>
      <span class="ml-auto font-normal">Nombre e impresora</span>
    </button>
    <button class="btn btn-lg justify-start text-base" @click=${openHistorialCierres}>
      ${icon('history')} Historial de Cierres
    </button>
  </section>`
