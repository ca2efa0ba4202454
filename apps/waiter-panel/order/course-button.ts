/** Lets a course that was held back begin, for those who sit at a table and for those who have paid there. */
import { html } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { busyLabel, isBusy } from '../../shared/kit/index.ts'

/** `work` is the name under which `once` does it. */
export function courseButton(course: number, work: string, release: () => unknown) {
  const words = html`${icon('local_fire_department')} Marchar Pase ${course}º`
  return html`<button class="btn btn-block border-info bg-info/10" ?disabled=${isBusy(work)} @click=${release}>
    ${busyLabel(work, words, `Marchando Pase ${course}...`)}
  </button>`
}
