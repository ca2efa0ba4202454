/** The till's alert: a call, a cancelled booking, paper that does not come. */
import { playTones, type Tone } from '../shared/tones.ts'

const chime = (second: number): Tone[] => [
  { notes: [[second, 880]], volume: 0.5, lasts: 1.5 },
  { wave: 'triangle', notes: [[second, 1318.51]], volume: 0.5, lasts: 1.5 },
]

/** Rings at each of these seconds from now. */
export const playChime = (...seconds: number[]) =>
  playTones((seconds.length ? seconds : [0]).flatMap(chime)).catch(refusal =>
    console.warn('Web Audio error:', refusal),
  )
