/** Shows new owners what setting up a restaurant looks like. Nothing is stored and nothing is sent: a reload starts anew. */
import '../shared/no-tap-zoom.ts'
import { html, nothing } from 'lit-html'
import { startDrawing } from '../shared/draw.ts'
import { office } from './office.ts'
import { pinScreen } from './pin.ts'
import { page } from './state.ts'
import { tour } from './tour.ts'

startDrawing(
  () => html`
    <div class="flex min-h-dvh flex-col" ?inert=${page.step !== null}>
      <p class="bg-warning px-4 py-2 text-center text-sm font-semibold text-warning-content">
        MODO DEMO — los cambios no se guardan en la BD. Recarga para empezar de cero.
      </p>
      ${page.isOpen ? office() : pinScreen()}
    </div>
    ${page.step === null ? nothing : tour(page.step)}
    <p class="pointer-events-none fixed inset-x-4 bottom-6 z-50 flex justify-center" role="status">
      ${page.toast && html`<span class="rounded-box bg-neutral px-5 py-3 text-neutral-content shadow-xl">${page.toast}</span>`}
    </p>`,
)
