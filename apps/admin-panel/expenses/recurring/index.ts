/** Expenses that come back with the same amount, such as the rent. */
import { nothing } from 'lit-html'
import type { Tab } from '../tab.ts'

export const recurringTab: Tab = {
  open: () => {},
  draw: () => nothing,
}
