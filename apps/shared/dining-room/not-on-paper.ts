/** News of an order that the kitchen's paper lacks, for whoever goes and tells it. */
import { groupBy } from '../../../domain/group-by.ts'
import { inWords, named, together } from '../../../domain/orders/named-dishes.ts'
import { owedOnPaper, type PaperNews } from '../../../domain/orders/paper.ts'
import type { Order } from './records.ts'

const words: Record<PaperNews, string> = {
  cancelado: 'No preparar',
  otra_mesa: 'Ahora en esta mesa',
  notas: 'Leer las notas',
  marcha: 'Marchar',
  nuevo: 'Preparar',
}

/** "No preparar: 1x Croquetas · Marchar: 2x Solomillo «poco hecho»" */
export function notOnPaper({ items, mesa_id }: Pick<Order, 'items' | 'mesa_id'>) {
  const owed = items.flatMap(dish => owedOnPaper(dish, mesa_id).map(news => ({ news, dish })))
  const byNews = groupBy(owed, ({ news }) => news)
  return Object.entries(words)
    .flatMap(([news, word]) => {
      const dishes = byNews.get(news as PaperNews)
      return dishes
        ? `${word}: ${together(dishes.map(({ dish }) => named(dish)))
            .map(inWords)
            .join(', ')}`
        : []
    })
    .join(' · ')
}
