/** The page on which the back office starts: what a new restaurant still lacks, and the ways to what is used most. */
import { html } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { heading } from '../heading.ts'
import { page } from '../state.ts'
import type { View } from '../views.ts'
import { closingsPanel } from './closings/index.ts'
import { historyPanel } from './history/index.ts'
import { loadWelcome, welcome } from './welcome.ts'

const ways = [
  { href: '#menu', sign: 'restaurant_menu', title: 'Carta', line: 'Platos, precios y menús' },
  { href: '#tables', sign: 'table_restaurant', title: 'Mesas y Plano', line: 'Salones y códigos QR' },
  { href: '#employees', sign: 'badge', title: 'Empleados', line: 'Tu equipo y sus PIN' },
  {
    href: '#delivery-config',
    sign: 'two_wheeler',
    title: 'Llevar y Reparto',
    line: 'Canales, zonas y horarios',
  },
  { href: '/cashier-panel/index', sign: 'point_of_sale', title: 'Caja', line: 'Cobrar y ver las mesas' },
  { href: '/kitchen-panel/index', sign: 'skillet', title: 'Cocina', line: 'Lo que se está preparando' },
]

export const dashboard: View = {
  open: loadWelcome,
  draw: () => html`
    ${heading(page.restaurantName, '¿Qué quieres hacer hoy?')} ${welcome()}
    <ul class="grid gap-4 sm:grid-cols-2 xl:grid-cols-3">${ways.map(
      ({ href, sign, title, line }) => html`<li>
        <a class="card h-full flex-row items-center gap-4 bg-base-100 p-5 hover:bg-primary/10" href=${href}>
          ${icon(sign, 'text-3xl text-primary')}
          <span class="min-w-0"><b class="block font-display text-lg">${title}</b><span class="opacity-75">${line}</span></span>
        </a>
      </li>`,
    )}</ul>
    ${closingsPanel()} ${historyPanel()}`,
}
