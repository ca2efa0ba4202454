/**
 * Devices ask every few seconds what is new in their restaurant, and mostly nothing is. Whoever heard so a moment ago hears
 * it again from here, until the database tells of a change there, or in anybody's rights.
 */
import type { Database } from '../database/index.ts'

/** Then the database is asked all the same, should its word have been lost. */
const keptFor = 30_000

/** Devices ask in a few hundred letters, and a restaurant has some dozens of them. More than these fill no memory. */
const longest = 2000
const mostOfOne = 1000

/** The database reads an id with capitals, too, and without its dashes; what changes there it tells in one way. */
const nameOf = (restaurant: string) => restaurant.replace(/[{}-]/g, '').toLowerCase()

export async function rememberNothingNew(db: Database) {
  /** By restaurant, until when a question need not be asked again. */
  const quiet = new Map<string, Map<string, number>>()
  const forget = () => quiet.clear()
  await db.listen('changes', notice => quiet.delete(nameOf(notice.split(' ')[1])), forget)
  await db.listen('posts', forget, forget)

  /**
   * `question` names the caller, too. `ask` answers null when nothing is new. Of other answers `next` gives the question that
   * their mark leads to: until something changes again, nothing is new to that either.
   */
  return async (
    asked: string,
    question: string,
    ask: () => Promise<string | null>,
    next: (news: string) => string,
  ) => {
    if (question.length > longest) return ask()
    const restaurant = nameOf(asked)
    const here = quiet.get(restaurant) ?? new Map<string, number>()
    if ((here.get(question) ?? 0) > performance.now()) return null
    quiet.set(restaurant, here)
    try {
      const news = await ask()
      // of what was told meanwhile the answer may know nothing
      if (quiet.get(restaurant) === here) keep(here, news === null ? question : next(news))
      return news
    } finally {
      if (!here.size && quiet.get(restaurant) === here) quiet.delete(restaurant)
    }
  }
}

function keep(here: Map<string, number>, question: string) {
  const now = performance.now()
  here.delete(question)
  here.set(question, now + keptFor)
  for (const [known, until] of here) {
    if (until > now && here.size <= mostOfOne) break
    here.delete(known)
  }
}
