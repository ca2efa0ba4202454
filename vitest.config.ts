import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    // a Postgres server makes a difference to the backend alone
    include: [`${process.env.TEST_DATABASE_URL ? 'backend' : '{apps,domain,backend,tests}'}/**/*.test.ts`],
    globalSetup: './tests/support/prepare.ts',
    testTimeout: 60_000,
    hookTimeout: 120_000,
    // pages wait now and then, and others use the processors meanwhile
    maxWorkers: Math.ceil(availableParallelism() * 1.4),
    // files that a worker tests one after another share what they import, and the browser
    isolate: false,
    setupFiles: './tests/support/after-each-file.ts',
    // what has not changed since the last run is not compiled again
    experimental: { fsModuleCache: true },
    expect: { poll: { timeout: 20_000 } },
  },
})
