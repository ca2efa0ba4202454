/** The service's own sales: deals on their way through the stages of a pipeline. */
import { sumMoney } from './money.ts'

export interface Deal {
  id: string
  nombre_cuenta: string
  /** The expected revenue of a month. */
  valor_mrr: number
  plan_objetivo: string | null
  contacto_nombre: string | null
  contacto_email: string | null
  contacto_telefono: string | null
  origen: string | null
  notas: string | null
  fecha_cierre_estimada: string | null
  /** The stage's chance, in percent. */
  probabilidad: number
  dias_en_etapa: number
}

export interface Stage {
  id: string
  nombre: string
  color: string
  es_perdido: boolean
  deals: Deal[]
}

/** After a week in one stage somebody should ask, after two it is late. */
export function delayOf({ dias_en_etapa }: Deal) {
  if (dias_en_etapa < 7) return null
  return dias_en_etapa < 14 ? 'stale' : 'late'
}

export const worthOf = (deals: Deal[]) => sumMoney(deals.map(({ valor_mrr }) => valor_mrr))

/** The figures of a pipeline: all but the lost deals, also those that are won. */
export function figuresOf(stages: Stage[]) {
  const open = stages.filter(({ es_perdido }) => !es_perdido).flatMap(({ deals }) => deals)
  const expected = open.map(({ valor_mrr, probabilidad }) => (valor_mrr * probabilidad) / 100)
  return {
    total: worthOf(open),
    open: open.length,
    forecast: Math.round(sumMoney(expected)),
    stale: open.filter(delayOf).length,
  }
}
