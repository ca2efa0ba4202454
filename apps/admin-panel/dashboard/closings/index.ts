import { nothing } from 'lit-html'

/** The closings of the registers. */
export const closingsPanel = () => nothing
