/** The rooms of the restaurant with their tables, as they were drawn. */
import { html } from 'lit-html'

export const floorScreen = () => html`<main class="flex-1"></main>`
