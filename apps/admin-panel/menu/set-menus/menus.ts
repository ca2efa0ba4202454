/** The restaurant's set menus, and what is done to one as a whole. */
import { backendClient } from '../../../shared/backend/index.ts'
import { idempotencyKey } from '../../../shared/idempotency-key.ts'
import { agreesTo, deleteRow, newList, once } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'
import { changeAtOnce } from '../change-at-once.ts'
import { goldenRulesOf, type StoredCourse, type StoredMenu } from './draft.ts'

/**
 * A function, so each read builds a new query with the restaurant chosen at that moment. The list
 * and readMenu both start from it and so get menus of the same shape; the id of another
 * restaurant's menu finds nothing.
 */
const storedMenus = () =>
  backendClient
    .from('menus')
    .embedding<{ menu_pases: StoredCourse[] }>()
    .select('*, menu_pases(*, menu_items(*))')
    .eq('local_id', page.adminLocalId)

/**
 * The queries order the menus at most, not the courses and dishes embedded in them, so these are
 * sorted here, in place.
 */
function inOrder(menu: StoredMenu) {
  menu.menu_pases.sort((one, other) => one.orden - other.orden)
  for (const course of menu.menu_pases) course.menu_items.sort((one, other) => one.posicion - other.posicion)
}

export const menus = newList<StoredMenu>({
  read: async () => {
    // Menus with the same orden are listed by their creation, the earlier one first.
    const answer = await storedMenus().order('orden').order('creado_el')
    answer.data?.forEach(inOrder)
    return answer
  },
  words: ({ nombre }) => [nombre],
  // they are dragged into their order, which no page may cut
  perPage: 1000,
})

export const loadDynamicMenus = menus.load

/** As it is stored by now; no data when it has been deleted. */
export async function readMenu(id: string) {
  // With maybeSingle a missing row is no error: data and error are both null, and callers rely on
  // that to recognise a deleted menu.
  const answer = await storedMenus().eq('id', id).maybeSingle()
  if (answer.data) inOrder(answer.data)
  return answer
}

export const toggleDmStatus = (id: string, activo: boolean) =>
  once(id, async () => {
    const { error } = await backendClient.from('menus').update({ activo }).eq('id', id)
    if (error) showToast(`Error al cambiar estado: ${error.message}`, 'error', 6000)
    // Read again after a refusal too, so the list shows the state that is stored and not the one
    // that was asked for.
    await menus.load()
  })

/**
 * The rows are put into the order of the ids for the screen, while the backend gets the ids
 * themselves. An id without a loaded row is dropped from the rows: b, x, a without a row for x
 * gives b, a.
 */
export const _saveDmOrder = (ids: string[]) =>
  changeAtOnce(
    menus,
    ids.flatMap(id => menus.rows?.find(menu => menu.id === id) ?? []),
    () => backendClient.rpc('guardar_orden', { p_tabla: 'menus', p_ids: ids }),
  )

export const deleteDynamicMenu = (id: string) =>
  deleteRow(
    'menus',
    id,
    '¿Seguro que quieres eliminar este menú? Se borrarán todos sus pases e items.',
    menus,
  )

/** The ids of copies whose answer was lost: asked for once more, they are not made twice. */
const copies = new Map<string, string>()

/**
 * The question takes the name from the loaded list, but the copy is made from a fresh read, so it
 * holds what others have changed since.
 */
export async function duplicateDynamicMenu(id: string) {
  const menu = menus.rows?.find(one => one.id === id)
  if (!menu || !(await agreesTo(`¿Duplicar el menú "${menu.nombre}"?`, '📋', 'Duplicar'))) return
  await once(id, async () => {
    const { data: now, error: unread } = await readMenu(id)
    if (!now) {
      showToast(
        `Error al duplicar: ${unread?.message ?? 'ya no existe. Lo ha eliminado otra persona.'}`,
        'error',
        6000,
      )
      return menus.load()
    }
    // The id is noted before the call and forgotten only after a success. A second attempt after
    // an error therefore sends the same id, while the next copy after a success gets a new one.
    const copy = copies.get(id) ?? idempotencyKey()
    copies.set(id, copy)
    // In copyOf the version is left out, as it belongs to the original, and courses and dishes get
    // ids of their own.
    const { error } = await backendClient.rpc('guardar_menu', { p_menu: copyOf(now, copy) })
    if (error) return showToast(`Error al duplicar: ${error.message}`, 'error', 6000)
    copies.delete(id)
    showToast('Menú duplicado con éxito.')
    await menus.load()
  })
}

/** Everything but the ids and the place in the list. */
const copyOf = ({ version: _own, ...menu }: StoredMenu, id: string) => ({
  ...menu,
  id,
  nombre: `${menu.nombre} (Copia)`,
  reglas_oro: goldenRulesOf(menu),
  menu_pases: menu.menu_pases.map(course => ({
    ...course,
    id: idempotencyKey(),
    menu_items: course.menu_items.map(dish => ({ ...dish, id: idempotencyKey() })),
  })),
})
