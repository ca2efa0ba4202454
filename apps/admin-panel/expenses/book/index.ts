/** The book of received invoices. */
import { nothing } from 'lit-html'
import type { Tab } from '../tab.ts'

export const bookTab: Tab = {
  open: () => {},
  draw: () => nothing,
}
