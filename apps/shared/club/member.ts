/** A member of the club with all that the card holds, as the backend answers it. */
import type { StampCard } from '../../../domain/club.ts'
import type { Prize } from './prize.ts'

export interface Member {
  id: string
  nombre: string | null
  email: string
  puntos: number
  saldo_cashback: number
  tarjetas: StampCard[]
  premios: Prize[]
}
