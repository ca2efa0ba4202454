/** The group at the table: whose phone is awake, and who is ready for the order to be sent. */
import { html, nothing } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { type Diner, isOnline, page } from '../state.ts'

export const onlineDiners = () => page.now.comensales.filter(isOnline)

/**
 * With whom an order goes out together: who is ready may have put the phone away, and nobody waits for the others who have, nor
 * for who has paid and chooses nothing more.
 */
export const takingPart = () =>
  page.now.comensales.filter(diner => diner.listo || (isOnline(diner) && !hasFinished(diner)))

export const hasFinished = ({ id, ha_pagado }: Diner) =>
  ha_pagado && !page.now.carrito.some(({ comensal_id }) => comensal_id === id)

/** Nothing while a diner is alone. */
export function groupStatus() {
  const diners = page.now.comensales
  if (!page.now.sesion || diners.length < 2) return nothing
  return html`
    <section id="group-status-panel" class="mb-3 rounded-box bg-base-100 px-3 pt-3 pb-2" aria-label="En la mesa">
      <p id="group-count-tag" class="mb-2 text-xs font-semibold opacity-75">
        ${onlineDiners().length} ACTIVOS / ${diners.length} TOTAL
      </p>
      <ul id="group-avatars" class="flex gap-3 overflow-x-auto pt-1 pb-1">${diners.map(avatar)}</ul>
    </section>`
}

function avatar(diner: Diner) {
  const online = isOnline(diner)
  const isMe = diner.id === page.now.yo
  const name = `${diner.nombre}${isMe ? ' (Yo)' : ''}`
  const ring = isMe ? 'ring-2 ring-primary' : 'ring-1 ring-base-300'
  return html`
    <li class="w-14 shrink-0 text-center text-xs" title="${name}: ${standing(diner)}" aria-label="${name}: ${standing(diner)}">
      <span class="relative mx-auto grid size-11 place-items-center rounded-full font-bold ${ring} ${online ? 'bg-base-200' : 'bg-base-300 opacity-60'}">
        ${online ? [...diner.nombre].slice(0, 2).join('').toUpperCase() : icon('bedtime', 'text-xl')}
        ${page.present.has(diner.id) ? html`<span class="absolute top-0 right-0 size-2.5 rounded-full bg-success"></span>` : nothing}
        ${
          diner.listo
            ? html`<span class="absolute -right-1 -bottom-1 grid size-5 place-items-center rounded-full bg-success text-success-content">${icon('check', 'text-sm')}</span>`
            : nothing
        }
      </span>
      <span class="mt-1 block truncate">${name}</span>
    </li>`
}

function standing(diner: Diner) {
  if (diner.listo) return '✅ Listo'
  if (!isOnline(diner)) return '💤 Inactivo'
  return page.present.has(diner.id) ? '🟢 Online' : '🕒 Activo hace poco'
}
