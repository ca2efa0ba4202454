/** The categories by which a restaurant sorts its expenses. */
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { page } from '../state.ts'

const unsorted = '— Sin clasificar —'

let categories: { id: string; nombre: string; usar_en_escandallos: boolean }[] = []

/** Reads them once. */
export async function loadGastosCategorias() {
  if (categories.length) return
  const { data } = await backendClient
    .from('gastos_categorias')
    .select('id, nombre, usar_en_escandallos')
    .eq('local_id', page.adminLocalId)
    .order('orden')
  if (data) categories = data
  redraw()
}

export const categoryName = (id: string | null) => categories.find(one => one.id === id)?.nombre

/** Whether the products on documents of a category are what the kitchen cooks with. */
export const gdIsCategoryForEscandallos = (id: string | null) =>
  categories.some(one => one.id === id && one.usar_en_escandallos)

/** For a choice in a form: label by id, the empty one for none. */
export const categoryChoices = (none = unsorted): Record<string, string> => ({
  '': none,
  ...Object.fromEntries(categories.map(({ id, nombre }) => [id, nombre])),
})
