/** The menu: featured dishes, a bar of categories, and their dishes. */
import { html } from 'lit-html'
import { bottomNav } from '../nav.ts'
import { page } from '../state.ts'

export const menuScreen = () => html`
  <main class="pb-28">${page.products.map(({ nombre }) => html`<p>${nombre}</p>`)}</main>
  ${bottomNav()}`
