/**
 * `npm test`: types, style, and all tests; then the backend's tests once more on a Postgres server,
 * where one is installed. With a path, runs only the tests that match it.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { installPackages, run, stop } from './install.mjs'
import { postgresPrograms, startPostgres } from './postgres.mjs'

installPackages()
const only = process.argv.slice(2)
const totals = { passed: 0, failed: 0 }

if (only.length === 0) {
  if (run('npx', ['tsc', '--noEmit']) !== 0) stop('Los tipos no cuadran.')
  if (run('npx', ['biome', 'check']) !== 0) stop('El estilo no cuadra.')
}
runTests(only)

const programs = postgresPrograms()
if (programs) {
  console.log('\nLas pruebas del servidor, otra vez sobre un servidor Postgres:')
  const postgres = await startPostgres(programs)
  runTests(only.length ? only : ['backend/'], { TEST_DATABASE_URL: postgres.url })
  await postgres.stop()
} else {
  console.log(
    '\nNo hay ningún servidor Postgres instalado: las pruebas solo han usado la base de datos incluida.',
  )
}

console.log(`\n${totals.passed} passed, ${totals.failed} failed`)
process.exit(totals.failed || !totals.passed ? 1 : 0)

function runTests(paths, settings = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'zantivo-results-'))
  const file = join(folder, 'results.json')
  const status = run(
    'npx',
    ['vitest', 'run', ...paths, '--reporter=default', '--reporter=json', `--outputFile.json=${file}`],
    {
      env: { ...process.env, ...settings },
    },
  )
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(file, 'utf8'))
  rmSync(folder, { recursive: true })
  totals.passed += numPassedTests
  // a file that could not even be loaded counts too
  totals.failed += numFailedTests || (status === 0 ? 0 : 1)
}
