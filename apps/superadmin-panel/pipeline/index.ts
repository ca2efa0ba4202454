/** The service's own sales: a column for each stage, and in it the deals that have come so far. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { type Deal, delayOf, figuresOf, type Stage, worthOf } from '../../../domain/deals.ts'
import { figureCard } from '../../shared/console/figure-card.ts'
import type { ConsoleView } from '../../shared/console/index.ts'
import { euros, wholeEuros } from '../../shared/console/written.ts'
import { icon } from '../../shared/icon.ts'
import { notRead, panel } from '../../shared/kit/notice.ts'
import { tabButtons } from '../../shared/kit/tab-buttons.ts'
import { board, enterPipelineView, loadPipeline, switchPipeline } from './board.ts'
import { openDealModal } from './deal.ts'
import {
  chooseStage,
  drag,
  kanbanDragEnd,
  kanbanDragLeave,
  kanbanDragOver,
  kanbanDragStart,
  kanbanDrop,
} from './moving.ts'
import { openNewDealModal } from './new-deal.ts'

/**
 * Draws from `board`, which goes through three states: no pipelines yet, pipelines without stages,
 * and both. Each part of the page checks for what it needs, so that the figures stand there from
 * the start and the tabs and columns join them later.
 */
export const pipeline: ConsoleView = {
  key: 'pipeline',
  label: 'Pipeline',
  short: 'Pipeline',
  title: 'Pipeline de Ventas',
  sign: 'view_kanban',
  fillsWindow: true,
  open: enterPipelineView,
  draw() {
    const { pipelines, stages, failure } = board
    // The retry offered beside a failure starts at the step that is lacking. Without pipelines the
    // whole entry is run again, the same as on opening; with them only `loadPipeline` is.
    const load = pipelines ? loadPipeline : enterPipelineView
    // An empty list is an answer, and nothing else can be drawn from it. Null goes on to the page
    // below, with its loading text or its failure.
    if (pipelines && !pipelines.length) return panel('view_kanban', 'No hay pipelines configurados')
    // Stages win over a failure: columns that were read before stay in view under the notice. A
    // failure without stages leaves this area empty, as the notice above says enough. With
    // neither, a loading text tells which of the two steps is under way.
    return html`<div class="flex flex-col md:h-full">
      ${figures(stages)} ${pipelines ? pipelineTabs() : nothing}
      ${notRead('Error:', failure, load, { isThere: Boolean(stages) })}
      ${
        stages
          ? html`<div class="-mx-4 flex snap-x scroll-px-4 gap-3 overflow-x-auto px-4 pb-3 lg:-mx-8 md:min-h-96 md:flex-1 lg:scroll-px-8 lg:px-8">
              ${repeat(stages, ({ id }) => id, column)}
            </div>`
          : failure
            ? nothing
            : html`<p class="py-12 text-center" role="status">${pipelines ? 'Cargando...' : 'Cargando pipeline...'}</p>`
      }
    </div>`
  },
}

/**
 * Null stages give a dash in all four cards. The counts use `??` and not `||`, so that a real 0 is
 * shown as 0 and not as unknown.
 */
function figures(stages: Stage[] | null) {
  const all = stages && figuresOf(stages)
  return html`<div class="mb-5 grid grid-cols-2 gap-3 lg:grid-cols-4 lg:gap-4">
    ${figureCard('💰 Total Pipeline', all ? wholeEuros(all.total) : '—', 'MRR potencial mensual')}
    ${figureCard('📊 Deals abiertos', all?.open ?? '—', 'En negociación')}
    ${figureCard('🎯 Forecast', all ? wholeEuros(all.forecast) : '—', 'Ponderado por probabilidad')}
    ${figureCard('⏰ +7 días parados', all?.stale ?? '—', 'Necesitan seguimiento')}
  </div>`
}

/**
 * Turns the list into the object that the tabs take, with the id as key and the name as label: `[{
 * id: 'a', nombre: 'Ventas' }]` becomes `{ a: 'Ventas' }`.
 */
const namesOf = (pipelines: { id: string; nombre: string }[]) =>
  Object.fromEntries(pipelines.map(({ id, nombre }) => [id, nombre]))

/**
 * Drawn only once the pipelines are there; the fallback to an empty list is for the type checker.
 */
const pipelineTabs = () => html`<div class="mb-4 flex flex-wrap items-center justify-between gap-3">
  ${tabButtons('Pipeline', namesOf(board.pipelines ?? []), board.pipeline, switchPipeline)}
  <button class="btn btn-primary" @click=${openNewDealModal}>+ Nuevo Deal</button>
</div>`

/**
 * One stage with its deals. Only the list under the header takes drops, and its minimum height
 * leaves room to drop on a stage that has no deals. It is tinted while `drag.over` holds its id.
 * The cards are keyed by the id of their deal, so an element stays with its deal when the order
 * changes.
 */
const column = (stage: Stage) => {
  const { id, nombre, color, deals } = stage
  return html`
  <section
    class="flex w-[min(20rem,80vw)] shrink-0 snap-start flex-col rounded-box bg-base-300/50 lg:w-62"
    aria-label=${nombre}
  >
    <header class="px-4 pt-3 pb-2">
      <h2 class="flex items-center gap-2 font-semibold">
        <span class="size-3 shrink-0 rounded-full" style="background: ${color}"></span>
        <span class="min-w-0 flex-1 truncate">${nombre}</span>
        <span class="badge badge-sm">${deals.length}</span>
      </h2>
      <p class="text-sm opacity-75">MRR potencial <span class="tabular-nums">${wholeEuros(worthOf(deals))}</span></p>
    </header>
    <div
      class="flex min-h-32 flex-1 flex-col gap-2 overflow-y-auto rounded-box p-2 ${drag.over === id ? 'bg-primary/15' : ''}"
      @dragover=${(event: DragEvent) => kanbanDragOver(event, id)}
      @dragleave=${kanbanDragLeave}
      @drop=${(event: DragEvent) => kanbanDrop(event, id)}
    >${repeat(deals, deal => deal.id, card)}</div>
  </section>`
}

/**
 * Keyed by what `delayOf` returns. A deal without a delay gets neither and is drawn dimmed in
 * `card`.
 */
const delays = { stale: 'font-medium text-warning', late: 'font-medium text-error' }

/**
 * A click anywhere on the card opens the deal. The button in the heading has no handler of its
 * own: its click bubbles up to the article, which lets the keyboard open the deal too. The button
 * for moving stops its click from bubbling, or the deal would open along with the list of stages.
 * Days in the stage read "12d en etapa" for 12, and "hoy" for 0 or no value.
 */
const card = (deal: Deal) => {
  const delay = delayOf(deal)
  return html`
  <article
    class="card cursor-grab bg-base-100 p-3 hover:shadow-sm ${drag.deal === deal.id ? 'opacity-40' : ''}"
    draggable="true"
    @dragstart=${(event: DragEvent) => kanbanDragStart(event, deal.id)}
    @dragend=${kanbanDragEnd}
    @click=${() => openDealModal(deal.id)}
  >
    <h3 class="font-medium wrap-anywhere"><button class="cursor-pointer text-left">${deal.nombre_cuenta || '—'}</button></h3>
    <p class="money font-semibold">${euros(deal.valor_mrr, 0)}/mes</p>
    <p class="flex min-w-0 items-center gap-1 text-sm opacity-75">
      ${icon('person', 'text-base')} <span class="truncate">${deal.contacto_nombre || 'sin contacto'}</span>
    </p>
    ${
      deal.plan_objetivo || deal.origen
        ? html`<p class="mt-2 flex flex-wrap gap-1">
            ${deal.plan_objetivo ? html`<span class="badge badge-soft badge-success badge-sm">${deal.plan_objetivo}</span>` : nothing}
            ${deal.origen ? html`<span class="badge badge-sm">${deal.origen}</span>` : nothing}
          </p>`
        : nothing
    }
    <footer class="mt-1 flex items-center gap-2 text-sm">
      <span class=${delay ? delays[delay] : 'opacity-75'}>
        ${deal.dias_en_etapa ? `${deal.dias_en_etapa}d en etapa` : 'hoy'}
      </span>
      <span class="ml-auto opacity-75">${deal.probabilidad}%</span>
      <button
        class="btn btn-ghost btn-square -mr-2 -mb-2"
        title="Mover a otra etapa"
        aria-label="Mover ${deal.nombre_cuenta} a otra etapa"
        @click=${(event: Event) => {
          event.stopPropagation()
          chooseStage(deal)
        }}
      >${icon('swap_horiz')}</button>
    </footer>
  </article>`
}
