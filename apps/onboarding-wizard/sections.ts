/** The office at each step of the tour. The orders and riders are there to look at. */
import { html } from 'lit-html'

/**
 * What the office shows during a step. These objects are built once, when the module loads, and
 * page.section points at one of them, so changing one in place would last for the rest of the
 * visit.
 */
export interface Section {
  title: string
  /** The entry of the side menu that is marked; without one it is the first. */
  entry?: string
  /** The button that adds the first one. */
  add?: string
  /**
   * Either a lit-html template or a plain string, as in welcome; lit-html renders both, and a
   * string comes out as text, not as markup.
   */
  content: unknown
}

/**
 * Builds the view of a part that has nothing in it yet. The title is put in lower case to stand
 * inside the sentence, so Carta reads "Aún no tienes carta". The same add text labels the button
 * and is quoted in the sentence, which keeps the two alike.
 */
const empty = (title: string, entry: string, add: string): Section => ({
  title,
  entry,
  add,
  content: html`<p>Aún no tienes ${title.toLowerCase()}. Pulsa el botón <strong>${add}</strong> para crear el primero.</p>`,
})

/**
 * Shared by the waiter's view and the till's, so that the order taken in one step is the bill paid
 * in the next. The amounts are fixed text: 6,50 + 18,00 + 3,00 = 27,50, where 3,00 is for both
 * waters. A changed line needs its total changed by hand.
 */
const receipt = (total: string) => html`
  <dl class="mt-3 grid max-w-sm grid-cols-[1fr_auto] gap-x-6 gap-y-2 rounded-box bg-base-200 p-4">
    <dt>1× Croquetas</dt><dd class="money">6,50€</dd>
    <dt>1× Lubina</dt><dd class="money">18,00€</dd>
    <dt>2× Agua</dt><dd class="money">3,00€</dd>
    <dt class="border-t border-base-300 pt-2 font-semibold">${total}</dt>
    <dd class="money border-t border-base-300 pt-2 text-lg">27,50€</dd>
  </dl>`

/**
 * Table 2 is the one whose order is shown, table 4 is occupied, and 1, 3, 5 and 6 get the plain
 * border. The list in waiter tests for 2 and 4 again to add the star and the word, so the numbers
 * have to change in both places.
 */
const tableLook = (table: number) => {
  if (table === 2) return 'border-primary bg-primary/10'
  return table === 4 ? 'border-error/60 bg-error/10' : 'border-success/50'
}

/**
 * The tables are list items without a handler, so a tap on them does nothing. Its table 2 is the
 * one that the till charges in the following step.
 */
const waiter: Section = {
  title: 'Comandero',
  content: html`
    <h3 class="font-semibold">📱 Plano de sala — pulsa una mesa para abrir</h3>
    <ul class="mt-3 grid max-w-sm grid-cols-3 gap-3">
      ${[1, 2, 3, 4, 5, 6].map(
        table =>
          html`<li class="money rounded-box border-2 p-4 text-center text-2xl ${tableLook(table)}">${table}${table === 2 ? ' ★' : ''}${table === 4 ? html`<span class="block font-sans text-xs font-normal">Ocupada</span>` : ''}</li>`,
      )}
    </ul>
    <p class="mt-5 font-semibold">Productos en mesa 2 (tu primera comanda):</p>
    ${receipt('Total')}`,
}

/**
 * Like the tables, the ways to pay are list items without handlers. The heading names table 2 in
 * fixed text, so it has to follow the table chosen in waiter.
 */
const till: Section = {
  title: 'Caja',
  content: html`
    <h3 class="font-semibold">💳 Cobrar mesa 2 — ticket pendiente</h3>
    ${receipt('TOTAL')}
    <ul class="mt-4 grid max-w-sm grid-cols-2 gap-3">
      ${['💵 Efectivo', '💳 Tarjeta', '📱 Bizum', '✂️ Dividir'].map(
        way =>
          html`<li class="rounded-field border border-base-300 p-4 text-center font-semibold">${way}</li>`,
      )}
    </ul>
    <p class="mt-4">Tras cobrar, la mesa queda libre y se imprime el ticket. ¡Has cerrado tu primer ciclo de venta!</p>`,
}

/**
 * The circle shows the first letter of the name, M for Marta, and is hidden from screen readers
 * because the full name follows. The words of the badge and its colour class come in separately,
 * so each call has to pair them rightly.
 */
const rider = (name: string, order: number, address: string, state: string, look: string) => html`
  <li class="flex items-center gap-3 rounded-box border border-base-300 p-4">
    <span class="grid size-11 shrink-0 place-content-center rounded-full bg-neutral font-semibold text-neutral-content" aria-hidden="true">${name[0]}</span>
    <span class="mr-auto"><strong>${name}</strong> · #${order}<span class="block text-sm">${address}</span></span>
    <span class="badge ${look}">${state}</span>
  </li>`

const riders: Section = {
  title: 'Riders',
  content: html`
    <h3 class="font-semibold">🛵 Pedidos a domicilio en curso</h3>
    <ul class="mt-3 grid max-w-lg gap-3">
      ${rider('Marta', 1024, 'Calle Mayor 12 · 1,2 km', 'En ruta', 'badge-info')}
      ${rider('Iván', 1025, 'Plaza del Sol 3 · 0,4 km', 'Entregado', 'badge-success')}
    </ul>
    <p class="mt-4">Asigna pedidos en 1 toque y mira la ubicación de tus riders en tiempo real.</p>`,
}

/**
 * Stands outside TOUR_STEPS, so it does not count as a step: the tour's first bubble, 1/7, is
 * already about the menu.
 */
export const welcome: Section = {
  title: 'Dashboard',
  content: 'Bienvenido. Sigue el tour para configurar tu restaurante y aprender el ciclo de venta completo.',
}

/**
 * The order here is the order of the tour, and the counter and the label of the last button follow
 * from the length. Each target has to equal a data-tour-id in the page; where none is found or
 * visible, the bubble stands in the middle instead. In the first three steps the target is also
 * the entry marked in the side menu, so the two should be changed together.
 */
export const TOUR_STEPS: { target: string; title: string; text: string; section: Section }[] = [
  {
    target: 'nav-carta',
    title: 'Crea tu carta',
    text: 'Es lo primero: crea las categorías y añade tus productos con su precio.',
    section: empty('Carta', 'nav-carta', 'Nuevo producto'),
  },
  {
    target: 'nav-mesas',
    title: 'Configura tus mesas',
    text: 'Repártelas por zonas, como salón, terraza y barra. Son las que el camarero abre desde su móvil.',
    section: empty('Mesas y Plano', 'nav-mesas', 'Crear mesa'),
  },
  {
    target: 'nav-impresoras',
    title: 'Conecta tu impresora',
    text: 'Enlaza la impresora térmica por USB, Bluetooth o red: saca los tickets y las comandas de cocina y barra.',
    section: empty('Impresoras', 'nav-impresoras', 'Añadir impresora'),
  },
  {
    target: 'topbar-comandero',
    title: 'Haz tu primera comanda',
    text: 'Abre el comandero, elige una mesa, añade productos y envíalos a cocina.',
    section: waiter,
  },
  {
    target: 'topbar-caja',
    title: 'Cobra desde Caja',
    text: 'Cobra en efectivo, con tarjeta o con Bizum. Se imprime el ticket y la mesa queda libre.',
    section: till,
  },
  {
    target: 'topbar-riders',
    title: 'Gestiona tus riders',
    text: 'Asigna los repartos y sigue a tus riders en directo. Si no tienes reparto, sáltate este paso.',
    section: riders,
  },
  {
    target: 'support-btn',
    title: '¿Tienes cualquier duda?',
    text: 'Con este botón llegas a soporte en cualquier momento.',
    section: {
      title: 'Dashboard',
      content: 'Pulsa el botón flotante de abajo a la derecha para escribirnos cuando lo necesites.',
    },
  },
]
