/** The welcome of a new restaurant: what to do next, until all is done or somebody closes it. */
import { html, nothing } from 'lit-html'
import { icon, iconButton } from '../../shared/icon.ts'
import { closeFirstSteps, firstSteps } from '../first-steps.ts'

/**
 * Lists the first steps with their progress and a link to where each is done, and disappears once
 * nothing is left. It keeps no state: `firstSteps` gives the steps at each draw, and the cross
 * hands over to `closeFirstSteps`.
 */
export function welcome() {
  const steps = firstSteps()
  // Optional steps count too, so one left open keeps the welcome in view.
  const done = steps.filter(step => step.isDone).length
  // Also covers an empty list, where 0 equals 0: no steps means no welcome, and not one that says
  // "0/0".
  if (done === steps.length) return nothing
  // A finished step keeps its link but says "Hecho" in place of what was missing, and loses its
  // arrow.
  return html`<section id="zv-onboarding" class="card mb-6 gap-4 bg-base-100 p-5">
    <div class="flex items-start gap-3">
      <div class="min-w-0 flex-1">
        <h2 class="text-xl font-bold">👋 ¡Bienvenido a Zantivo!</h2>
        <p class="opacity-75">Completa estos pasos para configurar tu restaurante:</p>
      </div>
      <span class="money py-2 font-semibold opacity-75" aria-label="${done} de ${steps.length} pasos hechos">
        ${done}/${steps.length}
      </span>
      ${iconButton('close', 'Cerrar', closeFirstSteps, '-mt-1 -mr-2')}
    </div>
    <ol class="grid gap-2">${steps.map(
      ({ title, sign, href, isDone, line, isOptional }) => html`<li>
        <a
          class="flex min-h-16 items-center gap-4 rounded-box px-4 py-2 ${isDone ? 'opacity-75 hover:bg-base-200' : 'bg-base-200 hover:bg-base-300'}"
          href=${href}
        >
          ${icon(isDone ? 'check_circle' : sign, isDone ? 'text-success' : 'text-primary')}
          <span class="min-w-0 flex-1">
            <b class="block font-semibold">${title}</b>
            <span class="text-sm">${isDone ? 'Hecho' : isOptional ? `${line} · Opcional` : line}</span>
          </span>
          ${isDone ? nothing : icon('chevron_right', 'opacity-60')}
        </a>
      </li>`,
    )}</ol>
  </section>`
}
