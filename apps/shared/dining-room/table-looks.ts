/** How the state of a table looks and what it is called, on every floor. */
import { currency } from '../currency.ts'

/** Tables that need somebody now stand out from a full room; guests who eat do not. */
export const tableLooks = {
  calling: {
    box: 'border-warning bg-warning/40 shadow-lg ring-4 shadow-warning/60 ring-warning/30',
    badge: 'badge-warning badge-beat',
    mark: '!',
    words: 'llama',
    sign: 'notifications_active',
  },
  paying: {
    box: 'border-info bg-info/15',
    badge: 'badge-info',
    get mark() {
      return currency().symbol
    },
    words: 'espera para pagar',
    sign: 'receipt_long',
  },
  busy: {
    box: 'border-error/40 bg-error/5',
    badge: 'badge-error badge-soft',
    mark: '•',
    words: 'ocupada',
    sign: '',
  },
  free: {
    box: 'border-success/40 bg-base-100',
    badge: 'badge-success badge-soft',
    mark: '✓',
    words: 'libre',
    sign: '',
  },
}
