/** What requests for rows and those for functions have in common on their way to the database. */
import type { Caller, Database, Query } from '../database/index.ts'
import { RequestError } from '../errors.ts'

export function asObject(given: unknown) {
  if (typeof given === 'object' && given !== null && !Array.isArray(given))
    return given as Record<string, unknown>
  throw new RequestError(400, 'PGRST102', 'Se esperaba un objeto JSON.')
}

/** Keeps what was made last, under keys of a reasonable length. */
export function latest<Made>(most: number) {
  const kept = new Map<string, Made>()
  return (key: string, make: () => Made) => {
    const made = kept.get(key) ?? make()
    kept.delete(key)
    if (key.length < 2000) kept.set(key, made)
    if (kept.size > most) kept.delete(kept.keys().next().value as string)
    return made
  }
}

/** Two changes that wait for each other's rows stop both: the database undoes one of them, which is done again here. */
export async function untilStored<Answer>(
  db: Database,
  caller: Caller,
  work: (query: Query) => Promise<Answer>,
  tries = 3,
): Promise<Answer> {
  try {
    return await db.as(caller, work)
  } catch (error) {
    if (tries === 1 || (error as { code?: string }).code !== '40P01') throw error
    return untilStored(db, caller, work, tries - 1)
  }
}
