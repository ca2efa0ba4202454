/** Whose set menu a dessert belongs to: a table has several of a kind, and one of them may be for somebody with an allergy. */
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { isToBeChosen, laterNote, noteOf } from '../../../domain/orders/readers.ts'
import { stateOf } from '../../../domain/orders/states.ts'
import { orders } from '../../shared/dining-room/live.ts'

/** "Sopa, Merluza · sin gluten" */
export function menuInWords(orderId: string, dessert: OrderLine) {
  const { parent_menu_id: menu } = dessert
  const seating = orders.get(orderId)?.sesion_id
  const dishes = orders
    .all()
    .flatMap(({ sesion_id, items }) => (menu && sesion_id === seating ? items : []))
    .filter(line => line.parent_menu_id === menu && !isToBeChosen(line) && stateOf(line) !== 'cancelado')
  const notes = [dessert, ...dishes].flatMap(line => withoutCourse(noteOf(line)).split(' | '))
  const told = [...new Set(notes)].filter(note => note && note !== laterNote)
  return [dishes.map(({ nombre }) => nombre).join(', '), ...told].filter(Boolean).join(' · ')
}

/** What was sent course by course names menu and course in the note, for the kitchen. */
const withoutCourse = (note: string) => note.replace(/( · |^)\[Menú [^\]]*\]$/, '')
