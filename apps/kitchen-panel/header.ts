/** Over the board: the clock, the stations, and the switches of this screen. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { toggleFullScreen } from '../shared/full-screen.ts'
import { icon } from '../shared/icon.ts'
import { isHeard } from '../shared/tones.ts'
import { clock } from './clock.ts'
import { showHistory } from './history.ts'
import { moduleButton } from './kitchen-module.ts'
import { setFontSize, setStation, toggleOcultarEspera } from './settings.ts'
import { toggleSound } from './sounds.ts'
import { type FontSize, page } from './state.ts'

/**
 * The class that setFontSize receives, and the letter on its button. The pressed button is found
 * by comparing the class with page.ticketFontSize, so the two must be written exactly alike.
 */
const fontSizes: [FontSize, string][] = [
  ['text-base', 'S'],
  ['text-lg', 'M'],
  ['text-2xl', 'L'],
]

export const header = () => html`
  <header class="flex items-center justify-end gap-x-2 py-1 pr-2 pl-4 max-md:flex-wrap [&_.btn]:h-14">
    <div class="mr-auto max-[360px]:hidden md:mr-2">
      <time class="money block h-8 w-28 text-2xl/8 contain-strict">${clock()}</time>
    </div>
    <nav
      id="station-tabs-container"
      class="flex min-w-0 flex-1 gap-2 overflow-x-auto [scrollbar-width:none] max-md:order-last max-md:basis-full"
      aria-label="Estaciones"
    >
      ${stationTab('TODOS', 'TODOS', page.selectedStations.size === 0)}
      ${repeat(
        page.stationList,
        station => station.id,
        ({ id, nombre, icono, color }) =>
          stationTab(
            id,
            html`<span style="color:${page.selectedStations.has(id) ? '' : color}">${icon(icono)}</span>${nombre}`,
            page.selectedStations.has(id),
          ),
      )}
    </nav>
    <div class="join hidden md:flex [&_.btn]:w-11" role="group" aria-label="Tamaño del texto">
      ${fontSizes.map(
        ([size, label]) => html`<button
          class="btn btn-square join-item ${page.ticketFontSize === size ? 'btn-primary' : 'bg-base-100'}"
          aria-pressed=${page.ticketFontSize === size}
          @click=${() => setFontSize(size)}
        >${label}</button>`,
      )}
    </div>
    ${tool({ sign: 'history', title: 'Historial', tap: showHistory, isNamed: true })}
    ${page.start === 'running' && page.soundEnabled && !isHeard() ? quietBell : bell()}
    ${tool({
      sign: page.hideWaiting ? 'visibility_off' : 'visibility',
      title: 'Ocultar/Mostrar platos "Para más tarde"',
      tap: toggleOcultarEspera,
      isOn: page.hideWaiting,
      look: `max-md:hidden ${page.hideWaiting ? 'btn-active text-warning' : ''}`,
    })}
    ${tool({ sign: 'fullscreen', title: 'Pantalla Completa', tap: toggleFullScreen, look: 'max-md:hidden' })}
    ${moduleButton()}
    <span id="zv-topbar-slot"></span>
  </header>`

/**
 * The icon shows how things are, the title what a tap will do: with sound on, it reads Silenciar
 * sonido. As the title itself changes, no isOn is given, and the button carries no aria-pressed.
 */
const bell = () =>
  tool({
    sign: page.soundEnabled ? 'notifications_active' : 'notifications_off',
    title: page.soundEnabled ? 'Silenciar sonido' : 'Activar sonido',
    tap: toggleSound,
    look: page.soundEnabled ? 'text-primary' : 'opacity-60',
  })

/** Any touch on the page will do. */
const quietBell = html`<button class="btn btn-warning">
  ${icon('notifications_off')} Toca para que suene
</button>`

const stationTab = (id: string, label: unknown, isOn: boolean) => html`
  <button
    class="btn shrink-0 rounded-full ${isOn ? 'btn-primary' : 'bg-base-100'}"
    aria-pressed=${isOn}
    @click=${() => setStation(id)}
  >${label}</button>`

interface Tool {
  sign: string
  /**
   * Serves as the tooltip and the spoken label, and with isNamed also as visible text, so a button
   * with only an icon still has a name.
   */
  title: string
  /**
   * Bound straight to the click, so it is called with the event although its type does not say so.
   * A function with an optional first parameter would receive it there.
   */
  tap: () => unknown
  /** For switches. */
  isOn?: boolean
  /** A wide screen has room for its title. */
  isNamed?: boolean
  look?: string
}

/**
 * isOn has three cases: true and false are written into aria-pressed, while undefined leaves the
 * attribute out, so that a plain button is not announced as a switch. With || instead of ??, a
 * switch that is off would lose its attribute too.
 */
const tool = ({ sign, title, tap, isOn, isNamed, look = '' }: Tool) => html`
  <button
    class="btn btn-ghost btn-square ${isNamed ? '2xl:w-auto 2xl:px-3' : ''} ${look}"
    title=${title}
    aria-label=${title}
    aria-pressed=${isOn ?? nothing}
    @click=${tap}
  >${icon(sign)} ${isNamed ? html`<span class="max-2xl:hidden">${title}</span>` : nothing}</button>`
