/** A measured figure beside its target. */

export interface Figure {
  what: string
  measured: number
  unit: 'ms' | 's' | 'MB' | 'kB' | '/s' | '%' | ''
  /** The most that is allowed, or the least. A figure without a target is there to compare. */
  most?: number
  least?: number
}

export const isMet = ({ measured, most = Infinity, least = 0 }: Figure) =>
  measured <= most && measured >= least

/** The value that this share of all measurements does not exceed. */
export function quantile(values: number[], share: number) {
  const sorted = [...values].sort((a, b) => a - b)
  return sorted[Math.ceil(sorted.length * share) - 1]
}

export const median = (values: number[]) => quantile(values, 0.5)
