/**
 * What the screens of the apps are made of. A new one takes a list, a form, and the markup between them:
 *
 *   const rooms = newList({
 *     read: () => backendClient.from('salones').select().eq('local_id', page.adminLocalId).order('orden'),
 *     words: room => [room.nombre],
 *   })
 *
 *   export const salones: View = {
 *     open: rooms.load,
 *     draw: () => html`
 *       <button class="btn btn-primary" @click=${() => openRoom()}>Añadir sala</button>
 *       ${searchField(rooms, 'Buscar sala...')}
 *       ${listView(rooms, { draw: card, look: 'grid gap-4', empty: 'No hay salas.' })}`,
 *   }
 *
 *   async function openRoom(room?: Room) {
 *     const form = newForm('room', { nombre: '' }, room)
 *     const stored = await openForm(form, {
 *       title: room ? 'Editar sala' : 'Nueva sala',
 *       fields: () => text(form, 'nombre', { label: 'Nombre', required: 'El nombre es obligatorio.' }),
 *       save: () => saveRow('salones', room, { id: form.id, local_id: page.adminLocalId, ...form.values }),
 *     })
 *     if (stored) rooms.load()
 *   }
 *
 * A list tells by itself that it is loading, empty or out of reach; a form checks its fields, keeps its button from a
 * second tap, and shows what the backend refuses where it belongs. Other dialogs are opened by a call too: `openDialog`,
 * `askText`, `confirmDelete` before anything is lost and `agreesTo` before anything else; `openLayer` takes markup of its own, such
 * as a screen over the page. Work that a button starts runs in `once`; what is switched outside of a form is a `storedSwitch`.
 * Forms in dialogs ask before something typed is lost; for what else waits to be saved, `askAbout` does.
 *
 * Guests' pages import each part from its own file: they would load all that is named here. Larger parts are not named either:
 * `table.ts` for rows in columns, `page-form.ts` for a form that stands on a page, `one-row.ts` for the row behind it,
 * `picture.ts` for photos that are taken or chosen, `sortable.ts` for lists to drag.
 */
export { agreesTo, confirmDelete } from '../confirm.ts'
export {
  closeDialogs,
  dialogBox,
  modal,
  openDialog,
  openLayer,
  stepOutOfDialog,
  topDialog,
} from '../modal.ts'
export { tabs } from './address.ts'
export { askText } from './ask.ts'
export { busyLabel, isBusy, once } from './busy.ts'
export { amount, choice, choices, explained, longText, text, toggle } from './fields.ts'
export { change, type Form, newForm, openForm, submits } from './form.ts'
export { agreesToLose, askAbout, mayLeave } from './leaving.ts'
export { listView, newList, orderChoice, searchField } from './list.ts'
export {
  amountIn,
  numberField,
  numberIn,
  numberInput,
  percentageIn,
  unitPriceField,
  unitPriceIn,
  unitPriceText,
} from './number-field.ts'
export { photo } from './photo.ts'
export { deleteRow, saveRow } from './rows.ts'
export { less, more } from './step.ts'
export { storedSwitch } from './switch.ts'
