/** How something stands, in a word and its colour. */
import { html } from 'lit-html'

export type StateLook = [words: string, look: string]

export const stateBadge = ([words, look]: StateLook) =>
  html`<span class="badge badge-soft whitespace-nowrap ${look}">${words}</span>`

/** The card provider's states of a subscription, in words for a person. */
const subscriptions: Record<string, StateLook> = {
  active: ['Activo', 'badge-success'],
  canceled: ['Cancelado', 'badge-error'],
  past_due: ['Impago', 'badge-warning'],
  incomplete: ['Pago pendiente', 'badge-warning'],
  incomplete_expired: ['Pago expirado', 'badge-error'],
  unpaid: ['Sin pagar', 'badge-error'],
  trialing: ['Periodo prueba', 'badge-primary'],
}

/** A restaurant without one simply pays. */
export const subscriptionBadge = (status: string | null) =>
  stateBadge(subscriptions[status || 'active'] ?? [status, ''])
