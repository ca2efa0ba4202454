/*
 * Runs the folder rules against real directories under the system's temporary folder. Each test
 * gets a new one, and since the umask and the working directory belong to the whole process, both
 * are put back afterwards.
 */
import { chmodSync, mkdirSync, mkdtempSync, realpathSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { closeToOthers } from './data-folder.ts'
import { readSettings } from './settings.ts'

/**
 * Read before a test replaces `process.cwd`.
 */
const project = process.cwd()
const mask = process.umask()
let folder: string
beforeEach(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'zantivo-')))
})
afterEach(() => {
  vi.restoreAllMocks()
  process.umask(mask)
  rmSync(folder, { recursive: true })
})

/**
 * Drops the file type bits: 0o40700 becomes '700'.
 */
const modeOf = (path: string) => (statSync(join(folder, path)).mode & 0o777).toString(8)

test('the data folder is closed to others, but not one that serves something else too', () => {
  for (const path of ['data/postgres', 'data/mail', 'shared/postgres', 'shared/photos'])
    mkdirSync(join(folder, path), { recursive: true })
  // Set explicitly, because the modes `mkdirSync` gives depend on the umask.
  for (const path of ['data', 'shared', 'shared/photos', 'shared/postgres'])
    chmodSync(join(folder, path), 0o755)
  closeToOthers(join(folder, 'data'))
  closeToOthers(join(folder, 'shared'))
  // Made after the calls, so it shows the umask they leave: 0o777 without 0o077 is 0o700.
  mkdirSync(join(folder, 'new'))
  expect(['data', 'new', 'shared/postgres', 'shared', 'shared/photos'].map(modeOf)).toEqual([
    '700',
    '700',
    '700',
    '755',
    '755',
  ])
})

test('it stands beside the code wherever the start was called from, unless data were made there before', () => {
  const name = `data-${process.pid}`
  const where = () => readSettings({ DATA_DIR: name }).dataDir
  vi.spyOn(process, 'cwd').mockReturnValue(folder)
  expect(where()).toBe(join(project, name))
  // A `postgres` folder inside is what makes the working directory win.
  mkdirSync(join(folder, name, 'postgres'), { recursive: true })
  expect(where()).toBe(join(folder, name))
})
