/**
 * The views of the back office, in the order of the sidebar. A new one gets its folder, and here the line that loads it:
 * its script comes over the line when somebody opens it.
 */

export interface View {
  /** Runs each time the view is opened, so that it always shows fresh data. */
  open: (tab: string) => unknown
  /** Runs when another tab of the open view is chosen. */
  turnTo?: (tab: string) => unknown
  draw: (tab: string) => unknown
}

export interface ViewEntry {
  /** Its part of the address: `#employees`. */
  key: string
  label: string
  sign: string
  /** Its name in the bar at the foot of a phone. */
  short?: string
  /** Views without it are not there yet. */
  load?: () => Promise<View>
}

export const views: ViewEntry[] = [
  { key: 'dashboard', label: 'Dashboard', sign: 'dashboard', short: 'Resumen' },
  { key: 'multi-sede', label: 'Panel Multi-Sede', sign: 'domain' },
  {
    key: 'settings',
    label: 'Configuración',
    sign: 'settings',
    load: async () => (await import('./settings/index.ts')).settings,
  },
  {
    key: 'employees',
    label: 'Empleados',
    sign: 'badge',
    load: async () => (await import('./employees/index.ts')).employees,
  },
  {
    key: 'menu',
    label: 'Carta',
    sign: 'restaurant_menu',
    short: 'Carta',
    load: async () => (await import('./menu/index.ts')).menu,
  },
  {
    key: 'tables',
    label: 'Mesas y Plano',
    sign: 'table_restaurant',
    load: async () => (await import('./tables/index.ts')).tables,
  },
  {
    key: 'printers',
    label: 'Impresoras',
    sign: 'print',
    load: async () => (await import('./printers/index.ts')).printers,
  },
  {
    key: 'kds-config',
    label: 'KDS Estaciones',
    sign: 'countertops',
    load: async () => (await import('./stations/index.ts')).kdsConfig,
  },
  {
    key: 'ai-config',
    label: 'Configuración AI',
    sign: 'smart_toy',
    load: async () => (await import('./assistant/index.ts')).assistant,
  },
  {
    key: 'payments',
    label: 'Pagos y Terminales',
    sign: 'credit_card',
    load: async () => (await import('./payments/index.ts')).payments,
  },
  { key: 'facturas', label: 'Facturas', sign: 'receipt_long' },
  {
    key: 'web-buttons',
    label: 'Botones Web',
    sign: 'web',
    load: async () => (await import('./web-buttons/index.ts')).webButtons,
  },
  {
    key: 'delivery-config',
    label: 'Llevar y Reparto',
    sign: 'two_wheeler',
    load: async () => (await import('./delivery/index.ts')).deliveryConfig,
  },
  { key: 'marketing', label: 'Marketing y Fidelidad', sign: 'loyalty', short: 'Club' },
  { key: 'gestor-digital', label: 'Mi Gestor Digital', sign: 'folder_open', short: 'Papeles' },
  { key: 'cocina', label: 'Recetario / Tareas', sign: 'menu_book' },
  { key: 'sedes', label: 'Gestionar Sedes', sign: 'store' },
]

/** Not for managers whom the owner has let in. */
const forOwners = ['multi-sede', 'settings']

export const viewsHere = () =>
  localStorage.getItem('zv_role') === 'encargado'
    ? views.filter(({ key }) => !forOwners.includes(key))
    : views
