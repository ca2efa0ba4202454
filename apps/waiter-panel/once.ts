/** Work that a second tap must not start again: its button waits until the answer is there. */
import { redraw } from '../shared/draw.ts'
import { page, type Work } from './state.ts'

export async function once(work: Work, job: () => Promise<unknown>) {
  if (page.underWay.has(work)) return
  page.underWay.add(work)
  redraw()
  try {
    await job()
  } finally {
    page.underWay.delete(work)
    redraw()
  }
}
