/** What suppliers charge for each product, and how it has changed. */
import { nothing } from 'lit-html'
import type { Tab } from '../tab.ts'

export const catalogueTab: Tab = {
  open: () => {},
  draw: () => nothing,
}
