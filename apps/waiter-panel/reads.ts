/** What a load reads: one request for each table, and where its rows go. */
import type { Rows } from '../../domain/rows.ts'
import { backendClient } from '../shared/backend/index.ts'
import type { MenuCourse } from './records.ts'
import { page } from './state.ts'
import { byNumber } from './tiles.ts'

/** Asks for the rows at once; `take` waits for them and gives them to the page, or answers why there are none. */
function ask<Row>(
  table: string,
  request: PromiseLike<{ data: Row[]; error: null } | { data: null; error: { message: string } }>,
  keep: (rows: Row[]) => void,
) {
  // Promise.resolve calls the request's own then, so a request that waits for that goes out now
  // and not at take. Several reads can therefore be under way together while their rows are taken
  // one after another.
  const answer = Promise.resolve(request)
  return {
    table,
    // On an error keep is not called, so the page holds on to the rows it had. An empty list is
    // still data: it is kept, and replaces them. The result is null when all went well.
    take: async () => {
      const { data, error } = await answer
      if (data) keep(data)
      return error
    },
  }
}

/**
 * A function, so that the restaurant is read when a request is built and not when this module
 * loads.
 */
const here = () => page.restaurantId

/**
 * Each call of these lists sends its requests anew. The settings come as a list of rows; when it
 * is empty, the page's settings stay as they were.
 */
export const roomsAndSettings = () => [
  ask(
    'salones',
    backendClient
      .from('salones')
      .select('id, nombre, orden, es_virtual')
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
      .select('datos_fiscales, config_impresoras, modo_comandero')
      .eq('id', here()),
    ([settings]) => settings && keepSettings(settings),
  ),
]

type Settings = Pick<Rows['locales'], 'datos_fiscales' | 'config_impresoras' | 'modo_comandero'>

function keepSettings({ datos_fiscales, config_impresoras, modo_comandero }: Settings) {
  // A target that is missing or zero leaves the former one, which spend-bar.ts divides by. The
  // text "25" becomes the number 25.
  if (datos_fiscales.average_spend_target) page.spendTarget = Number(datos_fiscales.average_spend_target)
  page.printers = config_impresoras
  page.ticketDesign = config_impresoras.ticket_design ?? {}
  // Without integraciones the earlier payments stay, whereas a missing ticket_design is replaced
  // by an empty one.
  page.payments = config_impresoras.integraciones ?? page.payments
  // Any value but "compacto", null included, gives the visual layout.
  page.layout = modo_comandero === 'compacto' ? 'compacto' : 'visual'
}

const liveStates = ['abierta', 'en_cocina', 'listo', 'pendiente_pago', 'en_espera', 'parcial']

/**
 * upToDate is asked when the rows arrive, not when the request is sent. If it says no by then, the
 * answer is dropped and the page keeps its present tables or orders; take still reports no error.
 */
export const tablesAndOrders = (upToDate: () => boolean) => [
  ask(
    'mesas',
    backendClient
      .from('mesas')
      .select(
        `id, salon_id, numero_mesa, capacidad, forma, estado, sesion_actual_id, pax, llamada_camarero,
        descuento_aplicado, valor_descuento_actual`,
      )
      .eq('local_id', here()),
    tables => {
      // Tables are sorted here with byNumber, as the request asks for no order; the orders below
      // come sorted by creado_el.
      if (upToDate()) page.tables = tables.sort(byNumber)
    },
  ),
  ask(
    'comandas',
    backendClient
      .from('comandas')
      .select(
        `id, mesa_id, sesion_id, tipo, estado, pagado, total, items, datos_cliente, urgente, idempotency_key,
        creado_el`,
      )
      .eq('local_id', here())
      .in('estado', liveStates)
      .order('creado_el'),
    orders => {
      if (upToDate()) page.orders = orders
    },
  ),
]

/**
 * Only the menus are limited to active ones. Products come whether active or not, with activo and
 * solo_menus among their columns, so whoever shows them has to look at those.
 */
export const menuCard = () => [
  ask(
    'categorias',
    backendClient
      .from('categorias')
      .select('id, nombre, parent_id, color, icono')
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
      .select(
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
    backendClient.from('modificadores').select('id, nombre, tipo, opciones').eq('local_id', here()),
    groups => {
      page.modifiers = groups
    },
  ),
  ask(
    'kds_stations',
    backendClient
      .from('kds_stations')
      .select('id, nombre, color, icono')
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
      .embedding<{ menu_pases: MenuCourse[] }>()
      .select(
        `id, nombre, precio_base, precio_medio_menu, reglas_oro, franjas_horarias,
        menu_pases(id, nombre, orden, incluido_en_medio_menu,
          menu_items(id, posicion, producto_id, nombre_libre, suplemento, estacion_id, opciones_productos))`,
      )
      .eq('local_id', here())
      .eq('activo', true)
      .order('orden')
      .order('creado_el'),
    menus => {
      // The order asked of the request applies to the menus, not to the dishes nested in them.
      // Dishes at positions 3, 1, 2 are put as 1, 2, 3 in place, and a course without menu_items
      // is passed over.
      for (const course of menus.flatMap(menu => menu.menu_pases))
        course.menu_items?.sort((one, other) => one.posicion - other.posicion)
      page.activeMenus = menus
    },
  ),
]
