/** Days, or hours of a day, on which the restaurant is closed: nobody orders or books online for then. */

export interface ClosedDay {
  /** "2027-12-25" */
  fecha: string
  /** The guests read it. */
  motivo: string
  /** Else from `desde` until just before `hasta`, "14:00". */
  cerrado_completo?: true
  desde?: string
  hasta?: string
}

const weekdays = ['Dom', 'Lun', 'Mar', 'Mié', 'Jue', 'Vie', 'Sáb']

/** "Sáb 25/12/2027" */
export function formatDiaCerradoFecha(fecha: string) {
  const [year, month, day] = fecha.split('-')
  return `${weekdays[new Date(`${fecha}T00:00Z`).getUTCDay()]} ${day}/${month}/${year}`
}

export const closedHours = ({ cerrado_completo, desde, hasta }: ClosedDay) =>
  cerrado_completo ? 'Día completo' : `${desde} – ${hasta}`
