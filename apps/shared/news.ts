/**
 * Changes in a restaurant since its lists were read. Lists that ask at the same moment ask together, and so have
 * the same mark from then on.
 */
import { backendClient } from './backend/index.ts'
import type { BackendError } from './backend/request.ts'

/** Ids of changed rows, each with its version or null when it is gone. */
type Changed = Record<string, number | null>

interface News {
  error: BackendError | null
  /** For the next question. Without an answer there is none. */
  mark?: string
  /** By table; null when nobody can tell any more, and all has to be read. */
  rows: Record<string, Changed> | null
}

const asked = new Map<string, { marks: Set<string>; news: Promise<News> }>()

/** `mark` is from the last answer. */
export function newsOf(restaurant: string, mark?: string): Promise<News> {
  const together = asked.get(restaurant) ?? askSoon(restaurant)
  if (mark) together.marks.add(mark)
  return together.news
}

function askSoon(restaurant: string) {
  const marks = new Set<string>()
  const news = Promise.resolve().then(() => {
    asked.delete(restaurant)
    return ask(restaurant, [...marks])
  })
  const together = { marks, news }
  asked.set(restaurant, together)
  return together
}

async function ask(p_local_id: string, p_marcas: string[]): Promise<News> {
  const { data, error } = await backendClient.rpc('rpc_novedades', { p_local_id, p_marcas })
  if (error) return { error, rows: null }
  // nothing is new, so each mark stands for the same
  return { error, mark: data?.marca ?? p_marcas[0], rows: data ? data.filas : {} }
}
