/** A still picture of the back office. Nothing in it answers: the tour leads through it. */
import { html, nothing } from 'lit-html'
import { icon } from '../shared/icon.ts'
import { welcome } from './sections.ts'
import { page } from './state.ts'

/**
 * Draws a mock of the back office: a menu at the side, a header with launchers, and the content of
 * one section. Which section is shown comes from the page's state, so changing that and drawing
 * again is enough to move on. The optional third value of an entry is written out as its tour id,
 * and the same id tells which entry belongs to the section shown.
 */
const entries: [name: string, sign: string, tourId?: string][] = [
  ['Dashboard', 'dashboard'],
  ['Configuración', 'settings'],
  ['Empleados', 'badge'],
  ['Carta', 'restaurant_menu', 'nav-carta'],
  ['Mesas y Plano', 'table_restaurant', 'nav-mesas'],
  ['Impresoras', 'print', 'nav-impresoras'],
  ['KDS Estaciones', 'soup_kitchen'],
  ['Pagos y Terminales', 'credit_card', 'nav-tpv'],
  ['Facturas', 'receipt_long'],
]

/**
 * Each pair is the text shown and its tour id.
 */
const launchers = [
  ['📱 Comandero', 'topbar-comandero'],
  ['💳 Caja', 'topbar-caja'],
  ['🛵 Riders', 'topbar-riders'],
]

export function office() {
  // Until a section is set, the welcome one is shown. Its entry is compared with the tour ids of
  // the menu: "nav-mesas" highlights "Mesas y Plano". A section without an entry highlights the
  // first one, "Dashboard", so that place in the list matters. Entries without a tour id get no
  // such attribute, and a section without an add label gets no button.
  const { title, entry, add, content } = page.section ?? welcome
  return html`
    <div class="flex grow">
      <ul class="w-60 shrink-0 border-r border-base-300 bg-base-100 p-3 max-[640px]:hidden">
        ${entries.map(
          ([name, sign, tourId], place) => html`
          <li
            class="flex min-h-11 items-center gap-3 rounded-field px-3 ${(entry ? tourId === entry : !place) ? 'bg-primary/10 font-semibold text-primary' : ''}"
            data-tour-id=${tourId ?? nothing}
          >${icon(sign)} ${name}</li>`,
        )}
      </ul>
      <main class="grid min-w-0 grow content-start gap-5 p-4 md:p-8">
        <header class="flex flex-wrap items-center gap-3">
          <h1 id="mock-title" class="mr-auto text-3xl font-bold">${title}</h1>
          ${add ? html`<span id="mock-add-btn" class="rounded-field bg-primary px-4 py-2.5 font-semibold text-primary-content">+ ${add}</span>` : nothing}
          <ul class="flex flex-wrap gap-2">
            ${launchers.map(([name, tourId]) => html`<li class="rounded-field border border-base-300 bg-base-100 px-3 py-2.5 font-semibold max-sm:px-2 max-sm:text-sm" data-tour-id=${tourId}>${name}</li>`)}
          </ul>
        </header>
        <section id="mock-section" class="card block bg-base-100 p-6">${content}</section>
      </main>
    </div>
    <span
      id="support-fab"
      class="fixed right-5 bottom-5 grid size-14 place-content-center rounded-full bg-primary text-primary-content shadow-xl"
      data-tour-id="support-btn"
    >${icon('support_agent')}</span>`
}
