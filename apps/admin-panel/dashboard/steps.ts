/** The way from an empty restaurant to the first order in the kitchen. What is done says the database. */
import type { Functions } from '../../../domain/rows.ts'

/**
 * Turns the database's answer on what a restaurant already has into the five steps shown to its
 * owner, in the order in which they are listed. Nothing is remembered here: a step is done when
 * its flag says so, and is open again if the flag falls.
 */
export type Progress = Functions['primeros_pasos']['answer'][number]

interface Step {
  title: string
  sign: string
  href: string
  isDone: boolean
  /** What is still missing. */
  line: string
}

/**
 * Where a step has two stages, the line tells the one that is missing: with categories but no
 * products it asks for the dishes. A waiter without a PIN leaves the team step open.
 */
export const stepsOf = (has: Progress): Step[] => [
  {
    title: 'Crear tu carta',
    sign: 'restaurant_menu',
    href: '#menu',
    isDone: has.productos,
    line: has.categorias ? 'Ya hay categorías: faltan los platos' : 'Añade platos y categorías',
  },
  {
    title: 'Configurar mesas',
    sign: 'table_restaurant',
    href: '#tables',
    isDone: has.mesas,
    line: has.salones ? 'Ya hay un salón: faltan las mesas' : 'Crea salones y mesas',
  },
  {
    title: 'Añadir a tu equipo',
    sign: 'badge',
    href: '#employees',
    isDone: has.camareros_con_pin,
    line: has.camareros
      ? 'Falta el PIN de quien toma los pedidos'
      : 'Un camarero con su PIN toma los pedidos',
  },
  {
    title: 'Conectar impresora',
    sign: 'print',
    href: '#printers',
    isDone: has.impresora,
    line: 'Imprime tickets y comandas',
  },
  {
    title: 'Hacer una venta',
    sign: 'point_of_sale',
    href: '/cashier-panel/index',
    isDone: has.pedidos,
    line: 'Prueba el TPV',
  },
]
