/** Deals go to another stage: dragged with the mouse, or chosen from a list by finger and keyboard. */
import { html } from 'lit-html'
import type { Deal } from '../../../domain/deals.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { board, moveDeal } from './board.ts'

/**
 * Shared with the drawing of the board, which fades the held card and tints the stage under it. An
 * empty string means none.
 */
export const drag = {
  /** The deal that is held. */
  deal: '',
  /** The stage under it. */
  over: '',
}

export function kanbanDragStart(event: DragEvent, deal: string) {
  drag.deal = deal
  if (event.dataTransfer) event.dataTransfer.effectAllowed = 'move'
  redraw()
}

/** Also when it was dropped beside the board. */
export function kanbanDragEnd() {
  // Changes the object in place, because the board's view imports this very object.
  Object.assign(drag, { deal: '', over: '' })
  redraw()
}

export function kanbanDragOver(event: DragEvent, stage: string) {
  // Something else that is dragged over the page, such as a file, is not taken: without
  // `preventDefault` the browser allows no drop.
  if (!drag.deal) return
  // Needed on every one of these events, so it stands before the return for an unchanged stage.
  event.preventDefault()
  // The browser fires this event over and over while the mouse is held; one redraw for each new
  // stage is enough.
  if (drag.over === stage) return
  drag.over = stage
  redraw()
}

export function kanbanDragLeave({ currentTarget, relatedTarget }: DragEvent) {
  // The event also fires when the pointer passes from the list onto a card inside it, which is not
  // leaving. Outside the window `relatedTarget` is null, `contains` gives false, and the tint
  // goes.
  if ((currentTarget as Element).contains(relatedTarget as Node | null)) return
  drag.over = ''
  redraw()
}

export function kanbanDrop(event: DragEvent, stage: string) {
  event.preventDefault()
  // Taken out first, since the next call empties `drag`.
  const { deal } = drag
  kanbanDragEnd()
  if (deal && stage) return moveDeal(deal, stage)
}
publish({ kanbanDragStart, kanbanDragEnd, kanbanDragOver, kanbanDragLeave, kanbanDrop })

/**
 * The dialog resolves with the id of the chosen stage. The stage where the deal already is gets a
 * check mark and cannot be chosen.
 */
export async function chooseStage({ id, nombre_cuenta }: Deal) {
  const stage = await openDialog<string>(close => ({
    title: `Mover ${nombre_cuenta}`,
    size: 'small',
    close,
    body: html`<ul class="grid gap-2 pb-5">
      ${board.stages?.map(stage => {
        const isHere = stage.deals.some(deal => deal.id === id)
        return html`<li>
          <button
            class="btn btn-lg w-full justify-start font-normal"
            ?disabled=${isHere}
            @click=${() => close(stage.id)}
          >
            <span class="size-3 rounded-full" style="background: ${stage.color}"></span> ${stage.nombre}
            ${isHere ? icon('check', 'ml-auto') : ''}
          </button>
        </li>`
      })}
    </ul>`,
  }))
  // Closing without a choice gives no id, and the deal stays where it is.
  if (stage) await moveDeal(id, stage)
}
