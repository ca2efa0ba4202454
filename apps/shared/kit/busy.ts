/** Work that takes its time: a second tap does not start it again, and its button says what is going on. */
import { html } from 'lit-html'
import { redraw } from '../draw.ts'
import { handRests } from '../one-press.ts'

const underWay = new Set<unknown>()

/** `what` names the work: a word, or what it is done to. */
export const isBusy = (what: unknown) => underWay.has(what)

export async function once<Result>(what: unknown, work: () => PromiseLike<Result>) {
  if (isBusy(what)) return
  underWay.add(what)
  const answered = handRests()
  redraw()
  try {
    return await work()
  } finally {
    underWay.delete(what)
    answered()
    redraw()
  }
}

/** What stands on the button. It stays a button meanwhile, or the keyboard would lose its place. */
export const busyLabel = (what: unknown, label: unknown, doing: string) =>
  isBusy(what) ? html`<span class="loading loading-spinner loading-sm"></span>${doing}` : label
