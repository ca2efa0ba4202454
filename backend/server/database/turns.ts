/** For what can only do so much at a time: the most urgent work goes first, and nobody waits for another's heap of it. */

export interface Place {
  /** The lower, the sooner. */
  rank: number
  /** The rank of work that has to let others go first. */
  later?: number
  /** Those who ask within a rank take turns, each with their own work in its order. */
  who?: string
}

export interface Turns {
  /** Does the work when its turn comes. */
  take<Result>(place: Place, work: () => Promise<Result>): Promise<Result>
  /** Whether anything waits that goes before this rank. */
  isWanted(rank: number): boolean
}

type Work = () => Promise<void>

/** Nobody's page asks more often than this for long, nor for more at once. */
const [mostInSecond, mostAtOnce] = [100, 20]

export function takeTurns(places = 1): Turns {
  /** By rank, and there by who asks; whoever had the last turn stands last. */
  const waiting: Map<string, Work[]>[] = []
  const working = new Map<string, number>()
  /** Until when they have used up what they may ask for. */
  const usedUp = new Map<string, number>()
  let busy = 0

  /** The less urgent, the fewer places it may fill: there is one left for an order. */
  const isFree = (rank: number) => busy < places - rank * Math.floor(places / 8)

  /** Nobody fills them all. */
  const mayStart = (who: string) => !who || (working.get(who) ?? 0) < Math.ceil(places / 4)

  function startNext() {
    for (const [rank, people] of waiting.entries()) {
      if (!isFree(rank)) return
      for (const who of people?.keys() ?? []) if (mayStart(who)) return start(people, who)
    }
  }

  function start(people: Map<string, Work[]>, who: string) {
    const works = people.get(who) as Work[]
    const work = works.shift() as Work
    people.delete(who)
    if (works.length) people.set(who, works)
    busy++
    working.set(who, (working.get(who) ?? 0) + 1)
    void work().then(() => {
      busy--
      const left = (working.get(who) as number) - 1
      if (left) working.set(who, left)
      else working.delete(who)
      startNext()
    })
  }

  function asksTooMuch(who: string) {
    const now = performance.now()
    const until = Math.max(usedUp.get(who) ?? 0, now) + 1000 / mostInSecond
    usedUp.delete(who)
    usedUp.set(who, until)
    for (const [other, past] of usedUp) {
      if (past > now) break
      usedUp.delete(other)
    }
    return until - now > (mostAtOnce * 1000) / mostInSecond
  }

  return {
    take: ({ rank: usual, later = usual, who = '' }, work) =>
      new Promise((resolve, reject) => {
        const rank = who && asksTooMuch(who) ? later : usual
        waiting[rank] ??= new Map()
        const mine = waiting[rank].get(who) ?? []
        mine.push(() => work().then(resolve, reject))
        waiting[rank].set(who, mine)
        startNext()
      }),
    isWanted: rank => waiting.slice(0, rank).some(people => people?.size),
  }
}
