/** The page that a diner opens with the QR code of a table: the menu, a cart shared by the table, the bill and the club. */
import '../shared/confirm.ts'
import '../shared/no-tap-zoom.ts'
import { cleanUpChannels } from '../shared/backend/clean-channels.ts'
import { backendClient, connectBackend } from '../shared/backend/index.ts'
import { __zvInstallAuthSync } from '../shared/backend/tab-sign-in.ts'
import { drawingIsSeen, startDrawing } from '../shared/draw.ts'
import { bringAhead } from '../shared/late-parts.ts'
import { paint } from '../shared/paint.ts'
import { forget, kept } from '../shared/phone-memory.ts'
import { hearReturningLinks } from '../shared/shell.ts'
import { keepStepsBack } from '../shared/step-back.ts'
import { followPayments } from './bill/index.ts'
import { followReadiness } from './cart/ready.ts'
import { followOrders } from './cart/send.ts'
import { followClosing } from './closing/index.ts'
import { handleAuthDeepLink } from './club/returning.ts'
import { followTable, loadMenu, menuIsThere, openTable, refreshTable } from './data.ts'
import { view } from './frame.ts'
import { bringSheets } from './later.ts'
import { chooseLanguage } from './menu/language.ts'
import { page } from './state.ts'
import { tableToken } from './token.ts'
import { show } from './visit.ts'

/** Members of the club stay signed in on their phones: each visit opens the page anew. */
const memberKey = 'zantivo-auth-club'

startDrawing(view)
keepStepsBack()
start().catch(error => {
  console.error('INIT ERROR:', error)
  show('failed', error.message)
})

async function start() {
  const token = tableToken()
  if (!token) return show('no-table')
  const connected = connectBackend({ storageKey: memberKey })
  hearReturningLinks(connected, handleAuthDeepLink)
  Object.assign(globalThis, { backendClient: await connected })
  __zvInstallAuthSync(backendClient)
  cleanUpChannels()

  show('starting', 'Buscando mesa...')
  if (!(await openTable(token))) throw new Error('Mesa no encontrada.')
  comeBack()
  paint(page.restaurant?.color_primario ?? null)
  await chooseLanguage()

  show('starting', 'Cargando Menú...')
  void loadMenu()
  await Promise.all([menuIsThere, refreshTable()])
  followTable()
  followOrders()
  followReadiness()
  const isBack = await followPayments()
  const isOver = await followClosing(isBack)
  // who comes from the card page has been welcomed before
  if (!isOver && page.screen === 'starting') show(isBack ? 'open' : 'welcome')
  // these come while the guest reads the welcome: the menu's signs, and what opens over it
  document.fonts.load('1em "Material Symbols Outlined"')
  await drawingIsSeen()
  bringAhead(bringSheets())
}

/** A sign-in with Google leads to the bare page: the table's own address goes back to where it was. */
function comeBack() {
  const address = kept('return_url')
  if (address && !location.search && !location.hash) history.replaceState(history.state, '', address)
  forget('return_url')
}
