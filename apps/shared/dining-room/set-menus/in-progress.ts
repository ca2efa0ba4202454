/** Questions about set menus that still lack courses. */
import { html, nothing } from 'lit-html'
import type { UnfinishedMenu } from '../../../../domain/set-menus/index.ts'
import { openDialog } from '../../kit/index.ts'

/** Go on with the menus that a table has begun, or start others? Only its buttons close the question. */
export async function askMenuResume(menuName: string, pendingCourses: string[]) {
  const answer = await openDialog<'resume' | 'new' | 'cancel'>(close => ({
    title: 'Menú en curso',
    body: html`
      <p class="font-semibold break-words">${menuName}</p>
      <p class="py-2">Hay pases pendientes de este menú. ¿Qué quieres hacer?</p>
      <div class="flex flex-wrap gap-2">${pendingCourses.map(chip)}</div>`,
    actions: html`<div class="grid w-full gap-2">
      <button class="btn btn-lg" @click=${() => close('cancel')}>Cancelar</button>
      <button class="btn btn-lg" @click=${() => close('new')}>Empezar nuevos menús</button>
      <button class="btn btn-primary btn-lg" @click=${() => close('resume')}>Completar pases pendientes</button>
    </div>`,
  }))
  return answer ?? 'cancel'
}

const chip = (words: string) => html`<span class="badge badge-soft badge-secondary">${words}</span>`

/**
 * "Menús en curso": tells which set menus of a table lack courses. Answers the id of the one to complete. `detailOf`
 * adds to each menu how it was found.
 */
export const chooseUnfinished = (
  unfinished: UnfinishedMenu[],
  detailOf?: (menu: UnfinishedMenu) => unknown,
) =>
  openDialog<string>(close => ({
    title: 'Menús en curso',
    close,
    body: html`
      <p class="pb-3">${unfinished.length === 1 ? 'Hay un menú pendiente' : `Hay ${unfinished.length} menús pendientes`}</p>
      <ul class="grid gap-3">
        ${unfinished.map(menu => card(menu, detailOf?.(menu) ?? nothing, () => close(menu.menu.id)))}
      </ul>`,
    actions: html`<button class="btn btn-lg btn-block" @click=${() => close()}>Ahora no</button>`,
  }))

const card = (
  { menu, pendingUnits, pendingDetail }: UnfinishedMenu,
  detail: unknown,
  resume: () => void,
) => html`
  <li class="grid gap-3 rounded-box border-2 border-secondary/40 bg-secondary/5 p-4">
    <div class="leading-tight">
      <h3 class="font-semibold break-words">${menu.nombre}</h3>
      <p class="text-sm">${pendingUnits > 1 ? `${pendingUnits} menús` : '1 menú'} en curso</p>
      <p class="text-sm opacity-70">Faltan ${pendingDetail.map(counted).join(', ')}</p>
      ${detail}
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
