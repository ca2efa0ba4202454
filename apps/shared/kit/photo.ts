/** A stored picture, as a screen shows it. */
import { html } from 'lit-html'

/** Covers what stands in its box, and lets it be seen when the picture is gone. */
export const photo = (address: string) => html`<img
  class="absolute inset-0 size-full rounded-[inherit] object-cover"
  src=${address}
  alt=""
  loading="lazy"
  @load=${({ target }: Event) => (target as Element).classList.remove('invisible')}
  @error=${({ target }: Event) => (target as Element).classList.add('invisible')}
/>`
