/** The ways of paying that this till offers. */
export const paymentMethods = () => ['Efectivo', 'Tarjeta']
