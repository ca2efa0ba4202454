/** A photo or a PDF of a document becomes an expense. */
import { nothing } from 'lit-html'
import type { Tab } from '../tab.ts'

export const uploadTab: Tab = {
  open: () => {},
  draw: () => nothing,
}
