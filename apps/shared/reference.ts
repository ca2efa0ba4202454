/**
 * Data that a page needs before it can begin and that change rarely: the menu, the rooms, the settings. Each part is retried
 * until it is there, and read anew once it has changed.
 *
 *   const card = reference({ productos: readProducts, locales: readSettings }, () => load())
 *   await card.read()          reads what is not up to date, and answers why a part could not be read
 *   await card.there           the page has had all of it, however many tries that took
 *   card.follow(channel, id)   hears of changes; `channel.join(status => card.hearStatus(status))`
 */
import type { Rows } from '../../domain/rows.ts'
import type { Channel } from './backend/channel.ts'
import type { BackendError } from './backend/request.ts'
import type { Answer } from './backend/rows.ts'
import { oneAtATime } from './one-at-a-time.ts'

/** Gives on what was read, or answers why there is nothing: then the page keeps what it has. */
export async function keep<Data>(asked: PromiseLike<Answer<Data>>, take: (data: NonNullable<Data>) => void) {
  const { data, error } = await asked
  if (data) take(data)
  return error
}

type Reading = () => PromiseLike<BackendError | null>

/** Pages that had no answer together do not ask again in the same moment. */
const pause = () => 2000 + 1000 * Math.random()

/** `due` is called when there is something to read: it calls `read`, with whatever else the page does then. */
export function reference<Part extends keyof Rows & string>(
  parts: Record<Part, Reading>,
  due: () => unknown,
) {
  const names = Object.keys(parts) as Part[]
  const outdated = new Set(names)
  const missing = new Set(names)
  let isFollowed = false
  let again: ReturnType<typeof setTimeout> | undefined
  let tellThere = () => {}
  const there = new Promise<void>(tell => {
    tellThere = tell
  })

  const read = oneAtATime(async () => {
    clearTimeout(again)
    // while nobody tells what changes, all of it may have
    const asked = names.filter(part => outdated.has(part) || !isFollowed)
    const failures = await Promise.all(asked.map(readPart))
    if (!missing.size) tellThere()
    const failure = failures.find(each => each !== null)
    if (failure) again = setTimeout(due, pause())
    return failure ?? null
  })

  async function readPart(part: Part) {
    // what changes meanwhile is read once more
    outdated.delete(part)
    const error = await parts[part]()
    if (!error) missing.delete(part)
    else outdated.add(part)
    return error && { part, error }
  }

  function change(changed: Part[]) {
    for (const part of changed) outdated.add(part)
    due()
  }

  return {
    read,
    there,
    isThere: () => !missing.size,
    /** Reads every part, whether it has changed or not. */
    readAgain() {
      for (const part of names) outdated.add(part)
      return read()
    },
    follow(channel: Channel, restaurant: string, followed = names) {
      for (const part of followed) {
        const filter = `${part === 'locales' ? 'id' : 'local_id'}=eq.${restaurant}`
        channel.onChange({ table: part, event: '*', filter }, () => change([part]))
      }
      return channel
    },
    /** Before each joining, changes may have been missed; `isFresh` says that all has just been read. */
    hearStatus(status: string, isFresh = false) {
      isFollowed = status === 'SUBSCRIBED'
      if (isFollowed && !isFresh) change(names)
    },
  }
}
