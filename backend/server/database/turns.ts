/** For what can only do so much at a time: the most urgent work goes first, and nobody waits for another's heap of it. */

export interface Place {
  /** The lower, the sooner. */
  rank: number
  /** The rank of work that has to let others go first. */
  later?: number
  /** Those who ask within a rank take turns, each with their own work in its order. */
  who?: string
  /** Of several who ask in one name, none is in the others' way. */
  device?: string
}

export interface Turns {
  /** Does the work when its turn comes. */
  take<Result>(place: Place, work: () => Promise<Result>): Promise<Result>
  /** Whether anything waits that goes before this rank. */
  isWanted(rank: number): boolean
}

/**
 * Anybody can open a restaurant and send its orders without end. So what is less urgent gets a part of the time that more urgent
 * work has taken while it waited, as soon as that is more than so many milliseconds.
 */
const leftToOthers = { part: 0.25, moment: 100 }

interface Work {
  device: string
  run: () => Promise<void>
}

/** Nobody's page asks more often than this for long, nor for more at once. */
const requests = { atOnce: 20, inSecond: 100 }
/**
 * Nor does it need long work for more milliseconds. What is over in a moment is not counted: a full dining room asks for much
 * of it, and all its phones share an address.
 */
const time = { atOnce: 200, inSecond: 200, moment: 100 }

export function takeTurns(places = 1): Turns {
  /** By rank, and there by who asks; whoever had the last turn stands last. */
  const waiting: Map<string, Work[]>[] = []
  const working = new Map<string, number>()
  const asked = allowance(requests)
  const worked = allowance({ atOnce: places * time.atOnce, inSecond: places * time.inSecond })
  /** Those who have used up what they may, and have held others up since. What is most urgent need not rest. */
  const resting = new Set<string>()
  /** By rank, the milliseconds that are left to it. */
  const left: number[] = []
  let busy = 0

  /** The less urgent, the fewer places it may fill: there is one left for an order. */
  const isFree = (rank: number) => busy < places - rank * Math.floor(places / 8)

  const worksOf = (name: string) => working.get(name) ?? 0

  /** Nobody fills them all, neither from one device nor from many. */
  const mayStart = (who: string, { device }: Work, rank: number) =>
    !who ||
    (worksOf(device) < Math.ceil(places / 4) &&
      worksOf(who) < Math.ceil(places / 2) &&
      !(rank && resting.has(who)))

  const isWanted = (rank: number, by = (_who: string) => true) =>
    waiting.slice(0, rank).some(people => [...(people?.keys() ?? [])].some(by))

  /** Whoever has worked less goes first; those who have worked alike take turns. */
  function startNext() {
    const ranks = [...waiting.keys()]
    for (const rank of [...ranks.filter(rank => left[rank] > leftToOthers.moment), ...ranks]) {
      if (!isFree(rank)) continue
      const people = waiting[rank]
      const ready = [...(people ?? [])].flatMap(([who, works]) => {
        const work = works.find(work => mayStart(who, work, rank))
        return work ? [{ who, works, work, worked: Math.floor(worked.by(who) / 100) }] : []
      })
      if (!ready.length) continue
      const { who, works, work } = ready.reduce((one, other) => (other.worked < one.worked ? other : one))
      works.splice(works.indexOf(work), 1)
      people.delete(who)
      if (works.length) people.set(who, works)
      return start(work, rank, who)
    }
  }

  function start({ device, run }: Work, rank: number, who: string) {
    const from = performance.now()
    const count = (change: number) => {
      busy += change
      for (const name of [who, device]) working.set(name, worksOf(name) + change)
      for (const name of [who, device]) if (!worksOf(name)) working.delete(name)
    }
    count(1)
    void run().then(() => {
      count(-1)
      const taken = performance.now() - from
      leaveToOthers(rank, taken)
      if (who && taken > time.moment && worked.use(who, taken) && isWanted(rank, other => other !== who))
        rest(who, taken)
      startNext()
    })
  }

  function leaveToOthers(rank: number, taken: number) {
    left[rank] = Math.max(0, (left[rank] ?? 0) - taken)
    for (const [later, people] of waiting.entries())
      if (later > rank) left[later] = people?.size ? (left[later] ?? 0) + taken * leftToOthers.part : 0
  }

  /** Those who were held up get the more time the longer it was. */
  function rest(who: string, taken: number) {
    resting.add(who)
    setTimeout(() => {
      resting.delete(who)
      startNext()
    }, 4 * taken).unref()
  }

  return {
    take: ({ rank: usual, later = usual, who = '', device = '' }, work) =>
      new Promise((resolve, reject) => {
        const name = `${who} ${device}`
        // the most urgent is counted by the piece alone: on a busy machine, its time is mostly that of others
        const isHeap = who !== '' && (asked.use(name, 1) || (usual > 0 && worked.use(who, 0)))
        const rank = isHeap ? later : usual
        waiting[rank] ??= new Map()
        const mine = waiting[rank].get(who) ?? []
        mine.push({ device: name, run: () => work().then(resolve, reject) })
        waiting[rank].set(who, mine)
        startNext()
      }),
    isWanted,
  }
}

/** Counts what each uses, and tells whether it is too much. */
function allowance({ atOnce, inSecond }: { atOnce: number; inSecond: number }) {
  /** Until when they have used up what they may. */
  const usedUp = new Map<string, number>()
  return {
    /** How many milliseconds it takes until all that was used is forgotten. */
    by: (name: string) => Math.max(0, (usedUp.get(name) ?? 0) - performance.now()),
    use(name: string, amount: number) {
      const now = performance.now()
      const until = Math.max(usedUp.get(name) ?? 0, now) + (amount * 1000) / inSecond
      usedUp.delete(name)
      usedUp.set(name, until)
      for (const [other, past] of usedUp) {
        if (past > now) break
        usedUp.delete(other)
      }
      return until - now > (atOnce * 1000) / inSecond
    },
  }
}
