/** The categories by which a restaurant sorts its expenses. */
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { page } from '../state.ts'

const unsorted = '— Sin clasificar —'

const known = {
  restaurant: '',
  rows: [] as { id: string; nombre: string; usar_en_escandallos: boolean }[],
}

/** Those of the managed restaurant, as far as they have been read. */
export const categories = () => (known.restaurant === page.adminLocalId ? known.rows : [])

/** Reads them once for each restaurant. */
export async function loadGastosCategorias() {
  const restaurant = page.adminLocalId
  if (categories().length) return
  const { data } = await backendClient
    .from('gastos_categorias')
    .select('id, nombre, usar_en_escandallos')
    .eq('local_id', restaurant)
    .order('orden')
  if (data) Object.assign(known, { restaurant, rows: data })
  redraw()
}

export const categoryName = (id: string | null) => categories().find(one => one.id === id)?.nombre

/** Whether the products on documents of a category are what the kitchen cooks with. */
export const gdIsCategoryForEscandallos = (id: string | null) =>
  categories().some(one => one.id === id && one.usar_en_escandallos)

/** For a choice in a form: label by id, the empty one for none. */
export const categoryChoices = (none = unsorted): Record<string, string> => ({
  '': none,
  ...Object.fromEntries(categories().map(({ id, nombre }) => [id, nombre])),
})
