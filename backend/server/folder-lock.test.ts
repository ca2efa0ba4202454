/*
 * Takes and releases locks on a temporary folder, and forges the `in-use` file to play owners that
 * this process cannot be: one whose number was reused, a zombie, one in another container. Forged
 * text keeps the order place, number, start, id; the place is copied from a real lock where the
 * owner should count as local.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { lockFolder } from './folder-lock.mjs'

let folder: string
let file: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zantivo-'))
  file = join(folder, 'in-use')
})
// Some locks are still held here. Their next signature fails without the folder, and `sign`
// swallows that.
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('a folder is in use until it is let go, wherever its processes keep their passing files', async () => {
  const unlock = await lockFolder(folder)
  vi.stubEnv('TMPDIR', folder)
  expect(await lockFolder(folder)).toBeNull()
  vi.unstubAllEnvs()
  unlock?.()
  expect(await lockFolder(folder)).not.toBeNull()
})

test('a dead process leaves it to the next, also when its number belongs to another program now', async () => {
  const unlock = await lockFolder(folder)
  const [place, pid, start, id] = readFileSync(file, 'utf8').split(' ')
  unlock?.()
  // a process of this number runs, but it was started at another time
  writeFileSync(file, [place, pid, Number(start) - 1, id].join(' '))
  // Waiting for signatures would take 60 seconds; a local owner is judged by its start alone,
  // without that wait.
  expect(await lockFolder(folder, { patience: 60 })).not.toBeNull()
})

test('a process that was killed and never collected by its parent is dead, too', async () => {
  const unlock = await lockFolder(folder)
  const [place] = readFileSync(file, 'utf8').split(' ')
  unlock?.()
  // the shell's place is taken by a program that collects nobody
  const parent = spawn('sh', ['-c', 'sleep 0.2 & echo $!; exec sleep 60'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [pid] = String((await once(parent.stdout, 'data'))[0]).split('\n')
  // Splitting at spaces works because the name `(sleep)` holds none: index 2 is the state, index
  // 21 the start.
  const stat = () => readFileSync(`/proc/${pid}/stat`, 'utf8').split(' ')
  writeFileSync(file, [place, pid, stat()[21], 'killed'].join(' '))
  expect(await lockFolder(folder)).toBeNull()
  await expect.poll(() => stat()[2]).toBe('Z')
  expect(await lockFolder(folder)).not.toBeNull()
  parent.kill()
})

test('in another container it is alive as long as it signs', async () => {
  let signature = 0
  const sign = () => writeFileSync(file, `elsewhere 1 1 other ${++signature}`)
  sign()
  const signing = setInterval(sign, 100)
  expect(await lockFolder(folder, { patience: 2 })).toBeNull()
  clearInterval(signing)

  // of several that find it dead at the same time one gets it
  const tries = await Promise.all([1, 2, 3].map(() => lockFolder(folder, { patience: 0.5 })))
  // Each name ends in its own random id, so even tries of one process are told apart. A loser
  // finds another name in the file and ends with null.
  expect(tries.filter(unlock => unlock)).toHaveLength(1)
})
