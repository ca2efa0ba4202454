/** What was spent in a period, and the VAT that it leaves to be paid. */
import { nothing } from 'lit-html'
import type { Tab } from '../tab.ts'

export const summaryTab: Tab = {
  open: () => {},
  draw: () => nothing,
}
