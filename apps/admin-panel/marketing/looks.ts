/** How members look wherever they are shown. */
import { html } from 'lit-html'
import { type Segment, segments } from '../../../domain/segments.ts'
import { filled } from '../../shared/paint.ts'
import type { Member } from './members.ts'

const colours = ['#4f46e5', '#0f766e', '#b45309', '#be185d', '#1d4ed8', '#15803d']

/** The first letter of the name, on the colour of the member's place. */
export const avatar = ({ nombre, puesto }: Member, size = 'size-10 text-lg') => html`<span
  class="grid ${size} shrink-0 place-items-center rounded-field font-display font-bold text-white"
  style="background: ${colours[(puesto - 1) % colours.length]}"
  aria-hidden="true"
>${[...(nombre || '?')][0]?.toUpperCase()}</span>`

export const segmentBadge = (segment: Segment, words: unknown = segments[segment].label) => html`<span
  class="badge border-0 font-medium"
  style=${filled(segments[segment].colour)}
>${words}</span>`

export const nameOf = ({ nombre }: Member) => nombre || 'Sin nombre'
