/** Steps on an order that has been sent: each with the keys that it has, and no others. */
import { type Move, places } from '../orders/kitchen-steps.ts'
import type { ChosenDessert } from '../orders/line-changes.ts'
import type { OrderLine } from '../orders/order-line.ts'
import type { SeenDish, Step, StepName } from '../orders/steps.ts'
import type { Rows } from '../rows.ts'
import { type Done, takes } from './contract.ts'
import {
  either,
  flag,
  id,
  list,
  number,
  oneOf,
  only,
  optional,
  orNull,
  type Shape,
  such,
  text,
  whole,
} from './shapes.ts'

/** Older lines may hold anything there. */
const fact = optional(such<never>(given => given === null || ['string', 'number'].includes(typeof given)))

const line: Shape<OrderLine> = only({
  id: fact,
  nombre: text,
  cantidad: optional(number),
  producto_id: fact,
  pase: fact,
  notas: fact,
  creado_el: fact,
  parent_menu_id: fact,
  precio_unitario: optional(number),
})

const place = whole(0, 800)
const seen = { comanda_id: id, position: place, dish: optional(place), line }
const dish: Shape<SeenDish> = only(seen)
const moves: Shape<Move[]> = list(only({ ...seen, de: oneOf(...places), a: oneOf(...places) }), 800)

const options = optional(
  list(
    either(
      text,
      only({
        grupo: optional(text),
        opcion: optional(text),
        nombre: optional(text),
        precio: optional(number),
      }),
    ),
    50,
  ),
)
const dessert: Shape<ChosenDessert> = only({
  id: optional(text),
  nombre: text,
  suplemento: number,
  producto_id: optional(orNull(text)),
  estacion_id: optional(orNull(text)),
  estaciones_ids: optional(orNull(list(text, 50))),
  notas: optional(text),
  modifiers: options,
  modificaciones: options,
})

const steps: { [Name in StepName]: Shape<Extract<Step, { que: Name }>> } = {
  mover: only({ que: oneOf('mover'), platos: moves }),
  marchar: only({ que: oneOf('marchar'), pase: whole(0, 1000), servidos: optional(moves) }),
  revivir: only({ que: oneOf('revivir') }),
  urgente: only({ que: oneOf('urgente'), urgente: flag, plato: optional(dish) }),
  comensales: only({ que: oneOf('comensales'), comensales: whole(0, 999) }),
  quitar: only({ que: oneOf('quitar'), platos: list(dish, 800), menus_enteros: flag }),
  invitar: only({ que: oneOf('invitar'), plato: dish }),
  postre: only({ que: oneOf('postre'), plato: dish, postre: dessert }),
}

const step: Shape<Step> = given => {
  const que = (given as Step | null)?.que as StepName
  return Object.hasOwn(steps, que) ? (steps[que] as Shape<Step>)(given) : 'que'
}

/** The columns of an order that a step may change: cooks get no telephones. */
export type SteppedOrder = Pick<
  Rows['comandas'],
  | 'id'
  | 'version'
  | 'estado'
  | 'items'
  | 'total'
  | 'urgente'
  | 'ultimo_pase_marchado'
  | 'ultimo_pase_marchado_el'
  | 'kds_archivada'
  | 'por_servir'
  | 'en_espera'
  | 'en_cocina_el'
  | 'ultimo_plato_el'
  | 'listo_el'
  | 'impresa'
> & { comensales: number | null }

/** The till's page: the device's id and, after a blank, one of the page alone. */
const pagina = such<string>(given => typeof given === 'string' && given.length < 200)

export const steppedOrders = {
  /**
   * Takes orders for printing and answers them as they stand, each dish with what tickets are to say of it (`en_impresora`). Of all
   * tills that ask at once one gets an order, for half a minute, and for longer if it asks again.
   */
  'take-printing': takes(
    only({
      comandas: list(id, 200),
      pagina,
      /** A person wants what has failed tried again, or what is on paper printed once more. */
      como: optional(oneOf('a_mano', 'otra_vez')),
    }),
  ).answers<{ comandas: Rows['comandas'][] }>(),

  /** Renews this page's lock on the orders that it prints, for half a minute. */
  'hold-printing': takes(only({ comandas: list(id, 200), pagina })).answers<{ es_mia: boolean }>(),

  /** Notes what became of their tickets: all are out, or `fallo` says what is wrong. */
  'note-printing': takes(
    only({
      comandas: list(id, 200),
      pagina,
      /** A person has seen to it that the kitchen knows of all. */
      a_mano: optional(flag),
      fallo: optional(
        only({
          error: text,
          /** Of several tickets those that are out: "cocina", and the ids of stations. */
          impresa_en: list(text, 100),
          /** Another one may be out. */
          dudosa: flag,
        }),
      ),
    }),
  ).answers<Done>(),

  'take-step': takes(
    only({
      comandas: list(id, 200),
      paso: step,
      /** Made by the page for one press: sent again, because no answer came, it is the same one. */
      clave: id,
    }),
    400,
  ).answers<{
    /** The step still had something to do. */
    hecho: boolean
    comandas: SteppedOrder[]
  }>(),
}
