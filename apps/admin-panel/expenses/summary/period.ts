/** The days that the summary of the VAT covers, and what they are called. */
import { quarterOf, quarterRange } from '../../../../domain/quarters.ts'

export type PeriodChoice = 'auto' | 'q-current' | '1' | '2' | '3' | '4' | 'year' | 'all'

export interface Period {
  label: string
  /** Both included; without them all that there ever was. */
  from?: string
  to?: string
}

/** `newest` is the date of the latest document, if any has one. */
export function resolveResumenPeriod(
  choice: PeriodChoice,
  year: number,
  today: string,
  newest: string | null,
): Period {
  switch (choice) {
    case 'all':
      return { label: 'Histórico completo' }
    case 'year':
      return { label: `Año ${year}`, from: `${year}-01-01`, to: `${year}-12-31` }
    case 'auto':
      return quarterWith(newest ?? today, newest ? ' (auto)' : ' (actual)')
    case 'q-current':
      return quarterWith(today)
    default:
      return quarter(year, Number(choice))
  }
}

const quarterWith = (day: string, note = '') => quarter(Number(day.slice(0, 4)), quarterOf(day), note)

const quarter = (year: number, number: number, note = ''): Period => ({
  label: `Q${number} ${year}${note}`,
  ...quarterRange(year, number),
})
