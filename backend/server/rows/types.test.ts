import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { writeTypes } from '../../../scripts/types.ts'
import { testService } from '../../../tests/support/service.ts'
import { readCatalogue } from './catalogue.ts'

test('domain/rows.ts matches the schema; after a change of it run `npm run types`', async () => {
  const service = await testService()
  const types = writeTypes(await service.ground.db.own(readCatalogue))
  await service.close()
  expect(readFileSync('domain/rows.ts', 'utf8')).toBe(types)
})
