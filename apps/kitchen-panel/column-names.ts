/** Over a column that begins in the middle of an order stands whose it is. */
import { html } from 'lit-html'
import { afterDrawing, redraw } from '../shared/draw.ts'
import { handStaysFor } from './hand.ts'

interface ColumnName {
  name: string
  /** In pixels from the beginning of the board. */
  left: number
}

let names: ColumnName[] = []

export const columnNames = () =>
  names.map(({ name, left }) => html`<p class="column-name" style="left: ${left}px">${name} · SIGUE</p>`)

/** Only the browser knows where a column was full. */
function namesNow(): ColumnName[] {
  const board = document.querySelector<HTMLElement>('.board')
  if (!board) return []
  return ([...board.children] as HTMLElement[]).flatMap(card => {
    const [, ...goesOn] = card.getClientRects()
    const start = goesOn.length && board.getBoundingClientRect().left
    return goesOn.map(({ left }) => ({ name: card.dataset.name ?? '', left: Math.round(left - start) }))
  })
}

afterDrawing(() => {
  // under a hand nothing moves
  if (handStaysFor()) return
  const now = namesNow()
  const isSame = now.length === names.length && now.every((one, place) => isSameName(one, names[place]))
  if (isSame) return
  names = now
  redraw()
})

const isSameName = (one: ColumnName, other: ColumnName) => one.name === other.name && one.left === other.left

// between two drawings columns fill otherwise when the letters have arrived, and in another window
document.fonts.addEventListener('loadingdone', redraw)
addEventListener('resize', redraw)
