/** What guests would leave behind who are let go now, in words for whoever charges them. */
import { quantityOf } from './prices.ts'
import type { StillToCome, TableBill } from './table-bill.ts'

/** What is cooking comes anyhow; the rest somebody has to think of. */
const words: Partial<Record<StillToCome['que'], string>> = {
  en_espera: 'en espera',
  postre: 'por elegir',
  en_pase: 'en el pase',
  sin_enviar: 'sin enviar',
}

/** "1x Lubina (en espera), 2x Café (sin enviar, Eva)"; empty when there is nothing to think of. */
export const leftBehind = ({ por_llegar }: Pick<TableBill, 'por_llegar'>) =>
  por_llegar
    .flatMap(({ que, linea }) => {
      const where = [words[que], que === 'sin_enviar' && linea.comensal_nombre].filter(Boolean).join(', ')
      const name = que === 'postre' ? 'Postre' : linea.nombre
      return words[que] ? `${quantityOf(linea)}x ${name} (${where})` : []
    })
    .join(', ')
