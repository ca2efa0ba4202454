/**
 * Runs once before all tests: unpacks the browser, so that test files that start together find it whole, and makes a database
 * to copy on the Postgres server.
 */
import { browserPath } from './browser.ts'
import { makeReadyDatabase } from './service.ts'

export async function setup() {
  await browserPath()
  const server = process.env.TEST_DATABASE_URL
  if (server) await makeReadyDatabase(server)
}
