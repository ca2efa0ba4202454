/** When a set menu is offered. */
import type { SetMenu, TimeBand } from './records.ts'

/** A menu without time bands is always offered, another one while any of its bands holds. */
export function isOffered({ franjas_horarias: bands }: Pick<SetMenu, 'franjas_horarias'>, now: Date) {
  return !bands?.length || bands.some(band => holds(band, now))
}

function holds(band: TimeBand, now: Date) {
  const time = `${two(now.getHours())}:${two(now.getMinutes())}`
  if (time < (band.inicio ?? '00:00') || time > (band.fin ?? '23:59')) return false
  if (band.tipo !== 'fecha') return (band.dias ?? [0, 1, 2, 3, 4, 5, 6]).includes(now.getDay())
  const date = now.toISOString().slice(0, 10)
  return band.fecha_fin !== undefined && (band.fecha_inicio ?? '') <= date && date <= band.fecha_fin
}

const two = (figure: number) => String(figure).padStart(2, '0')
