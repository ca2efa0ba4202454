/** The stamp cards: nine set menus of a kind, and the next one is free. */
import { html, nothing } from 'lit-html'
import { fullCard, menusEaten } from '../../../domain/club.ts'
import { menusOfferedNow } from '../data.ts'
import { openDynamicMenu } from '../set-menus/index.ts'
import { club, type StampCard } from './member.ts'
import { section } from './section.ts'

const many = (count: number, word: string) => `${count} ${word}${count === 1 ? '' : 's'}`

function progressOf(cards: StampCard[]) {
  const redeemed = cards.reduce((sum, card) => sum + card.total_redeemed_menus, 0)
  const eaten = menusEaten(cards)
  if (redeemed) return `${eaten} menús consumidos • ${redeemed} canjeados`
  return `${many(eaten, 'menú')} ${eaten === 1 ? 'consumido' : 'consumidos'}`
}

function promiseOf(cards: StampCard[]) {
  const left = fullCard - Math.max(...cards.map(card => card.current_stamps))
  return left <= 0 ? '¡TIENES UN MENÚ GRATIS DISPONIBLE!' : `¡${many(left, 'menú')} más para uno gratis!`
}

export function stampCards(close: () => void) {
  const cards = club.member?.tarjetas ?? []
  return section(
    '🎫 Tarjeta de Sellos',
    html`
      <p class="opacity-75">Come 9 y el 10º es gratis</p>
      ${
        cards.length
          ? html`${cards.map(card => stampCard(card, close))}
              <p>${progressOf(cards)}<br><b>${promiseOf(cards)}</b></p>`
          : html`<p class="rounded-box bg-base-200 p-4">Pide un menú para empezar a acumular sellos</p>`
      }`,
  )
}

function stampCard(card: StampCard, close: () => void) {
  const stamps = Math.min(card.current_stamps, fullCard)
  const isFull = stamps === fullCard
  const name = card.menu_nombre || 'Menú'
  const menu = menusOfferedNow().find(({ id }) => id === card.menu_id)
  const redeemed = card.total_redeemed_menus
  const slot = (sign: string, isDone: boolean, isNext: boolean) => html`
    <li class="grid aspect-square place-items-center rounded-full border-2 text-xl ${
      isDone ? 'border-primary bg-primary/15' : isNext ? 'border-dashed border-primary' : 'border-base-300'
    }"><span class=${isDone || isNext ? '' : 'opacity-25 grayscale'}>${sign}</span></li>`
  return html`
    <article class="grid gap-3 rounded-box border p-4 ${isFull ? 'border-warning bg-warning/10' : 'border-base-300'}" aria-label=${name}>
      <header class="flex items-baseline justify-between gap-3">
        <b class="min-w-0 wrap-anywhere">${name}</b>
        <span class="shrink-0 text-sm font-semibold">${isFull ? '🏆 LISTA' : `${stamps}/${fullCard} sellos`}</span>
      </header>
      <ol class="grid grid-cols-5 gap-2" aria-hidden="true">
        ${Array.from({ length: fullCard }, (_, place) => slot('🍜', place < stamps, place === stamps))}
        ${slot('🏆', false, isFull)}
      </ol>
      ${isFull ? html`<p class="font-bold">🎁 ¡Tu próximo ${name} es GRATIS!</p>` : nothing}
      ${
        isFull && menu
          ? html`<button
              class="btn btn-primary btn-lg text-base"
              @click=${() => {
                close()
                openDynamicMenu(menu)
              }}
            >Elegir mis platos</button>`
          : nothing
      }
      ${redeemed ? html`<p class="text-sm opacity-75">✨ ${many(redeemed, 'menú')} gratis ${redeemed > 1 ? 'canjeados' : 'canjeado'}</p>` : nothing}
    </article>`
}
