/** Under the board: how much there is to do, and what concerns the whole of it. */
import { html } from 'lit-html'
import { serviceTime } from '../shared/clock.ts'
import { icon } from '../shared/icon.ts'
import { ageOf, isCritical } from './card.ts'
import type { Card } from './card-view.ts'
import { fetchComandas } from './data.ts'
import { toggleLayout } from './settings.ts'
import { page } from './state.ts'
import { showSummary } from './summary.ts'
import { undoButton } from './undo.ts'

/**
 * The three figures count the same cards against one reading of the time, so a card cannot change
 * its age between the mean and the late ones.
 */
export function footer(cards: Card[]) {
  const now = serviceTime()
  const ages = cards.map(card => ageOf(card, now))
  // Ages of 4, 9 and 12 add up to 25 and give 8, shown as 8:00. Without cards the sum is divided
  // by 1, which gives 0 instead of NaN.
  const mean = Math.round(ages.reduce((sum, age) => sum + age, 0) / (ages.length || 1))
  const late = cards.filter(card => isCritical(card, now)).length
  // contain-strict makes the size independent of the contents, so the footer needs its fixed
  // height: without it, it would collapse. In return, new figures do not move the board.
  return html`<footer class="flex h-16 items-center gap-2 bg-base-100 px-4 contain-strict [&_.btn]:h-14">
    ${figure('Activos', cards.length)} ${figure('T. Medio', cards.length ? `${mean}:00` : '00:00')}
    ${figure('Críticos', late, late ? 'text-accent' : '')}
    <p class="mx-auto hidden gap-4 text-xs font-semibold tracking-wide xl:flex">
      ${legend('bg-accent', '+15 MIN')} ${legend('bg-primary', 'PROCESANDO')} ${legend('bg-warning', 'PREPARADO')}
    </p>
    <button class="btn ml-auto xl:ml-0" title="Resumen global de pedidos" aria-label="Resumen" @click=${showSummary}>
      ${icon('summarize')} <span class="max-sm:hidden">Resumen</span>
    </button>
    ${undoButton()}
    <button class="btn max-md:hidden" title="Cambiar diseño" @click=${toggleLayout}>
      ${page.compactLayout ? html`${icon('view_agenda')} Compacto` : html`${icon('view_column')} Columnas`}
    </button>
    <button class="btn btn-square" title="Actualizar" aria-label="Actualizar" @click=${() => fetchComandas()}>
      ${icon('refresh')}
    </button>
  </footer>`
}

/**
 * look is set on the paragraph, so a text colour reaches both the label and the number.
 */
const figure = (label: string, value: string | number, look = '') => html`
  <p class="leading-tight sm:mr-3 ${look}">
    <span class="block text-xs">${label}</span><b class="money text-xl">${value}</b>
  </p>`

/**
 * colour is a whole background class, not the bare name of a colour, as it goes into the class
 * list unchanged.
 */
const legend = (colour: string, label: string) =>
  html`<span class="flex items-center gap-2"><i class="size-3 rounded-full ${colour}"></i>${label}</span>`
