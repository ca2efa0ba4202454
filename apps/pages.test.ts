/*
 * Holds the list in pages.ts against the HTML files that lie under this folder, then reads each
 * listed page for its search tags.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { pages } from './pages.ts'

test('every page is built', () => {
  const there = readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('.html'))
    .map(file => file.replaceAll('\\', '/').replace('.html', ''))
  // Both sides are sorted, so order does not matter, while a missing, surplus or repeated entry
  // fails.
  expect(there.sort(), 'apps/pages.ts names the pages').toEqual([...pages].sort())
})

test('a page tells search engines what it is, or asks not to be listed', () => {
  const silent = pages.filter(page => {
    const text = readFileSync(join(import.meta.dirname, `${page}.html`), 'utf8')
    return !text.includes('name="description"') && !text.includes('content="noindex"')
  })
  expect(silent).toEqual([])
})
