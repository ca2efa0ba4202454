/**
 * Keeps a folder to one process. The process leaves its name in the folder and signs it again and again. Where its number
 * means nothing, in another container or on another machine, only that tells it from one that has died.
 * Plain JavaScript, because the first start needs it before anything is installed.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, readlinkSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'

const signedEverySeconds = 1
const unknown = '-'

/**
 * Answers how to let the folder go, or null while another process has it. Whoever has not signed for `patience` seconds is
 * dead. `lost` is told when this process was paused for so long that another took it for dead.
 */
export async function lockFolder(folder, { patience = 5, lost = () => {} } = {}) {
  mkdirSync(folder, { recursive: true })
  const file = join(folder, 'in-use')
  const name = `${placeOfProcesses()} ${process.pid} ${startOf(process.pid)} ${randomUUID()}`

  while (!create(file, name)) {
    const owner = read(file)
    if (!(await isDead(file, owner, patience))) return null
    // somebody else may have found it dead as well: the last one to put a name there has it
    if (read(file) !== owner) continue
    writeFileSync(`${file}.${process.pid}`, name)
    renameSync(`${file}.${process.pid}`, file)
    await setTimeout(200)
    if (read(file) === name) break
  }
  let signatures = 0
  const signing = setInterval(() => {
    const found = read(file)
    if (!found || found.startsWith(name)) return sign(file, `${name} ${++signatures}`)
    clearInterval(signing)
    lost()
  }, signedEverySeconds * 1000).unref()
  return () => {
    clearInterval(signing)
    if (read(file).startsWith(name)) rmSync(file, { force: true })
  }
}

function sign(file, text) {
  try {
    // written over the old text, so that it also works on a full disk
    writeFileSync(file, text, { flag: existsSync(file) ? 'r+' : 'wx' })
  } catch {
    // what is wrong with the folder shows in the work that is done there
  }
}

/** False when there is one already. */
function create(file, text) {
  try {
    writeFileSync(file, text, { flag: 'wx' })
    return true
  } catch (error) {
    if (error.code === 'EEXIST') return false
    throw error
  }
}

function read(file) {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}

async function isDead(file, owner, patience) {
  const [place, pid, start] = owner.split(' ')
  // a number is given to another program once its own has ended, but not with the same start
  if (place !== unknown && place === placeOfProcesses()) return startOf(Number(pid)) !== start
  const until = Date.now() + patience * 1000
  while (Date.now() < until) {
    await setTimeout(200)
    if (read(file) !== owner) return false
  }
  return true
}

/** The machine since it was switched on, and the container: where a process number means one process. */
function placeOfProcesses() {
  try {
    const machine = readFileSync('/proc/sys/kernel/random/boot_id', 'utf8').trim()
    return `${machine}/${readlinkSync('/proc/self/ns/pid')}`
  } catch {
    return unknown
  }
}

function startOf(pid) {
  // the program's own name, in brackets, may hold anything
  const told = read(`/proc/${pid}/stat`).split(') ').at(-1).split(' ')
  // a zombie: it has ended, and its parent has not asked how
  if (told[0] === 'Z') return unknown
  return told[19] || unknown
}
