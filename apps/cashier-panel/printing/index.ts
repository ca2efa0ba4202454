/** Starts what prints by itself, and what the printers need for it. */
import { afterLoading } from '../../shared/dining-room/data.ts'
import { askForPrinters } from '../../shared/dining-room/printers.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { prepareLogoRaster } from '../../shared/printing/logo.ts'
import { device } from '../device.ts'
import { mostrarNotificacion } from '../notice.ts'
import { isWarning } from '../small-screen.ts'
import { showPrintFailures } from './failures.ts'
import { _syncTerminalToBackend, followTerminal, isRegistered, openTerminalSetupModal } from './terminal.ts'
import { followUnprinted } from './unprinted.ts'

/**
 * The failures are shown from the rows that followUnprinted keeps. The first sync does not wait
 * for a loading; the one after loading is for a named till whose row is still unknown, as a till
 * without a name counts as registered. The setup dialog is for tills without a name.
 */
export function startPrinting() {
  followUnprinted()
  showPrintFailures()
  followSettings()
  _syncTerminalToBackend()
  followTerminal()
  afterLoading(() => isRegistered() || _syncTerminalToBackend())
  if (!device.terminal && !isWarning()) setTimeout(openTerminalSetupModal, 400)
}

/** The settings change by themselves; whoever stands at the till hears of it. */
function followSettings() {
  // The settings are compared as text, since a reload may bring an equal object that is not the
  // same one.
  let known = JSON.stringify(restaurant.printers)
  prepareLogoRaster(restaurant.logoUrl)
  afterLoading(() => {
    prepareLogoRaster(restaurant.logoUrl)
    const now = JSON.stringify(restaurant.printers)
    if (now !== known) {
      mostrarNotificacion('🖨️ Configuración de impresoras actualizada')
      askForPrinters()
    }
    // Without this, one change would be announced again after every later loading.
    known = now
  })
}
