/**
 * The pages of the site, each at its address. They are built from this list: where another version was unpacked too, its
 * pages lie beside these.
 */
export const pages = [
  'admin-panel/index',
  'admin-panel/login',
  'admin-panel/reset-password',
  'baja/index',
  'cashier-panel/index',
  'cashier-panel/reservas',
  'club/index',
  'confirmar-reserva',
  'customer-app/index',
  'dashboard/index',
  'datafono/index',
  'domicilio/index',
  'factura/index',
  'floor-plan-admin/index',
  'impresoras/index',
  'index',
  'kitchen-panel/index',
  'llevar/index',
  'reservar/index',
  'procurement-panel/inventory',
  'procurement-panel/orders',
  'procurement-panel/recipe-book',
  'procurement-panel/recipes',
  'registro',
  'rider-panel/index',
  'tarjeta/index',
  'waiter-handset/index',
  'waiter-panel/index',
]
