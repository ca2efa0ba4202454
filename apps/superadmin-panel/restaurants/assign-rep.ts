/** Gives a restaurant its sales rep with what was agreed, or takes it out of a rep's care. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { mailAddress } from '../../shared/console/written.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { closeDialogs, confirmDelete, newForm, openForm, searchField } from '../../shared/kit/index.ts'
import { found } from '../../shared/kit/list.ts'
import { showToast } from '../../shared/toast.ts'
import { levelBadge, repMark } from '../rep-badges.ts'
import { isOnLeave, type Rep, reps } from '../reps-list.ts'
import { freshTerms, isStillWith, plans, recordSale, termFields } from '../sale-terms.ts'
import { loadRestaurantDirectory, restaurantOf } from './data.ts'

/** Reps who may be chosen in the open dialog, and the one who is. */
const choice = { list: reps, rep: null as Rep | null }

/**
 * Choosing and undoing a choice both empty the search, so whoever goes back to the list sees it
 * whole. The redraw comes from the filter function.
 */
function choose(rep: Rep | null) {
  choice.rep = rep
  filterAssignComerciales('')
}

function filterAssignComerciales(search: string) {
  choice.list.search = search
  redraw()
}

publish({
  filterAssignComerciales,
  selectAssignComercial: (id: string) => choose(reps.rows?.find(rep => rep.id === id) ?? null),
  clearAssignComercial: () => choose(null),
  // requestSubmit fires the form's submit event, which a plain submit() would skip, so the form's
  // own handler runs.
  confirmAssignComercial: () => document.querySelector<HTMLFormElement>('form#assign-rep')?.requestSubmit(),
  closeAssignComercialModal: closeDialogs,
})

/**
 * Opens the dialog only if there is a rep to choose: having none at all and having only reps on
 * leave each get their own message.
 */
export async function quickAssignComercial(id: string, name: string) {
  // Plans are read at each opening, the reps only if none are loaded; Promise.all lets the null
  // through.
  await Promise.all([plans.load(), reps.rows?.length ? null : reps.load()])
  if (!reps.rows?.length)
    return showToast('No hay comerciales creados. Crea uno primero en la sección Comerciales.', 'error')
  if (reps.rows.every(isOnLeave)) return showToast('No hay comerciales activos', 'error')
  // A function and not a value, because the directory may be read again while the dialog is open.
  // The text and the check on saving then follow the new rep.
  const current = () => restaurantOf(id)?.rep
  const form = newForm('assign-rep', freshTerms())
  // The dialog searches in a shallow copy, so typing here leaves the search of the shared list
  // alone. The rep chosen last time is forgotten. This must come before openForm, whose fields
  // read both.
  Object.assign(choice, { list: { ...reps, search: '' }, rep: null })

  const stored = await openForm(form, {
    title: '🤝 Asignar Comercial',
    quick: true,
    button: 'Asignar',
    doing: 'Asignando…',
    fields: () => html`
      <p class="wrap-anywhere">
        ${current() ? `Cambiar comercial de "${name}" (actual: ${current()?.nombre})` : `Asignar "${name}" a un comercial`}
      </p>
      ${choice.rep ? chosenRep(choice.rep) : repList()} ${termFields(form)}`,
    // Gives { error: null } only once the sale is recorded. No rep chosen, a restaurant that has
    // changed hands, and a failed recording all end in null.
    async save() {
      // Kept aside, since the choice could change during the waits below. For a restaurant of A
      // given to B, the check gets [A, B], with null in place of A if nobody had it.
      const chosen = choice.rep
      if (!chosen) showToast('Selecciona un comercial de la lista', 'error')
      else if (!(await isStillWith(id, [current()?.id ?? null, chosen.id]))) await loadRestaurantDirectory()
      else if (await recordSale(id, chosen.id, form.values)) return { error: null }
      return null
    },
  })
  if (!stored) return
  showToast(`Asignado a ${choice.rep?.nombre} ✓`)
  loadRestaurantDirectory()
}

const level = ({ nivel, porcentaje }: Rep) => levelBadge(nivel, `${nivel} · ${porcentaje}%`)

/**
 * Stands in for the list once a rep is chosen; its cross brings the list back.
 */
const chosenRep = (rep: Rep) => html`
  <div class="flex min-h-14 items-center gap-3 rounded-box border border-primary bg-primary/10 px-4 py-1">
    <b class="min-w-0 flex-1 wrap-anywhere">✓ ${rep.nombre}</b> ${level(rep)}
    <button class="btn btn-ghost btn-square -mr-3" type="button" aria-label="Elegir otro" @click=${() => choose(null)}>${icon('close')}</button>
  </div>`

/**
 * Reps on leave are left out here, whatever the search, so they cannot be picked from the list.
 */
function repList() {
  const { list } = choice
  const active = found(list, rep => !isOnLeave(rep))
  return html`<div class="grid gap-2">
    ${searchField(list, 'Buscar comercial por nombre...', { look: 'w-full' })}
    <ul class="max-h-56 overflow-y-auto rounded-box border border-base-300">
      ${active.length ? active.map(rep => html`<li>${entry(rep)}</li>`) : html`<li class="p-4">Sin resultados</li>`}
    </ul>
  </div>`
}

/**
 * The button needs type="button": inside a form the default is submit, and picking a rep would
 * send the form.
 */
const entry = (rep: Rep) => html`
  <button class="flex w-full items-center gap-3 px-4 py-2 text-left hover:bg-base-200" type="button" @click=${() => choose(rep)}>
    ${repMark(rep)}
    <span class="min-w-0 flex-1 wrap-anywhere">
      <b class="font-medium">${rep.nombre}</b>
      <span class="block text-sm opacity-75">${mailAddress(rep.email)} · ${rep.clientes_activos} clientes</span>
    </span>
    ${level(rep)}
  </button>`

/**
 * Takes the restaurant from its rep after a question and a check that nobody else has changed it.
 */
export async function quickUnassignComercial(id: string, name: string) {
  // Taken before the question, so the later check concerns the same rep whom the question names.
  const current = restaurantOf(id)?.rep
  const rep = current?.nombre ?? 'el comercial actual'
  const agreed = await confirmDelete(
    `¿Quitar a "${rep}" como comercial de "${name}"?

El restaurante quedará sin comercial asignado. Las comisiones futuras no irán a nadie hasta que asignes otro.

¿Continuar?`,
    '🤝',
    'Quitar',
  )
  if (!agreed) return
  // The null at the end stands for the state aimed at, no rep. If the check fails, the directory
  // is read again and nothing is taken away.
  if (!(await isStillWith(id, [current?.id ?? null, null]))) return loadRestaurantDirectory()
  const { error } = await backendClient.rpc('superadmin_unassign_venta', { p_local_id: id })
  if (error) return showToast(`Error al quitar comercial: ${error.message}`, 'error')
  showToast(`"${name}" ya no tiene comercial asignado`)
  // Not waited for: the change is already stored and announced.
  loadRestaurantDirectory()
}
