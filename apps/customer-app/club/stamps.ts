/** The stamp cards: nine set menus of a kind, and the next one is free. */
import { html } from 'lit-html'
import { fullCard, menusEaten, type StampCard } from '../../../domain/club.ts'
import { stampCard } from '../../shared/club/stamp-card.ts'
import { menusOfferedNow } from '../data.ts'
import { openDynamicMenu } from '../set-menus/index.ts'
import { club } from './member.ts'
import { section } from './section.ts'

/**
 * Draws the stamp cards with a line on what was eaten and redeemed and one on how far the next
 * free menu is. stampCards reads the member's cards, hands each to withMenu, which adds a way to
 * its set menu, and sums them up below; without cards it shows a hint instead.
 */
const many = (count: number, word: string) => `${count} ${word}${count === 1 ? '' : 's'}`

function progressOf(cards: StampCard[]) {
  const redeemed = cards.reduce((sum, card) => sum + card.total_redeemed_menus, 0)
  const eaten = menusEaten(cards)
  if (redeemed) return `${eaten} menús consumidos • ${redeemed} canjeados`
  // One menu reads "1 menú consumido", none reads "0 menús consumidos".
  return `${many(eaten, 'menú')} ${eaten === 1 ? 'consumido' : 'consumidos'}`
}

/**
 * Only the fullest card counts, as stamps of different cards do not add up: with 3 and 7 stamps,
 * fullCard - 7 are left. Needs at least one card, since Math.max of nothing is -Infinity;
 * stampCards sees to that.
 */
function promiseOf(cards: StampCard[]) {
  const left = fullCard - Math.max(...cards.map(card => card.current_stamps))
  return left <= 0 ? '¡TIENES UN MENÚ GRATIS DISPONIBLE!' : `¡${many(left, 'menú')} más para uno gratis!`
}

export function stampCards(close: () => void) {
  const cards = club.member?.tarjetas ?? []
  return section(
    '🎫 Tarjeta de Sellos',
    html`
      <div class="flex items-center gap-3 rounded-box bg-base-200 px-4 py-3">
        <span class="text-3xl" aria-hidden="true">🍱</span>
        <p class="min-w-0 flex-1 leading-tight"><b>Menú del Día</b><br><span class="text-sm opacity-75">Come 9 y el 10º es gratis</span></p>
        <p class="text-center leading-tight"><b class="text-primary">¡GRATIS!</b><br><span class="text-xs opacity-75">10ª VISITA</span></p>
      </div>
      ${
        cards.length
          ? html`${cards.map(card => withMenu(card, close))}
              <p>${progressOf(cards)}<br><b>${promiseOf(cards)}</b></p>`
          : html`<p class="rounded-box bg-base-200 p-4">Pide un menú para empezar a acumular sellos</p>`
      }`,
  )
}

/** A full card leads to its menu, as long as that is on offer. */
function withMenu(card: StampCard, close: () => void) {
  // Looked up at each drawing among the menus served at this hour. Outside its hours a menu is not
  // found, and the card is drawn without the button.
  const menu = menusOfferedNow().find(({ id }) => id === card.menu_id)
  const choose = () => {
    close()
    if (menu) openDynamicMenu(menu)
  }
  return stampCard(
    card,
    menu &&
      html`<button class="btn btn-primary btn-lg text-base" @click=${choose}>Elegir mis platos</button>`,
  )
}
