/** The quarter's books, packed for the accountant. */
import { nothing } from 'lit-html'
import type { Tab } from '../tab.ts'

export const closingTab: Tab = {
  open: () => {},
  draw: () => nothing,
}
