/** A cook's settings on this screen: stations, text size, layout, held dishes. The device remembers all but the first. */
import { showToast } from '../shared/toast.ts'
import { letGo } from './hand.ts'
import type { Station } from './records.ts'
import { type FontSize, page } from './state.ts'

const keys = { fontSize: 'kds_font_size', layout: 'kds_layout', hideWaiting: 'kds_mostrar_espera' }

const narrow = matchMedia('(width < 768px)')

/** Takes over what the device remembers, and follows the window: on a narrow one the cards are always stacked. */
export function applyDeviceSettings() {
  page.ticketFontSize = (localStorage.getItem(keys.fontSize) ?? page.ticketFontSize) as FontSize
  const chooseLayout = () => {
    page.compactLayout = narrow.matches || localStorage.getItem(keys.layout) === 'compact'
    letGo()
  }
  narrow.addEventListener('change', chooseLayout)
  chooseLayout()
}

/** Adds a station or takes it away; "TODOS" shows the dishes of all. */
export function setStation(id: string) {
  const others = [...page.selectedStations].filter(station => station !== id)
  const isOn = page.selectedStations.has(id)
  page.selectedStations = new Set(id === 'TODOS' ? [] : isOn ? others : [...others, id])
  letGo()
}

/** A screen whose only station was deleted shows the dishes of all: an empty one would say that there is nothing to do. */
export function leaveDeletedStations(stations: Station[]) {
  const gone = page.stationList.filter(
    ({ id }) => page.selectedStations.has(id) && !stations.some(station => station.id === id),
  )
  if (!gone.length) return
  page.selectedStations = new Set([...page.selectedStations].filter(id => !gone.some(one => one.id === id)))
  const names = gone.map(({ nombre }) => `«${nombre}»`).join(', ')
  const now = page.selectedStations.size ? '' : ' Esta pantalla muestra ahora los platos de todas.'
  showToast(`Se ha eliminado la estación ${names}.${now}`, 'warning', 30_000)
  letGo()
}

export function setFontSize(size: FontSize) {
  page.ticketFontSize = size
  localStorage.setItem(keys.fontSize, size)
  letGo()
}

export function toggleLayout() {
  page.compactLayout = !page.compactLayout
  localStorage.setItem(keys.layout, page.compactLayout ? 'compact' : 'columns')
  letGo()
}

/** The device's own choice, if there is one. */
export function chosenHideWaiting() {
  const chosen = localStorage.getItem(keys.hideWaiting)
  return chosen === null ? undefined : chosen === 'true'
}

export function toggleOcultarEspera() {
  page.hideWaiting = !page.hideWaiting
  localStorage.setItem(keys.hideWaiting, String(page.hideWaiting))
  letGo()
}
