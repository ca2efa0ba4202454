/** The time of day, second by second. It draws itself, so that the board need not be drawn for it. */
import { AsyncDirective } from 'lit-html/async-directive.js'
import { directive } from 'lit-html/directive.js'
import { serviceTime } from '../shared/clock.ts'

class Clock extends AsyncDirective {
  private ticking: ReturnType<typeof setInterval> | undefined

  render() {
    this.ticking ??= setInterval(() => this.setValue(time()), 1000)
    return time()
  }

  override disconnected() {
    clearInterval(this.ticking)
    this.ticking = undefined
  }
}

// made once: making it takes longer than drawing a card
const format = new Intl.DateTimeFormat('es-ES', {
  hour12: false,
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
})
const time = () => format.format(serviceTime())

export const clock = directive(Clock)
