/** "Menús en curso": tells which set menus of a table still lack courses, when its order is opened. */
import { html } from 'lit-html'
import type { UnfinishedMenu } from '../../../domain/set-menus/index.ts'
import { openDialog, topDialog } from '../../shared/kit/index.ts'
import { handleMenuClick } from './builder.ts'
import { chip } from './unfinished.ts'

export async function _waiterShowIncompleteMenusPopup(unfinished: UnfinishedMenu[]) {
  // whoever is busy with something else by now is not interrupted
  if (!unfinished.length || topDialog()) return
  const count = unfinished.length
  const chosen = await openDialog<string>(close => ({
    title: 'Menús en curso',
    close,
    body: html`
      <p class="pb-3">${count === 1 ? 'Hay un menú pendiente' : `Hay ${count} menús pendientes`}</p>
      <ul class="grid gap-3">${unfinished.map(menu => card(menu, () => close(menu.menu.id)))}</ul>`,
    actions: html`<button class="btn btn-lg btn-block" @click=${() => close()}>Ahora no</button>`,
  }))
  if (chosen) _waiterResumeIncompleteMenu(chosen)
}

export const _waiterResumeIncompleteMenu = (menuId: string) => handleMenuClick(menuId, true)

const card = ({ menu, pendingUnits, pendingDetail }: UnfinishedMenu, resume: () => void) => html`
  <li class="grid gap-3 rounded-box border-2 border-secondary/40 bg-secondary/5 p-4">
    <div class="leading-tight">
      <h3 class="font-semibold break-words">${menu.nombre}</h3>
      <p class="text-sm">${pendingUnits > 1 ? `${pendingUnits} menús` : '1 menú'} en curso</p>
      <p class="text-sm opacity-70">Faltan ${pendingDetail.map(counted).join(', ')}</p>
    </div>
    <div class="flex flex-wrap gap-2">
      ${pendingDetail.map(({ nombre, count }) => chip(count > 1 ? `${count}× ${nombre}` : nombre))}
    </div>
    <button class="btn btn-primary btn-lg" @click=${resume}>Completar</button>
  </li>`

/** "2 segundos", "1 postre"; a name of several words, as "del mar", stays as it is. */
function counted({ nombre, count }: { nombre: string; count: number }) {
  const name = nombre.toLowerCase()
  return `${count} ${name}${count > 1 && /^\S*[^\ss]$/.test(name) ? 's' : ''}`
}
