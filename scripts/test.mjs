/**
 * `npm test`: types, style, and all tests, on a Postgres server where one is installed; there the backend's are tested on the
 * embedded database, too. With a path, runs only the tests that match it.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { installPackages } from './make.mjs'
import { folderInMemory } from './memory-folder.mjs'
import { postgresPrograms, startPostgres } from './postgres.mjs'

await installPackages()
const only = process.argv.slice(2)
const totals = { passed: 0, failed: [], second: [] }

// while the database starts
const checks = only.length
  ? []
  : [
      check('typescript/bin/tsc', ['--noEmit'], 'Los tipos no cuadran.'),
      check('@biomejs/biome/bin/biome', ['check'], 'El estilo no cuadra.'),
    ]
const programs = postgresPrograms()
if (!programs)
  console.log('No hay ningún servidor Postgres instalado: las pruebas solo usan la base de datos incluida.')
const data = folderInMemory()
if (data) process.env.TEST_DATA = data
const postgres = programs && (await startPostgres(programs))
const wrong = (await Promise.all(checks)).filter(Boolean)
if (!wrong.length) runTests({ TEST_DATABASE_URL: postgres?.url ?? '' })
await postgres?.stop()
if (data) rmSync(data, { recursive: true, force: true })

if (wrong.length) {
  console.error(wrong.join('\n'))
  process.exit(1)
}

// last, where it is found in a log of which only the end is kept
for (const { name, reason } of totals.second) console.log(`\nSolo a la segunda: ${name}\n${reason}`)
for (const { name, reason } of totals.failed) console.log(`\n✗ ${name}\n${reason}`)
console.log(`\n${totals.passed} passed, ${totals.failed.length} failed`)
process.exit(totals.failed.length || !totals.passed ? 1 : 0)

/** Runs a program of an installed package. */
function run(program, args, settings = {}) {
  const { error, status } = spawnSync(process.execPath, [join('node_modules', program), ...args], {
    cwd: join(import.meta.dirname, '..'),
    stdio: 'inherit',
    env: { ...process.env, ...settings },
  })
  if (error) throw error
  return status ?? 1
}

/** Answers `complaint` unless all is well. */
async function check(program, args, complaint) {
  const checking = spawn(process.execPath, [join('node_modules', program), ...args], {
    cwd: join(import.meta.dirname, '..'),
    stdio: 'inherit',
  })
  const [status] = await once(checking, 'exit')
  return status === 0 ? null : complaint
}

/**
 * One slow moment of a shared machine stops no delivery: there a file that failed begins anew, with fresh data. Here it is
 * seen at once.
 */
function runTests(settings) {
  const { passed, failed } = runOnce(only, settings)
  totals.passed += passed
  const files = [...new Set(failed.map(({ file }) => file))]
  const isSlowMoment = process.env.CI && failed.every(({ file }) => file) && files.length <= 8
  if (failed.length && isSlowMoment) {
    for (const { name } of failed) console.log(`Otra vez: ${name}`)
    const again = runOnce(files, settings).failed
    totals.second.push(...failed.filter(({ name }) => !again.some(other => other.name === name)))
    totals.passed += totals.second.length
    totals.failed.push(...again)
  } else totals.failed.push(...failed)
}

function runOnce(paths, settings) {
  const folder = mkdtempSync(join(tmpdir(), 'zantivo-results-'))
  const file = join(folder, 'results.json')
  const reports = ['--reporter=default', '--reporter=json', `--outputFile.json=${file}`]
  const status = run('vitest/vitest.mjs', ['run', ...paths, ...reports], settings)
  const { numPassedTests, testResults } = JSON.parse(readFileSync(file, 'utf8'))
  rmSync(folder, { recursive: true })
  const failed = testResults.flatMap(failuresOf)
  if (status !== 0 && failed.length === 0) failed.push({ name: 'vitest', reason: `ended with ${status}` })
  return { passed: numPassedTests, failed }
}

function placeOf(file) {
  return relative(process.cwd(), file)
}

/** The failed tests of a file, or the file where it could not even be loaded. */
function failuresOf({ name: file, status, message, assertionResults }) {
  const place = placeOf(file)
  const failed = assertionResults.filter(result => result.status === 'failed')
  if (failed.length === 0 && status === 'failed')
    return [{ file: place, name: place, reason: message.slice(0, 1500) }]
  return failed.map(({ fullName, failureMessages }) => ({
    file: place,
    name: `${place}: ${fullName}`,
    reason: failureMessages.join('\n').slice(0, 1500),
  }))
}
