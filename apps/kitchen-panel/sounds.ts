/** Sounds of the kitchen: a new order, an urgent one, a released course, a cancellation; and the switch for them. */
import { redraw } from '../shared/draw.ts'
import { playTones, type Tone } from '../shared/tones.ts'
import { page } from './state.ts'

const bell = (second: number, hertz: number): Tone[] => [
  { notes: [[second, hertz]], volume: 0.5, lasts: 0.9 },
  // the overtone that makes it carry over the noise of a kitchen
  { notes: [[second, hertz * 3]], volume: 0.12, lasts: 0.4 },
]

/** Two bells, rising. */
const newOrder = [...bell(0, 784), ...bell(0.18, 1047)]

/** A short call: three quick steps up. */
const courseReleased: Tone[] = [
  {
    wave: 'triangle',
    notes: [
      [0, 523],
      [0.12, 659],
      [0.24, 784],
    ],
    volume: 0.6,
    lasts: 0.8,
  },
]

const urgentDing: Tone[] = [
  {
    wave: 'triangle',
    notes: [
      [0, 1320],
      [0.12, 1760],
      [0.24, 1320],
    ],
    volume: 0.2,
    lasts: 0.55,
  },
]

/** Low and falling, twice. */
const cancellation: Tone[] = [0, 0.45].map(second => ({
  wave: 'triangle',
  notes: [
    [second, 392],
    [second + 0.2, 262],
  ],
  volume: 0.7,
  lasts: 0.5,
}))

let last = { tones: [] as Tone[], at: 0 }

/** Several of a kind at one moment, as after a lost connection, sound once. */
function play(tones: Tone[], complaint: string) {
  const now = performance.now()
  if (!page.soundEnabled || (last.tones === tones && now - last.at < 500)) return
  last = { tones, at: now }
  playTones(tones).catch(refusal => console.warn(complaint, refusal))
}

export const playNewOrderSound = () => play(newOrder, 'Audio blocked')
export const playUrgentDing = () => play(urgentDing, 'UrgentDing blocked')
export const playCourseReleasedSound = () => play(courseReleased, 'Audio blocked')
export const playCancellationSound = () => play(cancellation, 'Audio blocked')

export function toggleSound() {
  page.soundEnabled = !page.soundEnabled
  redraw()
}
