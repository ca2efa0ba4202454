/** Terms agreed when a restaurant is sold: asked for by the form of the sales reps and by the list of the restaurants. */
import { html, nothing } from 'lit-html'
import { sellable } from '../../domain/price-list.ts'
import { backendClient } from '../shared/backend/index.ts'
import { euros } from '../shared/console/written.ts'
import { amountIn, choice, type Form, newList, numberField } from '../shared/kit/index.ts'
import { showToast } from '../shared/toast.ts'

export const plans = newList({ read: () => backendClient.from('planes').select().order('orden') })

/** The plans that reps sell. */
export const soldPlans = () => sellable(plans.rows ?? [])

interface SaleTerms {
  plan: string
  periodo: 'mensual' | 'anual'
  /** The monthly price, as typed, where it is negotiated. */
  price: string
}

/** As a dialog begins, once the plans are there. */
export function freshTerms(): SaleTerms {
  const all = soldPlans()
  const plan = all.find(({ preferido }) => preferido) ?? all[0]
  return { plan: plan?.nombre ?? '', periodo: 'mensual', price: '' }
}

const isNegotiated = ({ plan }: SaleTerms) =>
  soldPlans().some(({ nombre, tipo }) => nombre === plan && tipo === 'negociado')

export const termFields = (form: Form<SaleTerms>) => html`
    ${choice(form, 'plan', {
      label: 'Plan vendido',
      options: Object.fromEntries(
        soldPlans().map(({ nombre, tipo, precio_mensual: price }) => [
          nombre,
          tipo === 'negociado' ? `${nombre} (precio acordado)` : `${nombre} (${euros(price)}/mes)`,
        ]),
      ),
      hint:
        plans.rows && !soldPlans().length
          ? 'No hay planes de pago: los nombra el ajuste PRICE_LIST.'
          : undefined,
    })}
    ${choice(form, 'periodo', { label: 'Período', options: { mensual: 'Mensual', anual: 'Anual' } })}
    ${
      isNegotiated(form.values)
        ? numberField(form, 'price', { label: 'Precio mensual acordado (€)', placeholder: '0' })
        : nothing
    }`

/**
 * Whether a restaurant is still in the care of the rep whom the page names, or already of the one who is to get it, as after a lost
 * answer; none is null. If not, a colleague was faster, and is not overruled unseen.
 */
export async function isStillWith(restaurant: string, reps: (string | null)[]) {
  const { data, error } = await backendClient
    .from('comercial_ventas')
    .select('comercial_id')
    .eq('local_id', restaurant)
    .eq('es_renovacion', false)
  if (error) showToast(`Error: ${error.message}`, 'error')
  else if (reps.includes(data[0]?.comercial_id ?? null)) return true
  else showToast('Alguien acaba de cambiar su comercial. Míralo antes de seguir.', 'warning', 6000)
  return false
}

/** True once the sale is recorded; why not has been told. */
export async function recordSale(restaurant: string, rep: string, terms: SaleTerms) {
  const price = isNegotiated(terms) ? amountIn(terms.price) : null
  if (price === 0) {
    showToast(`Indica el precio mensual acordado del plan ${terms.plan}`, 'error')
    return false
  }
  const { error } = await backendClient.rpc('superadmin_assign_venta', {
    p_local_id: restaurant,
    p_comercial_id: rep,
    p_plan: terms.plan,
    p_periodo: terms.periodo,
    p_business_price: price,
  })
  if (error) showToast(`Error: ${error.message}`, 'error')
  return !error
}
