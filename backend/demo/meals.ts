/** Random meals for guests whose orders nobody writes down: by dice, a few dishes far more often than others. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import type { Dice } from './dice.ts'
import { setMenus, some } from './orders.ts'
import { menuOfTheDay } from './set-menus.ts'

// the favourites first
const drinks = [
  'Caña',
  'Agua mineral',
  'Tinto de verano',
  'Manzanilla (copa)',
  'Refresco de cola',
  'Albariño (copa)',
]
/**
 * The order matters, here and in the lists below: moving a dish towards the front makes it sell
 * more.
 */
const starters = [
  'Croquetas de jamón',
  'Ensaladilla',
  'Patatas bravas',
  'Langostinos de Sanlúcar',
  'Tomate con ventresca',
  'Calamares a la andaluza',
  'Gambas al ajillo',
  'Boquerones fritos',
  'Jamón ibérico',
  'Pulpo a la brasa',
]
const mains = [
  'Paella de marisco',
  'Arroz negro',
  'Atún rojo a la plancha',
  'Secreto ibérico',
  'Merluza en salsa verde',
  'Fideuá',
  'Entrecot de vaca madurada',
  'Lubina a la sal',
  'Hamburguesa',
]
/**
 * With five dishes, the first comes up in 9 of the 25 possible pairs of rolls and the last in just
 * 1.
 */
const desserts = ['Tarta de queso', 'Flan casero', 'Helado artesano', 'Coulant', 'Crema catalana']
const coffees = ['Café solo', 'Cortado', 'Café con leche']
const bottles = ['Albariño (botella)', 'Rioja crianza (botella)']
const carried = ['Hamburguesa', 'Arroz negro', 'Pollo de corral a la brasa', 'Paella de marisco', 'Fideuá']

/** The lower of two rolls. */
const pick = (roll: Dice, dishes: string[]) => dishes[Math.min(roll(dishes.length), roll(dishes.length))]

/**
 * Picks are independent, so a dish may come up several times; `linesOf` gathers the repeats. A
 * count of 0 gives an empty list.
 */
const picks = (roll: Dice, count: number, dishes: string[]) =>
  Array.from({ length: count }, () => pick(roll, dishes))

/**
 * Two beers and a salad, in whatever order they were picked, become one line of 2 and one of 1.
 * The map keeps the order in which dishes first appear, so drinks stay ahead of starters and
 * mains.
 */
function linesOf(dishes: string[]): OrderLine[] {
  const counts = new Map<string, number>()
  for (const dish of dishes) counts.set(dish, (counts.get(dish) ?? 0) + 1)
  return [...counts].map(([dish, count]) => some(count, dish))
}

/**
 * For two guests: 2 to 4 drinks, a bottle one time in four, 1 or 2 starters, exactly 2 mains, and
 * up to 2 desserts and 2 coffees. A roll of n gives 0 to n - 1, hence the `guests + 1` where
 * everybody may have one.
 */
export const aMeal = (roll: Dice, guests: number) =>
  linesOf([
    ...picks(roll, guests + roll(guests + 1), drinks),
    ...picks(roll, roll(4) ? 0 : 1, bottles),
    ...picks(roll, Math.ceil(guests / 2) + roll(2), starters),
    ...picks(roll, guests, mains),
    ...picks(roll, roll(guests + 1), desserts),
    ...picks(roll, roll(guests + 1), coffees),
  ])

/** Something to drink and to share. */
export const someTapas = (roll: Dice, guests: number) =>
  linesOf([...picks(roll, guests * 2, drinks), ...picks(roll, 1 + roll(guests + 1), starters)])

/**
 * Each guest gets one dish from every course, out of its first three, so each course of the menu
 * must offer at least three. Coffees are not part of the menu and follow as lines of their own,
 * for none up to all of the guests.
 */
export const menusOfTheDay = (roll: Dice, guests: number) => [
  ...setMenus(
    menuOfTheDay,
    Array.from({ length: guests }, () =>
      // the last ones of each course are chosen in steps of their own
      menuOfTheDay.menu_pases.map(({ menu_items }) => menu_items[roll(3)].nombre_libre),
    ),
    ['servido', 'servido', 'servido'],
  ),
  ...linesOf(picks(roll, roll(guests + 1), coffees)),
]

/**
 * Takes no number of guests: 1 to 3 mains, 1 or 2 starters and up to 2 desserts, without drinks.
 */
export const aMealToCarry = (roll: Dice) =>
  linesOf([
    ...picks(roll, 1 + roll(3), carried),
    ...picks(roll, 1 + roll(2), starters),
    ...picks(roll, roll(3), desserts),
  ])
