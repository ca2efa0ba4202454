/** Green, amber or red: how much a dish earns. */
import { marginBand } from '../../../../domain/costing.ts'

const colours = {
  good: 'text-success',
  // the plain one cannot be read on white
  fair: 'text-[color-mix(in_oklab,var(--color-warning),var(--color-base-content)_30%)]',
  poor: 'text-error',
}

export function colourOf(margin: number | null, without = '') {
  const band = marginBand(margin)
  return band ? colours[band] : without
}
