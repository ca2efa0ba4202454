/** Green, amber or red: how much a dish earns. */
import { marginBand } from '../../../../domain/costing.ts'

const colours = {
  good: 'text-success',
  fair: 'text-warning',
  poor: 'text-error',
}

export function colourOf(margin: number | null, without = '') {
  const band = marginBand(margin)
  return band ? colours[band] : without
}
