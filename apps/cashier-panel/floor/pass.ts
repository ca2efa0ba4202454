/** Dishes that wait at the pass: a button of the left bar with its list. */
import { html } from 'lit-html'

export const passButton = () => html``
