/** The menu: categories, option groups and products, and the kitchen stations that make them. */
import { keptOption } from '../../domain/options.ts'
import type { Query } from '../server/database/index.ts'
import type { Dish } from './dish.ts'
import { drinks } from './drinks.ts'
import { mains, menuDishes } from './mains.ts'
import { restaurantId } from './restaurant.ts'
import { add, idOf } from './rows.ts'
import { starters } from './starters.ts'

/**
 * A category is known everywhere by its `nombre`: its own id, the stations, the courses of order
 * lines and the lists of dishes all refer to that text, so a renamed category has to be renamed in
 * all of them.
 */
interface Category {
  nombre: string
  icono: string
  color: string
  /** The place on kitchen tickets. */
  orden_impresion: number
  /**
   * The `nombre` of the category that holds this one. Left out for a category at the top, whose
   * `parent_id` becomes null.
   */
  dentroDe?: string
}

/**
 * The place in this list becomes `orden`, counted from 1: 'Para picar' gets 1 and 'De la lonja',
 * the sixth, gets 6. `orden_impresion` is independent of it and may repeat, as with the three
 * dishes' categories that share 3 around 'Pescados'.
 */
const categories: Category[] = [
  { nombre: 'Para picar', icono: 'tapas', color: '#e8792b', orden_impresion: 1 },
  { nombre: 'Fríos', icono: 'nutrition', color: '#3f9b4f', orden_impresion: 1 },
  { nombre: 'Mariscos', icono: 'set_meal', color: '#e0574f', orden_impresion: 2 },
  { nombre: 'Arroces', icono: 'rice_bowl', color: '#d99a1c', orden_impresion: 3 },
  { nombre: 'Pescados', icono: 'phishing', color: '#2b7fb8', orden_impresion: 3 },
  { nombre: 'De la lonja', icono: 'scale', color: '#1f5f8b', orden_impresion: 3, dentroDe: 'Pescados' },
  { nombre: 'Carnes', icono: 'outdoor_grill', color: '#a8423a', orden_impresion: 3 },
  { nombre: 'Postres', icono: 'icecream', color: '#c85a93', orden_impresion: 5 },
  { nombre: 'Bebidas', icono: 'local_bar', color: '#6b5bd2', orden_impresion: 9 },
  {
    nombre: 'Agua y refrescos',
    icono: 'water_full',
    color: '#2f9fc4',
    orden_impresion: 9,
    dentroDe: 'Bebidas',
  },
  { nombre: 'Cervezas', icono: 'sports_bar', color: '#d9a21c', orden_impresion: 9, dentroDe: 'Bebidas' },
  { nombre: 'Vinos', icono: 'wine_bar', color: '#8e2f4f', orden_impresion: 9, dentroDe: 'Bebidas' },
  {
    nombre: 'Cafés e infusiones',
    icono: 'local_cafe',
    color: '#7a5236',
    orden_impresion: 9,
    dentroDe: 'Bebidas',
  },
]

/**
 * Stations get their `orden` from their place in the list too, but counted from 0.
 */
interface Station {
  nombre: string
  icono: string
  color: string
  /**
   * Just the bar works with 'one_tap'; the stations that cook or plate use 'two_tap'.
   */
  modo_flujo: 'one_tap' | 'two_tap'
  /**
   * Names from `categories`. A category belongs to one station here, because `stationOf` stops at
   * the first station that lists it.
   */
  categorias: string[]
  /**
   * Its presence alone switches the printer on: with a path, `impresora_activa` and
   * `impresora_epos` are true; without one both are false and `impresora_ip` is an empty string.
   */
  impresora?: string
}

/**
 * Subcategories are listed beside their parent, as 'De la lonja' is beside 'Pescados', since no
 * lookup climbs from a category to the one that holds it.
 */
const stations: Station[] = [
  {
    nombre: 'Plancha',
    icono: 'local_fire_department',
    color: '#f97316',
    modo_flujo: 'two_tap',
    categorias: ['Mariscos', 'Pescados', 'De la lonja', 'Carnes'],
    impresora: '/impresora/plancha',
  },
  {
    nombre: 'Fuegos',
    icono: 'soup_kitchen',
    color: '#eab308',
    modo_flujo: 'two_tap',
    categorias: ['Para picar', 'Arroces'],
  },
  {
    nombre: 'Fríos',
    icono: 'ac_unit',
    color: '#0ea5e9',
    modo_flujo: 'two_tap',
    categorias: ['Fríos'],
  },
  {
    nombre: 'Postres',
    icono: 'bakery_dining',
    color: '#ec4899',
    modo_flujo: 'two_tap',
    categorias: ['Postres'],
  },
  {
    nombre: 'Barra',
    icono: 'local_bar',
    color: '#8b5cf6',
    modo_flujo: 'one_tap',
    categorias: ['Bebidas', 'Agua y refrescos', 'Cervezas', 'Vinos', 'Cafés e infusiones'],
    impresora: '/impresora/barra',
  },
]

/** Options with their surcharge. A group of type "radio" asks for exactly one. */
const optionGroups: Record<string, { tipo: 'radio' | 'checkbox'; opciones: [string, number][] }> = {
  Punto: {
    tipo: 'radio',
    opciones: [
      ['Poco hecho', 0],
      ['Al punto', 0],
      ['Hecho', 0],
      ['Muy hecho', 0],
    ],
  },
  Guarnición: {
    tipo: 'radio',
    opciones: [
      ['Patatas fritas', 0],
      ['Verduras a la brasa', 0],
      ['Ensalada', 0],
      ['Puré de patata trufado', 1.5],
    ],
  },
  Salsas: {
    tipo: 'checkbox',
    opciones: [
      ['Alioli', 1],
      ['Pimienta verde', 1.5],
      ['Roquefort', 1.5],
      ['Mojo rojo', 1],
    ],
  },
  'Extras de la hamburguesa': {
    tipo: 'checkbox',
    opciones: [
      ['Beicon', 1.5],
      ['Huevo frito', 1.2],
      ['Doble queso', 1],
      ['Sin cebolla', 0],
      ['Pan sin gluten', 1],
    ],
  },
  'Punto de la tortilla': {
    tipo: 'radio',
    opciones: [
      ['Jugosa', 0],
      ['Cuajada', 0],
    ],
  },
  'Sabores de helado': {
    tipo: 'checkbox',
    opciones: [
      ['Vainilla', 0],
      ['Chocolate', 0],
      ['Turrón', 0],
      ['Limón', 0],
      ['Pistacho', 0.5],
    ],
  },
  Leche: {
    tipo: 'radio',
    opciones: [
      ['Entera', 0],
      ['Desnatada', 0],
      ['Sin lactosa', 0],
      ['De avena', 0.3],
    ],
  },
  Hielo: {
    tipo: 'radio',
    opciones: [
      ['Con hielo y limón', 0],
      ['Con hielo', 0],
      ['Sin hielo', 0],
    ],
  },
  Infusiones: {
    tipo: 'radio',
    opciones: [
      ['Manzanilla', 0],
      ['Menta poleo', 0],
      ['Té verde', 0],
      ['Té negro', 0],
    ],
  },
}

/** An option by its name, as order lines keep it. */
export function optionNamed(nombre: string) {
  // Groups are tried in the order they are written and the first match wins, so an option name has
  // to be unique across all groups, not just within its own.
  for (const [group, { opciones }] of Object.entries(optionGroups)) {
    const option = opciones.find(([name]) => name === nombre)
    // The test is on the pair and not on the price, so free options are found as well. 'Doble
    // queso' gives the id of 'Extras de la hamburguesa' with a `precio` of 1; 'Sin cebolla' gives
    // the same group with 0.
    if (option) return keptOption(idOf('options', group), { nombre, precio: option[1] })
  }
  // The comparison is exact, accents and capitals included, so a misspelt wish stops here instead
  // of becoming a line without its surcharge.
  throw new Error(`The demo has no option "${nombre}"`)
}

/**
 * Rows refer to each other by asking for the id again from the name. The first argument keeps the
 * kinds apart: 'Fríos' and 'Postres' are names of both a category and a station.
 */
export const productId = (name: string) => idOf('product', name)
export const categoryId = (name: string) => idOf('category', name)
export const stationId = (name: string) => idOf('station', name)

/**
 * Every category that holds dishes must stand in some station's list: the cast hides the undefined
 * that `find` gives for one that does not.
 */
const stationOf = (category: string) =>
  stations.find(station => station.categorias.includes(category))?.nombre as string

/**
 * `orden` is the place within the category, so the same number comes back in other categories.
 */
function productRow(dish: Dish, category: string, orden: number) {
  // A station named by the dish itself goes before the one of its category.
  const station = stationId(dish.estacion ?? stationOf(category))
  // The price goes to one of two columns. With `por`, `precio_base` is 0 and `dish.precio` becomes
  // the price per kilo; without it `precio_por_kg` and `unidad_peso` are null. Having any `dieta`
  // counts as vegetarian, so a vegan dish sets both flags. A dish is a reward as soon as `puntos`
  // is defined, even at 0.
  return {
    id: productId(dish.nombre),
    local_id: restaurantId,
    categoria_id: categoryId(category),
    nombre: dish.nombre,
    descripcion: dish.descripcion,
    imagen_url: `/demo/${dish.foto}.svg?v=1`,
    orden,
    precio_tipo: dish.por ? 'peso' : 'fijo',
    precio_base: dish.por ? 0 : dish.precio,
    precio_por_kg: dish.por ? dish.precio : null,
    unidad_peso: dish.por ?? null,
    alergenos: dish.alergenos?.split(' ') ?? [],
    es_vegano: dish.dieta === 'vegana',
    es_vegetariano: dish.dieta !== undefined,
    destacado: dish.destacado ?? false,
    solo_menus: dish.soloMenus ?? false,
    modificadores_ids: (dish.opciones ?? []).map(name => idOf('options', name)),
    productos_relacionados: (dish.combina ?? []).map(productId),
    estacion_id: station,
    estaciones_ids: [station],
    es_premio: dish.puntos !== undefined,
    puntos_coste: dish.puntos ?? null,
    dias_validez: 30,
  }
}

/**
 * Built when the module loads, because `some` in orders.ts looks dishes up here without the
 * database. The three objects are merged by category, so a category may be a key in just one of
 * them: a second would replace the first and its dishes. Dishes made for set menus start at 100 to
 * come after the others in 'Para picar'.
 */
export const products = [
  ...Object.entries({ ...starters, ...mains, ...drinks }).flatMap(([category, list]) =>
    list.map((dish, place) => productRow(dish, category, place)),
  ),
  ...menuDishes.map((dish, place) => productRow(dish, 'Para picar', 100 + place)),
]

/**
 * Categories, stations and option groups go in before the products, whose rows carry the ids of
 * all three.
 */
export async function addMenu(query: Query) {
  await add(
    query,
    'categorias',
    // a category stands before those inside it
    categories.map(({ dentroDe, ...category }, place) => ({
      ...category,
      id: categoryId(category.nombre),
      local_id: restaurantId,
      parent_id: dentroDe ? categoryId(dentroDe) : null,
      orden: place + 1,
    })),
  )
  // `categorias` and `impresora` are taken out of the spread because they are stored in another
  // form: names become ids, and the path becomes three columns.
  await add(
    query,
    'kds_stations',
    stations.map(({ categorias, impresora, ...station }, orden) => ({
      ...station,
      id: stationId(station.nombre),
      local_id: restaurantId,
      orden,
      categorias_asignadas: categorias.map(categoryId),
      impresora_activa: impresora !== undefined,
      impresora_ip: impresora ?? '',
      impresora_epos: impresora !== undefined,
    })),
  )
  // Options have no id of their own; they live inside the row of their group. The group's id is
  // made just as in `modificadores_ids` of a product, which is what joins the two.
  await add(
    query,
    'modificadores',
    Object.entries(optionGroups).map(([nombre, { tipo, opciones }]) => ({
      id: idOf('options', nombre),
      local_id: restaurantId,
      nombre,
      tipo,
      opciones: opciones.map(([name, precio]) => ({ nombre: name, precio })),
    })),
  )
  await add(query, 'productos', products)
  await add(
    query,
    'zonas_precio',
    [
      { nombre: 'Barra', descripcion: 'De pie o en taburete', recargo_pct: 0 },
      { nombre: 'Terraza', descripcion: 'Con vistas al puerto', recargo_pct: 10 },
    ].map(zone => ({ ...zone, local_id: restaurantId })),
  )
}
