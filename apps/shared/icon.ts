/**
 * A Material Symbols icon, by its name: `icon('send')`. Decoration only: the button around it carries the words.
 * The built site has only the icons whose whole name stands in quotes somewhere in the sources.
 */
import { html } from 'lit-html'

export const icon = (name: string, classes = '') =>
  html`<span class="material-symbols-outlined ${classes}" aria-hidden="true" translate="no">${name}</span>`

/** A button that shows only a sign; its words are read out, and shown where a mouse rests. */
export const iconButton = (sign: string, words: string, use: () => void, look = '') => html`
  <button class="btn btn-ghost btn-square ${look}" type="button" aria-label=${words} title=${words} @click=${use}>${icon(sign)}</button>`
