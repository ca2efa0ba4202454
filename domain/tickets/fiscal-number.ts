/** The number of a fiscal ticket as people read it: "001-2026/0007". */
import type { Rows } from '../rows.ts'

export const fiscalNumber = ({
  codigo_serie,
  ejercicio,
  numero_ticket,
}: Pick<Rows['tickets_fiscales'], 'codigo_serie' | 'ejercicio' | 'numero_ticket'>) =>
  `${codigo_serie}-${ejercicio}/${String(numero_ticket ?? 0).padStart(4, '0')}`
