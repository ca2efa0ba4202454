/** The staff apps, who may use them, and which one a person starts in. */

const everything = ['Manager', 'admin']

/**
 * `as const` keeps each key a literal, from which `Panel` is made. The order here is also the
 * order that `panelsFor` gives.
 */
export const panels = [
  { key: 'admin-panel', sign: '🖥️', label: 'Panel Admin', roles: everything },
  { key: 'dashboard', sign: '📊', label: 'Ventas en vivo', roles: everything },
  { key: 'waiter-panel', sign: '🍽️', label: 'Comandero', roles: [...everything, 'Camarero', 'Cajero'] },
  { key: 'kitchen-panel', sign: '👨‍🍳', label: 'Cocina KDS', roles: [...everything, 'Cocina'] },
  { key: 'procurement-panel', sign: '🧺', label: 'Compras y costes', roles: [...everything, 'Cocina'] },
  { key: 'cashier-panel', sign: '💰', label: 'Caja', roles: [...everything, 'Cajero'] },
  { key: 'rider-panel', sign: '🛵', label: 'Repartos', roles: [...everything, 'Repartidor'] },
] as const

export type Panel = (typeof panels)[number]['key']

/**
 * One shared role is enough; names must match exactly, capitals included.
 */
export const panelsFor = (roles: string[]) =>
  panels.filter(panel => panel.roles.some(role => roles.includes(role)))

/** On a phone whoever serves gets the handset app; elsewhere the first role of this order decides. */
export function firstPanel(roles: string[], onPhone: boolean): Panel {
  const is = (...wanted: string[]) => wanted.some(role => roles.includes(role))
  if (onPhone && is('Camarero', 'Manager', 'admin')) return 'waiter-panel'
  // The order decides for those with several roles: Cocina and Camarero together give the kitchen,
  // unless the phone line above has answered.
  if (is('Cocina')) return 'kitchen-panel'
  if (is('Repartidor')) return 'rider-panel'
  if (is('Cajero')) return 'cashier-panel'
  if (is('Camarero')) return 'waiter-panel'
  // Managers at a desk end here, and so does anybody without a role named above.
  return 'admin-panel'
}

/**
 * Either sign is enough, so a desktop window of 768 pixels counts too.
 */
export const onPhone = () =>
  innerWidth <= 768 ||
  /Android|webOS|iPhone|iPad|iPod|BlackBerry|IEMobile|Opera Mini/i.test(navigator.userAgent)

/**
 * Gives '/cashier-panel/index', but '/procurement-panel/inventory'.
 */
export const addressOf = (panel: Panel) =>
  `/${panel}/${panel === 'procurement-panel' ? 'inventory' : 'index'}`
