/** How a prize of the club looks: its picture, its name, and what there is to say of it. */
import { html } from 'lit-html'
import type { Prize } from '../../../domain/club.ts'

export function prizeLook(
  { nombre, imagen_url }: Pick<Prize, 'nombre' | 'imagen_url'>,
  words: unknown,
  isLocked: boolean,
) {
  const picture = `size-16 shrink-0 rounded-field ${isLocked ? 'grayscale' : ''}`
  return html`
    ${
      imagen_url
        ? html`<img class="${picture} object-cover" src=${imagen_url} alt="" loading="lazy">`
        : html`<span class="${picture} grid place-items-center bg-base-200 text-3xl" aria-hidden="true">${isLocked ? '🔒' : '🎁'}</span>`
    }
    <span class="min-w-0 flex-1">
      <b class="block wrap-anywhere">${nombre}</b>
      <span class="line-clamp-2 text-sm opacity-75">${words}</span>
    </span>`
}
