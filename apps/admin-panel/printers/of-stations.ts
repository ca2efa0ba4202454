/** The printers of the kitchen's stations, and the stations' names. */
import { html } from 'lit-html'
import type { Changes } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { submits, text } from '../../shared/kit/index.ts'
import { saveButton, savePageForm, smallForm } from '../../shared/kit/page-form.ts'
import { askForPrinter } from '../../shared/printer.ts'
import { showToast } from '../../shared/toast.ts'
import { type Station, stations } from '../catalogue.ts'
import { printerCard } from './card.ts'
import { isIdle } from './idle-stations.ts'
import { type SilentPrinter, withoutEpos } from './silent-printer.ts'
import { printerFields, type Tried, trialButton, tryPrinter } from './trial.ts'

/**
 * Name and printer are two forms under two keys, so saving one leaves what is typed in the other
 * alone.
 */
const nameForm = ({ id, nombre }: Station) => smallForm(`station-name-${id}`, { nombre })
/**
 * A station without an address starts with ePOS on, ready for its first printer; with an address
 * the stored mode counts.
 */
const printerForm = ({ id, impresora_ip, impresora_epos }: Station) =>
  smallForm(`station-${id}`, { address: impresora_ip ?? '', epos: impresora_epos || !impresora_ip })

/**
 * Gives undefined when the stations are not loaded or the station has gone; the callers then do
 * nothing.
 */
const stationWith = (id: string) => stations.rows?.find(station => station.id === id)

/** True once the change is stored; else the reason is told, after `failed`. */
async function changeStation(id: string, changes: Changes['kds_stations'], failed: string) {
  const { error } = await backendClient.from('kds_stations').update(changes).eq('id', id)
  if (error) showToast(`${failed}: ${error.message}`, 'error', 6000)
  else stations.rows = stations.rows?.map(one => (one.id === id ? { ...one, ...changes } : one)) ?? null
  // Redraws after a failure too. The answer goes back to the form, which must not count as saved
  // when the update was refused.
  redraw()
  return !error
}

export async function saveStationName(id: string) {
  const station = stationWith(id)
  if (!station) return
  const form = nameForm(station)
  const nombre = form.values.nombre.trim()
  // A blank name stops here, before anything is sent. What goes to the store is this trimmed name,
  // not the fields the form hands over.
  if (!nombre) return showToast('Escribe un nombre primero.', 'warning')
  if (await savePageForm(form, () => changeStation(id, { nombre }, 'Error al renombrar')))
    showToast(`Estación renombrada a "${nombre}" ✓`)
}

export async function saveStationPrinter(id: string) {
  const station = stationWith(id)
  if (!station) return
  const form = printerForm(station)
  const address = form.values.address.trim()
  // The three columns go together so that they cannot disagree: an address of '  ' is stored as ''
  // with `impresora_activa` false, and the mode is written even if nobody touched its switch.
  const changes = {
    impresora_ip: address,
    impresora_activa: address !== '',
    impresora_epos: form.values.epos,
  }
  // `changeStation` has already told why an update failed, so there is nothing to add here.
  if (!(await savePageForm(form, () => changeStation(id, changes, 'Error al guardar IP')))) return
  showToast(address ? `IP "${address}" guardada ✓` : 'Impresora desvinculada ✓')
  askForPrinter(address)
}

/**
 * Address and mode come from the form, so the trial uses what is on the card. The label is the
 * stored name, with a general word in place of an empty one.
 */
const triedOf = (station: Station): Tried => {
  const name = station.nombre || 'ESTACIÓN'
  return { card: station.id, label: name, name, isStation: true, ...printerForm(station).values }
}

export function testStationPrinter(id: string) {
  const station = stationWith(id)
  return station && tryPrinter(triedOf(station))
}

/**
 * The missing mode is named first, because without it the printer is silent whatever the dishes
 * do. An empty answer means no reason is known, which includes the time before the menu is loaded,
 * when `isIdle` is false.
 */
const whySilent = (station: Station) =>
  !station.impresora_epos ? withoutEpos : isIdle(station) ? 'ningún plato va a esta estación' : ''

export const silentStationPrinters = (): SilentPrinter[] =>
  (stations.rows ?? []).flatMap(station => {
    // Without an address there is no reason to give, and the station is dropped from the list: it
    // has no printer that could be silent.
    const reason = station.impresora_ip?.trim() && whySilent(station)
    const mend = () => changeStation(station.id, { impresora_epos: true }, 'Error al guardar')
    // Only the missing mode can be mended by one button. A station that gets no dishes is listed
    // without `mend`, so its row shows no button.
    return reason ? { name: station.nombre, reason, ...(reason === withoutEpos && { mend }) } : []
  })

/** Only a printer that gets its tickets is active. */
function state(station: Station) {
  const missing = whySilent(station)
  const [colour, words] = !station.impresora_ip?.trim()
    ? ['', 'Sin Impresora']
    : missing
      ? ['status-warning', `Impresora inactiva: ${missing}`]
      : ['status-success', 'Impresora Activa']
  return html`<span class="status ${colour}" aria-hidden="true"></span> ${words}`
}

/**
 * The title follows the name being typed and falls back to the stored one while the field is
 * blank.
 */
export function renderStationPrinterCard(station: Station) {
  const { id, nombre, color, icono } = station
  const name = nameForm(station)
  const form = printerForm(station)
  const tried = triedOf(station)
  return printerCard({
    title: name.values.nombre.trim() || nombre,
    sign: icono,
    colour: color,
    line: state(station),
    body: html`
      <form class="grid grid-cols-[minmax(0,1fr)_auto] items-end gap-2" novalidate @submit=${submits(() => saveStationName(id))}>
        ${text(name, 'nombre', {
          label: 'Nombre / Alias Estación',
          placeholder: 'Ej: Plancha, Fría, Cuarto frío...',
          capitals: 'words',
          most: 60,
          atOnce: false,
        })}
        ${saveButton(name, { label: 'Renombrar' })}
      </form>
      <form class="grid gap-3" novalidate @submit=${submits(() => saveStationPrinter(id))}>
        ${printerFields(form, tried)}
        <div class="flex flex-wrap gap-2">
          ${trialButton(tried)} ${saveButton(form, { label: 'Guardar IP', look: 'flex-1' })}
        </div>
      </form>`,
  })
}
