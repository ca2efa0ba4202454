/** Readers for lines of any app: each app names its course, options and note in its own keys. */
import type { ChosenOption, CustomerBag, KeptOption, OrderLine } from './order-line.ts'

/** The name of a set menu's dessert that the guests have left for later. */
export const laterDessert = 'Para más tarde'

/** The note by which the diners' app marks the same. */
export const laterNote = 'PEDIR LATER'

/** A dessert still to be chosen is no dish yet. */
export const isToBeChosen = (line: OrderLine) => line.nombre === laterDessert

/** The course's number; 0 when the line has none. */
export const courseOf = (line: OrderLine) => Number(line.pase ?? line.pase_orden ?? line.course) || 0

export const courseNameOf = (line: OrderLine) => line.pase_nombre || line.nombre_pase || ''

export const noteOf = (line: OrderLine) => (line.notas || line.nota || '').trim()

const optionName = (option: ChosenOption | string) =>
  typeof option === 'string' ? option : option.nombre || option.opcion || ''

/** Writers that keep both lists may leave the first one empty. */
export const optionNames = (line: OrderLine) =>
  ([line.modifiers, line.modificaciones, line._modifiers_flat].find(list => list?.length) ?? [])
    .map(optionName)
    .filter(Boolean)

/** The note without what its line says elsewhere: on those of set menus it names their options and their menu, too. */
export function ownNoteOf(line: OrderLine) {
  const options = optionNames(line).join(' | ')
  return noteOf(line)
    .replace(/\[Menú [^\]]*\]$/, '')
    .split(' · ')
    .filter(words => !['', options, laterNote].includes(words))
    .join(' · ')
}

/** How a dish is wanted, by which it is told from others of its name: "Familiar | Extra queso | sin sal". */
export const wantedAs = (line: OrderLine) =>
  [...optionNames(line), ownNoteOf(line)].filter(Boolean).join(' · ')

/** The words of a note one by one: options, weight and wishes. */
const wordsOf = (line: OrderLine) =>
  noteOf(line)
    .split(' | ')
    .map(word => word.trim())
    .filter(Boolean)

/** The chosen options of a product as far as its note still names them, and what the note says besides. */
export function wishesIn(line: OrderLine) {
  const words = wordsOf(line)
  const options = (line.opciones ?? []).filter(({ nombre }) => {
    const place = words.indexOf(nombre.trim())
    return place >= 0 && words.splice(place, 1)
  })
  return { options, words }
}

/** The options of a set menu's dish, in whichever list its line has them. */
export const keptOptions = ({ opciones, modificaciones = [] }: OrderLine): KeptOption[] =>
  opciones ??
  modificaciones.flatMap(option => {
    if (typeof option === 'string') return []
    const { grupo = '', opcion = '', nombre = opcion, precio = 0 } = option
    return { grupo, nombre, precio }
  })

/** "Margarita · Grande", where there is no place below the name. */
export const nameWithOptions = ({ name, options }: { name: string; options: string[] }) =>
  [name, options.join(', ')].filter(Boolean).join(' · ')

/** The dishes that the kitchen cooks for a line: a set menu's own ones, or the line itself. */
export const dishesOf = (line: OrderLine): OrderLine[] => dishListOf(line) ?? [line]

/** The dishes that a set-menu line carries; none on every other line. */
export function dishListOf(line: OrderLine) {
  if (line.isMenuHeader && line.subItems) return line.subItems
  return line.es_menu ? line.sub_items : undefined
}

/** The dishes of these lines to cook: no discounts, and no dessert that is still to be chosen. */
export const dishesToCook = (lines: OrderLine[]) =>
  lines.flatMap(dishesOf).filter(dish => isDish(dish) && !isToBeChosen(dish))

/** Discounts and club benefits stand among the lines, but nobody cooks them. */
export const isDish = (line: OrderLine) => !line.es_descuento && !line.es_club_discount

/** The number of the last dish that came to an order after it had been sent; 0 when none did. */
export const lastAdded = (lines: OrderLine[]) => Math.max(0, ...lines.map(line => line.anadido ?? 0))

/**
 * The notes for a whole order. Who orders from home has one field for it, which asks for words to the rider: allergies stand
 * there too.
 */
export function notesOfOrder(order: { notas_pedido?: string | null; datos_cliente?: CustomerBag | null }) {
  const { notas_pedido, notas_reparto } = order.datos_cliente ?? {}
  const notes = [order.notas_pedido || notas_pedido, notas_reparto].map(note => note?.trim() ?? '')
  return notes.filter(Boolean).join(' · ')
}
