/** Sounds made of tones, without files: `playTones([{ notes: [[0, 880]], volume: 0.3, lasts: 0.4 }])`. */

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

/** Fails when the browser keeps a page quiet that nobody has touched yet. */
export async function playTones(tones: Tone[]) {
  output ??= new AudioContext()
  // a phone stops it for a call, and while it sleeps
  if (output.state !== 'running') output.resume().catch(() => {})
  const now = output.currentTime
  for (const tone of tones) play(output, now, tone)
  await new Promise(resolve => setTimeout(resolve, 300))
  if (output?.state === 'running') return
  // closed, or all that has been missed would sound at the first touch
  void output?.close()
  output = undefined
  throw new Error('The browser does not let this page sound yet.')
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
