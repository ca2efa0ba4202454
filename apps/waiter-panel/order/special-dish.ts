/** A dish that is not on the menu, typed by the waiter. */
import { html, nothing } from 'lit-html'
import { currency } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { modal } from '../../shared/modal.ts'
import { page } from '../state.ts'
import type { SpecialCourse } from './cart-lines.ts'

export interface SpecialDish {
  name: string
  price: string
  quantity: number
  course: SpecialCourse
  stationId: string | null
}

const courses: [SpecialCourse, string][] = [
  [0, 'Directo'],
  [1, '1º Plato'],
  [2, '2º Plato'],
  [3, '3º Plato'],
  [5, 'Postre'],
]

// ---------------------------------------------------------------- handlers

export function openEspecialSheet() {
  page.specialDish = { name: '', price: '', quantity: 1, course: 0, stationId: null }
  page.dialog = 'special-dish'
  redraw()
}

export function closeEspecialSheet() {
  page.specialDish = null
  page.dialog = null
  redraw()
}

function change(changes: Partial<SpecialDish>) {
  if (page.specialDish) Object.assign(page.specialDish, changes)
  redraw()
}

export const especialQtyChange = (by: 1 | -1) =>
  change({ quantity: Math.max(1, (page.specialDish?.quantity ?? 1) + by) })
export const especialSetPase = (course: SpecialCourse) => change({ course })
export const especialSetStation = (stationId: string | null) => change({ stationId })

/** Both "4,50" and "4.50" are prices; what is no number counts as 0. */
const typedPrice = (text: string) => Number(text.trim().replace(',', '.')) || 0

export function confirmEspecial() {
  const dish = page.specialDish
  if (!dish) return
  const name = dish.name.trim()
  if (!name) return alert('Escribe un nombre para el plato especial')
  const station = page.stations.find(({ id }) => id === dish.stationId)
  page.cart.lines.push({
    _especial: true,
    _nombre: name,
    _precio: typedPrice(dish.price),
    _pase: dish.course,
    _estacion_id: station?.id ?? null,
    _estacion_nombre: station?.nombre ?? null,
    quantity: dish.quantity,
    course: page.course,
  })
  closeEspecialSheet()
}

// ---------------------------------------------------------------- the sheet

export function specialDishSheet() {
  const dish = page.specialDish
  if (!dish) return nothing
  return modal({
    title: 'Plato especial',
    close: closeEspecialSheet,
    body: html`<div class="grid gap-4">
      <label class="grid gap-2">
        Nombre del plato
        <input
          class="input input-lg w-full"
          placeholder="Ej: Tataki de atún especial"
          maxlength="120"
          autocomplete="off"
          autofocus
          @input=${({ target }: Event) => change({ name: (target as HTMLInputElement).value })}
        >
      </label>
      <div class="flex items-end gap-4">
        <label class="grid min-w-0 flex-1 gap-2">
          Precio (${currency().symbol})
          <input
            class="input input-lg money w-full"
            placeholder="0.00"
            inputmode="decimal"
            autocomplete="off"
            @input=${({ target }: Event) => change({ price: (target as HTMLInputElement).value })}
          >
        </label>
        <div class="flex items-center gap-2">
          <button class="btn btn-circle" aria-label="Menos" data-every-tap @click=${() => especialQtyChange(-1)}>−</button>
          <output class="money w-6 text-center text-xl">${dish.quantity}</output>
          <button class="btn btn-circle" aria-label="Más" data-every-tap @click=${() => especialQtyChange(1)}>+</button>
        </div>
      </div>
      <div class="flex flex-wrap gap-2" role="group" aria-label="Pase">
        ${courses.map(([course, words]) => chip(words, dish.course === course, () => especialSetPase(course)))}
      </div>
      <div class="flex flex-wrap gap-2" role="group" aria-label="Estación de cocina">
        ${chip('Sin estación', !dish.stationId, () => especialSetStation(null))}
        ${page.stations.map(({ id, nombre, icono, color }) =>
          chip(
            html`<span class="flex" style="color:${color || '#137fec'}">${icon(icono || 'kitchen')}</span> ${nombre}`,
            dish.stationId === id,
            () => especialSetStation(id),
            color || '#137fec',
          ),
        )}
      </div>
    </div>`,
    actions: html`
      <button class="btn btn-lg" @click=${closeEspecialSheet}>Cancelar</button>
      <button class="btn btn-primary btn-lg flex-1" @click=${confirmEspecial}>Añadir</button>`,
  })
}

const chip = (words: unknown, chosen: boolean, choose: () => void, color = 'var(--color-primary)') => html`
  <button
    class="btn rounded-full border-2 font-medium"
    style=${chosen ? `border-color:${color};background:color-mix(in oklab, ${color} 12%, white)` : ''}
    aria-pressed=${chosen}
    @click=${choose}
  >
    ${words}
  </button>`
