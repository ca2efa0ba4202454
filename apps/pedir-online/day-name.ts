/** Days as the guest calls them, by the restaurant's clock. */
import { daysAfter } from '../../domain/calendar.ts'
import { now } from './state.ts'

const weekdays = ['Dom', 'Lun', 'Mar', 'Mié', 'Jue', 'Vie', 'Sáb']

/** "Hoy", "Mañana", "Vie 3/10" */
export function dayName(day: string) {
  const today = now().date
  if (day === today) return 'Hoy'
  if (day === daysAfter(today, 1)) return 'Mañana'
  const date = new Date(`${day}T00:00Z`)
  return `${weekdays[date.getUTCDay()]} ${date.getUTCDate()}/${date.getUTCMonth() + 1}`
}
