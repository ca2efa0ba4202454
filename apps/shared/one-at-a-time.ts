/**
 * For a job that many ask for, such as a load: it never runs twice at once, so no old answer wins a race with a newer one.
 * Callers who ask while it runs wait for one more run after it, which sees everything that had happened until then.
 */
export function oneAtATime<Outcome>(job: () => Promise<Outcome>) {
  let running: Promise<Outcome> | undefined
  let next: Promise<Outcome> | undefined
  return function run(): Promise<Outcome> {
    if (running) {
      const after = () => {
        next = undefined
        return run()
      }
      next ??= running.then(after, after)
      return next
    }
    running = job().finally(() => {
      running = undefined
    })
    return running
  }
}
