/** The member's points as the sheet shows them: they run to a new number, so that one sees them go. */
import { redraw } from '../../shared/draw.ts'
import { isCalm } from './celebrate.ts'
import { club } from './member.ts'

const steps = 20
const stepMilliseconds = 30

let shown = 0
let goal: number | null = null

export function pointsShown() {
  const points = club.member?.puntos ?? 0
  if (goal !== points) {
    const from = goal === null || isCalm() ? points : shown
    goal = points
    run(from, points, 0)
  }
  return shown
}

function run(from: number, to: number, step: number) {
  // others have come in between
  if (goal !== to) return
  shown = Math.round(from + ((to - from) * step) / steps)
  if (from === to || step === steps) return
  setTimeout(() => {
    run(from, to, step + 1)
    redraw()
  }, stepMilliseconds)
}
