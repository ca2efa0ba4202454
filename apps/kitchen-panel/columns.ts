/**
 * Lays the cards out in columns. The browser lays out each card once, as one piece; when orders come and go, cards are
 * only moved, and so are the dishes that stand in another column than the beginning of their card.
 */
import { afterDrawing } from '../shared/draw.ts'
import { fillColumns, type Part, type Piece } from './fill-columns.ts'
import { keepPlace } from './keep-place.ts'
import { watchEnd } from './more-orders.ts'

interface Measured {
  card: HTMLElement
  height: number
  /** Of the columns into which its dishes had to fit. */
  most: number
  elements: HTMLElement[]
  /** Where each of them stands in the undivided card. */
  tops: number[]
  pieces: Piece[]
  /** How the card was divided last, to move its dishes only when that changes. */
  divided?: string
}

let measured = new WeakMap<Element, Measured>()

/** To be called with a card that was drawn anew. */
export const measureAnew = (card?: Element) => card && measured.delete(card)

export function arrangeCards() {
  const board = document.querySelector<HTMLElement>('.board')
  if (!board) return
  const { gridTemplateColumns, gridTemplateRows, columnGap, rowGap } = getComputedStyle(board)
  const step = Number.parseFloat(gridTemplateColumns) + Number.parseFloat(columnGap)
  // on a phone the only column has no end
  const height = Number.parseFloat(gridTemplateRows) || Number.POSITIVE_INFINITY
  // all is measured before anything moves
  const cards = Array.from(board.children, card => {
    const known = measured.get(card)
    return known?.most === height ? known : measure(card as HTMLElement, height)
  })
  const places = fillColumns(
    cards.map(({ pieces }) => pieces),
    height,
    Number.parseFloat(rowGap),
  )
  cards.forEach((card, place) => {
    const [first] = places[place]
    card.card.style.translate = `${first.column * step}px ${first.top}px`
    divide(card, places[place], step)
  })
  keepPlace()
  watchEnd(cards.at(-1)?.elements.at(-1))
}

function measure(card: HTMLElement, most: number) {
  const elements = [...card.getElementsByClassName('piece')] as HTMLElement[]
  for (const piece of elements) fitInto(most, piece)
  const tops = elements.map(piece => piece.offsetTop)
  const height = card.offsetHeight
  const pieces = elements.map((piece, place) => ({
    height: (tops[place + 1] ?? height) - tops[place],
    leads: piece.classList.contains('leads'),
  }))
  const made: Measured = { card, height, most, elements, tops, pieces }
  measured.set(card, made)
  heights.observe(card)
  return made
}

/** Text longer than a column gets smaller letters: the end that is cut off might be the allergy. */
function fitInto(most: number, piece: HTMLElement) {
  piece.classList.remove('long-piece')
  for (let size = 95; piece.offsetHeight > most && size > 20; size -= 5) {
    piece.classList.add('long-piece')
    piece.style.setProperty('--fits', `${size / 100}`)
  }
}

function divide(measured: Measured, parts: Part[], step: number) {
  const { card, elements, tops } = measured
  const [first] = parts
  // from the beginning of the card
  const ways = parts.map(({ column, top, from }) =>
    from ? `${(column - first.column) * step}px ${top - first.top - tops[from]}px` : '',
  )
  const divided = parts.map(({ from }, part) => `${from} ${ways[part]}`).join()
  if (divided === measured.divided) return
  measured.divided = divided
  elements.forEach((piece, place) => {
    const part = parts.findLastIndex(({ from }) => from <= place)
    piece.style.translate = ways[part]
    // over a column that begins in the middle of an order stands whose it is
    if (part > 0 && parts[part].from === place) piece.dataset.goesOn = card.dataset.name
    else delete piece.dataset.goesOn
  })
}

/** Cards grow or shrink when the letters have arrived, which Safari tells nobody. */
const heights = new ResizeObserver(cards => {
  const others = cards.filter(
    ({ target }) => measured.get(target)?.height !== (target as HTMLElement).offsetHeight,
  )
  for (const { target } of others) measured.delete(target)
  if (others.length) arrangeCards()
})

afterDrawing(arrangeCards)
addEventListener('resize', () => {
  measured = new WeakMap()
  arrangeCards()
})
