/** The line in which new categories are typed, one after the other. */
import { html } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { redraw } from '../../../shared/draw.ts'
import { busyLabel, newForm, once, saveRow } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { categories } from '../../catalogue.ts'
import { page } from '../../state.ts'

const blank = () => newForm('new-category', { nombre: '' })
let typed = blank()
let sent: typeof typed | undefined
/** New categories are stored in the order in which they are typed, however fast. */
let last: Promise<unknown> = Promise.resolve()

/** The field is free for the next name at once. One that is refused comes back, unless that has been begun. */
async function adminAddCategory(event: SubmitEvent) {
  event.preventDefault()
  const field = (event.target as HTMLFormElement).elements[0] as HTMLInputElement
  field.focus()
  const category = typed
  const nombre = category.values.nombre.trim()
  if (!nombre) return
  sent = category
  typed = blank()
  // the next letter may come before the next drawing
  field.value = ''
  const written = once(category, () =>
    last.then(() =>
      saveRow('categorias', undefined, { id: category.id, local_id: page.adminLocalId, nombre }),
    ),
  )
  last = written
  const answer = await written
  if (!answer?.error) return categories.load()
  showToast(`«${nombre}»: Error: ${answer.error.message}`, 'error', 6000)
  if (!typed.values.nombre) typed = category
  redraw()
}

export const newRoot = () => html`
  <form class="flex w-full gap-2 max-sm:flex-col" @submit=${adminAddCategory}>
    <input
      class="input min-w-0 flex-1 text-base max-sm:w-full max-sm:flex-none"
      placeholder="Escribe el nombre y pulsa Enter…"
      aria-label="Nombre de la nueva categoría"
      autocomplete="off"
      ?autofocus=${!categories.rows?.length}
      enterkeyhint="done"
      .value=${live(typed.values.nombre)}
      @input=${({ target }: Event) => {
        typed.values.nombre = (target as HTMLInputElement).value
      }}
    />
    <button class="btn btn-primary">${busyLabel(sent, 'Nueva categoría', 'Guardando…')}</button>
  </form>`
