/** The form of a product, new or known. */
import type { NewRows } from '../../../../domain/rows.ts'
import { changeRow } from '../../../shared/backend/change-row.ts'
import { type Form, newForm, openForm, saveRow } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { _loadMenuData, categories, type Product, products } from '../../catalogue.ts'
import { _autoTranslateCarta } from '../../languages/translate.ts'
import { page } from '../../state.ts'
import { openCategories } from '../categories/index.ts'
import { changesOf } from './changes.ts'
import { fields } from './fields.ts'
import { asRow, asTyped, blank } from './values.ts'

/**
 * A product cannot do without a category, so the menu is loaded first when its categories are not
 * there yet. Rows still missing after that mean that loading failed, and the failure is shown; a
 * loaded but empty list leads to openCategories instead.
 */
export async function newProduct() {
  if (!categories.rows) await _loadMenuData()
  const [first] = categories.rows ?? []
  if (first) return openProduct(newForm('product', { ...blank, categoria_id: first.id }))
  if (!categories.rows) return showToast(`Error: ${categories.failure}`, 'error')
  showToast('Primero crea al menos una categoría para tus productos', 'warning', 4500)
  openCategories()
}

/** Opens a product of the loaded menu in its form. */
export async function editProduct(id: string) {
  if (!products.rows) await _loadMenuData()
  const product = products.rows?.find(one => one.id === id)
  if (product) await openProduct(newForm('product', blank, asTyped(product)), product)
}

async function openProduct(form: Form<typeof blank>, product?: Product) {
  // The search text stays outside form.values, because asRow copies all of those into the row.
  const related = { search: '' }
  const stored = await openForm(form, {
    title: product ? 'Editar Producto' : 'Nuevo Producto',
    size: 'large',
    button: 'Guardar Producto',
    fields: () => fields(form, related),
    async save() {
      const { error } = await store(form, product)
      if (!error) return { error }
      // PostgreSQL reports a broken foreign key with 23503. The choice of category is emptied and
      // the message put at its field, so this branch sets no refusal.
      if (error.code === '23503') {
        // all that a product cannot be without
        await categories.load()
        form.values.categoria_id = ''
        form.wrong.categoria_id = 'Esa categoría ya no existe. Elige otra.'
        return null
      }
      form.refusal = `❌ No se pudo guardar el producto: ${error.message || error.code || 'error desconocido'}`
      return null
    },
  })
  // what was refused may have been changed or deleted elsewhere
  if (stored || form.refusal) await _loadMenuData()
  if (stored) _autoTranslateCarta()
}

/**
 * A new product is stored under form.id, so another attempt from the same form sends the same id.
 */
async function store(form: Form<typeof blank>, product?: Product) {
  const row = asRow(form.values)
  if (!product)
    return saveRow('productos', undefined, {
      ...row,
      id: form.id,
      local_id: page.adminLocalId,
    } as NewRows['productos'])
  // The first values go through asRow as well: changesOf then gets two rows of the same shape,
  // with trimmed names and null for an empty category.
  const answer = await changeRow('productos', product.id, now => changesOf(asRow(form.first), row, now))
  // PostgREST answers PGRST116 when a single row was asked for and none came. The message
  // continues the sentence that save() begins.
  return answer.error?.code === 'PGRST116'
    ? { error: { ...answer.error, message: 'ya no existe. Lo ha eliminado otra persona.' } }
    : answer
}
