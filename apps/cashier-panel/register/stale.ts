/** A register that was forgotten mixes two days in one closing. */
import { serviceTime } from '../../shared/clock.ts'
import { mostrarNotificacion } from '../notice.ts'
import { cashSession } from './session.ts'

export function checkCajaStale() {
  const { opening } = cashSession
  const hours = opening ? Math.floor((serviceTime() - Date.parse(opening.abierto_el)) / 3_600_000) : 0
  if (hours >= 18)
    mostrarNotificacion(
      `⚠️ La caja lleva ${hours} horas abierta. ¿Has hecho el cierre del turno anterior?`,
      'warning',
      10_000,
    )
}
