/** In what the purchases differ on the kitchen's display and at the owner's desk. */

export interface Purchasing {
  /** Without a draft, what was sent last is on the screen until it is received. */
  followsSent: boolean
  canStepBack: boolean
  /** Products are typed, and found by their names. Otherwise an ingredient is chosen, or something else typed. */
  typesNames: boolean
  /** Recurring products are looked through before they are added. */
  choosesRecurring: boolean
  /** Also with marks, notes, hours and names. */
  isDetailed: boolean
  words: typeof kitchenWords
  /** By which scripts reach what can be done; otherwise by the names that the functions have. */
  names?: Record<string, string>
}

const kitchenWords = {
  noSuppliers: 'Sin proveedores. Pulsa + Nuevo.',
  supplierAdded: 'Proveedor creado ✓',
  supplierChanged: 'Proveedor actualizado ✓',
  deleteSupplier: '¿Eliminar proveedor?',
  noOrder: 'No hay pedido activo',
  received: 'Pedido completado ✓',
  emptyOrder: 'Pedido vacío — pulsa Añadir',
  lineNeeds: 'Producto y cantidad obligatorios',
  lineAdded: 'Añadido al pedido ✓',
  noRecurring: 'No hay productos marcados como recurrentes',
  recurringThere: 'Todos los recurrentes ya están en el pedido',
  low: (count: number) => (count === 1 ? '1 producto bajo mínimo' : `${count} productos bajo mínimo`),
  addLow: 'Añadir al pedido',
  lowThere: 'Ya están en el pedido',
  lowAdded: 'Productos bajo mínimo añadidos ✓',
  nothingToSend: 'El pedido está vacío',
  noPhone: 'Este proveedor no tiene teléfono',
  noLines: 'No hay líneas para este proveedor',
  title: 'PEDIDO COCINA',
  noHistory: 'Sin historial todavía',
}

export const inKitchen: Purchasing = {
  followsSent: true,
  canStepBack: true,
  typesNames: true,
  choosesRecurring: true,
  isDetailed: true,
  words: kitchenWords,
}

export const atDesk: Purchasing = {
  followsSent: false,
  canStepBack: false,
  typesNames: false,
  choosesRecurring: false,
  isDetailed: false,
  words: {
    noSuppliers: 'Sin proveedores.',
    supplierAdded: 'Creado ✓',
    supplierChanged: 'Actualizado ✓',
    deleteSupplier: '¿Eliminar?',
    noOrder: 'No hay pedido',
    received: 'Recibido. Nuevo borrador listo.',
    emptyOrder: 'Pedido vacío',
    lineNeeds: 'Ingrediente (o texto libre) y cantidad obligatorios',
    lineAdded: 'Añadido ✓',
    noRecurring: 'No hay recurrentes',
    recurringThere: 'Ya están en el pedido',
    low: count => `${count} bajo mínimo`,
    addLow: 'Añadir',
    lowThere: 'Ya están',
    lowAdded: 'Añadidos ✓',
    nothingToSend: 'Pedido vacío',
    noPhone: 'Sin teléfono',
    noLines: 'Sin líneas para este proveedor',
    title: 'PEDIDO',
    noHistory: 'Sin historial',
  },
  names: {
    openProveedoresModal: 'adminOpenProveedores',
    openEditProveedor: 'adminOpenEditProv',
    deleteProveedor: 'adminDeleteProv',
    avanzarEstadoPedido: 'adminAvanzarEstadoPedido',
    openAddLineaPedido: 'adminOpenAddLinea',
    deleteLineaPedido: 'adminDeleteLinea',
    generarPedidoRecurrente: 'adminGenerarPedidoRecurrente',
    addStockAlertsToPedido: 'adminAddStockAlerts',
    sendWhatsAppOwner: 'adminSendWhatsAppOwner',
    sendWhatsAppProveedor: 'adminSendWhatsAppProv',
    openHistorialPedidos: 'adminOpenHistorial',
  },
}
