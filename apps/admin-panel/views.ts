/**
 * The views of the back office, in the order of the sidebar. A new one gets its folder, and here the line that loads it:
 * its script comes over the line when somebody opens it.
 */
import { pendingTasks } from '../shared/kitchen-office/tasks/tasks.ts'
import { alertCount } from './expenses/alerts.ts'
import { marketingParts } from './marketing/parts.ts'
import type { ViewEntry } from './view.ts'

export const views: ViewEntry[] = [
  {
    key: 'dashboard',
    label: 'Dashboard',
    sign: 'dashboard',
    short: 'Resumen',
    coversAll: true,
    load: async () => (await import('./dashboard/index.ts')).dashboard,
  },
  {
    key: 'multi-sede',
    label: 'Panel Multi-Sede',
    sign: 'domain',
    forOwners: true,
    coversAll: true,
    load: async () => (await import('./multi-sede/index.ts')).multiSede,
  },
  {
    key: 'facturas',
    label: 'Facturas',
    sign: 'request_quote',
    load: async () => (await import('./invoices/index.ts')).facturas,
  },
  {
    key: 'gestor-digital',
    label: 'Mi Gestor Digital',
    sign: 'account_balance',
    short: 'Papeles',
    waiting: alertCount,
    load: async () => (await import('./expenses/index.ts')).gestorDigital,
  },
  {
    key: 'settings',
    label: 'Configuración',
    sign: 'settings',
    forOwners: true,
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
    beginsAnew: true,
    load: async () => (await import('./menu/index.ts')).menu,
  },
  {
    key: 'cocina',
    label: 'Recetario / Tareas',
    sign: 'menu_book',
    waiting: pendingTasks,
    load: async () => (await import('./kitchen/index.ts')).cocina,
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
  {
    key: 'marketing',
    label: 'Marketing y Fidelidad',
    sign: 'loyalty',
    short: 'Club',
    parts: marketingParts,
    load: async () => (await import('./marketing/index.ts')).marketing,
  },
]
