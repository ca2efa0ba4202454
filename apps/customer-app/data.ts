/** Data of the diners' page: the menu is read once, the table whenever something changes there. */
import type { Rows } from '../../domain/rows.ts'
import { isOffered } from '../../domain/set-menus/menu.ts'
import { momentOf } from '../../domain/wall-clock.ts'
import type { Change, Channel } from '../shared/backend/channel.ts'
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { takeCurrencyOf } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { reference } from '../shared/reference.ts'
import { remember, remembered } from '../shared/tab-memory.ts'
import { isReloaded } from './device.ts'
import { type MenuCourse, type OfferedMenu, page, productColumns, type TableNow } from './state.ts'
import { inOwnLanguage, ownTranslations, translated, withCoursesTranslated } from './translated.ts'

/** False when there is no such table. */
export async function openTable(token: string) {
  backendClient.atTable(token)
  void readHouse()
  await house.there
  return page.table !== null
}

const house = reference({ locales: readRestaurant }, readHouse)

async function readHouse(): Promise<void> {
  tell(await house.read())
}

/** The restaurant, and what it offers at its tables besides the menu. Answers why it could not be read. */
async function readRestaurant() {
  const { data, error } = await backendClient.rpc('rpc_carta_mesa')
  if (!data) return error
  const { mesa, local, asistente, club } = data
  Object.assign(page, { table: mesa, restaurant: local, clubRules: club, assistantName: asistente })
  takeCurrencyOf(local.config_fiscal)
  return null
}

// ---------------------------------------------------------------- the menu

/** Without one of its parts it would be empty, or a steak be ordered without its cooking point. */
const menu = reference(
  { categorias: readCategories, productos: readProducts, modificadores: readGroups, menus: readSetMenus },
  soon(readChanges),
)

export const menuIsThere = menu.there

async function readChanges(): Promise<void> {
  tell(await menu.read())
}

/** Reads all of it, whatever has changed. */
export async function loadMenu() {
  const lacking = await menu.readAgain()
  if (!lacking) menuReadAt = Date.now()
  tell(lacking)
}

function tell(lacking: unknown) {
  if (lacking && page.screen === 'starting') page.words = 'Sin conexión. Seguimos intentándolo...'
  redraw()
}

async function readCategories() {
  const { data, error } = await backendClient
    .forGuests('categorias')
    .select(`id, nombre, parent_id, ${ownTranslations()}`)
    .eq('local_id', page.restaurant?.id as string)
    .order('orden')
    .order('nombre')
  if (data) page.categories = translated(data)
  return error
}

async function readProducts() {
  const { data, error } = await backendClient
    .forGuests('productos')
    .select(`${productColumns}, ${ownTranslations()}`)
    .eq('local_id', page.restaurant?.id as string)
    .eq('activo', true)
    .byName()
  if (!data) return error
  const offered = new Map(translated(data).map(product => [product.id, product]))
  // what has sold out meanwhile says so where it stands
  const known = page.products.map(before => offered.get(before.id) ?? { ...before, activo: false })
  for (const { id } of known) offered.delete(id)
  page.products = [...known, ...offered.values()]
  return null
}

async function readGroups() {
  const { data, error } = await backendClient
    .forGuests('modificadores')
    .select('id, nombre, tipo, opciones')
    .eq('local_id', page.restaurant?.id as string)
  if (data) page.modifierGroups = data
  return error
}

/** Debounced: the office changes many at once, and all phones hear of it. They ask a little later, each at its own moment. */
function soon(work: () => unknown) {
  let waiting: ReturnType<typeof setTimeout> | undefined
  return () => {
    clearTimeout(waiting)
    waiting = setTimeout(work, 500 + 1500 * Math.random())
  }
}

let menuReadAt = 0
const tenMinutes = 600_000

const menuListeners: (() => void)[] = []

/** Hears when the restaurant may have changed a set menu that is being put together, or has run out of its dishes. */
export const onSetMenus = (listen: () => void) => void menuListeners.push(listen)

async function readSetMenus() {
  const texts = ownTranslations()
  const { data, error } = await backendClient
    .forGuests('menus')
    .embedding<{ menu_pases: MenuCourse[] }>()
    .select(
      `id, nombre, descripcion, precio_base, precio_medio_menu, reglas_oro, franjas_horarias, incluye_bebida,
      permitir_platos_otros_pases, recargo_platos_otros_pases, ${texts},
      menu_pases(id, nombre, orden, incluido_en_medio_menu, permite_postre_pendiente, ${texts},
        menu_items(id, posicion, producto_id, nombre_libre, imagen_libre, suplemento, estacion_id,
          opciones_productos, ${texts}))`,
    )
    .eq('local_id', page.restaurant?.id as string)
    .eq('activo', true)
    .eq('solo_camarero', false)
    .order('orden')
    .order('creado_el')
  if (!data) return error
  page.setMenus = translated(data as unknown as typeof page.setMenus).map(withCoursesTranslated)
  for (const listen of menuListeners) listen()
  return null
}

/** Set menus in their hours: lunch begins and ends while the page is open. */
export function servedNow(menus: OfferedMenu[]) {
  const now = momentOf(new Date(serviceTime()), page.restaurant?.zona_horaria)
  return menus.filter(({ franjas_horarias }) => isOffered(franjas_horarias, now))
}

export const menusOfferedNow = () => servedNow(page.setMenus)

/** A dish that sells out stays where it is and says so: nothing moves under a finger. A new one comes last. */
function hearProduct({ event, new: now, old }: Change<Rows['productos']>) {
  const before = page.products.find(({ id }) => id === (now.id ?? old.id))
  const product =
    event === 'DELETE' ? before && { ...before, activo: false } : translated([inOwnLanguage(now)])[0]
  if (!product || !(before || product.activo)) return
  page.products = before
    ? page.products.map(one => (one === before ? product : one))
    : [...page.products, product]
  for (const listen of menuListeners) listen()
  redraw()
}

// ---------------------------------------------------------------- the table

/** The guests whose table this page has shown first, or whom its diner has joined. It learns nothing of those who come next. */
let ours = isReloaded() ? remembered<string>('seating')[0] : undefined
/** As which the page has read the restaurant's. */
let settings: number | undefined
let reading: Promise<void> | null = null
let again = false
const listeners: ((before: TableNow) => void)[] = []

/** Hears of every reading of the table, with the table as it was before. */
export const onTable = (listen: (before: TableNow) => void) => void listeners.push(listen)

/** Reads the table. Whoever asks while it is being read gets what comes after. */
export function refreshTable(): Promise<void> {
  if (reading) {
    again = true
    return reading
  }
  reading = read().finally(() => {
    reading = null
  })
  return reading
}

async function read() {
  do {
    again = false
    const { data, error } = await backendClient.rpc('rpc_mi_mesa', {
      p_device_id: page.deviceId,
      p_marca: page.now.marca,
      p_sesion_id: ours,
    })
    // the table is gone, or has another code: the page without one says what to do
    if (error?.code === '42501') location.replace(location.pathname)
    if (error) return
    const before = page.now
    // nothing comes while all is as this phone has it
    if (data) page.now = data
    // the waiter's button, the assistant or the currency may be others now
    settings ??= page.now.ajustes
    if (settings !== page.now.ajustes && !(await readRestaurant())) settings = page.now.ajustes
    if (page.now.yo || !ours) {
      ours = page.now.sesion?.id
      remember('seating', [ours])
    }
    for (const listen of listeners) listen(before)
    redraw()
  } while (again)
}

let people: Channel | undefined

/** Hears what is said to all phones of the table. */
export const hearTable = <Payload>(event: string, listen: (payload: Payload) => void) =>
  people?.onBroadcast(event, listen)

/** Follows what the others at the table, the waiters and the kitchen do. */
export function followTable() {
  const id = page.table?.id as string
  const local = page.restaurant?.id as string
  let soon: ReturnType<typeof setTimeout> | undefined
  const hear = () => {
    clearTimeout(soon)
    soon = setTimeout(() => document.hidden || refreshTable(), 80)
  }
  backendClient
    .channel(`mesa-watch-${id}`)
    .onChange({ table: 'mesas', filter: `id=eq.${id}` }, hear)
    .onChange({ table: 'carrito_compartido', filter: `mesa_id=eq.${id}` }, hear)
    .onChange({ table: 'comandas', filter: `mesa_id=eq.${id}` }, hear)
    .join(status => status === 'SUBSCRIBED' && hear())
  let diners: Channel | undefined
  /** Only of the own seating: the phones of all other tables need not be asked about each diner. */
  const followDiners = () => {
    const seating = page.now.sesion?.id
    const name = `diners-watch-${seating}`
    if (diners?.name === name) return
    diners?.leave()
    diners = backendClient.channel(name)
    if (!seating) return
    diners
      .onChange({ table: 'comensales', filter: `sesion_id=eq.${seating}` }, hear)
      .join(status => status === 'SUBSCRIBED' && hear())
  }
  onTable(followDiners)
  followDiners()
  const menuChanges = backendClient
    .channel(`menus-watch-${local}`)
    .onChange({ table: 'productos', filter: `local_id=eq.${local}` }, hearProduct)
  let isFresh = true
  menu.follow(menuChanges, local, ['categorias', 'modificadores', 'menus']).join(status => {
    menu.hearStatus(status, isFresh)
    isFresh = false
  })
  people = backendClient
    .channel(`mesa_presencia:${id}`)
    .onPresence(present => {
      page.present = new Set(present.map(person => person.id))
      redraw()
    })
    .join()
  onTable(showMyself)
  // polling repairs what was missed, and shows the others that this phone is still there
  setInterval(() => document.hidden || refreshTable(), 10_000)
  document.addEventListener('visibilitychange', sleepOrWake)
}

/** Nobody waits for a phone that was put away. */
function sleepOrWake() {
  shown = ''
  if (document.hidden) return people?.leave()
  people?.join()
  refreshTable()
  // a page that was left open shows the dishes and prices of another day
  if (Date.now() - menuReadAt > tenMinutes) loadMenu()
}

let shown = ''

function showMyself() {
  const id = page.now.yo
  if (!id || id === shown) return
  shown = id
  // the name is for those who sit there: they have it with the table
  people?.track({ id })
}
