/*
 * Takes the lock on a data folder, tries to take it again and lets it go, under several
 * circumstances. `lockFolder` answers with the function that lets the folder go, so whoever gets
 * the lock here also calls that function. Refusals are recognised by a piece of their Spanish
 * message.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { lockFolder } from './folder-lock.ts'

let folder: string
let file: string
beforeEach(() => {
  // A new folder for each test, so that a lock left by one cannot refuse the next.
  folder = mkdtempSync(join(tmpdir(), 'zantivo-'))
  file = join(folder, 'in-use')
})
// With `force`, a folder that is gone already is no error.
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('a folder is in use until it is let go, wherever its processes keep their passing files', async () => {
  const unlock = await lockFolder(folder)
  vi.stubEnv('TMPDIR', folder)
  await expect(lockFolder(folder)).rejects.toThrow('ya trabaja con la carpeta')
  vi.unstubAllEnvs()
  unlock()
  ;(await lockFolder(folder))()
})

test('a dead process leaves it to the next, also when its number belongs to another program now', async () => {
  const unlock = await lockFolder(folder)
  const [place, pid, start, id] = readFileSync(file, 'utf8').split(' ')
  unlock()
  // a process of this number runs, but it was started at another time
  writeFileSync(file, [place, pid, Number(start) - 1, id].join(' '))
  ;(await lockFolder(folder, 60))()
})

test('in another container it is alive as long as it signs', async () => {
  let signature = 0
  const sign = () => writeFileSync(file, `elsewhere 1 1 other ${++signature}`)
  sign()
  const signing = setInterval(sign, 100)
  await expect(lockFolder(folder, 2)).rejects.toThrow('ya trabaja con la carpeta')
  clearInterval(signing)

  // of several that find it dead at the same time one gets it
  const tries = await Promise.allSettled([1, 2, 3].map(() => lockFolder(folder, 0.5)))
  // The filter does not narrow the type, hence the cast where the winner's function is called.
  const got = tries.filter(({ status }) => status === 'fulfilled')
  expect(got).toHaveLength(1)
  for (const unlock of got) (unlock as PromiseFulfilledResult<() => void>).value()
})
