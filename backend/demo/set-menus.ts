/** The set menus with their courses and dishes. */
import { laterDessert } from '../../domain/orders/readers.ts'
import type { ProductChoice, SetMenu } from '../../domain/set-menus/index.ts'
import type { Query } from '../server/database/index.ts'
import { productId, stationId } from './menu.ts'
import { restaurantId } from './restaurant.ts'
import { add, idOf } from './rows.ts'

/** A product with its surcharge, a choice of several products, or a dish that is on no menu of its own. */
type Choice =
  | string
  | { plato: string; suplemento: number }
  | { elegir: string; entre: [product: string, supplement: number][] }
  | { libre: string; estacion: string }

/**
 * How a course is written down here; menu turns it into a row. Its place in the list becomes its
 * number, from 1.
 */
interface Course {
  /**
   * Part of the text from which the ids of the course and its dishes are made, so a new name gives
   * them new ids.
   */
  nombre: string
  /**
   * The order matters: a dish's id contains its place, so one put in the middle changes the ids of
   * those after it.
   */
  platos: Choice[]
  /** A half menu has no such course. */
  soloEntero?: boolean
  /** The guests may choose it when they come to it. */
  paraLuego?: boolean
}

/**
 * Tells the four kinds of choice apart by their shape. Each starts from the same base, so every
 * row has the same columns, as add requires; what does not apply stays null, empty or 0.
 */
function dishOf(choice: Choice, key: string) {
  const id = idOf('menu dish', key)
  const base = {
    id,
    producto_id: null as string | null,
    nombre_libre: '',
    suplemento: 0,
    estacion_id: null as string | null,
    opciones_productos: null as ProductChoice[] | null,
  }
  // Must come first, because "in" throws on a string.
  if (typeof choice === 'string') return { ...base, producto_id: productId(choice), nombre_libre: choice }
  if ('plato' in choice)
    return {
      ...base,
      producto_id: productId(choice.plato),
      nombre_libre: choice.plato,
      suplemento: choice.suplemento,
    }
  // There is no product behind such a dish, so it names its station itself.
  if ('libre' in choice)
    return { ...base, nombre_libre: choice.libre, estacion_id: stationId(choice.estacion) }
  // The dish has no product or surcharge of its own; each product on offer brings its own.
  return {
    ...base,
    nombre_libre: choice.elegir,
    opciones_productos: choice.entre.map(([name, suplemento]) => ({
      producto_id: productId(name),
      suplemento,
    })),
  }
}

/**
 * menu puts it last in each course marked paraLuego. The orders use the same constant for its
 * name.
 */
const later: Choice = { libre: laterDessert, estacion: 'Postres' }

/**
 * Keeps courses and dishes nested, and addSetMenus takes them apart into tables. Dishes are
 * numbered from 0 within their course, with the postponed dessert last: 'Postres' of the menu of
 * the day has four of its own, so that one gets 4.
 */
function menu(about: Omit<SetMenu, 'id' | 'menu_pases'> & { descripcion: string }, courses: Course[]) {
  const menu_pases = courses.map(({ nombre, platos, soloEntero, paraLuego }, place) => {
    const key = `${about.nombre} ${nombre}`
    return {
      id: idOf('menu course', key),
      nombre,
      orden: place + 1,
      incluido_en_medio_menu: !soloEntero,
      permite_postre_pendiente: paraLuego ?? false,
      menu_items: [...platos, ...(paraLuego ? [later] : [])].map((dish, number) =>
        dishOf(dish, `${key} ${number}`),
      ),
    }
  })
  return { ...about, id: idOf('menu', about.nombre), menu_pases }
}

/**
 * The half menu leaves out 'Primeros' through soloEntero. The rules in reglas_oro refer to courses
 * by name, so a course must be renamed in both places.
 */
export const menuOfTheDay = menu(
  {
    nombre: 'Menú del día',
    descripcion: 'Primero, segundo, postre, pan y bebida.',
    precio_base: 16.5,
    precio_medio_menu: 11.9,
    reglas_oro: [
      { pase: 'Primeros', recargo: 2 },
      { pase: 'Segundos', recargo: 4.5 },
    ],
  },
  [
    {
      nombre: 'Primeros',
      soloEntero: true,
      platos: ['Lentejas estofadas', 'Crema de calabaza', 'Ensaladilla', 'Gazpacho'],
    },
    {
      nombre: 'Segundos',
      platos: [
        'Dorada a la plancha',
        'Pollo de corral a la brasa',
        { plato: 'Bacalao con tomate', suplemento: 2.5 },
        { plato: 'Secreto ibérico', suplemento: 3 },
      ],
    },
    {
      nombre: 'Postres',
      paraLuego: true,
      platos: [
        'Flan casero',
        'Fruta de temporada',
        { plato: 'Tarta de queso', suplemento: 1.5 },
        {
          elegir: 'Café o infusión',
          entre: [
            ['Café solo', 0],
            ['Café con leche', 0],
            ['Infusión', 0],
          ],
        },
      ],
    },
  ],
)

/**
 * The price of a half menu is null but not left out, since both menus are added in one call and
 * need the same columns.
 */
export const harbourMenu = menu(
  {
    nombre: 'Menú Marinero',
    descripcion: 'Para compartir, arroz o pescado, postre y media botella de Albariño.',
    precio_base: 34,
    precio_medio_menu: null,
    reglas_oro: [],
  },
  [
    {
      nombre: 'Para compartir',
      platos: [
        'Gambas al ajillo',
        'Croquetas de chipirón',
        'Mejillones al vapor',
        { plato: 'Pulpo a la brasa', suplemento: 4 },
      ],
    },
    {
      nombre: 'Del mar',
      platos: [
        'Merluza en salsa verde',
        {
          elegir: 'Arroz a elegir',
          entre: [
            ['Paella de marisco', 0],
            ['Arroz negro', 0],
            ['Fideuá', 0],
          ],
        },
        { plato: 'Lubina a la sal', suplemento: 5 },
      ],
    },
    {
      nombre: 'Postre',
      paraLuego: true,
      platos: ['Tarta de queso', 'Crema catalana', 'Helado artesano'],
    },
  ],
)

/**
 * Menus go in before their courses and courses before their dishes, because each row carries the
 * id of the one above it.
 */
export async function addSetMenus(query: Query) {
  const menus = [menuOfTheDay, harbourMenu]
  const courses = menus.flatMap(({ id, menu_pases }) =>
    menu_pases.map(course => ({ ...course, menu_id: id })),
  )
  // The nested list is taken out of each row, as add would make a column of it.
  await add(
    query,
    'menus',
    menus.map(({ menu_pases: _apart, ...row }, orden) => ({
      ...row,
      local_id: restaurantId,
      orden,
      incluye_bebida: true,
      permitir_platos_otros_pases: row.id === menuOfTheDay.id,
      recargo_platos_otros_pases: 2.5,
    })),
  )
  await add(
    query,
    'menu_pases',
    courses.map(({ menu_items: _apart, ...row }) => ({ ...row, local_id: restaurantId })),
  )
  // Positions run on through all courses of a menu and start again with the next: in the menu of
  // the day the first course has 1 to 4, the second 5 to 8 and the desserts 9 to 13.
  await add(
    query,
    'menu_items',
    menus.flatMap(({ menu_pases }) =>
      menu_pases
        .flatMap(({ id, menu_items }) => menu_items.map(row => ({ ...row, pase_id: id })))
        .map((row, place) => ({ ...row, local_id: restaurantId, posicion: place + 1 })),
    ),
  )
}
