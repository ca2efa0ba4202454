/** The rooms of the restaurant with their tables, as they were drawn. */
import { html } from 'lit-html'
import { restaurant } from '../../shared/dining-room/restaurant.ts'

export const floorScreen = () =>
  html`<main class="flex-1">${restaurant.rooms.map(room => room.nombre)}</main>`
