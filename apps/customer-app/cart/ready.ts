/** Who is ready for the order to be sent, and whose phone sends it. */
import { html, nothing } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { onTable } from '../data.ts'
import { type Diner, me, page } from '../state.ts'
import { hasFinished, onlineDiners, takingPart } from './group.ts'
import { cartRows, isStoring } from './rows.ts'
import { isSending, sendGroupOrder } from './send.ts'

export const isReady = ({ listo }: Diner) => listo
export const others = () => takingPart().filter(({ id }) => id !== page.now.yo)

/** On the menu: others have chosen already and wait for this diner. */
export function waitingPill(open: () => unknown) {
  const group = takingPart()
  const ready = group.filter(isReady)
  if (!cartRows().length || !ready.length || !me() || me()?.listo) return nothing
  return html`
    <button
      id="ubiquitous-group-pill"
      class="btn btn-success fixed bottom-[calc(5.75rem+env(safe-area-inset-bottom))] left-1/2 z-10 h-11 max-w-[90vw] -translate-x-1/2 rounded-full px-5 shadow-lg"
      @click=${open}
    >
      ${icon('check_circle')}<span class="truncate">${ready.map(({ nombre }) => nombre).join(', ')}</span>
      <span id="ubiquitous-ready-count" class="whitespace-nowrap">${ready.length}/${group.length} listos</span>
    </button>`
}

/**
 * When two get ready at the same moment, or the one that all have waited for falls asleep or pays, nobody was the last. Then
 * the phone of the diner with the lowest id sends, and the next one if it does not.
 */
export const followReadiness = () => onTable(takeTurn)

let turn: ReturnType<typeof setTimeout> | undefined

function takeTurn() {
  const place = isForAllToSend() ? inTurn().indexOf(page.now.yo as string) : -1
  if (place >= 0 && !turn) {
    turn = setTimeout(
      () => {
        turn = undefined
        if (isForAllToSend()) sendGroupOrder()
      },
      1000 + 3000 * place,
    )
  } else if (place < 0) {
    clearTimeout(turn)
    turn = undefined
  }
}

/** Phones that show the page now come before those that were only heard of a moment ago. */
const inTurn = () => {
  const ids = onlineDiners()
    .map(({ id }) => id)
    .sort()
  return [...ids.filter(id => page.present.has(id)), ...ids.filter(id => !page.present.has(id))]
}

/** The others have paid. Whoever has only put the phone away may still be choosing: then this diner decides. */
const isLeftAlone = () => page.now.comensales.every(diner => diner.id === page.now.yo || hasFinished(diner))

const isForAllToSend = () =>
  page.now.carrito.length > 0 &&
  me()?.listo === true &&
  (others().length ? others().every(isReady) : isLeftAlone()) &&
  !isStoring() &&
  !isSending()
