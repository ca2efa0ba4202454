/** What a caller gets who asks for an HTTP function in a way that it does not take. */
import { randomUUID } from 'node:crypto'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, expectTypeOf, test } from 'vitest'
import type { BackendClient } from '../../apps/shared/backend/index.ts'
import {
  type AnswerOf,
  type BodyOf,
  type HttpFunctionName,
  httpFunctions,
} from '../../domain/http-functions/index.ts'
import { service, startService } from '../../tests/support/site.ts'

startService()

test('every function has its file, and every script there is one that can be called', () => {
  const files = readdirSync(join(import.meta.dirname, '../functions')).filter(
    file => file.endsWith('.ts') && !file.includes('.test.'),
  )
  // Equality of the sorted names works both ways: a listed function without a file fails, and so
  // does a file that is not listed.
  expect(files.sort()).toEqual(
    Object.keys(httpFunctions)
      .map(name => `${name}.ts`)
      .sort(),
  )
})

const id = randomUUID()
/**
 * A complete body, which most cart cases break in one place, so that `details` can only name that
 * place. An array around it has no `id` of its own, hence `id` is what is missed there.
 */
const line = { id, device_id: 'movil', producto_id: id, opciones: [], nota: '', cantidad: 1 }

test.each<[string, unknown, string | null]>([
  ['add-to-cart', undefined, 'id'],
  ['add-to-cart', [line], 'id'],
  ['add-to-cart', { ...line, producto_id: `${id}'` }, 'producto_id'],
  ['add-to-cart', { ...line, cantidad: '1' }, 'cantidad'],
  ['add-to-cart', { ...line, cantidad: 1.5 }, 'cantidad'],
  ['add-to-cart', { ...line, opciones: [{ grupo: id, nombre: 'Hecho' }, null] }, 'opciones.1'],
  ['add-to-cart', { ...line, opciones: Array(101).fill({ grupo: id, nombre: 'Hecho' }) }, 'opciones'],
  ['generate-aeat-book', { local_id: id, anio: 2027, trimestre: 5 }, 'trimestre'],
  ['mypos-payment', { id, action: 'constructor' }, 'action'],
  ['confirm-order-payment', { session_id: null }, 'id'],
])('%s does not take %j', async (name, body, details) => {
  // Without a body the spread adds nothing, so neither a content type nor an empty JSON text is
  // sent.
  const answer = await fetch(`${service.url}/functions/${name}`, {
    method: 'POST',
    ...(body !== undefined && {
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    }),
  })
  // Status and body are compared together, so a failure shows both; further fields of the answer,
  // such as its message, are left open.
  expect([answer.status, await answer.json()]).toMatchObject([400, { code: 'not_understood', details }])
})

// These expectations do nothing at run time. Only a type check of this file can make them fail.
test('what a page gets wrong does not compile', () => {
  expectTypeOf<'send-campain'>().not.toExtend<HttpFunctionName>()
  expectTypeOf<{ campana_id: string }>().not.toExtend<BodyOf<'send-campaign'>>()
  expectTypeOf<AnswerOf<'send-campaign'>>().not.toHaveProperty('enviados')
  // The exact union is demanded: a parameter widened to `string` would still take every right
  // name, but misspelt ones as well.
  expectTypeOf<BackendClient['functions']['invoke']>().parameter(0).toEqualTypeOf<HttpFunctionName>()
})
