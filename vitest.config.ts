import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'

const every = {
  testTimeout: 60_000,
  hookTimeout: 120_000,
  // files that a worker tests one after another share what they import, and the browser
  isolate: false,
  setupFiles: './tests/support/after-each-file.ts',
  expect: { poll: { timeout: 20_000 } },
  // only what runs for long pays for being compiled a second time
  execArgv: ['--interrupt-budget=2000000', '--wasm-tiering-budget=100000000'],
}

/** On a Postgres server they take half as long. Whether the embedded one answers alike, the backend's tests tell. */
const onServer = {
  name: 'server',
  include: ['{apps,domain,backend,tests}/**/*.test.ts'],
  globalSetup: './tests/support/prepare.ts',
}
const embedded = { name: 'embedded', include: ['backend/**/*.test.ts'], env: { TEST_DATABASE_URL: '' } }

export default defineConfig({
  test: {
    projects: [onServer, ...(process.env.TEST_DATABASE_URL ? [embedded] : [])].map(project => ({
      test: { ...every, ...project },
    })),
    // pages wait now and then, and others use the processors meanwhile
    maxWorkers: Math.ceil(availableParallelism() * 1.4),
    // what has not changed since the last run is not compiled again
    experimental: { fsModuleCache: true },
  },
})
