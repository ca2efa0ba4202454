/** A dish that is not on the menu, typed by the waiter. */
import { html } from 'lit-html'
import { currency, formatPriceNum } from '../../shared/currency.ts'
import type { SpecialCourse } from '../../shared/dining-room/cart-lines.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { icon } from '../../shared/icon.ts'
import { amount, amountIn, choices, newForm, numberField, openForm, text } from '../../shared/kit/index.ts'
import { page } from '../state.ts'

/**
 * The keys turn into strings at run time, which is why the form starts with '0' and the chosen
 * value goes through Number before it reaches the cart.
 */
const courses: Record<SpecialCourse, string> = {
  0: 'Directo',
  1: '1º Plato',
  2: '2º Plato',
  3: '3º Plato',
  5: 'Postre',
}

/**
 * Collects the dish in a form and adds it to the cart at hand as a line of its own, carrying its
 * own name and price instead of a product id.
 */
export async function openEspecialSheet() {
  const form = newForm('special', { name: '', price: '', quantity: 1, course: '0', station: '' })
  const isConfirmed = await openForm(form, {
    title: 'Plato especial',
    button: 'Añadir',
    fields: () => html`
      ${text(form, 'name', {
        label: 'Nombre del plato',
        placeholder: 'Ej: Tataki de atún especial',
        required: 'Escribe un nombre para el plato especial',
        most: 120,
        atOnce: true,
      })}
      <div class="flex items-start gap-4">
        <div class="flex-1">
          ${numberField(form, 'price', { label: `Precio (${currency().symbol})`, placeholder: formatPriceNum(0) })}
        </div>
        ${amount(form, 'quantity', { label: 'Cantidad' })}
      </div>
      ${choices(form, 'course', { label: 'Pase', options: courses })}
      ${choices(form, 'station', { label: 'Estación de cocina', options: { '': 'Sin estación', ...stations() } })}`,
  })
  // Leaving the form without confirming keeps the cart as it was.
  if (!isConfirmed) return
  const { name, price, quantity, course, station: stationId } = form.values
  // Looked up by id to get the name as well. Without a chosen station nothing is found, and both
  // station fields of the line become null.
  const station = restaurant.stations.find(({ id }) => id === stationId)
  // The line carries two courses: _pase is the one chosen in the form, course the one set on the
  // page. Choosing Postre gives _pase 5, whatever page.course is.
  page.cart.lines.push({
    _especial: true,
    _nombre: name.trim(),
    _precio: amountIn(price),
    _pase: Number(course) as SpecialCourse,
    _estacion_id: station?.id ?? null,
    _estacion_nombre: station?.nombre ?? null,
    quantity,
    course: page.course,
  })
}

/**
 * Options by station id, spread after the entry for no station. A station without a colour or icon
 * gets a default one.
 */
const stations = () =>
  Object.fromEntries(
    restaurant.stations.map(({ id, nombre, icono, color }) => [
      id,
      html`<span class="flex" style="color:${color || '#137fec'}">${icon(icono || 'kitchen')}</span> ${nombre}`,
    ]),
  )
