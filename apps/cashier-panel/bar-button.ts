/** A button of the bars at the sides: a sign with its word, and what waits behind it. */
import { html, nothing } from 'lit-html'
import { icon } from '../shared/icon.ts'

interface BarButton {
  sign: string
  label: string
  use: () => unknown
  badge?: number
  isOn?: boolean
  look?: string
  title?: string
}

export const barButton = ({ sign, label, use, badge = 0, isOn, look = '', title }: BarButton) => html`<button
  class="bar-button ${isOn ? 'bg-base-100 text-base-content' : `hover:bg-white/10 ${look}`}"
  aria-current=${isOn ? 'page' : nothing}
  title=${title ?? nothing}
  @click=${() => use()}
>
  <span class="relative">
    ${icon(sign)}
    ${badge ? html`<span class="badge badge-error badge-sm absolute -top-2 left-4 px-1.5">${badge}</span>` : nothing}
  </span>
  ${label}
</button>`
