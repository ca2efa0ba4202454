/** Runs once before all tests: unpacks the browser, so that test files that start together find it whole. */
import { browserPath } from './browser.ts'

export async function setup() {
  await browserPath()
}
