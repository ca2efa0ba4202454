/**
 * Card payments over the internet: the guest pays on a page of the provider, each restaurant on its own account there. For the demo
 * a trial card page stands in beside the trial printers.
 */
import type { FastifyInstance } from 'fastify'
import Stripe from 'stripe'
import type { Caller } from '../server/database/index.ts'
import { addressForPhones } from '../server/network.ts'
import type { Settings } from '../server/settings.ts'
import type { CardAccount, Checkout } from './card-account.ts'
import { trialCardPage } from './card-payments-trial.ts'

export interface CardPayments {
  /** The account with this key, or the demo's trial one; null when there is neither: nobody eats for free elsewhere. */
  accountOf(key: string | null, isDemo?: boolean): CardAccount | null
  /** A webhook's checkout, if it is about one. Null unless the notice was signed with the secret. */
  noticed(body: string, signature: string, secret: string): { checkout: string | null } | null
  /** The routes of the trial card page. */
  page: ((app: FastifyInstance) => Promise<void>) | null
}

/**
 * This site, as the card page leads back to it, whatever address was sent. A trial may run under any name: then it is the one under
 * which the guest has opened it.
 */
export function siteOfGuest(address: string, { host: opened }: Caller, { trialPrinters, siteUrl }: Settings) {
  const { origin, host } = new URL(address)
  const known = [siteUrl, addressForPhones(siteUrl)].some(own => own && new URL(own).origin === origin)
  return known || (trialPrinters && host === opened) ? origin : new URL(siteUrl).origin
}

export function openCardPayments({ stripeUrl, trialPrinters }: Settings): CardPayments {
  const trial = trialPrinters ? trialCardPage() : null
  const { protocol, hostname, port } = new URL(stripeUrl ?? 'https://api.stripe.com')
  const server = {
    host: hostname,
    port: port || (protocol === 'https:' ? 443 : 80),
    protocol: protocol.slice(0, -1) as 'http' | 'https',
  }
  const withKey = (key: string) =>
    new Stripe(key, { ...server, timeout: 10_000, maxNetworkRetries: 1, telemetry: false })
  return {
    accountOf: (key, isDemo = false) => (key ? overStripe(withKey(key)) : (isDemo && trial?.account) || null),
    noticed(body, signature, secret) {
      try {
        const { type, data } = Stripe.webhooks.constructEvent(body, signature, secret)
        return { checkout: type.startsWith('checkout.session.') ? (data.object as { id: string }).id : null }
      } catch {
        return null
      }
    },
    page: trial?.page ?? null,
  }
}

function overStripe(stripe: Stripe): CardAccount {
  return {
    async open({ reference, amount, currency, title, paidUrl, cancelledUrl }) {
      const { id, url } = await stripe.checkout.sessions.create(
        {
          mode: 'payment',
          // others would leave open for days whether they pay
          allowed_payment_method_types: ['card'],
          line_items: onlyLine({ amount, currency, title }),
          client_reference_id: reference,
          locale: 'auto',
          success_url: paidUrl,
          cancel_url: cancelledUrl,
        },
        { idempotencyKey: reference },
      )
      return { id, url: url as string }
    },
    async link({ reference, paidUrl, ...payment }) {
      const { url } = await stripe.paymentLinks.create(
        {
          payment_method_types: ['card'],
          line_items: onlyLine(payment),
          restrictions: { completed_sessions: { limit: 1 } },
          inactive_message: 'Ya está pagado. Gracias.',
          after_completion: { type: 'redirect', redirect: { url: paidUrl } },
        },
        { idempotencyKey: reference },
      )
      return url
    },
    async stateOf(id) {
      const { status, payment_status, payment_intent } = await stripe.checkout.sessions.retrieve(id)
      const state = payment_status === 'paid' ? 'paid' : status === 'expired' ? 'over' : 'open'
      return { state, transaction: payment_intent as string | null }
    },
    async close(id) {
      await stripe.checkout.sessions.expire(id)
    },
    async giveBack(transaction, amount, currency) {
      try {
        const { data } = await stripe.refunds.list({ payment_intent: transaction, limit: 100 })
        const refused = data.filter(({ status }) => status === 'failed' || status === 'canceled')
        const known = data.filter(refund => !refused.includes(refund))
        const wanted = inSmallestUnits(amount, currency)
        const missing = wanted - known.reduce((sum, refund) => sum + refund.amount, 0)
        if (missing <= 0) return known.every(({ status }) => status === 'succeeded') ? 'done' : 'waiting'
        if (refused.length) return 'failed'
        const refund = await stripe.refunds.create(
          { payment_intent: transaction, amount: missing },
          { idempotencyKey: `devolver-${transaction}-${wanted}` },
        )
        return refund.status === 'succeeded' ? 'done' : 'waiting'
      } catch (error) {
        if (isRefusal(error)) return 'failed'
        throw error
      }
    },
  }
}

const onlyLine = ({ amount, currency, title }: Pick<Checkout, 'amount' | 'currency' | 'title'>) => [
  {
    quantity: 1,
    price_data: {
      currency: currency.toLowerCase(),
      unit_amount: inSmallestUnits(amount, currency),
      product_data: { name: title },
    },
  },
]

/** A retry would not help: the key is no longer good, or the provider refuses. */
const isRefusal = (error: unknown) =>
  error instanceof Stripe.errors.StripeInvalidRequestError ||
  error instanceof Stripe.errors.StripeAuthenticationError ||
  error instanceof Stripe.errors.StripePermissionError

const withoutDecimals = 'BIF CLP DJF GNF JPY KMF KRW MGA PYG RWF VND VUV XAF XOF XPF'.split(' ')
const withThree = 'BHD JOD KWD OMR TND'.split(' ')

/** As the provider counts: cents for most currencies, whatever decimals the restaurant's prices have. */
function inSmallestUnits(amount: number, currency: string) {
  const decimals = withoutDecimals.includes(currency) ? 0 : withThree.includes(currency) ? 3 : 2
  return Math.round(amount * 10 ** decimals)
}

/** The provider's error for the log, without anything of the restaurant's key. */
export const asProviderError = (error: unknown) =>
  error instanceof Stripe.errors.StripeError
    ? [error.type, error.code, error.statusCode].filter(Boolean).join(' ')
    : String(error)

/** Why the provider refuses, in its own words, which may repeat the key or a part of it; null when something else went wrong. */
export function refusalIn(error: unknown, key: string | null) {
  if (!isRefusal(error)) return null
  const { message } = error as Error
  const withoutKey = key ? message.replaceAll(key, '…') : message
  return withoutKey.replace(/\S*\*\S*|\b[prs]k_\w+/g, '…').slice(0, 500)
}

export const isTooLittle = (error: unknown) =>
  error instanceof Stripe.errors.StripeError && error.code === 'amount_too_small'
