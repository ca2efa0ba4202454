/** Leads through the office: dims everything but what it speaks of, and says what that is for. */
import { html, nothing } from 'lit-html'
import { redraw } from '../shared/draw.ts'
import { type Box, besideTarget } from './placement.ts'
import { TOUR_STEPS } from './sections.ts'
import { page, showToast } from './state.ts'

/**
 * Pixels of air between the element and the frame around it. The bubble is placed from the element
 * itself, 16 away, so 8 remain between frame and bubble.
 */
const around = 8

/** The place pointed at, and where the bubble stands; null until the first step is measured. */
let hole: Box | null = null
let place: { left: number; top: number } | null = null

/**
 * A second call while a step is showing is ignored, so the tour does not jump back to its start.
 */
export function startTour() {
  if (page.step !== null) return
  addEventListener('resize', point)
  goTo(0)
}

/**
 * The redraw has to come before the measuring: it puts the step's section and the bubble into the
 * document, and point reads the sizes of both target and bubble from there. Until then hole and
 * place keep the values of the step before, from which the bubble glides to its new spot.
 */
function goTo(step: number) {
  page.step = step
  page.section = TOUR_STEPS[step].section
  redraw()
  // once the office has changed
  setTimeout(() => {
    point()
    document.getElementById('tour-next')?.focus()
  }, 50)
}

function point() {
  // The timer in goTo may still fire after the tour has been skipped; without this, the lookup
  // below would have no step.
  if (page.step === null) return
  const target = document.querySelector(`[data-tour-id="${TOUR_STEPS[page.step].target}"]`)
  // on a phone the side menu is not there
  const box = target?.checkVisibility() ? target.getBoundingClientRect() : null
  // Without a visible target this is null, and the whole window is dimmed. A target at 1320, 60 of
  // 100 by 44 gives a hole at 1312, 52 of 116 by 60.
  hole = box && {
    left: box.left - around,
    top: box.top - around,
    width: box.width + 2 * around,
    height: box.height + 2 * around,
  }
  const bubble = document.getElementById('tour-bubble')
  if (bubble)
    place = besideTarget(
      box,
      { width: bubble.offsetWidth, height: bubble.offsetHeight },
      { width: innerWidth, height: innerHeight },
    )
  redraw()
}

/**
 * Clearing the place makes the bubble of a later tour start transparent again until it is
 * measured. page.section is left alone, so the office stays on the last section shown.
 */
function endTour() {
  page.step = null
  hole = null
  place = null
  removeEventListener('resize', point)
  redraw()
}

/**
 * With seven steps, step 6 is the last, as 6 + 1 is not below 7. The closing toast belongs to this
 * path; skipping calls endTour directly and shows none.
 */
function next(step: number) {
  if (step + 1 < TOUR_STEPS.length) return goTo(step + 1)
  endTour()
  showToast('¡Tour completado! Ya tienes lo básico para arrancar.', 4000)
}

/**
 * Turns a box into inline style, such as left:256px;top:200px. The keys are used as CSS properties
 * as they stand; null gives an empty style.
 */
const inPixels = (box: object | null) =>
  Object.entries(box ?? {})
    .map(([side, pixels]) => `${side}:${pixels}px`)
    .join(';')

/**
 * With a hole, the darkness is the huge outer shadow of the frame, which leaves its inside clear;
 * without one, the outer layer carries the colour itself.
 */
export function tour(step: number) {
  const { title, text } = TOUR_STEPS[step]
  const isLast = step === TOUR_STEPS.length - 1
  return html`
    <div class="fixed inset-0 z-40 overflow-hidden ${hole ? '' : 'bg-[rgba(2,4,8,0.78)]'}">
      ${
        hole
          ? html`<div
            class="absolute rounded-[14px] shadow-[0_0_0_3px_#4aa3ff,0_0_28px_8px_rgba(74,163,255,0.6),0_0_0_200vmax_rgba(2,4,8,0.78)] transition-all duration-400"
            style=${inPixels(hole)}
          ></div>`
          : nothing
      }
      <section
        id="tour-bubble"
        class="absolute w-[min(320px,calc(100vw-40px))] rounded-box bg-base-100 p-5 shadow-2xl transition-all duration-400 max-[640px]:w-[calc(100vw-32px)] ${place ? '' : 'opacity-0'}"
        style=${inPixels(place)}
        role="dialog"
        aria-labelledby="tour-title"
        aria-describedby="tour-text"
      >
        <span class="badge badge-primary badge-soft money">${step + 1}/${TOUR_STEPS.length}</span>
        <h2 id="tour-title" class="mt-2 text-xl font-bold">${title}</h2>
        <p id="tour-text" class="mt-1">${text}</p>
        <div class="mt-4 flex flex-wrap items-center gap-1">
          <button class="btn btn-ghost mr-auto px-2 font-normal" @click=${endTour}>Saltar tour</button>
          ${step ? html`<button class="btn btn-ghost px-3" @click=${() => goTo(step - 1)}>Atrás</button>` : nothing}
          <button id="tour-next" class="btn btn-primary px-3" @click=${() => next(step)}>${isLast ? '¡Listo! ✓' : 'Siguiente →'}</button>
        </div>
      </section>
    </div>`
}
