/** Switching the allergens of the products one by one. */
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { showToast } from '../../../shared/toast.ts'
import { products } from '../../catalogue.ts'

/** Allergens on their way to the backend, by product. The lists are replaced, never changed in place. */
const underWay = new Map<string, string[]>()
const none: string[] = []
export const switchingOf = (product: string) => underWay.get(product) ?? none

/** The last switch of each product: the next waits for it, as it may turn the same one back. */
const last = new Map<string, Promise<void>>()

export function _toggleAlergeno(product: string, allergen: string) {
  const switched = (last.get(product) ?? Promise.resolve()).then(() => send(product, allergen))
  last.set(product, switched)
  underWay.set(product, [...switchingOf(product), allergen])
  redraw()
  return switched
}

/** Shown once it is stored. */
async function send(id: string, allergen: string) {
  const product = products.rows?.find(one => one.id === id)
  if (product) {
    const { data, error } = await backendClient.rpc('set_producto_alergeno', {
      p_id: id,
      p_alergeno: allergen,
      p_value: !product.alergenos.includes(allergen),
    })
    if (error) {
      showToast(`${product.nombre}: ${error.message}`, 'error', 6000)
      products.load()
    } else
      products.rows = products.rows?.map(one => (one.id === id ? { ...one, alergenos: data } : one)) ?? null
  }
  underWay.set(id, switchingOf(id).toSpliced(switchingOf(id).indexOf(allergen), 1))
  redraw()
}
