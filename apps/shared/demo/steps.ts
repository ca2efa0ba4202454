/** Steps of the guided tour in each app: its words, and what they point at. */
import type { Panel } from '../panels.ts'

/**
 * One stop of a tour. startTour walks the array by index, so the place in the list is the order
 * shown and gives the count in the bubble, such as "Paso 2 de 6". The selector is looked up afresh
 * at each draw, also on resize, and the first match in sight wins: [id^="mesa-"] may fit many
 * tables and still shows one. A selector that matches nothing raises no error, so an id renamed in
 * an app merely sends the step to the middle.
 */
export interface Step {
  /** The element that is shown; without one, or while it is out of sight, the step stands in the middle. */
  sel?: string
  /**
   * Numbers such as "Paso 1" in a title are plain words, apart from the bubble's own count, which
   * includes the opening step.
   */
  title: string
  /**
   * lit-html puts this in as text, so tags would appear as written. Figures such as "14 platos"
   * are fixed words too, not read from the data: they have to be changed by hand along with the
   * examples.
   */
  body: string
}

/**
 * Keyed by the panel that showDemoBar finds in the address; a panel without an entry gets the bar
 * without the tour button. An entry needs at least one step, since startTour reads the first at
 * once. Only the admin-panel tour starts by itself, 2.5 seconds after the bar is shown, and not
 * once a tour has been finished or skipped: one flag serves them all. The last step's button reads
 * "¡Empezar!", so a step added at the end takes over that label.
 */
export const tours: Partial<Record<Panel, Step[]>> = {
  'admin-panel': [
    {
      title: '👋 Bienvenido al demo',
      body: 'En dos minutos te enseñamos lo principal. Los datos son de ejemplo y solo tuyos: cámbialos sin miedo.',
    },
    {
      sel: '[data-view="menu"]',
      title: '🍽️ Tu carta digital',
      body: '14 platos de ejemplo, entre entrantes, carnes, pescados, postres y bebidas. Edítalos o añade los tuyos.',
    },
    {
      sel: '[data-view="employees"]',
      title: '👥 Tu equipo',
      body: '5 empleados de ejemplo, con su puesto, su turno y su PIN. A los tuyos les envías el acceso por WhatsApp.',
    },
    {
      sel: '[data-view="tables"]',
      title: '🪑 Mesas y Plano',
      body: '5 mesas de ejemplo en el plano de la sala. Añade más, cambia su forma y colócalas como en tu local.',
    },
    {
      sel: '#zv-pill',
      title: '🔀 Navega entre todos los puestos',
      body: 'Desde tu perfil pasas al comandero, a la cocina, a la caja y a los repartos.',
    },
    {
      title: '🎉 ¡Empieza por el Comandero!',
      body: 'Ábrelo desde tu perfil, elige una mesa y haz tu primera comanda. La guía sigue allí.',
    },
  ],
  'waiter-panel': [
    {
      title: '🍽️ Comandero — toma de pedidos',
      body: 'Aquí están todas las mesas. Toca una para empezar a tomar nota.',
    },
    {
      sel: '[id^="mesa-"]',
      title: '🪑 Paso 1 — Abre una mesa',
      body: 'Toca una mesa libre, di cuántos comensales son y se abre su comanda.',
    },
    {
      sel: '#product-grid',
      title: '🛒 Paso 2 — Añade platos',
      body: 'Con la mesa abierta tienes la carta delante: cada toque añade un plato.',
    },
    {
      sel: '#enviar-comanda-final',
      title: '📤 Paso 3 — Envía a cocina',
      body: 'Revisa el pedido y pulsa «Enviar comanda»: aparece en la pantalla de cocina al momento.',
    },
    {
      sel: '#cobrar-mesa-btn',
      title: '💰 Paso 4 — Cuando esté listo, cobra',
      body: 'Cuando la cocina haya terminado, cobra en efectivo o con tarjeta. Por Bizum se cobra en la caja.',
    },
    {
      title: '👨‍🍳 Ahora ve a ver la cocina',
      body: 'Abre «Cocina KDS» desde tu perfil: verás llegar las comandas y podrás marcar los platos listos.',
    },
  ],
  'kitchen-panel': [
    {
      title: '👨‍🍳 KDS Cocina — pantalla de cocina',
      body: 'Las comandas llegan del comandero en el momento, cada una en su tarjeta y con su tiempo.',
    },
    {
      sel: '#station-tabs-container',
      title: '🏷️ Estaciones de cocina',
      body: 'Filtra por estación: cada pantalla puede mostrar solo los platos de la suya.',
    },
    {
      sel: '#tickets-grid',
      title: '🧾 Los tickets de pedido',
      body: 'Cada tarjeta es el pedido de una mesa. Toca un plato cuando esté hecho y pasa al pase.',
    },
    {
      sel: '[title="Resumen global de pedidos"]',
      title: '📊 Botón Resumen',
      body: 'Todos los platos pendientes, sumados. Muy útil cuando hay mucho trabajo.',
    },
    {
      title: '🔄 Flujo del plato',
      body: 'Llega la comanda, tocas el plato, queda en el pase y el camarero lo recoge y lo marca servido. El pase se puede omitir.',
    },
    {
      title: '💰 ¡Ahora ve a la Caja!',
      body: 'Con todos los platos listos, abre «Caja» desde tu perfil y cobra la mesa.',
    },
  ],
  'cashier-panel': [
    {
      title: '💰 Panel de Caja',
      body: 'Aquí se cobran las mesas, se lleva el efectivo y se cierra la caja.',
    },
    {
      sel: '#salon-view',
      title: '🪑 Mesas del salón',
      body: 'Cada mesa con su estado y su importe. Toca una ocupada para ver su cuenta y cobrarla.',
    },
    {
      sel: '#checkout-actions-container',
      title: '💳 Métodos de pago',
      body: 'Con una mesa abierta cobras en efectivo, con tarjeta o por Bizum, o divides la cuenta. El cliente pide su factura con el código del ticket.',
    },
    {
      sel: '[title="Gestionar Caja"]',
      title: '🏦 Cierre de caja',
      body: 'Al acabar el turno, cuenta el efectivo y ten el informe del día.',
    },
    {
      title: '✅ ¡Tour completado!',
      body: 'Ya has visto el recorrido entero de Zantivo: comandero, cocina y caja.',
    },
  ],
}
