/** How the states of a booking are called, and their colours. */

const looks: Record<string, [words: string, look: string]> = {
  sentada: ['SENTADA', 'badge-success'],
  confirmada: ['CONFIRMADA', 'badge-info'],
  pendiente: ['PENDIENTE', 'badge-warning'],
  espera: ['EN ESPERA', 'badge-accent'],
  // the soft one of this kind is as dark as the page
  cancelada: ['CANCELADA', 'badge-ghost text-base-content'],
  no_show: ['NO SHOW', 'badge-error'],
}

export const lookOf = (estado: string) => looks[estado] ?? [estado.toUpperCase(), 'badge-warning']
