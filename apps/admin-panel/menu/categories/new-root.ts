/** The line in which new categories are typed, one after the other. */
import { html } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { busyLabel, newForm, once, saveRow } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { categories } from '../../catalogue.ts'
import { page } from '../../state.ts'

let typed = newForm('new-category', { nombre: '' })

function adminAddCategory(event: SubmitEvent) {
  event.preventDefault()
  const field = (event.target as HTMLFormElement).elements[0] as HTMLInputElement
  field.focus()
  const nombre = typed.values.nombre.trim()
  if (!nombre) return
  return once(adminAddCategory, async () => {
    const { error } = await saveRow('categorias', undefined, {
      id: typed.id,
      local_id: page.adminLocalId,
      nombre,
    })
    if (error) return showToast(`Error: ${error.message}`, 'error', 6000)
    typed = newForm('new-category', { nombre: '' })
    await categories.load()
  })
}

export const newRoot = () => html`
  <form class="flex w-full gap-2 max-sm:flex-col" @submit=${adminAddCategory}>
    <input
      class="input min-w-0 flex-1 text-base max-sm:w-full max-sm:flex-none"
      placeholder="Escribe el nombre y pulsa Enter…"
      aria-label="Nombre de la nueva categoría"
      autocomplete="off"
      enterkeyhint="done"
      .value=${live(typed.values.nombre)}
      @input=${({ target }: Event) => {
        typed.values.nombre = (target as HTMLInputElement).value
      }}
    />
    <button class="btn btn-primary">${busyLabel(adminAddCategory, 'Nueva categoría', 'Guardando…')}</button>
  </form>`
