/** Sounds made of tones, without files: `playTones([{ notes: [[0, 880]], volume: 0.3, lasts: 0.4 }])`. */
import { redraw } from './draw.ts'

export interface Tone {
  wave?: 'sine' | 'triangle'
  /** The frequencies in hertz, each from its second on. */
  notes: [second: number, hertz: number][]
  /** At the start; it fades away over the length of the tone. */
  volume: number
  /** Seconds. */
  lasts: number
}

let output: AudioContext | undefined

/** Whether the page is heard. The browser keeps it quiet until somebody touches it, and a phone during a call. */
export const isHeard = () => output?.state === 'running'

/** An iPhone plays nothing by itself that did not begin with a touch: from the first one on the output is open. */
function openOutput() {
  if (!output) {
    output = new AudioContext()
    output.onstatechange = redraw
  }
  if (!isHeard()) output.resume().catch(() => {})
  return output
}

for (const touch of ['touchend', 'click', 'keydown']) addEventListener(touch, openOutput, true)

/** Fails when the browser keeps the page quiet. What has been missed does not sound later. */
export async function playTones(tones: Tone[]) {
  const output = openOutput()
  if (!isHeard()) await Promise.race([output.resume(), new Promise(resolve => setTimeout(resolve, 300))])
  if (!isHeard()) throw new Error('The browser does not let this page sound yet.')
  const now = output.currentTime
  for (const tone of tones) play(output, now, tone)
}

function play(output: AudioContext, now: number, { wave = 'sine', notes, volume, lasts }: Tone) {
  const start = now + notes[0][0]
  const loudness = new GainNode(output, { gain: 0 })
  loudness.gain.setValueAtTime(volume, start)
  loudness.gain.exponentialRampToValueAtTime(0.001, start + lasts)
  const tone = new OscillatorNode(output, { type: wave })
  for (const [second, hertz] of notes) tone.frequency.setValueAtTime(hertz, now + second)
  tone.connect(loudness).connect(output.destination)
  tone.start(start)
  tone.stop(start + lasts)
}
