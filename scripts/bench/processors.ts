/** How much processors have worked for a program. */
import { readdirSync, readFileSync } from 'node:fs'

interface Counted {
  parent: number
  /** Of the process itself, and with those that it has started and that have ended. */
  seconds: number
}

function count(pid: string | number): Counted | null {
  try {
    const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1].split(' ').map(Number)
    // the system counts in hundredths
    return { parent: fields[1], seconds: fields.slice(11, 15).reduce((sum, time) => sum + time) / 100 }
  } catch {
    // it has ended meanwhile
    return null
  }
}

/** The seconds of these processes and of those that they have started. */
export function processorSeconds(...pids: number[]) {
  const all = readdirSync('/proc').filter(name => /^\d+$/.test(name))
  return all.reduce((sum, pid) => {
    const found = count(pid)
    return found && (pids.includes(Number(pid)) || pids.includes(found.parent)) ? sum + found.seconds : sum
  }, 0)
}
