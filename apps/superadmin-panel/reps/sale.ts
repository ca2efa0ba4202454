/** Records that a rep has sold the service to a restaurant. */
import { html } from 'lit-html'
import { publish } from '../../shared/handlers.ts'
import { busyLabel, choice, newForm, once, submits } from '../../shared/kit/index.ts'
import { areRight } from '../../shared/kit/page-form.ts'
import { showToast } from '../../shared/toast.ts'
import { reps } from '../reps-list.ts'
import { freshTerms, isStillWith, recordSale, soldPlans, termFields } from '../sale-terms.ts'
import { activeReps, book, loadComerciales, restaurantNames } from './data.ts'

/**
 * Keeps the one form with which a restaurant is given to a rep. saleForm draws it, and sending it
 * runs assignVenta, which checks the input, makes sure of the present rep, records the sale and
 * reads the reps again. The values live here between drawings.
 */
const form = newForm('rep-sale', { restaurant: '', rep: '', ...freshTerms() })

const assignVenta = () =>
  once(form, async () => {
    const { restaurant, rep } = form.values
    if (!restaurant || !rep) return showToast('Selecciona restaurante y comercial', 'error')
    if (!areRight(form)) return
    // Goes by the rep the page knows of, or null for none, and the one chosen: moving a restaurant
    // from A to B passes [A, B]. If that no longer holds, nothing is recorded and the reps are
    // read again.
    if (!(await isStillWith(restaurant, [keeper(restaurant)?.id ?? null, rep]))) return loadComerciales()
    if (!(await recordSale(restaurant, rep, form.values))) return
    // Emptied only after recording, so a failed attempt keeps its input. Rep and plan stay for the
    // next sale.
    Object.assign(form.values, { restaurant: '', price: '' })
    showToast('Venta asignada ✓')
    await loadComerciales()
  })
publish({ assignVenta })

/** The rep who has the restaurant now, and would lose it. */
const keeper = (restaurant: string) =>
  reps.rows?.find(({ id }) => book.sales.get(id)?.some(({ local_id }) => local_id === restaurant))

export function saleForm() {
  // Emptied before the fields are built, so no check from an earlier drawing lingers.
  form.checks.clear()
  const current = keeper(form.values.restaurant)
  // Fills in the first plan only while none is chosen. If no plans are there yet, it stays empty
  // and the next drawing tries again.
  form.values.plan ||= soldPlans()[0]?.nombre ?? ''
  return html`<section class="card gap-4 bg-base-100 p-5">
    <h2 class="text-lg font-bold">Asignar Venta a Comercial</h2>
    <form class="grid items-start gap-4 sm:grid-cols-2 xl:grid-cols-4" novalidate @submit=${submits(assignVenta)}>
      ${choice(form, 'restaurant', {
        label: 'Restaurante',
        options: { '': 'Seleccionar...', ...restaurantNames() },
        hint: current && `Ahora lo lleva ${current.nombre}.`,
      })}
      ${choice(form, 'rep', { label: 'Comercial', options: { '': 'Seleccionar...', ...activeReps() } })}
      ${termFields(form)}
      <button class="btn sm:col-start-1 sm:justify-self-start">${busyLabel(form, 'Asignar', 'Asignando…')}</button>
    </form>
  </section>`
}
