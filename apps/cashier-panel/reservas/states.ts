/** How the states of a booking are called, and their colours. */

const looks: Record<string, [words: string, look: string]> = {
  sentada: ['SENTADA', 'badge-success'],
  confirmada: ['CONFIRMADA', 'badge-primary'],
  pendiente: ['PENDIENTE', 'badge-warning'],
  espera: ['EN ESPERA', 'badge-accent'],
  cancelada: ['CANCELADA', 'badge-neutral'],
  no_show: ['NO SHOW', 'badge-error'],
}

export const lookOf = (estado: string) => looks[estado] ?? [estado.toUpperCase(), 'badge-warning']
