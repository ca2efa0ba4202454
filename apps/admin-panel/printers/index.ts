/**
 * The restaurant's printers: general.ts and of-stations.ts have a card for each, trial.ts tries them, certificate.ts leads
 * through a printer's certificate. terminals.ts keeps the tills, failures.ts tells what has not come out.
 */
import { html, nothing } from 'lit-html'
import { publish } from '../../shared/handlers.ts'
import { tabs } from '../../shared/kit/index.ts'
import { whenRead } from '../../shared/kit/one-row.ts'
import { stations } from '../catalogue.ts'
import { heading } from '../heading.ts'
import { loadRestaurant, restaurant } from '../restaurant.ts'
import type { View } from '../view.ts'
import { closeSafariAuthModal, copySafariAuthUrl, openSafariPrinterAuth } from './certificate.ts'
import { saveTicketDesign, ticketDesign } from './design.ts'
import { failuresLabel, failuresTab, markComandaAsPrintedManually, renderPrintFailures } from './failures.ts'
import { generalPrinter, saveGlobalPrinter, testPrinter } from './general.ts'
import { loadDishes } from './idle-stations.ts'
import {
  renderStationPrinterCard,
  saveStationName,
  saveStationPrinter,
  testStationPrinter,
} from './of-stations.ts'
import { printOptions, savePrintOptions } from './options.ts'
import {
  addTerminalManual,
  deleteTerminal,
  saveTerminalConfig,
  terminals,
  terminalsTab,
  testTerminalPrinter,
} from './terminals.ts'
import { forgetTrials } from './trial.ts'

/**
 * Opening the page drops the outcomes of earlier trials. The dishes are loaded along with the
 * stations because `isIdle` calls no station idle until stations, products and menu dishes are all
 * there.
 */
function loadPrinters(tab = '') {
  forgetTrials()
  // The failures are started without being waited for, so the returned promise says nothing about
  // them.
  if (tab === 'fallos') renderPrintFailures()
  return Promise.all([loadRestaurant(), stations.load(), terminals.load(), loadDishes()])
}

/**
 * Changes the address of the page and nothing else. The first tab has no part of its own there:
 * `impresoras` gives `printers`, while `cajas` gives `printers/cajas`.
 */
const switchPrinterTab = (tab: string) => {
  location.hash = tab === 'impresoras' ? 'printers' : `printers/${tab}`
}

publish({
  loadPrinters,
  switchPrinterTab,
  savePrintOptions,
  saveTicketDesign,
  saveGlobalPrinter,
  testPrinter,
})
publish({ saveStationName, saveStationPrinter, testStationPrinter })
publish({ openSafariPrinterAuth, copySafariAuthUrl, closeSafariAuthModal })
// `terminals.load` goes out under another name, `loadTerminales`; the rest keep their own.
publish({ loadTerminales: terminals.load, saveTerminalConfig, testTerminalPrinter })
publish({ addTerminalManual, deleteTerminal, renderPrintFailures, markComandaAsPrintedManually })

/**
 * The printers' tab has no entry here, so '' and any unknown tab fall back to `printersTab` in
 * `draw`. The failures are drawn without waiting for the restaurant's row.
 */
const panels: Record<string, () => unknown> = {
  cajas: () => whenRead(restaurant, terminalsTab),
  fallos: failuresTab,
}

export const printers: View = {
  open: loadPrinters,
  // Moving between tabs reads again just what the new tab shows, and unlike `loadPrinters` it
  // keeps the outcomes of the trials.
  turnTo: tab => {
    if (tab === 'cajas') terminals.load()
    if (tab === 'fallos') renderPrintFailures()
  },
  draw: tab => html`
    ${heading('Configuración de Impresoras', 'Configura las impresoras de tickets para barra y cocina.')}
    <div class="mb-5">
      ${tabs('printers', { '': 'Impresoras', cajas: 'Cajas', fallos: failuresLabel() }, tab)}
    </div>
    ${(panels[tab] ?? (() => whenRead(restaurant, printersTab)))()}`,
}

/**
 * The two general printers and the options need only the restaurant's row, so they are drawn even
 * when the stations are null, empty or could not be read; the note from `noStations` then stands
 * below the cards.
 */
const printersTab = () => html`
  <div class="grid gap-4">
    <div class="grid gap-4 md:grid-cols-2 2xl:grid-cols-3">
      ${generalPrinter('bar')} ${generalPrinter('kitchen')} ${stations.rows?.map(renderStationPrinterCard)}
    </div>
    ${stations.rows?.length ? nothing : noStations()}
    ${printOptions()} ${ticketDesign()}
  </div>`

/**
 * A failed read is told with its reason, so that it is not mistaken for a restaurant without
 * stations.
 */
const noStations = () => html`<p class="text-sm opacity-75" role="status">
  ${
    stations.failure
      ? `No se han podido leer las estaciones: ${stations.failure}`
      : 'Las estaciones KDS configuradas apareceran aqui automaticamente'
  }
</p>`
