/** Opens an app's builder on a set menu. */
import { resumeMenu, startMenu } from '../../../../domain/set-menus/index.ts'
import { showToast } from '../../toast.ts'
import { askMenuResume } from './in-progress.ts'
import { menuWithId } from './menus.ts'
import { type Builder, type Guests, menuRun, startRun } from './run.ts'
import { unfinishedMenu } from './unfinished.ts'

/** Menus of this kind that the table has begun can be continued; with `resume` they are, without a question. */
export async function openMenu(builder: Builder, menuId: string, guests: Guests, resume: boolean) {
  const menu = await menuWithId(menuId)
  if (!menu) return
  const begun = unfinishedMenu(menu, guests)
  // a colleague was faster: what is chosen now would be charged as another menu
  if (resume && !begun) return void showToast('Ese menú ya está completo', 'note')
  const answer = begun && !resume ? await askMenuResume(menu.nombre, begun.pendingPaseNames) : 'resume'
  if (answer === 'cancel' || menuRun() || !guests.areAtHand()) return
  const now = Date.now()
  const composition = begun && answer === 'resume' ? resumeMenu(begun, now) : startMenu(menu, now)
  startRun(builder, composition, { guests })
}
