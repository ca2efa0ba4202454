/**
 * A Material Symbols icon, by its name: `icon('send')`. Decoration only: the button around it carries the words.
 * The built site has only the icons whose whole name stands in quotes somewhere in the sources.
 */
import { html } from 'lit-html'

export const icon = (name: string, classes = '') =>
  html`<span class="material-symbols-outlined ${classes}" aria-hidden="true" translate="no">${name}</span>`
