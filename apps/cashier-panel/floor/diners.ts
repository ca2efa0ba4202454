/** Asks how many sit at a table. */
interface Question {
  titulo?: string
  salon?: string
  label?: string
  initial?: number
}

/** Null when the question was left. */
export const _cashierAskPax = async (_question: Question): Promise<number | null> => null
