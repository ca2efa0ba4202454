/** The rooms, the settings and the menu: one request for each table, and where its rows go. */
import { countryOf } from '../../../domain/countries.ts'
import { footerOf } from '../../../domain/tickets/letterhead.ts'
import { backendClient } from '../backend/index.ts'
import type { Read } from '../backend/rows.ts'
import { keep } from '../reference.ts'
import type { MenuCourse } from './records.ts'
import { restaurant } from './restaurant.ts'

/**
 * Read anew for each request, so the filter follows the id that `restaurant` holds at that moment,
 * not the one it had when this module loaded.
 */
const here = () => restaurant.id

/** Settings for tickets: what stands on them, and where they are printed. */
export const readSettings = () =>
  keep(
    backendClient.from('locales').select(settingsColumns).eq('id', here()),
    ([settings]) => settings && keepSettings(settings),
  )

/** Data that rarely change: each table's rows, and where they go. */
export const card = {
  salones: () =>
    keep(
      backendClient
        .from('salones')
        .select('id, nombre, orden, es_virtual')
        .eq('local_id', here())
        .order('orden'),
      rooms => {
        restaurant.rooms = rooms
      },
    ),
  locales: readSettings,
  // The order asked for here lasts: `menuTree` filters this array for its roots, which therefore
  // stay sorted by `orden` and, where that is equal, by `nombre`.
  categorias: () =>
    keep(
      backendClient
        .from('categorias')
        .select('id, nombre, parent_id, color, icono, orden_impresion')
        .eq('local_id', here())
        .order('orden')
        .order('nombre'),
      categories => {
        restaurant.categories = categories
      },
    ),
  // Products that are inactive or only for set menus are read as well. `menuTree` keeps them out
  // of what is offered, while `productWith` must still find them.
  productos: () =>
    keep(
      backendClient
        .from('productos')
        .select(
          `id, nombre, precio_base, imagen_url, categoria_id, estacion_id, estaciones_ids, modificadores_ids, activo,
        solo_menus, precio_tipo, precio_por_kg, unidad_peso`,
        )
        .eq('local_id', here())
        .byName(),
      products => {
        restaurant.products = products
      },
    ),
  // Products refer to these groups by id, and `optionsOf` passes over an id that has no row here.
  modificadores: () =>
    keep(
      backendClient.from('modificadores').select('id, nombre, tipo, opciones').eq('local_id', here()),
      groups => {
        restaurant.modifiers = groups
      },
    ),
  kds_stations: () =>
    keep(
      backendClient
        .from('kds_stations')
        .select('id, nombre, color, icono, categorias_asignadas, impresora_ip, impresora_epos')
        .eq('local_id', here())
        .byName(),
      stations => {
        restaurant.stations = stations
      },
    ),
  menus: () =>
    keep(
      backendClient
        .from('menus')
        .embedding<{ menu_pases: MenuCourse[] }>()
        .select(
          `id, nombre, precio_base, precio_medio_menu, reglas_oro, franjas_horarias,
        permitir_platos_otros_pases, recargo_platos_otros_pases,
        menu_pases(id, nombre, orden, incluido_en_medio_menu,
          menu_items(id, posicion, producto_id, nombre_libre, imagen_libre, suplemento, estacion_id, opciones_productos))`,
        )
        .eq('local_id', here())
        .eq('activo', true)
        .order('orden')
        .order('creado_el'),
      menus => {
        // The query orders the menus but not the dishes embedded in them, so each course's dishes
        // are sorted in place by `posicion` before the menus are handed over. A course without a
        // list of dishes is skipped.
        for (const course of menus.flatMap(menu => menu.menu_pases))
          course.menu_items?.sort((one, other) => one.posicion - other.posicion)
        restaurant.menus = menus
      },
    ),
}

/**
 * The row type below is derived from this very text, so a column added here can be used in
 * `keepSettings`. `readSettings` stands above it and may only be called once the module has
 * loaded.
 */
const settingsColumns =
  'nombre, es_demo, logo_url, zona_horaria, datos_fiscales, config_fiscal, config_impresoras, config_servicio, modo_comandero'
type Settings = Read<'locales', typeof settingsColumns>

function keepSettings(settings: Settings) {
  const { nombre, logo_url, zona_horaria, datos_fiscales, config_fiscal, config_impresoras, modo_comandero } =
    settings
  restaurant.name = nombre ?? ''
  restaurant.isDemo = settings.es_demo
  restaurant.logoUrl = logo_url ?? ''
  restaurant.timeZone = zona_horaria
  restaurant.country = countryOf(config_fiscal)
  // the office sets the tax among the fiscal settings; only older data have it here
  restaurant.business = { ...datos_fiscales, iva: config_fiscal.iva ?? datos_fiscales.iva }
  restaurant.printers = config_impresoras
  const design = config_impresoras.ticket_design ?? {}
  // The footer comes last so that the computed one replaces any `footer` in the stored design.
  restaurant.ticketDesign = { ...design, footer: footerOf(design, config_fiscal) }
  // Settings without integrations leave the payments as they were, which at the start means
  // `bank_enabled: true`.
  restaurant.payments = config_impresoras.integraciones ?? restaurant.payments
  restaurant.services = settings.config_servicio
  // Anything but 'compacto', null included, gives the visual layout.
  restaurant.layout = modo_comandero === 'compacto' ? 'compacto' : 'visual'
}
