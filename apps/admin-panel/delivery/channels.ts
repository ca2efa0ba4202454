/** The channels that orders come through: the restaurant's own, and platforms that take a share. */
import { html } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { deleteRow, listView, newList, once, storedSwitch } from '../../shared/kit/index.ts'
import { filled } from '../../shared/paint.ts'
import { showToast } from '../../shared/toast.ts'
import { page } from '../state.ts'
import { openChannel, unsettled } from './channel-form.ts'

export type Channel = Rows['canales_reparto']

/**
 * The restaurant is looked up inside read, at each load, so a later change of page.adminLocalId
 * counts from the next load on. Sorting by creation keeps the cards in their places after an edit.
 */
export const channels = newList<Channel>({
  read: () =>
    backendClient.from('canales_reparto').select().eq('local_id', page.adminLocalId).order('created_at'),
})

/**
 * Without an id this opens the form for a new channel; with one, the channel is taken from the
 * rows already read, without asking the backend.
 */
export async function dcEditChannel(id?: string) {
  const channel = channels.rows?.find(one => one.id === id)
  // An id that is not in the list has to stop here: openChannel(undefined) would open an empty
  // form and add a channel instead of editing one.
  if (id && !channel) return
  if (await openChannel(channel)) channels.load()
}

/**
 * Keyed by the channel's id, so work on one channel does not hold up the switch of another.
 */
export const dcToggleChannel = (id: string, activo: boolean) =>
  once(id, async () => {
    const { error } = await backendClient.from('canales_reparto').update({ activo }).eq('id', id)
    // After a failure the rows still hold the old value while the switch may show the new one;
    // reading the list again brings both back to what is stored.
    if (error) {
      showToast(`Error al guardar: ${error.message}`, 'error')
      return channels.load()
    }
    // The stored change is copied into the rows at hand, which spares a second read. The array and
    // the changed channel are new objects, the other channels stay the same ones, and a list that
    // is not read yet stays null.
    channels.rows = channels.rows?.map(one => (one.id === id ? { ...one, activo } : one)) ?? null
    redraw()
  })

/**
 * The warning about unsettled money goes by the stored tipo_cobro in the list. A direct channel,
 * or an id that the list does not hold, gets the plain question.
 */
export function dcDeleteChannel(id: string) {
  const owes = channels.rows?.find(one => one.id === id)?.tipo_cobro === 'plataforma'
  const lost = owes ? `\n\n${unsettled}` : ''
  // The list is handed over along with the question, as deleteRow serves several lists; the
  // settlements use it in the same way.
  return deleteRow('canales_reparto', id, `¿Eliminar este canal?${lost}`, channels)
}

/**
 * The button calls dcEditChannel through a function of its own; given directly, it would get the
 * click event as its id, find no such channel and do nothing.
 */
export const channelsTab = () => html`
  <div class="mb-4 flex flex-wrap items-center gap-3">
    <p class="min-w-0 flex-1 basis-60 opacity-75">Plataformas y canales desde los que recibes pedidos</p>
    <button class="btn btn-primary" @click=${() => dcEditChannel()}>${icon('add')} Añadir Canal</button>
  </div>
  ${listView(channels, {
    draw: card,
    look: 'grid gap-4 sm:grid-cols-2 xl:grid-cols-3',
    loading: 'Cargando canales...',
    skeleton: 'h-36',
    empty: 'No hay canales configurados',
    sign: 'hub',
    next: html`<p class="opacity-75">Añade Just Eat, Uber Eats, Glovo, Web...</p>`,
  })}`

/**
 * The sign on the card is the first letter of the name. Spreading the name splits it by code
 * points, so an emoji at the start is not cut in half, as it would be with nombre[0]; "glovo"
 * gives "G" and an empty name gives "?".
 */
const card = (channel: Channel) => html`
  <article class="card h-full gap-4 bg-base-100 p-4">
    <div class="flex items-center gap-3">
      <span
        class="grid size-12 shrink-0 place-items-center rounded-box font-display text-xl font-bold"
        style=${filled(channel.color)}
        aria-hidden="true"
      >${[...channel.nombre][0]?.toUpperCase() ?? '?'}</span>
      <div class="min-w-0 flex-1">
        <h2 class="truncate text-lg leading-snug font-semibold" title=${channel.nombre}>${channel.nombre}</h2>
        <p class="text-sm opacity-75">${channel.comision_pct}% comisión</p>
      </div>
      ${storedSwitch(channel.activo, {
        label: `Activo: ${channel.nombre}`,
        turn: on => dcToggleChannel(channel.id, on),
      })}
    </div>
    <footer class="mt-auto flex gap-2">
      <button class="btn flex-1" @click=${() => dcEditChannel(channel.id)}>${icon('edit')} Editar</button>
      ${iconButton('delete', `Eliminar: ${channel.nombre}`, () => dcDeleteChannel(channel.id), 'bg-base-200')}
    </footer>
  </article>`
