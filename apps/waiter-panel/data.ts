/** What the page reads and follows: one load at a time, the change feeds and the poll. */
import { isLiveAtTable } from '../../domain/orders/states.ts'
import { isOffered, momentOf } from '../../domain/set-menus/index.ts'
import { backendClient } from '../shared/backend/index.ts'
import { redraw } from '../shared/draw.ts'
import { ringForCall } from './calls.ts'
import { watchPass } from './pass.ts'
import type {
  Category,
  ModifierGroup,
  Order,
  PaymentSettings,
  PrinterSettings,
  Product,
  Room,
  SetMenu,
  Station,
  Table,
  TicketDesign,
} from './records.ts'
import { page } from './state.ts'
import { byNumber } from './tiles.ts'
import { waiterToast } from './toast.ts'

// ---------------------------------------------------------------- one load at a time

let running: Promise<void> | undefined
let waiting: Promise<void> | undefined

/**
 * Brings the page up to date. Loads never overlap: while one runs, all that ask wait for one more after it, which
 * reads everything stored until then.
 */
export function fetchData(): Promise<void> {
  if (running) {
    waiting ??= running.then(() => {
      waiting = undefined
      return fetchData()
    })
    return waiting
  }
  running = load().finally(() => {
    running = undefined
  })
  return running
}

let writing = 0
let written = 0

/**
 * Runs a write whose outcome the page shows already. Tables and orders that were read before it was stored would
 * put the old state back on the screen, so such answers are left out and the page is read afresh.
 */
export async function whileShown<Answer>(write: () => PromiseLike<Answer>): Promise<Answer> {
  writing++
  try {
    return await write()
  } finally {
    writing--
    written++
    fetchData()
  }
}

// ---------------------------------------------------------------- what is read

/**
 * The menu, the rooms and the settings change rarely and are the bulk of it. While their changes are followed they
 * are read again only after one; while they are not, every load reads them.
 */
const card = { followed: false, changes: 1, read: 0 }

/** The set menus that are switched on. Which of them are offered depends on the hour. */
let menus: SetMenu[] = []

async function load() {
  const { changes } = card
  const writtenBefore = written
  const wholeCard = !card.followed || card.read !== changes
  const reads = [
    ...(wholeCard ? roomsAndSettings() : []),
    ...tablesAndOrders(() => !writing && written === writtenBefore),
    ...(wholeCard ? menuCard() : []),
  ]
  // all are on their way at once; they are taken over in order, up to the first that failed
  for (const { table, take } of reads) {
    const error = await take()
    if (error) return tellFailure(table, error.message)
  }
  if (wholeCard) {
    card.read = changes
    if (!page.categories.length || !page.products.length) {
      const counts = { categorias: page.categories.length, productos: page.products.length }
      console.warn('Atención: No se han cargado categorías o productos.', counts)
    }
  }
  const now = momentOf(new Date())
  page.menus = menus.filter(menu => isOffered(menu.franjas_horarias, now))
  page.categoryId ??=
    (page.categories.find(category => !category.parent_id) ?? page.categories[0])?.id ?? null
  page.roomId ??= page.rooms[0]?.id ?? null
  page.start = 'running'
  watchPass()
  redraw()
}

/** Asks for rows at once; `take` waits for them and gives them to the page. */
function ask<Row>(
  table: string,
  request: PromiseLike<{ data: Row[]; error: null } | { data: null; error: { message: string } }>,
  keep: (rows: Row[]) => void,
) {
  const answer = Promise.resolve(request)
  return {
    table,
    take: async () => {
      const { data, error } = await answer
      if (data) keep(data)
      return error
    },
  }
}

const here = () => page.restaurantId

const roomsAndSettings = () => [
  ask(
    'salones',
    backendClient
      .from('salones')
      .select<Room>('id, nombre, orden, es_virtual')
      .eq('local_id', here())
      .order('orden'),
    rooms => {
      page.rooms = rooms
    },
  ),
  ask(
    'locales',
    backendClient
      .from('locales')
      .select<Settings>('datos_fiscales, config_impresoras, modo_comandero')
      .eq('id', here()),
    ([settings]) => settings && keepSettings(settings),
  ),
]

interface Settings {
  datos_fiscales: { average_spend_target?: number | string } | null
  config_impresoras:
    | (PrinterSettings & { ticket_design?: TicketDesign; integraciones?: PaymentSettings })
    | null
  modo_comandero: 'visual' | 'compacto' | null
}

function keepSettings({ datos_fiscales, config_impresoras, modo_comandero }: Settings) {
  if (datos_fiscales?.average_spend_target) page.spendTarget = Number(datos_fiscales.average_spend_target)
  if (config_impresoras) {
    page.printers = config_impresoras
    page.ticketDesign = config_impresoras.ticket_design ?? {}
    page.payments = config_impresoras.integraciones ?? page.payments
  }
  page.layout = modo_comandero ?? 'visual'
}

const liveStates = ['abierta', 'en_cocina', 'listo', 'pendiente_pago', 'en_espera', 'parcial']

const tablesAndOrders = (upToDate: () => boolean) => [
  ask(
    'mesas',
    backendClient
      .from('mesas')
      .select<Table>(
        `id, salon_id, numero_mesa, capacidad, forma, estado, sesion_actual_id, pax, llamada_camarero,
        descuento_aplicado, valor_descuento_actual`,
      )
      .eq('local_id', here()),
    tables => {
      if (upToDate()) page.tables = tables.sort(byNumber)
    },
  ),
  ask(
    'comandas',
    backendClient
      .from('comandas')
      .select<Order>('id, mesa_id, sesion_id, tipo, estado, pagado, total, items, datos_cliente, creado_el')
      .eq('local_id', here())
      .in('estado', liveStates)
      .order('creado_el'),
    orders => {
      if (upToDate()) page.orders = stillLive(orders)
    },
  ),
]

/** Orders without a table of ours, as takeaway ones, are kept whatever their age. */
function stillLive(orders: Order[]) {
  const tables = new Map(page.tables.map(table => [table.id, table]))
  const now = Date.now()
  return orders.filter(order => {
    const table = order.mesa_id && tables.get(order.mesa_id)
    return !table || isLiveAtTable(order, table, now)
  })
}

const menuCard = () => [
  ask(
    'categorias',
    backendClient
      .from('categorias')
      .select<Category>('id, nombre, parent_id, color, icono')
      .eq('local_id', here())
      .order('orden'),
    categories => {
      page.categories = categories
    },
  ),
  ask(
    'productos',
    backendClient
      .from('productos')
      .select<Product>(
        `id, nombre, precio_base, imagen_url, categoria_id, estacion_id, estaciones_ids, modificadores_ids, activo,
        solo_menus, precio_tipo, precio_por_kg, unidad_peso`,
      )
      .eq('local_id', here())
      .order('nombre'),
    products => {
      page.products = products
    },
  ),
  ask(
    'modificadores',
    backendClient
      .from('modificadores')
      .select<ModifierGroup>('id, nombre, tipo, opciones')
      .eq('local_id', here()),
    groups => {
      page.modifiers = groups
    },
  ),
  ask(
    'kds_stations',
    backendClient
      .from('kds_stations')
      .select<Station>('id, nombre, color, icono')
      .eq('local_id', here())
      .order('nombre'),
    stations => {
      page.stations = stations
    },
  ),
  ask(
    'menus',
    backendClient
      .from('menus')
      .select<SetMenu>(
        `id, nombre, precio_base, precio_medio_menu, reglas_oro, franjas_horarias,
        menu_pases(id, nombre, orden, incluido_en_medio_menu,
          menu_items(id, producto_id, nombre_libre, suplemento, estacion_id, opciones_productos))`,
      )
      .eq('local_id', here())
      .eq('activo', true),
    found => {
      menus = found
    },
  ),
]

let toldFailure = false

function tellFailure(table: string, message: string) {
  console.error(`[fetchData] ${table} falló, conservando datos previos:`, message)
  if (toldFailure) return
  waiterToast('Reconectando…', 3000)
  toldFailure = true
  setTimeout(() => {
    toldFailure = false
  }, 30_000)
}

// ---------------------------------------------------------------- what is followed

/** The change feeds, the poll that repairs what they missed, and the return to the page or to the network. */
export function followChanges() {
  const filter = `local_id=eq.${page.restaurantId}`
  const readCard = () => {
    card.changes++
    fetchData()
  }
  const channel = backendClient
    .channel('waiter-panel-changes')
    .onChange({ table: 'mesas', event: '*', filter }, change => {
      if (change.event !== 'DELETE') ringForCall(change.new)
      fetchData()
    })
    .onChange({ table: 'comandas', event: '*', filter }, () => fetchData())
    .onChange({ table: 'locales', event: '*', filter: `id=eq.${page.restaurantId}` }, readCard)
  for (const table of [
    'salones',
    'categorias',
    'productos',
    'modificadores',
    'kds_stations',
    'menus',
  ] as const)
    channel.onChange({ table, event: '*', filter }, readCard)
  channel.join(status => {
    card.followed = status === 'SUBSCRIBED'
    if (card.followed) readCard()
  })

  setInterval(() => running || fetchData(), 5000)
  addEventListener('online', () => fetchData())
  document.addEventListener('visibilitychange', () => document.hidden || fetchData())
}
