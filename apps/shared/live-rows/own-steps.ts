/** A page's own steps: each shows at once, and is stored when the ones before it are. */
import type { Changes } from '../../../domain/rows.ts'
import { changeRow, type Versioned } from '../backend/change-row.ts'
import type { BackendError } from '../backend/request.ts'
import { type KnownRows, type LiveRow, nextMoment, type OwnStep } from './known-rows.ts'

interface Sending<Row> {
  /** Sends the change again until there is a network. It has to have nothing to do where it has been done. */
  patient?: boolean
  /** After a lost answer: tells a row that holds this very change from one on which somebody else has done the same. */
  isStored?: (row: Row) => boolean
}

/** Milliseconds after which a change is sent again while there is no network. */
const patience = 2000

/** What has become of a step: of each row the columns that it has changed, at least. */
interface Outcome<Row> {
  done: boolean
  error: BackendError | null
  rows?: (Partial<Row> & LiveRow)[]
}

export function ownSteps<Name extends Versioned, Row extends LiveRow>(
  table: Name,
  { stored, steps, writtenOn, learn, store, spread }: KnownRows<Row>,
) {
  /**
   * Shows a step on these rows at once. `send` stores it when the ones before it are stored, and answers whether it had something
   * to do, with what it has changed. What is refused stands as it is stored.
   */
  async function show(ids: string[], step: OwnStep<Row>['step'], send: () => Promise<Outcome<Row>>) {
    const before = ids.flatMap(id => steps.get(id)?.at(-1)?.written ?? [])
    const write = async () => {
      // news of the step itself may come before its answer
      for (const id of ids) hold(id)
      return send()
    }
    const own = { step, written: Promise.all(before).then(write) }
    for (const id of ids) steps.set(id, [...(steps.get(id) ?? []), own])
    spread()

    const { done, error, rows = [] } = await own.written
    for (const id of ids) {
      // going back is no news either
      if (error) takeOff(id, own)
      learn(id, () => {
        writtenOn.delete(id)
        const changed = rows.find(row => row.id === id)
        if (changed) complete(changed)
        takeOff(id, own)
      })
    }
    spread()
    return { done: done && !error, error }
  }

  function hold(id: string) {
    const row = stored.get(id)?.row
    if (row) writtenOn.set(id, row)
  }

  function takeOff(id: string, own: OwnStep<Row>) {
    const others = (steps.get(id) ?? []).filter(one => one !== own)
    if (others.length) steps.set(id, others)
    else steps.delete(id)
  }

  /** Some columns of a row. Where it has been changed otherwise as well, it is still to be read. */
  function complete(changed: Partial<Row> & LiveRow) {
    const last = stored.get(changed.id)
    if (!last || last.row.version >= changed.version) return
    const isAll = last.row.version === changed.version - 1
    const row = { ...last.row, ...changed, version: isAll ? changed.version : last.row.version }
    stored.set(changed.id, { ...last, row, known: changed.version, heard: nextMoment() })
  }

  /** A change of one row, written on the row as it stands by then. */
  function change(
    id: string,
    step: (row: Row) => Changes[Name] | null,
    { patient = false, isStored = () => true }: Sending<Row> = {},
  ) {
    /** It may have been stored, but no answer came. */
    let inDoubt = false
    const write = async (): Promise<Outcome<Row>> => {
      let done = false
      const { data, error } = await changeRow(table, id, found => {
        const row = found as unknown as Row
        learn(id, () => {
          writtenOn.delete(id)
          store(row)
        })
        hold(id)
        const changes = step(row)
        done = changes !== null || (inDoubt && isStored(row))
        return changes
      })
      if (!patient || error?.code !== 'network')
        return { done, error, rows: data ? [data as unknown as Row] : [] }
      inDoubt = done
      await new Promise(resolve => setTimeout(resolve, patience))
      return write()
    }
    return show([id], step as OwnStep<Row>['step'], write)
  }

  return { show, change }
}
