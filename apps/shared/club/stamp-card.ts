/** A stamp card: nine set menus of a kind, and the next one is free. */
import { html, nothing } from 'lit-html'
import { fullCard, type StampCard } from '../../../domain/club.ts'

/** `use` is the way to the free menu, where there is one. */
export function stampCard(card: StampCard, use: unknown = nothing) {
  // Stamps past a full card would have no place in the row, so they are cut off here. With a
  // `fullCard` of 9, a member with 11 stamps gets 9 filled places.
  const stamps = Math.min(card.current_stamps, fullCard)
  const isFull = stamps === fullCard
  const name = card.menu_nombre || 'Menú'
  // Zero or less until the card is full, and the line about further stamps appears only above
  // zero: 11 stamps on a card of 9 leave 2, shown as "2 sellos".
  const more = card.current_stamps - fullCard
  const redeemed = card.total_redeemed_menus
  return html`
    <article class="grid gap-3 rounded-box border p-4 ${isFull ? 'border-success bg-success/10' : 'border-base-300'}" aria-label=${name}>
      ${isFull ? html`<p class="font-bold wrap-anywhere">🎁 ¡Tu próximo ${name} es GRATIS!</p>` : nothing}
      <header class="flex items-baseline justify-between gap-3">
        <b class="min-w-0 wrap-anywhere">${name}</b>
        <span class="shrink-0 text-sm font-semibold">${isFull ? '🏆 LISTA' : `${stamps}/${fullCard} sellos`}</span>
      </header>
      <ol class="grid grid-cols-5 gap-2" aria-hidden="true">
        ${Array.from({ length: fullCard }, (_, place) => slot('🍜', place < stamps, place === stamps))}
        ${slot('🏆', false, isFull)}
      </ol>
      ${more > 0 ? html`<p class="text-sm">Y ya tienes ${more} ${more > 1 ? 'sellos' : 'sello'} más.</p>` : nothing}
      ${isFull ? use : nothing}
      ${redeemed ? html`<p class="text-sm opacity-75">✨ ${redeemed} ${redeemed > 1 ? 'menús gratis canjeados' : 'menú gratis canjeado'}</p>` : nothing}
    </article>`
}

/**
 * `isDone` goes before `isNext`. With 4 stamps the places 0 to 3 are filled and place 4 is dashed.
 * On a full card no place equals `stamps`, so the dashed ring moves on to the trophy.
 */
const slot = (sign: string, isDone: boolean, isNext: boolean) => html`
  <li class="grid aspect-square place-items-center rounded-full border-2 text-xl ${
    isDone ? 'border-primary bg-primary/15' : isNext ? 'border-dashed border-primary' : 'border-base-300'
  }"><span class=${isDone || isNext ? '' : 'opacity-25 grayscale'}>${sign}</span></li>`
