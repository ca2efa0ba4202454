/** A list beside what is chosen in it. On a phone one of the two is shown, with a way back to the list. */
import { html, nothing } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { redraw } from '../draw.ts'
import { icon } from '../icon.ts'
import { notRead } from '../kit/notice.ts'
import { photo } from '../kit/photo.ts'
import { stepOutOfDialog } from '../modal.ts'
import { loadRecipes } from './data.ts'
import { office } from './state.ts'

const waiting = html`<p class="grid flex-1 place-items-center"><span class="loading loading-xl"></span></p>`

export function panes(list: unknown, detail: unknown) {
  const { isRead, failure } = office
  return html`
  <div class="grid h-full lg:grid-cols-[22rem_minmax(0,1fr)] 2xl:grid-cols-[30rem_minmax(0,1fr)]">
    <section class="flex min-h-0 flex-col ${office.isDetailShown ? 'max-lg:hidden' : ''}">
      ${notRead('No se ha podido leer todo.', failure, loadRecipes, { isThere: isRead, look: 'mx-3 mb-2' })}
      ${isRead ? list : failure ? nothing : waiting}
    </section>
    ${keyed(
      // another one begins at its top, where its costs stand
      `${office.openDishId} ${office.openComponentId}`,
      html`<section class="min-h-0 overflow-y-auto px-3 pb-6 lg:pr-4 ${office.isDetailShown ? '' : 'max-lg:hidden'}">
        ${detail}
      </section>`,
    )}
  </div>`
}

const isBeside = () => matchMedia('(min-width: 64rem)').matches

/** Whether what covers the list is a step in the browser's history. */
let isStep = false

export function showDetail(isShown: boolean) {
  if (isShown && !office.isDetailShown && office.host?.isInHistory && !isBeside()) {
    history.pushState(null, '')
    isStep = true
  }
  office.isDetailShown = isShown
  redraw()
}

/** The device's own step back: on a phone it leads to the list first. Answers whether it has. */
export function stepBackToList() {
  if (isBeside() || !office.isDetailShown) return false
  showDetail(false)
  return true
}

/** To be called when the browser has gone a step back or to another address. */
export function followHistory() {
  if (!isStep) return
  // a dialog on top is closed first
  isStep = stepOutOfDialog()
  if (isStep) history.pushState(null, '')
  else stepBackToList()
}

export const backToList = (words: string) => html`
  <button class="btn btn-square h-12 w-12 bg-base-100 lg:hidden" aria-label=${words} @click=${() => (isStep ? history.back() : showDetail(false))}>
    ${icon('arrow_back')}
  </button>`

export const nothingChosen = (sign: string, words: string, more = '') => html`
  <div class="grid h-full place-content-center justify-items-center gap-3 text-center">
    ${icon(sign, 'text-5xl opacity-50')}
    <p class="text-lg font-medium">${words}</p>
    ${more && html`<p class="opacity-75">${more}</p>`}
  </div>`

/** A row of the list. */
export const entry = ({
  isOpen,
  open,
  picture,
  sign,
  name,
  line,
  figure,
}: {
  isOpen: boolean
  open: () => void
  picture: string | null
  sign: string
  name: string
  line: unknown
  figure: unknown
}) => html`
  <button
    class="flex h-full w-full items-center gap-3 rounded-field px-3 text-left 2xl:text-xl ${isOpen ? 'bg-primary/15' : 'hover:bg-base-300/50'}"
    aria-current=${isOpen ? 'true' : nothing}
    @click=${open}
  >
    ${portrait(picture, sign, 'size-12 2xl:size-16')}
    <span class="min-w-0 flex-1">
      <span class="line-clamp-1 font-semibold wrap-anywhere 2xl:text-2xl">${name}</span>
      <span class="block truncate text-sm opacity-80 2xl:text-lg">${line}</span>
    </span>
    ${figure}
  </button>`

/** In the line of what still costs what it cost before prices moved. */
export const oldCost = html`<span class="badge badge-sm border-0 bg-warning/25 2xl:text-base">Coste antiguo</span>`

/** Where there is no picture, or it does not come, a sign stands in its place. */
export const portrait = (address: string | null, sign: string, size: string) => html`
  <span class="relative grid shrink-0 place-items-center overflow-hidden rounded-field bg-base-300 ${size}">
    ${icon(sign, 'opacity-50')} ${keyed(address, address ? photo(address) : nothing)}
  </span>`
