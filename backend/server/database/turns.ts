/** For what can only do one thing after the other. */

/** The answer takes work on, in its order; patient work gives way to all that comes meanwhile. */
export function takeTurns() {
  const waiting = { first: [] as (() => Promise<void>)[], patient: [] as (() => Promise<void>)[] }
  let busy = false

  async function workOn() {
    busy = true
    for (;;) {
      const next = waiting.first.shift() ?? waiting.patient.shift()
      if (!next) break
      await next()
    }
    busy = false
  }

  return <Result>(work: () => Promise<Result>, patient = false) =>
    new Promise<Result>((resolve, reject) => {
      waiting[patient ? 'patient' : 'first'].push(() => work().then(resolve, reject))
      if (!busy) void workOn()
    })
}
