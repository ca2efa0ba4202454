/** The names of categories: asked for, and stored. A name that is refused can be mended. */
import { newForm, openForm, saveRow, text } from '../../../shared/kit/index.ts'
import { type Category, categories } from '../../catalogue.ts'
import { page } from '../../state.ts'

/**
 * Renaming and adding a sub-category ask the same question through `askName`: the first hands over
 * the category, the second only the parent's id. An empty name is answered as if without error,
 * but nothing is written.
 */
export const _renameCategory = (category: Category) => askName('Nuevo nombre de la categoría:', category)

export const _addSubcategory = ({ id, nombre }: Category) =>
  askName(`Nombre de la nueva subcategoría dentro de "${nombre}":`, undefined, id)

async function askName(question: string, category?: Category, parent_id?: string) {
  const form = newForm('category', { nombre: '' }, category)
  const stored = await openForm(form, {
    title: question,
    size: 'small',
    button: 'Aceptar',
    quick: true,
    fields: () => text(form, 'nombre', { label: question, alone: true }),
    save: async () => {
      const nombre = form.values.nombre.trim()
      if (!nombre) return { error: null }
      return saveRow('categorias', category, {
        id: form.id,
        local_id: page.adminLocalId,
        nombre,
        ...(parent_id && { parent_id }),
      })
    },
  })
  // A refused name loads the list as well, even if the dialog was then given up; leaving without
  // either costs no request.
  if (stored || form.refusal) categories.load()
}
