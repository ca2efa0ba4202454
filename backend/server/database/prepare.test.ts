/** Data outlive versions: older ones come forward, and a start that cannot do it changes nothing. */
import { spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { gunzipSync } from 'node:zlib'
import { afterEach, expect, test } from 'vitest'
import { describeSchema } from '../../../tests/support/schema.ts'
import { testData } from '../../../tests/support/service.ts'
import { readSettings } from '../settings.ts'
import { openEmbedded } from './embedded.ts'
import { type Driver, isAway } from './index.ts'
import { onNewerVersion, prepareDatabase } from './prepare.ts'
import { readSchema, versionOf } from './schema.ts'
import { openServer } from './server.ts'

/** The schemas that were given out, by the last change that they had; `scripts/released.ts` keeps them. */
const folder = join(import.meta.dirname, '../../schema/released')
/**
 * The names begin with a number padded to three digits, such as 012.sql.gz, so sorting them as
 * text puts the oldest first and the latest last.
 */
const releases = readdirSync(folder).sort()
const released = (name: string) => gunzipSync(readFileSync(join(folder, name))).toString()
const [first] = releases

/**
 * With this variable the tests that are bound to a server run, and those that need a data folder
 * of their own are skipped; without it, the other way round.
 */
const server = process.env.TEST_DATABASE_URL

const cleanUp: (() => Promise<void>)[] = []
afterEach(async () => {
  // The last step goes first: drivers are closed before the data under them are removed.
  // `splice(0)` empties the list as well, so no step runs again after the next test.
  for (const step of cleanUp.splice(0).reverse()) await step()
})

/** A database as a release made it, or an empty one. */
async function database(release?: string) {
  const { settings: given, remove } = await testData()
  cleanUp.push(remove)
  const settings = readSettings(given)
  // Null stands for a server throughout these tests: there is no folder to open or to copy then.
  const dataDir = settings.databaseUrl ? null : settings.dataDir
  // Can be called several times, for more processes on the same data or to open them again after a
  // close. Each driver registers its own closing.
  const open = async () => {
    const driver = await (dataDir ? openEmbedded(dataDir) : openServer(settings.databaseUrl as string))
    // a test may have closed it already
    cleanUp.push(() => driver.close().catch(() => {}))
    return driver
  }
  const driver = await open()
  // Emptied first in either case, since a release's script creates its schemas and tables and
  // would fail on ones that are there.
  await empty(driver)
  if (release) await driver.run(released(release))
  return { driver, dataDir, open }
}

const empty = (driver: Driver) =>
  driver.run(
    'drop schema public cascade; drop schema if exists private, access cascade; create schema public;',
  )

const versionIn = async (driver: Driver) => {
  const [{ version }] = await driver.withAllRights(query =>
    query('select version from private.schema_version'),
  )
  return version
}

/** What the schema of new data consists of. */
let wanted: Promise<string[]> | undefined
/**
 * Builds the schema from nothing with the current files, as the measure for all releases. It goes
 * through `database` like the others, so the test that calls it first also cleans it up.
 */
async function newSchema() {
  const { driver, dataDir } = await database()
  await prepareDatabase(driver, dataDir)
  return describeSchema(driver)
}

test.each(releases)(
  'data as of release %s come to the schema that new ones have',
  async release => {
    // Given to both expectations as their message, so whoever forgets a change reads where to
    // write it.
    const help = 'Old data lack a change. What to write where: backend/schema/changes/README.md'
    const { driver, dataDir } = await database(release)
    await expect(prepareDatabase(driver, dataDir), help).resolves.toBeUndefined()
    const found = await describeSchema(driver)
    // The promise is kept, not its result, so the schema is built once, by the first release
    // tested, and the others wait for the same one.
    wanted ??= newSchema()
    const expected = await wanted

    // Compared in both directions: a line that only new data have is a change not written, one
    // that only old data have is something never taken down. Lines are looked up one by one, so
    // their order does not matter.
    const differences = {
      missing: expected.filter(line => !found.includes(line)),
      'left over': found.filter(line => !expected.includes(line)),
    }
    expect(differences, help).toEqual({ missing: [], 'left over': [] })
    // each builds the whole schema
  },
  180_000,
)

test('the next version can take down all that this one has put up', async () => {
  const { driver, dataDir } = await database()
  await prepareDatabase(driver, dataDir)
  const next = readSchema()
  // One more change makes this schema another version than the one just prepared, so the second
  // call has real work to do instead of finding everything in place.
  next.changes.push('select 1')
  await expect(prepareDatabase(driver, dataDir, next)).resolves.toBeUndefined()
})

test('a change that fails leaves everything as it was; one that mends the rows lets live orders go on', async () => {
  const { driver, dataDir } = await database(first)
  const dish = { es_menu: true, parent_menu_id: 'menu', menu_pase_id: 'p', estado_item: 'en_cocina' }
  // The first dish carries the whole price and the second costs 0, as in a menu: 16.5 + 0 is the
  // total stored with the order below.
  const items = JSON.stringify([
    { ...dish, nombre: 'Sopa', precio_unitario: 16.5 },
    { ...dish, nombre: 'Flan', precio_unitario: 0 },
  ])
  // Rows that an older version let in. 'azul' is no hex colour, and the join without a condition
  // gives both products, Mar's and Sal's, the one category that belongs to Sal. Eva's reward is
  // joined by restaurant, so it is for the product 'Sal' alone.
  await driver.run(`
    insert into public.locales (nombre, color_primario) values ('Mar', 'azul'), ('Sal', '#123456');
    insert into public.categorias (local_id, nombre) select id, 'Postres' from public.locales where nombre = 'Sal';
    insert into public.productos (local_id, nombre, categoria_id)
      select l.id, l.nombre, c.id from public.locales l, public.categorias c;
    insert into public.clientes (local_id, nombre) select id, 'Eva' from public.locales where nombre = 'Sal';
    insert into public.recompensas_clientes (local_id, cliente_id, producto_id)
      select c.local_id, c.id, p.id from public.clientes c join public.productos p using (local_id);
    insert into public.mesas (local_id) select id from public.locales where nombre = 'Mar';
    insert into public.comandas (local_id, mesa_id, items, total) select local_id, id, '${items}', 16.5 from public.mesas;
  `)
  const before = await describeSchema(driver)
  const schema = readSchema()
  // A column that may not be null and has no default cannot be added to a table with rows, so this
  // change fails after the real ones before it. The message has to name "x".
  schema.changes.push('alter table private.keys add x int not null')
  await expect(prepareDatabase(driver, dataDir, schema)).rejects.toThrow(
    /No se han podido poner al día los datos.*"x".*Todo está como antes/,
  )
  expect(await describeSchema(driver)).toEqual(before)
  // No copy of the data is left behind by the attempt that failed.
  if (dataDir) expect(readdirSync(join(dataDir, 'earlier'))).toEqual([])

  // The same data again, now with the schema as it is: the failed attempt must not stand in the
  // way of this one.
  await prepareDatabase(driver, dataDir)
  const own = (sql: string) => driver.withAllRights(query => query(sql))
  // 'azul' has become null while the proper colour is kept.
  expect(await own('select nombre, color_primario as colour from public.locales order by nombre')).toEqual([
    { nombre: 'Mar', colour: null },
    { nombre: 'Sal', colour: '#123456' },
  ])
  // Mar's product has lost the category of the other restaurant; Sal's keeps it.
  expect(await own('select nombre from public.productos where categoria_id is not null')).toEqual([
    { nombre: 'Sal' },
  ])
  expect(await own('select producto_nombre from public.recompensas_clientes')).toEqual([
    { producto_nombre: 'Sal' },
  ])
  const total = 'returning total::float as total'
  // Changes nothing about the dishes, yet any rule on updates of the table runs on this old row
  // and must accept it.
  expect(await own(`update public.comandas set urgente = true ${total}`)).toEqual([{ total: 16.5 }])
  // the menu's first dish is deleted
  expect(await own(`update public.comandas set items = items - 0 ${total}`)).toEqual([{ total: 16.5 }])
})

test('what cannot be is put right on the way, and orders for later keep their hour', async () => {
  const { driver, dataDir } = await database('012.sql.gz')
  const hour = '2030-01-01T14:00'
  // Values out of all bounds: a date in the year 1, an amount that is no number, a preparation of
  // 1e12 minutes, and 'pronto' where an hour is expected. Only the second order, with 30 minutes,
  // is sound.
  await driver.run(`
    insert into public.locales (nombre) values ('Mar');
    insert into public.gastos_recurrentes (local_id, nombre, importe_base) select id, 'Luz', 10 from public.locales;
    update public.gastos_recurrentes set activo_desde = '0001-01-01', importe_base = 'NaN';
    insert into public.comandas (local_id, tipo, estado, datos_cliente)
      select id, 'Para Llevar', 'pendiente_pago', jsonb_build_object('hora_recogida', hour, 'tiempo_preparacion_min', minutes)
      from public.locales, (values ('${hour}', 1e12), ('${hour}', 30), ('pronto', 5)) orders (hour, minutes);
  `)
  await prepareDatabase(driver, dataDir)
  const own = (sql: string) => driver.withAllRights(query => query(sql))
  // NaN would poison every sum that it enters. Postgres orders it above all numbers, and here it
  // comes out as 1e12; the year 1 becomes 2000.
  expect(
    await own(
      'select activo_desde::text as since, importe_base::float as amount from public.gastos_recurrentes',
    ),
  ).toEqual([{ since: '2000-01-01', amount: 1e12 }])
  // Two rows for three orders, since 'pronto' gives no time. The first fits 14:00 at one hour
  // ahead of UTC, which is 13:00, less 30 minutes; the order with the impossible 1e12 minutes is
  // due all the same.
  expect(await own('select due_at::text from private.orders_for_later order by 1')).toEqual([
    { due_at: '2030-01-01 12:30:00+00' },
    { due_at: '2030-01-01 12:45:00+00' },
  ])
})

test('what the kitchen has on paper is not printed again, and what it lacks still is', async () => {
  const { driver, dataDir } = await database('028.sql.gz')
  const soup = '{"nombre": "Sopa"}'
  const flan = '{"nombre": "Flan", "estado_item": "en_espera", "anadido": 1}'
  // Four orders in different states, set by updates after the insert: one printed, one whose added
  // flan is not on paper yet, one untouched, and one without a table that waits for its payment.
  await driver.run(`
    insert into public.locales (nombre, config_impresoras) values ('Mar', '{"kitchen": "10.0.0.5", "kitchen_epos": true}');
    insert into public.mesas (local_id) select id from public.locales;
    insert into public.comandas (local_id, mesa_id, idempotency_key, items)
      select local_id, id, name, items::jsonb from public.mesas, (values
        ('printed', '[${soup}]'), ('dessert lacks', '[${soup}, ${flan}]'), ('new', '[${soup}]'), ('for later', '[${soup}]')) o (name, items);
    update public.comandas set impresa = true, impresa_hasta = 0 where idempotency_key = 'printed';
    update public.comandas set impresa = false, impresa_hasta = 0 where idempotency_key = 'dessert lacks';
    update public.comandas set mesa_id = null, tipo = 'Para Llevar', estado = 'pendiente_pago' where idempotency_key = 'for later';
  `)
  await prepareDatabase(driver, dataDir)
  // An update is used to look: it touches every order, so that what happens on a change happens,
  // and `returning` reads the row as it is afterwards. The default change has nothing to do with
  // printing.
  const lacking = (change = 'urgente = true') =>
    driver.withAllRights(query =>
      query(
        `update public.comandas o set ${change} returning idempotency_key as name, private.owed_on_paper(o) as dishes,
           sin_papel_desde is not null as is_missed`,
      ),
    )
  const found = await lacking()
  // `returning` promises no order of rows, so they are looked for in any order. 'dessert lacks'
  // owes 1 of its two dishes, because the soup is on paper already.
  expect(found).toEqual(
    expect.arrayContaining([
      { name: 'printed', dishes: 0, is_missed: false },
      { name: 'dessert lacks', dishes: 1, is_missed: true },
      { name: 'new', dishes: 1, is_missed: true },
      { name: 'for later', dishes: 0, is_missed: false },
    ]),
  )
  // Once the order for later goes to the kitchen, its one soup is owed, which was not so while it
  // waited for payment.
  expect(await lacking(`estado = 'en_cocina'`)).toContainEqual({
    name: 'for later',
    dishes: 1,
    is_missed: true,
  })
})

test('members have the stamps back of menus that they have paid for with a full card', async () => {
  const { driver, dataDir } = await database('044.sql.gz')
  // There is one menu, so the last statement stamps once for each of the 15 payments, with 2 each:
  // 30 stamps in all.
  await driver.run(`
    insert into public.locales (nombre) values ('Mar');
    insert into public.clientes (local_id, nombre) select id, 'Eva' from public.locales;
    insert into public.menus (local_id, nombre) select id, 'Del día' from public.locales;
    insert into public.pagos (local_id, socio_id, importe, metodo_pago, tipo_pago)
      select local_id, id, 28, 'Efectivo', 'completo' from public.clientes, generate_series(1, 15);
    select private.stamp_card(p, m.id, m.nombre, 2) from public.pagos p, public.menus m;
  `)
  const cards = () =>
    driver.withAllRights(query =>
      query(`select current_stamps as stamps, total_redeemed_menus as free,
        (select sum(stamps)::integer from private.earnings) as earned from public.menu_loyalty_cards`),
    )
  // Before the change the 30 stamps have turned into 3 free menus, ten for each, and nothing is
  // noted as earned. Afterwards all 30 are on the card again and no menu counts as redeemed.
  expect(await cards()).toEqual([{ stamps: 0, free: 3, earned: 0 }])
  await prepareDatabase(driver, dataDir)
  expect(await cards()).toEqual([{ stamps: 30, free: 0, earned: 30 }])
})

test('what is there already takes its room', async () => {
  const { driver, dataDir } = await database('029.sql.gz')
  // 50,000 random bytes make 100,000 hex digits. The text is stored as it is and the file is
  // decoded from it, so the same string weighs 100 kB once and 50 kB once. Hex digits need no
  // escaping inside the SQL quotes.
  const words = randomBytes(50_000).toString('hex')
  await driver.run(`
    insert into public.locales (nombre) values ('Mar'), ('Sal');
    insert into public.productos (local_id, nombre) select id, 'Sopa' from public.locales, generate_series(1, 10);
    insert into public.productos (local_id, nombre, descripcion) select id, 'Flan', '${words}' from public.locales where nombre = 'Mar';
    insert into private.files (bucket, path, media_type, content, belongs_to)
      select 'productos', id || '/foto.png', 'image/png', decode('${words}', 'hex'), id from public.locales where nombre = 'Mar';
  `)
  await prepareDatabase(driver, dataDir)
  const found = await driver.withAllRights(query =>
    query<{ kilobytes: string }>(
      'select bytes / 1000 as kilobytes from private.room join public.locales on id = keeper order by nombre',
    ),
  )
  // Sorted by name, so Mar comes first and Sal second.
  const [sea, salt] = found.map(({ kilobytes }) => Number(kilobytes))
  // a new restaurant has some rows of its own
  expect(salt).toBeGreaterThan(10)
  expect(salt).toBeLessThan(40)
  // Mar has one product and one file more than Sal: 100 kB of description and 50 kB of picture,
  // and about 1 kB for the rest of those rows.
  expect(Math.abs(sea - salt - 151)).toBeLessThan(4)
})

test('a schema that differs from the last release has a number that older versions know for newer', () => {
  const last = releases.at(-1) as string
  const { version, change } = versionOf(readSchema())
  // If the last release contains this version, nothing has changed since and there is nothing to
  // compare. Otherwise the number must have grown: `parseInt` reads 44 from '044.sql.gz', so 45
  // would do and 44 would not.
  if (!released(last).includes(version)) expect(change).toBeGreaterThan(Number.parseInt(last, 10))
})

test('functions name the columns into which they write: in older data a later column stands last', () => {
  const { statements } = readSchema()
  // Finds `insert into private.x values (...)` but not `insert into private.x (a, b) values
  // (...)`. Without names the values go by position, and a column added by `alter table` stands
  // last even if new data have it in the middle.
  expect(statements.filter(statement => /insert into [\w.]+ values/i.test(statement))).toEqual([])
})

test.skipIf(!server)('of several processes that start at once, one brings the data forward', async () => {
  const { driver, open } = await database(first)
  const schema = readSchema()
  // Adds 1 instead of setting a value, so that repetitions show: done by all three processes it
  // would end at 3 more, done once at 1024 * 1024 + 1.
  schema.changes.push(`update private.buckets set most_bytes = most_bytes + 1 where name = 'assets'`)
  const processes = [driver, await open(), await open()]
  await Promise.all(processes.map(process => prepareDatabase(process, null, schema)))
  const [assets] = await driver.withAllRights(query =>
    query(`select most_bytes from private.buckets where name = 'assets'`),
  )
  expect(assets).toEqual({ most_bytes: 1024 * 1024 + 1 })
})

test.skipIf(!server)(
  'a process that is older than the data hears of it, and its requests are refused',
  async () => {
    const { driver, open } = await database()
    await prepareDatabase(driver, null)
    const request = () => driver.withAllRights(query => query('select access.refuse_ended_sign_in()'))
    // Passes before the newer version arrives, so the refusal at the end can only come from that.
    await request()
    const told = new Promise<void>(tell => void onNewerVersion(driver, tell))

    const schema = readSchema()
    schema.changes.push('')
    // Another connection plays the newer process, while the first one stays open and listens.
    await prepareDatabase(await open(), null, schema)
    await told
    await expect(request()).rejects.toMatchObject({ code: '57P03' })
  },
)

test('a database that goes away just when it is asked for its version is asked again', async () => {
  let missed = () => {}
  // Given out one by one: first the refusal of a database that is away, then a newer version.
  // `told` can therefore resolve only if the question is put again after the refusal.
  const answers = [() => Promise.reject(isAway()), async () => ({ stored: { version: 'newer' } })]
  const driver = {
    listen: async (_channel: string, _hear: unknown, tell: () => void) => {
      missed = tell
    },
    withAllRights: () => answers.shift()?.(),
  } as unknown as Driver
  const told = new Promise<void>(tell => void onNewerVersion(driver, tell))
  // Works only because `onNewerVersion` has called `listen` before it first waits; otherwise
  // `missed` would still be the empty function.
  missed()
  await told
})

test.skipIf(server)(
  'a process killed in the middle loses nothing; the copy leads back to the old version',
  async () => {
    const { driver, dataDir, open } = await database(first)
    const data = dataDir as string
    const before = await versionIn(driver)
    // A folder belongs to one process at a time, so it is let go before the child opens it.
    await driver.close()
    const killed = spawn(process.execPath, ['--import', 'tsx', '-e', neverReady(data)], {
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    // The first output of the child shows that it has begun; the second after it lets it get into
    // the change that sleeps for 600 seconds.
    await once(killed.stdout, 'data')
    await setTimeout(1000)
    // SIGKILL cannot be caught, so the child has no chance to roll back, close or tidy anything
    // up.
    killed.kill('SIGKILL')
    await once(killed, 'exit')

    const next = await open()
    // The version is still the old one, so what the killed process had done was never committed.
    expect(await versionIn(next)).toBe(before)
    await prepareDatabase(next, data)
    expect(await versionIn(next)).not.toBe(before)
    await next.close()

    // Puts the copy in the place of the database's folder. The database has to be closed by then,
    // or files would be moved under a running Postgres.
    rmSync(join(data, 'postgres'), { recursive: true })
    renameSync(join(data, 'earlier/before-1'), join(data, 'postgres'))
    expect(await versionIn(await open())).toBe(before)
  },
)

test.skipIf(server)(
  'a second installation on one server, with its own user, is told which roles it needs',
  async () => {
    const { driver, dataDir } = await database()
    const session = (sql: string) => driver.withAllRights(query => query(sql))
    // the roles that the callers take on are there: another user has made them
    await driver.run(
      'create role segunda createrole; alter schema public owner to segunda; grant create on database postgres to segunda;',
    )
    // `set role` holds for the session beyond its transaction, and this relies on the embedded
    // database keeping one session: `prepareDatabase` then works as segunda.
    await session('set role segunda')
    await expect(prepareDatabase(driver, dataDir)).rejects.toThrow(/GRANT zantivo_anon, .* TO <usuario>/)
    // Back to the first user for the grant, because segunda cannot give itself roles that another
    // user has made.
    await session('reset role')
    await session('grant zantivo_anon, zantivo_account, zantivo_staff to segunda')
    await session('set role segunda')
    await prepareDatabase(driver, dataDir)
  },
)

/** A process that is at it for long after it has said so. */
const neverReady = (dataDir: string) => `(async () => {
  const { openEmbedded } = await import('${import.meta.dirname}/embedded.ts')
  const { prepareDatabase } = await import('${import.meta.dirname}/prepare.ts')
  const { readSchema } = await import('${import.meta.dirname}/schema.ts')
  const schema = readSchema()
  schema.changes.push('select pg_sleep(600)')
  await prepareDatabase(await openEmbedded('${dataDir}'), '${dataDir}', schema)
})()`
