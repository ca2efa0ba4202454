/** Over the board: the clock, the stations and the switches. */
import { html } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { icon } from '../shared/icon.ts'
import { setStation } from './settings.ts'
import { page } from './state.ts'

export const header = () => html`
  <header class="flex items-center gap-3 px-4 py-3">
    <nav class="flex flex-1 gap-2">
      <button class="btn rounded-full ${page.selectedStations.size ? '' : 'btn-primary'}" @click=${() => setStation('TODOS')}>TODOS</button>
      ${repeat(
        page.stationList,
        station => station.id,
        station => html`<button
          class="btn rounded-full ${page.selectedStations.has(station.id) ? 'btn-primary' : ''}"
          @click=${() => setStation(station.id)}
        >${icon(station.icono)}${station.nombre}</button>`,
      )}
    </nav>
    <span id="zv-topbar-slot"></span>
  </header>`
