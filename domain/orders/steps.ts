/**
 * The steps that people take on an order that has been sent. The page shows a step by these rules at once (an optimistic update),
 * and the service takes it by the same ones: what was seen is looked for in the order as it stands by then.
 */
import { type Move, makeMoves, marchCourse, reviveOrder, type SentOrder } from './kitchen-steps.ts'
import { type ChosenDessert, chooseDessert, inviteUnit, markUrgent, takeOff } from './line-changes.ts'
import type { CustomerBag, OrderLine } from './order-line.ts'
import { unitPrice } from './prices.ts'
import type { SeenLine } from './seen-line.ts'

/** Which of several orders holds it. A set menu may be in all of them. */
export interface SeenDish extends SeenLine {
  comanda_id: string
}

export type Step =
  /** Dishes go on, or back. */
  | { que: 'mover'; platos: Move[] }
  /** A held course starts. `servidos` names what a cook's screen serves with it; a waiter's release has none. */
  | { que: 'marchar'; pase: number; servidos?: Move[] }
  | { que: 'revivir' }
  /** A dish, or the whole order. */
  | { que: 'urgente'; urgente: boolean; plato?: SeenDish }
  | { que: 'comensales'; comensales: number }
  /** Off the bill, one for each unit. */
  | { que: 'quitar'; platos: SeenDish[]; menus_enteros: boolean }
  /** On the house. */
  | { que: 'invitar'; plato: SeenDish }
  /** The dessert that was left for later. */
  | { que: 'postre'; plato: SeenDish; postre: ChosenDessert }

export type StepName = Step['que']

/** Managers may do all of it. */
export const rolesFor: Record<StepName, ('Cocina' | 'Camarero' | 'Cajero')[]> = {
  mover: ['Cocina', 'Camarero', 'Cajero'],
  marchar: ['Cocina', 'Camarero', 'Cajero'],
  revivir: ['Cocina', 'Camarero', 'Cajero'],
  urgente: ['Camarero', 'Cajero'],
  comensales: ['Camarero', 'Cajero'],
  quitar: ['Camarero', 'Cajero'],
  invitar: ['Cajero'],
  postre: ['Camarero', 'Cajero'],
}

export interface StepOrder extends SentOrder {
  urgente?: boolean
  datos_cliente?: CustomerBag
}

/** The columns that a step may change. */
export interface StepChanges {
  items?: OrderLine[]
  estado?: string
  urgente?: boolean
  datos_cliente?: CustomerBag
  ultimo_pase_marchado?: number
  ultimo_pase_marchado_el?: string
  kds_archivada?: boolean
}

/** Gives what the step changes in one of its orders; null when there is nothing left to do. */
export function takeStep(order: StepOrder, step: Step, now: string): StepChanges | null {
  switch (step.que) {
    case 'mover':
      return makeMoves(order, step.platos)
    case 'marchar':
      return marchCourse(order, step.pase, now, step.servidos)
    case 'revivir':
      return reviveOrder(order)
    case 'urgente':
      return step.plato ? markDish(order, step.plato, step.urgente, now) : markOrder(order, step.urgente)
    case 'comensales':
      return { datos_cliente: { ...order.datos_cliente, comensales: step.comensales } }
    case 'quitar':
      return takeOff(
        order,
        step.platos.filter(seen => isIn(order, seen, step.menus_enteros)),
        step.menus_enteros,
      )
    case 'invitar':
      return isIn(order, step.plato, true) ? inviteUnit(order, step.plato) : null
    case 'postre':
      return isIn(order, step.plato) ? chooseDessert(order, step.plato, step.postre, now) : null
  }
}

const markDish = (order: StepOrder, seen: SeenDish, urgente: boolean, now: string) =>
  isIn(order, seen) ? markUrgent(order, seen, urgente, now) : null

const markOrder = (order: StepOrder, urgente: boolean) => (order.urgente === urgente ? null : { urgente })

/** The dishes of a set menu may have been sent in several orders. */
const isIn = ({ id }: StepOrder, { comanda_id, line }: SeenDish, isWholeMenu = false) =>
  comanda_id === id || (isWholeMenu && line.parent_menu_id !== undefined)

// ---------------------------------------------------------------- as it is sent

/** By these keys a line is known again. */
const kept = [
  'id',
  'nombre',
  'cantidad',
  'producto_id',
  'pase',
  'notas',
  'creado_el',
  'parent_menu_id',
] as const

/** A dish as it was seen, without all that does not tell it from others. */
function asSent<Seen extends SeenLine>({ line, ...seen }: Seen) {
  const known = Object.fromEntries(kept.flatMap(key => (line[key] === undefined ? [] : [[key, line[key]]])))
  return { ...seen, line: { ...known, nombre: line.nombre, precio_unitario: unitPrice(line) } }
}

/** The step as a page sends it. */
export function stepAsSent(step: Step): Step {
  if ('plato' in step && step.plato) return { ...step, plato: asSent(step.plato) }
  if ('platos' in step) return { ...step, platos: step.platos.map(asSent) } as Step
  return step.que === 'marchar' && step.servidos ? { ...step, servidos: step.servidos.map(asSent) } : step
}
