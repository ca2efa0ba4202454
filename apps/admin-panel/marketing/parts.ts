/** The parts of the marketing view, by their place in the address, in the order of the menu. */
export const marketingParts = {
  resumen: 'Resumen',
  'top-clientes': 'Top Clientes',
  segmentos: 'Segmentos',
  premios: 'Premios',
  campanas: 'Campañas',
  reglas: 'Reglas',
  'qr-portal': 'QR Portal Cliente',
}
export type MarketingPart = keyof typeof marketingParts
