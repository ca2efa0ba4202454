/** Amounts that have not been read for a while look like current ones: the apps of the dining room say so. */
import { nothing } from 'lit-html'
import { serviceTime } from '../clock.ts'
import { cutOffNotice, isCutOff, patience } from '../cut-off.ts'
import { redraw } from '../draw.ts'

/** When all was last read, and since when the page asks for it again without success. */
const line = { readAt: 0, silentSince: 0 }

let reminder: ReturnType<typeof setTimeout>

export function beginAsking() {
  if (line.silentSince) return
  line.silentSince = serviceTime()
  // on a poor line an answer may take longer than people should be left in the dark
  reminder = setTimeout(redraw, patience + 100)
}

export function allIsRead() {
  clearTimeout(reminder)
  Object.assign(line, { readAt: serviceTime(), silentSince: 0 })
}

// a device that slept has not asked in vain
document.addEventListener('visibilitychange', () => {
  line.silentSince &&= serviceTime()
})

export const showsOldFigures = () => line.silentSince > 0 && isCutOff(line.silentSince)

const consequences = () =>
  line.readAt
    ? 'los importes pueden haber cambiado.'
    : 'no se han podido leer las mesas. Se sigue intentando...'

export const oldFiguresNotice = () =>
  showsOldFigures() ? cutOffNotice(line.readAt, consequences()) : nothing
