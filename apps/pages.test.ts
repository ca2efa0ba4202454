import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { pages } from './pages.ts'

test('every page is built', () => {
  const there = readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('.html'))
    .map(file => file.replaceAll('\\', '/').replace('.html', ''))
  expect(there.sort(), 'apps/pages.ts names the pages').toEqual([...pages].sort())
})
