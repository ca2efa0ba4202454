/** The time of day, second by second. It draws itself, so that the board need not be drawn for it. */
import { AsyncDirective } from 'lit-html/async-directive.js'
import { directive } from 'lit-html/directive.js'
import { timeOfDay } from '../shared/clock.ts'

class Clock extends AsyncDirective {
  private ticking: ReturnType<typeof setInterval> | undefined

  render() {
    this.ticking ??= setInterval(() => this.setValue(timeOfDay()), 1000)
    return timeOfDay()
  }

  override disconnected() {
    clearInterval(this.ticking)
    this.ticking = undefined
  }
}

export const clock = directive(Clock)
