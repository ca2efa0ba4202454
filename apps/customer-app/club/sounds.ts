/** The club's sounds, made of tones. Each follows a tap, after which a page may sound. */
import { isCalm } from './celebrate.ts'

let output: AudioContext | undefined

interface Tone {
  wave?: OscillatorType
  /** Seconds from now. */
  start?: number
  lasts: number
  /** Hertz by second. */
  notes: [second: number, hertz: number][]
  /** From one note to the next without a step. */
  glides?: boolean
  /** Loudness by second, in straight lines. */
  loudness: [second: number, gain: number][]
  /** By then it has faded away, as a struck string does. */
  fades?: number
}

/** Without a loudspeaker the page goes on in silence. */
const sound = (tones: Tone[]) => () => {
  if (isCalm()) return
  try {
    output ??= new AudioContext()
    void output.resume()
    for (const tone of tones) play(output, tone)
  } catch {}
}

function play(to: AudioContext, { wave = 'sine', start = 0, lasts, notes, glides, loudness, fades }: Tone) {
  const begin = to.currentTime + start
  const tone = new OscillatorNode(to, { type: wave })
  const volume = new GainNode(to, { gain: 0 })
  for (const [second, hertz] of notes)
    if (glides && second) tone.frequency.exponentialRampToValueAtTime(hertz, begin + second)
    else tone.frequency.setValueAtTime(hertz, begin + second)
  for (const [second, gain] of loudness)
    if (second) volume.gain.linearRampToValueAtTime(gain, begin + second)
    else volume.gain.setValueAtTime(gain, begin)
  if (fades) volume.gain.exponentialRampToValueAtTime(0.001, begin + fades)
  tone.connect(volume).connect(to.destination)
  tone.start(begin)
  tone.stop(begin + lasts)
}

/** Up to its volume, down to a share of it, held, and out at the end. */
const swell = (
  volume: number,
  [attack, decay, sustain, release, lasts]: [number, number, number, number, number],
): Pick<Tone, 'loudness' | 'lasts'> => ({
  loudness: [
    [0, 0],
    [attack, volume],
    [attack + decay, volume * sustain],
    [lasts - release, volume * sustain],
    [lasts, 0],
  ],
  lasts: lasts + 0.05,
})

/** A prize goes into the cart. */
export const sndCanjear = sound([
  ...[523.25, 659.25, 783.99, 1046.5].map(
    (hertz, place): Tone => ({
      wave: 'triangle',
      start: place * 0.07,
      notes: [[0, hertz]],
      ...swell(0.18, [0.005, 0.06, 0.5, 0.25, 0.45]),
    }),
  ),
  { start: 0.18, notes: [[0, 1318.5]], ...swell(0.12, [0.01, 0.04, 0.3, 0.4, 0.55]) },
  {
    notes: [
      [0, 200],
      [0.22, 1200],
    ],
    glides: true,
    ...swell(0.1, [0.005, 0.01, 0.8, 0.1, 0.22]),
  },
])

export const sndCashback = sound(
  [0, 0.22, 0.42].map(start => ({
    wave: 'square',
    start,
    notes: [
      [0, 988],
      [0.075, 1318.5],
    ],
    loudness: [
      [0, 0],
      [0.005, 0.12],
      [0.07, 0.12],
    ],
    fades: 0.18,
    lasts: 0.2,
  })),
)

/** A prize that the member cannot have yet. */
export const sndBloqueado = sound([
  {
    notes: [
      [0, 140],
      [0.18, 60],
    ],
    glides: true,
    loudness: [[0, 0.3]],
    fades: 0.22,
    lasts: 0.25,
  },
  { wave: 'square', notes: [[0, 80]], loudness: [[0, 0.15]], fades: 0.06, lasts: 0.08 },
])

export const sndChip = sound([
  {
    notes: [
      [0, 900],
      [0.05, 1200],
    ],
    glides: true,
    loudness: [
      [0, 0],
      [0.008, 0.18],
    ],
    fades: 0.1,
    lasts: 0.12,
  },
])
