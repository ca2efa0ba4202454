/** Dishes that were read from a photographed menu: checked before anybody sees them. */
import { typedNumber } from './typed-number.ts'

export interface ScannedDish {
  nombre: string
  descripcion: string
  /** Null where the menu shows none. */
  precio: number | null
  /** The heading that it stands under, or empty. */
  seccion: string
}

const most = 300

export const scannedDishes = (read: Record<string, unknown>[]): ScannedDish[] =>
  read
    .map(({ nombre, descripcion, precio, seccion }) => ({
      nombre: line(nombre, 150),
      descripcion: line(descripcion, 500),
      precio: priceIn(precio),
      seccion: line(seccion, 60),
    }))
    .filter(({ nombre }) => nombre)
    .slice(0, most)

/** A text on one line, without signs that no database keeps, such as half an emoji; empty for anything else. */
export const line = (given: unknown, longest: number) =>
  typeof given === 'string'
    ? given
        .replace(/[\s\p{Cc}]+/gu, ' ')
        .trim()
        .slice(0, longest)
        .replace(/\p{Cs}/gu, '')
    : ''

/** The first price in what a menu says: "12,50 €", "1.250", "desde 9". */
export function priceIn(written: unknown): number | null {
  if (typeof written === 'number') return written >= 0 && written < 1_000_000 ? written : null
  const [digits] = (typeof written === 'string' && written.match(/\d+(?:[.,]\d+)*/)) || []
  return digits ? priceIn(typedNumber(digits)) : null
}
