/** Dishes that guests have not got yet, for whoever charges them. */
import { named, together } from './named-dishes.ts'
import type { OrderLine } from './order-line.ts'
import { isToBeChosen } from './readers.ts'
import { stateOf } from './states.ts'
import type { StillToCome, TableBill } from './table-bill.ts'

const words: Record<StillToCome['que'], string> = {
  en_cocina: 'en cocina',
  en_espera: 'en espera',
  postre: 'por elegir',
  en_pase: 'en el pase',
  sin_enviar: 'sin enviar',
}

type Waiting = Pick<TableBill, 'por_llegar'>

const places = ['en_espera', 'en_cocina', 'en_pase'] as const

/** The dishes of these orders that nobody has brought yet, and somebody still brings. */
export const openDishesOf = <Order extends { id: string; items: OrderLine[] }>(
  orders: Order[],
  isStillBrought: (order: Order, dish: OrderLine) => boolean,
): StillToCome[] =>
  orders.flatMap(order =>
    order.items
      .filter(dish => isStillBrought(order, dish))
      .flatMap(linea => {
        const place = places.find(one => one === stateOf(linea))
        return place ? { que: isToBeChosen(linea) ? 'postre' : place, comanda_id: order.id, linea } : []
      }),
  )

export const stillToCome = ({ por_llegar }: Waiting) =>
  together(
    por_llegar.map(({ que, linea }) => {
      const standing = [words[que], que === 'sin_enviar' && linea.comensal_nombre].filter(Boolean).join(', ')
      return { ...named(linea, standing), ...(que === 'postre' && { name: 'Postre' }) }
    }),
  )

/** The dishes left behind when guests are let go now: what is cooking comes anyhow, the rest somebody has to think of. */
export const leftBehind = ({ por_llegar }: Waiting) =>
  stillToCome({ por_llegar: por_llegar.filter(({ que }) => que !== 'en_cocina') })

/** The cart in the guests' phones, and whose each dish is; empty when they have sent everything. */
export const unsentDishes = ({ por_llegar }: Waiting) =>
  together(
    por_llegar
      .filter(({ que }) => que === 'sin_enviar')
      .map(({ linea }) => named(linea, linea.comensal_nombre ?? '')),
  )
