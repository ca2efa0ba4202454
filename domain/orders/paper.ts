/**
 * What the kitchen's paper says of a dish, and what it has yet to be told. A kitchen that cooks from paper alone has to be able
 * to cook each dish once, for the right table.
 */
import type { OrderLine, Told } from './order-line.ts'
import { isDish, isToBeChosen } from './readers.ts'
import { stateOf } from './states.ts'

/** "nuevo": to be cooked, or held; "marcha": held until now; "otra_mesa": for another table; "cancelado": not to be cooked. */
export type PaperNews = 'nuevo' | 'marcha' | 'otra_mesa' | 'cancelado'

export const saidToKitchen = (dice: Told['dice'], mesa?: string | null): Told => ({
  dice,
  ...(mesa && { mesa }),
})

/** What paper says of a dish that is told as it stands now. */
export function toldNow(dish: OrderLine, mesa?: string | null) {
  const state = stateOf(dish)
  return saidToKitchen(state === 'en_espera' || state === 'cancelado' ? state : 'en_cocina', mesa)
}

/** What is new to somebody who has read the one and reads the other. */
export function newsBetween(before: Told | undefined, now: Told): PaperNews[] {
  const wasOrdered = before !== undefined && before.dice !== 'cancelado'
  if (now.dice === 'cancelado') return wasOrdered ? ['cancelado'] : []
  if (!wasOrdered) return ['nuevo']
  return [
    ...(now.mesa && now.mesa !== before.mesa ? (['otra_mesa'] as const) : []),
    ...(now.dice === 'en_cocina' && before.dice === 'en_espera' ? (['marcha'] as const) : []),
  ]
}

/** What the kitchen's paper lacks of a dish of this table. At the pass there is nothing left to tell. */
export function owedOnPaper(dish: OrderLine, mesa?: string | null): PaperNews[] {
  const state = stateOf(dish)
  if (!isDish(dish) || isToBeChosen(dish) || !['en_espera', 'en_cocina', 'cancelado'].includes(state))
    return []
  // nobody knows yet whether a ticket on its way is out: what is cancelled meanwhile is told in any case
  const said = dish.papel ?? (state === 'cancelado' ? dish.en_impresora : undefined)
  return newsBetween(said, toldNow(dish, mesa))
}

/** The dish is off the bill. The kitchen hears of it while there is something to stop: not once it has cooked it. */
export function cancelled(dish: OrderLine): OrderLine {
  const isCooked = !['en_espera', 'en_cocina'].includes(stateOf(dish))
  return {
    ...dish,
    estado_item: 'cancelado',
    ...(isCooked && dish.papel && { papel: { ...dish.papel, dice: 'cancelado' as const } }),
  }
}

// ---------------------------------------------------------------- the way to the printers

/** Marks what goes onto tickets now: what is owed, or all that is still to be cooked when it is told once more. */
export const toPrinters = (lines: OrderLine[], mesa: string | null, again = false) =>
  lines.map(({ en_impresora: _, ...line }): OrderLine => {
    const isOpen = isDish(line) && !isToBeChosen(line) && ['en_espera', 'en_cocina'].includes(stateOf(line))
    return (again && isOpen) || owedOnPaper(line, mesa).length
      ? { ...line, en_impresora: toldNow(line, mesa) }
      : line
  })

/** The tickets are out: paper says what they said. */
export const onPaper = (lines: OrderLine[]) =>
  lines.map(
    ({ en_impresora, ...line }): OrderLine => (en_impresora ? { ...line, papel: en_impresora } : line),
  )

/** None is out. */
export const notPrinted = (lines: OrderLine[]) => lines.map(({ en_impresora: _, ...line }): OrderLine => line)
