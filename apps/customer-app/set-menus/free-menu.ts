/** A full stamp card has paid for a menu: that is celebrated. */
import { html } from 'lit-html'
import { dialogBox, openLayer } from '../../shared/modal.ts'
import { celebrate } from '../club/celebrate.ts'

/**
 * Opens the layer first and then sets one timer for each burst. The timers do not depend on the
 * layer: closing it early leaves the remaining bursts to come, the last after 700 ms. The count
 * only chooses between singular and plural, so the caller must pass at least 1; the review calls
 * this only when it found free menus.
 */
export function showFreeMenuCelebration(count: number, name: string) {
  openLayer(close =>
    dialogBox(
      { title: '¡RECOMPENSA CANJEADA!', close, look: 'modal modal-middle' },
      html`<div class="modal-box grid justify-items-center gap-4 text-center">
        <p class="text-6xl" aria-hidden="true">✨🎁✨</p>
        <h2 class="text-2xl font-bold">¡RECOMPENSA CANJEADA!</h2>
        <p>Gracias a tu tarjeta del Club Zantivo</p>
        <p class="w-full rounded-box bg-warning/20 p-4 wrap-anywhere">
          <span class="block" dir="auto">${name}</span>
          <b>${count} ${count === 1 ? 'menú' : 'menús'} GRATIS</b> ${count === 1 ? 'aplicado' : 'aplicados'} a tu pedido
        </p>
        <button class="btn btn-primary btn-lg w-full" @click=${() => close()}>¡PERFECTO!</button>
      </div>`,
    ),
  )
  // The table of bursts stands below the function, which works because it is read when the
  // function is called, after the module has loaded. The colours are added here, the same for each
  // burst.
  for (const [wait, options] of bursts)
    setTimeout(
      () => celebrate({ ...options, colors: ['#FFD700', '#FFC107', '#FFB300', '#FFE082', '#FFF8E1'] }),
      wait,
    )
}

/** From the middle, from both sides, and once more from above; each after so many milliseconds. */
const bursts = [
  [0, { particleCount: 120, spread: 90, origin: { x: 0.5, y: 0.5 } }],
  [250, { particleCount: 60, spread: 60, angle: 60, origin: { x: 0, y: 0.6 } }],
  [450, { particleCount: 60, spread: 60, angle: 120, origin: { x: 1, y: 0.6 } }],
  [700, { particleCount: 80, spread: 100, scalar: 1.2, origin: { x: 0.5, y: 0.4 } }],
] as const
