/** State of the invoice page. It is gone with the page. */
import type { Invoice } from '../../domain/invoices/invoice.ts'
import type { IssuersFace, Uninvoiced } from '../../domain/invoices/issuer.ts'

export const page = {
  /** The ticket named by the receipt's code. */
  id: new URLSearchParams(location.search).get('id') ?? '',
  isLoading: true,
  /** The error, as the guest reads it. */
  error: '',
  /** No answer came: the same question may get one later. */
  mayRetry: false,
  /** Whose ticket it is. */
  restaurant: null as IssuersFace | null,
  /** The sale that may be invoiced. */
  sold: null as Uninvoiced | null,
  /** The number of the invoice that was issued before. */
  existing: '',
  customer: { nif: '', name: '', address: '', email: '' },
  /** The guest looks at what will stand on the invoice. */
  isReviewing: false,
  isIssuing: false,
  invoice: null as Invoice | null,
  /** "missing": the invoice exists, but its PDF could not be made. */
  pdf: 'waiting' as 'waiting' | 'given' | 'missing',
  isMailed: false,
}
