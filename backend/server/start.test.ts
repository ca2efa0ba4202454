/** What stops a start, and that it says why and leaves the data alone. */
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { startService } from './server.ts'
import { readSettings } from './settings.ts'

let data: string
beforeEach(() => {
  data = mkdtempSync(join(tmpdir(), 'zantivo-'))
})
afterEach(() => rmSync(data, { recursive: true, force: true }))
const start = (settings = {}) =>
  startService(readSettings({ PORT: '0', DATA_DIR: data, DEMO: '0', ...settings }))

test.each([
  [{ PORT: 'tres' }, 'PORT'],
  [{ DEMO: 'quizá' }, 'DEMO'],
  [{ DATABASE_URL: 'mysql://root:secreto@localhost' }, 'DATABASE_URL'],
  [{ GOOGLE_CLIENT_ID: 'solo la mitad' }, 'GOOGLE_CLIENT_SECRET'],
  [{ STRIPE_KEY: 'pk_live_secreto' }, 'STRIPE_KEY'],
  [{ STRIPE_KEY: 'secreto' }, 'STRIPE_KEY'],
  [{ COMPANY_EMAIL: 'hola@casa' }, 'COMPANY_EMAIL: «hola@casa»'],
  [{ COMPANY_TAX_ID: 'pendiente' }, 'COMPANY_TAX_ID'],
  [{ ANALYTICS_ID: 'UA-12345-1' }, 'ANALYTICS_ID'],
])('a wrong setting is named: %o', (given, named) => {
  expect(() => readSettings(given)).toThrow(named)
  expect(() => readSettings(given)).not.toThrow('secreto')
})

test('a taken port is told in one line', async () => {
  const other = createServer().listen(0)
  await once(other, 'listening')
  const { port } = other.address() as AddressInfo
  await expect(start({ PORT: `${port}` })).rejects.toThrow(`otro programa usa ya el puerto ${port}`)
  other.close()
})

test('a tax number that cannot be one is told before anybody reads it on the site', async () => {
  await expect(start({ COMPANY_TAX_ID: 'B12345675' })).rejects.toThrow('COMPANY_TAX_ID: «B12345675»')
})

test('a data folder serves one process, and only the version that made it', async () => {
  const service = await start()
  await expect(start()).rejects.toThrow('ya trabaja con la carpeta')
  await service.ground.db.withAllRights(query =>
    query(`update private.schema_version set version = 'otra', change = change + 1`),
  )
  await service.close()

  await expect(start()).rejects.toThrow(/versión más nueva.*No se han tocado/)

  const version = join(data, 'postgres/PG_VERSION')
  writeFileSync(version, '12\n')
  await expect(start()).rejects.toThrow('es de otra versión de la base de datos')
  expect(readFileSync(version, 'utf8')).toBe('12\n')
})
