/** Files between the page's client and a running service. */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Caller } from '../../../backend/server/database/index.ts'
import { aRestaurant, nobody, staff } from '../../../tests/support/callers.ts'
import { testService } from '../../../tests/support/service.ts'
import { openStorage } from './storage.ts'

let service: Awaited<ReturnType<typeof testService>>
let restaurant: string
let manager: Caller
beforeAll(async () => {
  service = await testService()
  restaurant = await aRestaurant(service.ground.db)
  manager = await staff(service.ground.db, restaurant, 'Manager')
})
afterAll(() => service.close())

async function bucket(name: string, { role, claims }: Caller = manager) {
  const { tokens } = service.ground
  // `nobody` has no claims to sign and comes with the public key as token, as a page without a
  // sign-in does.
  const token = role === 'anon' ? tokens.anonKey : await tokens.sign(role, claims)
  return openStorage({
    settings: { backendUrl: service.url, backendAnonKey: tokens.anonKey },
    auth: { accessToken: async () => token, renew: async () => ({ data: null, error: null }) },
  }).from(name)
}

const picture = (content: string | Uint8Array<ArrayBuffer> = 'x', type = 'image/png') =>
  new Blob([content], { type })

test('a file is read under its public address until it is removed', async () => {
  const logos = await bucket('regalos')
  // The space, the `ñ` and above all the `?` need encoding in an address: left as it is, the `?`
  // would end the path and begin a query.
  const path = `logos/logo_${restaurant}_1.año nuevo?.png`
  // Each element keeps only the lowest eight bits, so place 37 holds 259 - 256 = 3. As 7 is odd,
  // all 256 byte values occur, and content treated as text on the way would come back changed.
  const bytes = Uint8Array.from({ length: 300_000 }, (_, place) => place * 7)
  expect(await logos.upload(path, picture(bytes))).toEqual({ data: { path }, error: null })

  const address = logos.publicUrl(path)
  const read = await fetch(address)
  expect(Buffer.compare(Buffer.from(await read.arrayBuffer()), bytes)).toBe(0)
  expect(read.headers.get('content-type')).toBe('image/png')
  // Sending the ETag back asks whether the file has changed; 304 answers that it has not, without
  // sending the bytes again.
  const again = await fetch(address, { headers: { 'If-None-Match': read.headers.get('etag') as string } })
  expect(again.status).toBe(304)

  // Two paths are given but only one file exists: the missing one is no error and is not counted.
  expect(await logos.remove([path, 'logos/none.png'])).toEqual({ data: { removed: 1 }, error: null })
  expect((await fetch(address)).status).toBe(404)
})

test('an existing file is replaced only when asked for, and only by those to whom it belongs', async () => {
  const stranger = await staff(service.ground.db, await aRestaurant(service.ground.db), 'Manager')
  const [mine, theirs] = [await bucket('productos'), await bucket('productos', stranger)]
  const path = 'menu-items/1-abc.jpg'
  await mine.upload(path, picture('first'))
  expect((await mine.upload(path, picture('second'))).error?.code).toBe('23505')
  // `overwrite` does not help a stranger: the answer is the same "exists already" that the owner
  // gets without it. Removing, in contrast, is refused for want of rights.
  expect((await theirs.upload(path, picture('third'), { overwrite: true })).error?.code).toBe('23505')
  expect((await theirs.remove([path])).error?.code).toBe('42501')
  // Read back before the owner's own replacement, to show that none of the refused attempts
  // touched the content.
  expect(await (await fetch(mine.publicUrl(path))).text()).toBe('first')
  await mine.upload(path, picture('second'), { overwrite: true })
  expect(await (await fetch(mine.publicUrl(path))).text()).toBe('second')
})

test('what does not belong into a bucket is refused', async () => {
  const { db } = service.ground
  const waiter = await staff(db, restaurant, 'Camarero')
  const other = await aRestaurant(db)
  // Each row breaks one rule: no sign-in, a role without the right, another restaurant's id in the
  // name, a bucket not open to managers, an empty part in the path, a type that is no picture, no
  // content, and one byte more than 5 MiB.
  for (const [caller, name, path, file] of [
    [nobody, 'productos', 'menu-items/a.png', picture()],
    [waiter, 'regalos', 'regalo_ABC_1.jpg', picture()],
    [manager, 'regalos', `logos/logo_${other}_1.png`, picture()],
    [manager, 'assets', 'logo-name.svg', picture()],
    [manager, 'productos', 'menu-items/a//b.png', picture()],
    [manager, 'productos', 'menu-items/a.html', picture('<script>', 'text/html')],
    [manager, 'productos', 'menu-items/empty.png', picture('')],
    [manager, 'regalos', `logos/logo_${restaurant}_1.png`, picture(new Uint8Array(5 * 1024 * 1024 + 1))],
  ] as const) {
    const files = await bucket(name, caller)
    // The path is given as message, since a failure inside the loop would not tell which row it
    // was.
    expect((await files.upload(path, file)).error, path).not.toBeNull()
    expect((await fetch(files.publicUrl(path))).status).toBe(404)
  }
})

test('a drawing with scripts cannot act as this site', async () => {
  const logos = await bucket('regalos')
  const path = `logos/logo_${restaurant}_2.svg`
  await logos.upload(path, picture('<svg xmlns="http://www.w3.org/2000/svg"/>', 'image/svg+xml'))
  const { headers } = await fetch(logos.publicUrl(path))
  // An SVG opened under its own address is a document and may run scripts. `sandbox` without
  // further words forbids them and gives it an origin of its own, apart from the site's; `nosniff`
  // keeps browsers from guessing another type.
  expect(headers.get('content-security-policy')).toMatch(/^sandbox; default-src 'none'/)
  expect(headers.get('x-content-type-options')).toBe('nosniff')
})

test('a picture goes when no row shows it any more, and nobody removes those of others', async () => {
  const { db } = service.ground
  const other = await aRestaurant(db)
  const [regalos, productos] = [await bucket('regalos'), await bucket('productos')]
  const theirs = await (await bucket('regalos', await staff(db, other, 'Manager'))).upload(
    `logos/logo_${other}_1.png`,
    picture(),
  )
  const paths = [`logos/logo_${restaurant}_3.png`, 'menu-items/soup.jpg', 'menu-items/shared.jpg']
  await regalos.upload(paths[0], picture())
  for (const path of paths.slice(1)) await productos.upload(path, picture())
  // Looks into the table of files itself, with all rights, so that no access rule hides one. It
  // filters the known paths instead of listing the table, which keeps their order fixed and leaves
  // out what other tests have uploaded.
  const left = () =>
    db.withAllRights(async query => {
      const files = await query<{ path: string }>('select path from private.files')
      return [theirs.data?.path, ...paths].filter(path => files.some(file => file.path === path))
    })
  // Runs as the manager, so pictures have to go under the rights of an ordinary caller too.
  const change = (sql: string) => db.as(manager, query => query(sql))

  await db.withAllRights(query =>
    query(
      `with menu as (insert into menus (local_id, nombre) values ($1::text::uuid, 'Día') returning id, local_id),
         course as (insert into menu_pases (menu_id, local_id, nombre, orden) select id, local_id, 'Primeros', 1 from menu returning id, local_id)
       insert into menu_items (pase_id, local_id, nombre_libre, imagen_libre)
       select id, local_id, dish, '/files/productos/menu-items/' || picture
       from course, (values ('Sopa', 'soup.jpg'), ('Paella', 'shared.jpg'), ('Fideuá', 'shared.jpg')) d (dish, picture)`,
      [restaurant],
    ),
  )
  // The logo is first the restaurant's own, then the other restaurant's, then none. Its own file
  // goes once the row has moved on from it; the other's stays, although this row showed it and
  // then let it go.
  for (const logo of [`/files/regalos/${paths[0]}`, `/files/regalos/${theirs.data?.path}`, ''])
    await db.withAllRights(query =>
      query('update locales set logo_url = $2 where id = $1::text::uuid', [restaurant, logo]),
    )
  expect(await left()).toEqual([theirs.data?.path, ...paths.slice(1)])
  await change(`update menu_items set imagen_libre = '' where nombre_libre = 'Sopa'`)
  expect(await left()).toEqual([theirs.data?.path, paths[2]])
  // Two dishes show `shared.jpg`. Without Paella it is still needed by Fideuá, and it goes only
  // with the second deletion.
  await change(`delete from menu_items where nombre_libre = 'Paella'`)
  expect(await left()).toEqual([theirs.data?.path, paths[2]])
  await change(`delete from menu_items where nombre_libre = 'Fideuá'`)
  expect(await left()).toEqual([theirs.data?.path])
})
