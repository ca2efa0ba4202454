/**
 * The kitchen's paper: what it says of a dish, and what it has yet to be told. A kitchen that cooks from paper alone has to be
 * able to cook each dish once, for the right table.
 */
import type { OrderLine, Told } from './order-line.ts'
import { isDish, isToBeChosen } from './readers.ts'
import { stateOf } from './states.ts'

/**
 * "nuevo": to be cooked, or held; "marcha": held until now; "otra_mesa": for another table; "notas": with other notes, its own
 * or those for the whole order; "cancelado": not to be cooked.
 */
export type PaperNews = 'nuevo' | 'marcha' | 'otra_mesa' | 'notas' | 'cancelado'

export const saidToKitchen = (dice: Told['dice'], mesa?: string | null): Told => ({
  dice,
  ...(mesa && { mesa }),
})

/** The words of paper for a dish that is told as it stands now. */
function toldNow(dish: OrderLine, mesa?: string | null) {
  const state = stateOf(dish)
  return saidToKitchen(state === 'en_espera' || state === 'cancelado' ? state : 'en_cocina', mesa)
}

/** The news for somebody who has read the one and reads the other. */
export function newsBetween(before: Told | undefined, now: Told): PaperNews[] {
  const wasOrdered = before !== undefined && before.dice !== 'cancelado'
  if (now.dice === 'cancelado') return wasOrdered ? ['cancelado'] : []
  if (!wasOrdered) return ['nuevo']
  return [
    ...(now.mesa && now.mesa !== before.mesa ? (['otra_mesa'] as const) : []),
    ...(now.dice === 'en_cocina' && before.dice === 'en_espera' ? (['marcha'] as const) : []),
    ...(before.otras_notas ? (['notas'] as const) : []),
  ]
}

/**
 * The last that the kitchen has read of a dish, or may have read: nobody knows yet whether a ticket on its way is out, and what
 * is cancelled meanwhile is told in any case.
 */
const lastRead = (dish: OrderLine) =>
  dish.papel ?? (stateOf(dish) === 'cancelado' ? dish.en_impresora : undefined)

/** The news of a dish of this table that the kitchen's paper lacks. At the pass there is nothing left to tell. */
export function owedOnPaper(dish: OrderLine, mesa?: string | null): PaperNews[] {
  const isTheirs = isDish(dish) && !isToBeChosen(dish)
  if (!isTheirs || !['en_espera', 'en_cocina', 'cancelado'].includes(stateOf(dish))) return []
  const now = toldNow(dish, mesa)
  const news = newsBetween(lastRead(dish), now)
  if (news.length || !dish.papel?.solo_en) return news
  return [now.dice === 'cancelado' ? 'cancelado' : 'nuevo']
}

/** What came out last of one of the kitchen's printers. */
export const toldAt = (printer: string, told: Told | undefined): Told | undefined =>
  told?.solo_en && !told.solo_en.includes(printer) ? toldAt(printer, told.antes) : told

/** The dish is off the bill. The kitchen hears of it while there is something to stop: not once it has cooked it. */
export function cancelled(dish: OrderLine): OrderLine {
  const isCooked = !['en_espera', 'en_cocina'].includes(stateOf(dish))
  return {
    ...dish,
    estado_item: 'cancelado',
    ...(isCooked && dish.papel && { papel: { ...everywhere(dish.papel), dice: 'cancelado' as const } }),
  }
}

const everywhere = ({ solo_en: _, antes: __, ...told }: Told): Told => told

// ---------------------------------------------------------------- the way to the printers

/** Marks what goes onto tickets now: what is owed, or also all that is still to be cooked when it is told once more. */
export const toPrinters = (lines: OrderLine[], mesa: string | null, again = false) =>
  lines.map((line): OrderLine => {
    const { en_impresora: _, ...dish } = line
    const papel = lastRead(line)
    const isTold = owedOnPaper(line, mesa).length > 0 || (again && isToBeCooked(line))
    return { ...dish, ...(papel && { papel }), ...(isTold && { en_impresora: toldNow(line, mesa) }) }
  })

export const isToBeCooked = (line: OrderLine) =>
  isDish(line) && !isToBeChosen(line) && ['en_espera', 'en_cocina'].includes(stateOf(line))

/** Whether the dishes still stand as the tickets on their way say. */
export const isStillSo = (lines: OrderLine[], mesa: string | null) =>
  lines.every(line => !line.en_impresora || !newsBetween(line.en_impresora, toldNow(line, mesa)).length)

/** The tickets are out: paper says what they said. */
export const onPaper = (lines: OrderLine[]) =>
  lines.map(
    ({ en_impresora, ...line }): OrderLine => (en_impresora ? { ...line, papel: en_impresora } : line),
  )

/** They are out at these printers, and not at the others: what happens next is told to each by what it has said. */
export const onPaperAt = (printers: string[], lines: OrderLine[]) =>
  lines.map(({ en_impresora, ...line }): OrderLine => {
    if (!en_impresora) return line
    const isSaidSince = line.papel?.solo_en?.every(printer => printers.includes(printer))
    const antes = isSaidSince ? line.papel?.antes : line.papel
    return { ...line, papel: { ...en_impresora, solo_en: printers, ...(antes && { antes }) } }
  })

/** None is out. */
export const notPrinted = (lines: OrderLine[]) => lines.map(({ en_impresora: _, ...line }): OrderLine => line)
