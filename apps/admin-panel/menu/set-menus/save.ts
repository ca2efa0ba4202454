/** Stores what the form holds, together with what others have changed in the same menu since it was opened. */
import { html } from 'lit-html'
import { merge } from '../../../../domain/merge.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { agreesTo, openDialog } from '../../../shared/kit/index.ts'
import { page } from '../../state.ts'
import { type Content, contentOf, draftOf, type StoredMenu, treeOf } from './draft.ts'
import { readMenu } from './menus.ts'

/** A menu in its form, from the opening to the last try to be stored. */
export interface Editing {
  id: string
  /** As it was when the form was opened. */
  first: Content
  /** The menu was stored by then. */
  isKnown: boolean
  /** The form at the last try, and what was sent with it: the answer may have been lost on its way. */
  tried?: { mine: Content; sent: Content }
}

const tries = 8

/**
 * Returns the backend's error; "left" when the person goes on in the form, "theirs" to see what
 * others have made of the menu.
 */
export async function saveDynamicMenu(editing: Editing, mine: Content) {
  let answer = await tryToSave(editing, mine)
  // somebody else was faster by a moment
  for (let more = tries; more && typeof answer === 'object' && answer.error?.code === '40001'; more--)
    answer = await tryToSave(editing, mine)
  return answer
}

async function tryToSave(editing: Editing, mine: Content) {
  const { id } = editing
  const stored = await readMenu(id)
  if (stored.error) return stored
  if (!stored.data && editing.isKnown && !(await agreesTo(...wasDeleted))) return 'left'
  const joined = stored.data ? await join(editing, mine, stored.data) : mine
  if (typeof joined === 'string') return joined
  editing.tried = { mine, sent: joined }
  const version = stored.data?.version
  const p_menu = { ...treeOf(joined), id, local_id: page.adminLocalId, version }
  return backendClient.rpc('guardar_menu', { p_menu })
}

const wasDeleted = [
  'Otra persona ha eliminado este menú mientras lo editabas. ¿Guardarlo de nuevo?',
  '📋',
  'Guardar',
] as const

async function join({ first, tried }: Editing, mine: Content, stored: StoredMenu) {
  const theirs = contentOf(draftOf(stored))
  const before = tried && JSON.stringify(tried.sent) === JSON.stringify(theirs) ? tried.mine : first
  let clashes = false
  const joined = merge(before, mine, theirs, () => {
    clashes = true
  })
  const whose = clashes ? await askWhose() : 'mine'
  return whose === 'mine' ? joined : (whose ?? 'left')
}

/** Both have changed the same. Whoever just closes the question goes on in the form. */
const askWhose = () =>
  openDialog<'mine' | 'theirs'>(close => ({
    title: 'Otra persona ha cambiado este menú',
    size: 'small',
    close,
    body: html`<p>
      Mientras lo editabas, alguien ha guardado otra cosa en los mismos datos que tú. Sus demás cambios se conservan en
      cualquier caso.
    </p>`,
    actions: html`<div class="grid w-full gap-2">
      <button class="btn btn-lg" type="button" @click=${() => close('theirs')}>Ver lo guardado</button>
      <button class="btn btn-primary btn-lg" type="button" @click=${() => close('mine')}>Guardar lo mío</button>
    </div>`,
  }))
