/** Covers the till on a window that is too narrow for it, until somebody wants to go on all the same. */
import { html, nothing } from 'lit-html'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { addressOf } from '../shared/panels.ts'

/**
 * Kept in sessionStorage, so the choice survives a reload but ends with the browser tab.
 */
const kept = 'cashier_mobile_ok'

/**
 * Storing the choice changes nothing on the screen by itself; the redraw makes smallScreenWarning
 * answer `nothing`.
 */
function goOn() {
  sessionStorage.setItem(kept, '1')
  redraw()
}

/** Nothing else opens by itself meanwhile. */
export const isWarning = () => sessionStorage.getItem(kept) !== '1' && innerWidth < 768

/**
 * The width is left to the stylesheet here, so the cover comes and goes as the window is resized,
 * without a redraw. Its 768px must match the limit in isWarning: at 767 the cover shows and
 * isWarning is true, at 768 neither holds.
 */
export const smallScreenWarning = () =>
  sessionStorage.getItem(kept) === '1'
    ? nothing
    : html`<section class="fixed inset-0 z-40 grid overflow-y-auto bg-base-100 p-6 text-center min-[768px]:hidden">
        <div class="m-auto flex w-full max-w-md flex-col items-center gap-4">
        ${icon('point_of_sale', 'text-5xl text-primary')}
        <h1 class="text-2xl font-bold">Panel de Caja</h1>
        <p class="font-semibold" data-brand-name>Zantivo POS</p>
        <p>Esta vista está optimizada para <b>tablet o PC</b>.</p>
        <p class="text-sm opacity-70">
          Para una experiencia completa, utiliza una pantalla más grande como una tablet de 10″ o un ordenador.
        </p>
        <a class="btn btn-primary btn-lg btn-block" href=${addressOf('waiter-panel')}>Modo Camarero</a>
        <button class="btn btn-ghost btn-lg btn-block" @click=${goOn}>Continuar de todas formas →</button>
        <p class="text-xs opacity-70">Resolución mínima recomendada: 768px</p>
        </div>
      </section>`
