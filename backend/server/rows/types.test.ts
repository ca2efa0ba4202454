import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { readRights, writeFileList, writeTypes } from '../../../scripts/types.ts'
import { testService } from '../../../tests/support/service.ts'
import { readCatalogue } from './catalogue.ts'

test('types and the list of files match the schema; after a change of it run `npm run types`', async () => {
  const service = await testService()
  const { db } = service.ground
  const types = writeTypes(await db.withAllRights(readCatalogue), await db.withAllRights(readRights))
  await service.close()
  expect(readFileSync('domain/rows.ts', 'utf8')).toBe(types)
  expect(readFileSync('backend/schema/files.ts', 'utf8')).toBe(writeFileList())
})
