/** A set menu at a glance. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { formatPrice } from '../../../shared/currency.ts'
import { icon, iconButton } from '../../../shared/icon.ts'
import { busyLabel } from '../../../shared/kit/index.ts'
import { grip } from '../../../shared/kit/sortable.ts'
import { bandInWords } from './bands.ts'
import type { StoredMenu } from './draft.ts'
import { editDynamicMenu } from './form.ts'
import { deleteDynamicMenu, duplicateDynamicMenu, toggleDmStatus } from './menus.ts'

/** Cards can be moved while none is hidden by a search. */
export const menuCard = (menu: StoredMenu, canMove: boolean) => html`
  <article class="card h-full gap-3 bg-base-100 p-4">
    <div class="flex items-start gap-2 ${menu.activo ? '' : 'opacity-60'}">
      ${canMove ? html`<span class="-ml-2">${grip(menu.nombre)}</span>` : nothing}
      <div class="min-w-0 flex-1">
        <h2 class="text-lg leading-snug font-semibold wrap-break-word">${menu.nombre}</h2>
        <p class="text-sm">
          ${menu.menu_pases.length} Pases •
          <span class=${menu.activo ? 'text-success' : ''}>${menu.activo ? 'Activo' : 'Inactivo'}</span>
        </p>
      </div>
      <p class="shrink-0 text-right leading-tight">
        <b class="money text-xl">${formatPrice(menu.precio_base)}</b>
        <small class="block opacity-75">Precio Base</small>
      </p>
    </div>
    ${badges(menu)}
    <ul class="flex flex-1 flex-wrap content-start gap-1.5 ${menu.activo ? '' : 'opacity-60'}">
      ${menu.menu_pases.map(({ nombre }) => html`<li class="badge badge-soft h-auto max-w-full wrap-break-word">${nombre || '—'}</li>`)}
    </ul>
    <footer class="flex flex-wrap items-center gap-1">
      <button class="btn flex-1" @click=${() => editDynamicMenu(menu.id)}>
        ${busyLabel(menu.id, html`${icon('tune')} Configurar`, 'Un momento…')}
      </button>
      ${iconButton('content_copy', 'Duplicar Menú', () => duplicateDynamicMenu(menu.id))}
      ${iconButton('delete', `Eliminar: ${menu.nombre}`, () => deleteDynamicMenu(menu.id))}
      <label class="flex min-h-11 items-center pl-2" title=${menu.activo ? 'Activo' : 'Inactivo'}>
        <input
          class="toggle toggle-primary"
          type="checkbox"
          role="switch"
          aria-label="${menu.nombre}: activo"
          .checked=${live(menu.activo)}
          @change=${({ target }: Event) => toggleDmStatus(menu.id, (target as HTMLInputElement).checked)}
        />
      </label>
    </footer>
  </article>`

/**
 * Draws no paragraph at all when a menu has neither bands nor the waiter-only mark, so the card
 * keeps no empty gap. Each badge has its own condition ending in nothing, because a bare length of
 * 0 would be printed as "0". All bands share one badge: two of them read like "⏰ Lun·Mar
 * 13:00–16:00 / ⏰ Sáb 20:00–23:00". They come from the stored menu and not from a draft, so the
 * card tells the hours as they were last read. The badges stay at full strength when the menu is
 * off, while its heading and courses fade.
 */
const badges = ({ franjas_horarias, solo_camarero }: StoredMenu) =>
  franjas_horarias.length || solo_camarero
    ? html`<p class="flex flex-wrap gap-1.5 text-sm">
        ${franjas_horarias.length ? html`<span class="badge h-auto bg-base-200">${franjas_horarias.map(bandInWords).join(' / ')}</span>` : nothing}
        ${solo_camarero ? html`<span class="badge bg-base-200">👨‍🍳 Solo Camarero</span>` : nothing}
      </p>`
    : nothing
