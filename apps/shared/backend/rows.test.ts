/** A page's requests for rows, against a running service. */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { aRestaurant, staff } from '../../../tests/support/callers.ts'
import { testService } from '../../../tests/support/service.ts'
import { changeRow } from './change-row.ts'
import { backendClient, connectBackend } from './index.ts'
import { literally, quoted } from './rows.ts'

let service: Awaited<ReturnType<typeof testService>>
let local_id: string
/**
 * Taken before any test stubs `fetch`: the stub below calls it, and would call itself without end
 * if it looked up the global instead.
 */
const direct = fetch

/** The page's sign-in, as its browser keeps it. */
async function signInAs(role: string) {
  const { db, tokens } = service.ground
  const { claims } = await staff(db, local_id, role)
  // `expires_at` counts in seconds, hence the division by 1000; the sign-in is good for another
  // hour.
  const signIn = { access_token: await tokens.sign('staff', claims), expires_at: Date.now() / 1000 + 3600 }
  vi.stubGlobal('localStorage', { getItem: () => JSON.stringify(signIn), setItem() {}, removeItem() {} })
  await connectBackend()
}

beforeAll(async () => {
  service = await testService()
})
afterAll(() => service.close())
// Each test gets a restaurant of its own, so rows left by an earlier one don't disturb its counts.
// The stubs are set anew as well, which also undoes the failing `fetch` of a test further down.
beforeEach(async () => {
  local_id = await aRestaurant(service.ground.db)
  vi.stubGlobal('location', new URL(service.url))
  // Pages ask for paths such as `/rest/mesas`, which a browser completes with its own address.
  // Node's `fetch` refuses relative ones, so the service's address is put in front.
  vi.stubGlobal('fetch', (path: string, options: RequestInit) => direct(new URL(path, service.url), options))
  await signInAs('Manager')
})

test('rows are added, read, counted and removed', async () => {
  const salones = () => backendClient.from('salones')
  const names = ['Terraza', 'Barra, "larga" 100%', 'Sótano']
  const added = await salones()
    .insert(names.map((nombre, orden) => ({ local_id, nombre, orden })))
    .select('id, nombre')
  expect(added.data?.map(room => room.nombre)).toEqual(names)

  const last = await salones()
    .select('nombre')
    .eq('local_id', local_id)
    .order('orden', { ascending: false })
    .limit(1)
  // No count was asked for, so `count` is null rather than 1.
  expect(last).toEqual({ data: [{ nombre: 'Sótano' }], error: null, count: null })
  expect((await salones().select('*', { count: 'exact', head: true }).in('nombre', names)).count).toBe(3)
  // `range(1, 1)` becomes offset 1 and limit 1 and reads a single row, yet the count covers all
  // three that match.
  expect((await salones().select('nombre', { count: 'exact' }).order('orden').range(1, 1)).count).toBe(3)

  // `literally` turns `100%` into `100\%`, so that the sign is a letter of the pattern. `quoted`
  // then doubles that backslash and escapes the inner quotes, as the comma would otherwise split
  // the condition in two. No row has `orden` 9, so the match comes from the name alone.
  const typed = literally('a, "larga" 100%')
  const found = await salones()
    .select('nombre')
    .or(`nombre.ilike.${quoted(`%${typed}%`)},orden.eq.9`)
  expect(found.data).toEqual([{ nombre: names[1] }])

  expect((await salones().select().eq('nombre', 'Azotea').maybeSingle()).data).toBeNull()
  expect((await salones().select().eq('nombre', 'Azotea').single()).error?.code).toBe('PGRST116')
  // Three rows match. `maybeSingle` sends no special `Accept` header, so they all arrive and the
  // client makes the error itself, with the same code that `single` gets from the service.
  expect((await salones().select().eq('local_id', local_id).maybeSingle()).error?.code).toBe('PGRST116')
  // `not.in.(0)` spares the first room; those with `orden` 1 and 2 go.
  expect((await salones().delete({ count: 'exact' }).not('orden', 'in', [0])).count).toBe(2)
})

test('names stand in the order in which people look for them', async () => {
  const names = ['9. Sopa', '10. Arroz', 'Ácido', 'agua', 'Nuez', 'Ñoquis', 'Zumo']
  // Inserted backwards, so that the order in which rows were added cannot pass for the right one.
  await backendClient.from('salones').insert(names.toReversed().map(nombre => ({ local_id, nombre })))
  const read = await backendClient.from('salones').select('nombre').eq('local_id', local_id).byName()
  expect(read.data?.map(({ nombre }) => nombre)).toEqual(names)
})

test('changes of several devices to one row all arrive', async () => {
  const { data: room } = await backendClient
    .from('salones')
    .insert({ local_id, nombre: 'Patio' })
    .select('id')
    .single()
  const { data: table } = await backendClient
    .from('mesas')
    .insert({ local_id, salon_id: room?.id, numero_mesa: '1', pos_x: 0 })
    .select('id')
    .single()
  const id = table?.id as string
  // All four start together and each adds 1 to what it finds. Starting from 0, the end is 4 only
  // if no device writes over the change of another.
  const devices = Array.from({ length: 4 }, () =>
    changeRow('mesas', id, mesa => ({ pos_x: (mesa.pos_x ?? 0) + 1 })),
  )
  for (const { error } of await Promise.all(devices)) expect(error).toBeNull()
  expect((await changeRow('mesas', id, () => null)).data?.pos_x).toBe(4)

  // the kitchen sees tables and may not change them
  await signInAs('Cocina')
  expect((await changeRow('mesas', id, () => ({ pos_x: 9 }))).error?.code).toBe('42501')
  // Nothing here calls `single`, so the client does not count rows: this code comes from the
  // service's answer.
  expect((await backendClient.from('mesas').update({ pos_x: 9 }).eq('id', id)).error?.code).toBe('PGRST116')
})

test('without an answer, a request says so instead of throwing', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  expect((await backendClient.from('mesas').select()).error?.code).toBe('network')
})

test('a misspelt name does not compile', () => {
  const mistakes = () => [
    // @ts-expect-error
    backendClient.from('mesa'),
    // @ts-expect-error
    backendClient.from('mesas').select('id, numero'),
    // @ts-expect-error
    backendClient.from('mesas').select('id, salones(nombre)'),
    // @ts-expect-error
    backendClient.from('mesas').select().eq('local', ''),
    // @ts-expect-error
    backendClient.from('mesas').update({ pax: 1, paxx: 1 }),
    // @ts-expect-error
    backendClient.from('salones').insert({ local_id: '', nombre: '', numero: 1 }),
    // @ts-expect-error
    backendClient.rpc('rpc_abrir_mesas'),
    // @ts-expect-error
    backendClient.from('mesas').embedding<{ salones: { nombre: string } }>().select('nada, salones(nombre)'),
    // @ts-expect-error
    backendClient.from('comandas').insert({ local_id: '', version: 3 }),
    // @ts-expect-error
    backendClient.from('mesas').update({ estado: 'libre' }),
    backendClient
      .from('mesas')
      .embedding<{ salones: { nombre: string } }>()
      .select(`id, salones(nombre, otra(a, b)),
        pax`)
      .then(({ data }) => {
        // `data` is null after an error, so the row is taken from an empty list then.
        const [row] = data ?? []
        // @ts-expect-error: it was not read
        row.numero_mesa
        return [row.id, row.salones.nombre, row.pax]
      }),
  ]
  expect(mistakes).toBeTypeOf('function')
})
