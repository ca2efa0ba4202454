/** Suppliers of the kitchen: their phones, their days, and what to know about them. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import type { Supplier } from '../../../../domain/purchasing.ts'
import { backendClient } from '../../backend/index.ts'
import { redraw } from '../../draw.ts'
import { icon, iconButton } from '../../icon.ts'
import {
  choices,
  deleteRow,
  longText,
  newForm,
  openDialog,
  openForm,
  saveRow,
  text,
} from '../../kit/index.ts'
import { oneAtATime } from '../../one-at-a-time.ts'
import { showToast } from '../../toast.ts'
import { office } from '../state.ts'
import { sendWhatsAppProveedor } from './messages.ts'
import { buying, loadPedidoAbierto, tell } from './order.ts'

/**
 * Reads, lists and changes the suppliers of the restaurant. `loadProveedores` replaces
 * `buying.suppliers` and redraws, and both the dialog and the form take their supplier data from
 * that list. After a supplier is stored or deleted, `loadBoth` reads the suppliers and the open
 * order again, so that the two agree. A failed read leaves the former list standing and is told to
 * the user.
 */
export const loadProveedores = oneAtATime(async () => {
  const { data, error } = await backendClient
    .from('proveedores')
    .select()
    .eq('local_id', office.restaurantId)
    .byName()
  if (error) return tell(error)
  buying.suppliers = data
  redraw()
})

/** For their names also stand in the order. */
const loadBoth = () => Promise.all([loadProveedores(), loadPedidoAbierto()]).then(() => {})

/**
 * Waits for the read, so that the dialog opens with the list as it is now. The body takes
 * `buying.suppliers` each time it is built and not a copy made at opening, which lets it follow a
 * supplier that is added or deleted from here.
 */
export async function openProveedoresModal() {
  await loadProveedores()
  return openDialog(close => ({
    title: 'Proveedores',
    close: () => close(),
    size: 'large',
    body: buying.suppliers.length
      ? html`<ul class="divide-y divide-base-300">${repeat(buying.suppliers, one => one.id, entry)}</ul>`
      : html`<p class="py-10 text-center text-lg">${buying.how.words.noSuppliers}</p>`,
    actions: html`<button class="btn btn-primary btn-lg" @click=${() => openEditProveedor()}>${icon('add')} Nuevo</button>`,
  }))
}

/**
 * A phone that is empty or null shows as a dash and brings no WhatsApp button. Notes appear only
 * where `isDetailed` is set.
 */
const entry = ({ id, nombre, telefono, dias_reparto, notas }: Supplier) => html`
  <li class="flex items-center gap-2 py-2">
    <div class="min-w-0 flex-1">
      <p class="text-lg leading-snug font-semibold wrap-anywhere">${nombre}</p>
      <p class="opacity-80">
        ${telefono || '—'}
        ${dias_reparto.length ? html`<span class="max-sm:block max-sm:text-sm"><span class="max-sm:hidden">· </span>${dias_reparto.join(' · ')}</span>` : nothing}
      </p>
      ${notas && buying.how.isDetailed ? html`<p class="truncate text-sm opacity-75">${notas}</p>` : nothing}
    </div>
    <div class="flex">
      ${telefono ? iconButton('chat', `WhatsApp: ${nombre}`, () => sendWhatsAppProveedor(id), 'size-12 text-success') : nothing}
      ${iconButton('edit', `Editar: ${nombre}`, () => openEditProveedor(id), 'size-12')}
      ${iconButton('delete', `Eliminar: ${nombre}`, () => deleteProveedor(id), 'size-12')}
    </div>
  </li>`

/**
 * `loadBoth` is handed over for the reading afterwards, and the message appears only if
 * `deleteRow` answers that it was done.
 */
export async function deleteProveedor(id: string) {
  const { words } = buying.how
  if (await deleteRow('proveedores', id, words.deleteSupplier, { load: loadBoth })) showToast('Eliminado')
}

/**
 * The keys are what is stored, and `entry` shows them as they are: `['L', 'X']` reads "L · X".
 * Changing a key would leave stored days without an option.
 */
const days = { L: 'L', M: 'M', X: 'X', J: 'J', V: 'V', S: 'S', D: 'D' }

/**
 * Without an id no supplier is found and the form starts blank. Whether one was found also decides
 * the title and the closing message.
 */
export async function openEditProveedor(id?: string) {
  const supplier = buying.suppliers.find(one => one.id === id)
  // The cast gives the empty list its element type; a bare `[]` would accept no day.
  const blank = { nombre: '', telefono: '', email: '', dias_reparto: [] as string[], notas: '' }
  const form = newForm('supplier', blank, supplier)
  const isStored = await openForm(form, {
    title: supplier ? 'Editar proveedor' : 'Nuevo proveedor',
    fields: () => [
      text(form, 'nombre', { label: 'Nombre proveedor', required: 'Nombre obligatorio', capitals: 'words' }),
      text(form, 'telefono', { label: 'Teléfono (WhatsApp)', type: 'tel' }),
      text(form, 'email', { label: 'Email', type: 'email' }),
      // a week fits into one row of a phone
      html`<div class="max-sm:[&_.btn]:size-10 max-sm:[&_fieldset>div]:gap-1">
        ${choices(form, 'dias_reparto', { label: 'Dias de reparto', options: days })}
      </div>`,
      longText(form, 'notas', { label: 'Notas', placeholder: 'Notas...' }),
    ],
    // The fields hold neither `id` nor `local_id`, so spreading them last cannot replace these
    // two.
    save: () =>
      saveRow('proveedores', supplier, { id: form.id, local_id: office.restaurantId, ...form.values }),
  })
  // A form that was left without storing ends here, with no message and no reading.
  if (!isStored) return
  const { words } = buying.how
  showToast(supplier ? words.supplierChanged : words.supplierAdded)
  // The message comes first, so the user does not wait for two reads to hear of the success.
  await loadBoth()
}
