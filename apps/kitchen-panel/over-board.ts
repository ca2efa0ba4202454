/** Layers over the whole board, such as a drawer. The red cards stand beside it: no cancellation goes unseen. */
import { html } from 'lit-html'
import { redraw } from '../shared/draw.ts'
import { dialogBox, openLayer } from '../shared/kit/index.ts'
import { cancelledCards } from './red-cards.ts'

interface Cover {
  title: string
  look: string
  close: () => void
  inside: unknown
}

let covers = 0

export const isBoardCovered = () => covers > 0

/** Gives what takes it away. */
export function coverBoard(content: () => Cover) {
  covers++
  redraw()
  return openLayer(
    () => {
      const { inside, ...box } = content()
      return dialogBox(box, html`${cancelledCards()} ${inside}`)
    },
    () => {
      covers--
    },
  )
}
