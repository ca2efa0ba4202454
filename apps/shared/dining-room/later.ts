/**
 * The floor stands first. What its tables and bars open comes right after it, in one piece, and stays: no tap of the
 * evening waits for the line.
 */
import { drawingIsSeen, redraw } from '../draw.ts'
import { showToast } from '../toast.ts'

export function partForLater<Rest>() {
  let arrived: Rest | undefined
  let wanted: ((rest: Rest) => unknown) | undefined

  /** Undefined until it has arrived. */
  const rest = () => arrived

  /** For a tap: answered at once, or as soon as it can be. Of several that had to wait the last one counts. */
  function withRest(use: (rest: Rest) => unknown) {
    if (arrived) use(arrived)
    else wanted = use
  }

  async function bringRest(load: () => Promise<Rest>, begin: (rest: Rest) => unknown) {
    await drawingIsSeen()
    arrived = await load().catch(beginAgain)
    begin(arrived)
    wanted?.(arrived)
    redraw()
  }

  return { rest, withRest, bringRest }
}

/** A browser may hold a script that did not come for missing, until its page is opened anew. */
async function beginAgain(): Promise<never> {
  showToast('Reconectando…', 'warning', 4000)
  while (!(await fetch(location.pathname).catch(() => null))?.ok)
    await new Promise(resolve => setTimeout(resolve, 2000))
  location.reload()
  return new Promise<never>(() => {})
}
