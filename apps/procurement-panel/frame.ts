/** The frame around the pages: the menu between them, beside the page or at the foot of a phone. */
import { html, nothing } from 'lit-html'
import { icon } from '../shared/icon.ts'
import logo from '../shared/logo.svg'
import { page } from './data.ts'

/**
 * Both menus of the frame are drawn from this list, in this order. The bar at the foot of a phone
 * has a fixed grid of four columns, so a fifth page needs that class changed too.
 */
const pages = [
  { sign: 'menu_book', label: 'Recetario', href: '/procurement-panel/recipe-book' },
  { sign: 'calculate', label: 'Escandallos', href: '/procurement-panel/recipes' },
  { sign: 'inventory_2', label: 'Inventario', href: '/procurement-panel/inventory' },
  { sign: 'shopping_cart', label: 'Pedidos', href: '/procurement-panel/orders' },
]

/**
 * The path is compared whole, after '.html' is taken out: '/procurement-panel/orders.html' and
 * '/procurement-panel/orders' both mark Pedidos, while a path with a slash at its end marks none.
 */
const isHere = (href: string) => location.pathname.replace('.html', '') === href

/**
 * The classes in here go only to the link of the current page; the phone's bar passes none, so
 * there weight and colour alone mark it. For the other links nothing leaves the aria-current
 * attribute out.
 */
const links = (look: string, here = '') =>
  pages.map(
    ({ sign, label, href }) => html`<a
      class="${look} ${isHere(href) ? `font-semibold text-primary ${here}` : 'hover:bg-base-200'}"
      href=${href}
      aria-current=${isHere(href) ? 'page' : nothing}
    >${icon(sign)} ${label}</a>`,
  )

/**
 * Both menus are in the page at once and the lg breakpoint decides which one shows. The bar is
 * fixed and covers what is beneath it, which is why main keeps the deep pb-28 until lg.
 */
export const frame = (content: unknown) => html`
  <div class="min-h-dvh lg:grid lg:grid-cols-[15rem_minmax(0,1fr)]">
    <aside class="sticky top-0 h-dvh overflow-y-auto border-r border-base-300 bg-base-100 px-3 py-2 text-sm max-lg:hidden">
      <a class="flex items-center gap-2 rounded-field px-2 py-2 hover:bg-base-200" href="/">
        <img class="size-8 rounded-lg object-contain" src=${logo} alt="" />
        <span class="leading-tight">
          <b class="block font-display text-lg">Zantivo</b><span class="text-xs opacity-75">SaaS Kitchen Admin</span>
        </span>
      </a>
      <nav class="pt-3" aria-label="Compras">
        ${links('flex min-h-11 items-center gap-3 rounded-field px-3', 'bg-primary/10')}
      </nav>
    </aside>
    <div class="flex min-w-0 flex-col">
      <header class="sticky top-0 z-10 flex items-center gap-2 bg-base-200 px-4 py-2 lg:px-8">
        <b class="min-w-0 flex-1 truncate">${page.restaurantName}</b>
        <div id="zv-topbar-slot"></div>
      </header>
      <main class="flex-1 px-4 pt-2 pb-28 lg:px-8 lg:pb-10">${content}</main>
    </div>
    <nav
      class="fixed inset-x-0 bottom-0 z-10 grid grid-cols-4 border-t border-base-300 bg-base-100 pb-[env(safe-area-inset-bottom)] lg:hidden"
      aria-label="Compras"
    >
      ${links('grid min-h-14 content-center justify-items-center text-xs')}
    </nav>
  </div>`

export const heading = (title: string, line: string, actions: unknown = nothing) => html`
  <div class="mb-5 flex flex-wrap items-end gap-x-6 gap-y-3">
    <div class="min-w-0 flex-1 basis-60">
      <h1 class="text-3xl font-bold">${title}</h1>
      <p class="opacity-75">${line}</p>
    </div>
    ${actions}
  </div>`
