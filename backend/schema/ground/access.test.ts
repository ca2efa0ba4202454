/**
 * Walks every table and function of the database as each kind of caller. The lists come from the database:
 * a new table or function is walked by itself, and nobody reaches it until it is named here.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, test } from 'vitest'
import { account, aRestaurant, nobody, staff } from '../../../tests/support/callers.ts'
import { fillEmptyTables } from '../../../tests/support/sample-rows.ts'
import { db, service, startService } from '../../../tests/support/site.ts'
import { restaurantId as bodega } from '../../demo/restaurant.ts'
import type { Caller } from '../../server/database/index.ts'

/**
 * These lists and the callers are filled in before the tests run, not while the file loads. The
 * test tables further down can therefore carry names alone, and each test looks its caller up when
 * it runs.
 */
let allTables: { name: string; restaurant: string | null }[]
let allFunctions: { name: string; parameters: { name: string; type: string }[] }[]
let freeTable: { id: string; qr_code_data: string }
const callers: Record<string, Caller> = {}

startService({ demo: true })

beforeAll(async () => {
  await db.withAllRights(async query => {
    await query(`insert into soporte_chats (id, local_id) values (gen_random_uuid(), $1::text::uuid)`, [
      bodega,
    ])
    await query(`insert into soporte_mensajes (chat_id, local_id, autor, contenido)
      select id, local_id, 'cliente', 'Ayuda' from soporte_chats`)
    // The walk needs rows. In an empty table a permitted change would affect nothing and look like
    // a harmless one, and changeable could not take its copy.
    await fillEmptyTables(query, bodega)
    await query('update pedidos_lineas set es_recurrente = true')
    // Grants access to an address that is used again below for an account without confirmation.
    // The grant is real, so what keeps that caller out has to be the missing confirmation.
    await query(
      `insert into locales_accesos (local_id, email_usuario) values ($1::text::uuid, 'encargada@bodega.test')`,
      [bodega],
    )
    // Read from the database after the rows are in place, so the walk covers what exists and not a
    // list kept by hand.
    allTables = await query(tablesOfTheDatabase)
    allFunctions = await query(functionsOfTheDatabase)
    ;[freeTable] = await query(
      `select id::text, qr_code_data from mesas where local_id = $1::text::uuid and estado = 'libre' and qr_code_data is not null limit 1`,
      [bodega],
    )
  })
  const elsewhere = await aRestaurant(db, 'duena@paca.test')
  callers.nobody = nobody
  callers['a diner at another table'] = { ...nobody, tableToken: freeTable.qr_code_data }
  callers['staff of another restaurant'] = await staff(db, elsewhere, 'Manager')
  // The account has the same address that the other restaurant was made with, which is what makes
  // it the owner there.
  callers['the owner of another restaurant'] = await account(db, 'duena@paca.test')
  callers['an unconfirmed account with a manager’s address'] = await account(db, 'encargada@bodega.test', {
    confirmed: false,
  })
  // Makes an employee with the state 'baja' together with a sign-in. The session exists, so the
  // caller fails, if at all, because of the person's state and not for want of a session.
  const [{ session }] = await db.withAllRights(query =>
    query<{ session: string }>(
      `with person as (insert into employees (local_id, nombre, rol, estado)
         values ($1::text::uuid, 'Eva', 'Manager', 'baja') returning *)
       insert into private.sign_ins (local_id, employee_id) select local_id, id from person returning id as session`,
      [bodega],
    ),
  )
  callers['a manager who has left'] = { role: 'staff', claims: { session } }
  for (const role of ['Camarero', 'Cocina', 'Cajero', 'Repartidor'])
    callers[role] = await staff(db, bodega, role)
})

/**
 * Finds for each table the column that names the restaurant: usually local_id, but id in locales
 * and restaurant_id in one other. The left join keeps tables that have no such column, with null
 * in its place.
 */
const tablesOfTheDatabase = `
  select t.table_name::text as name, min(c.column_name)::text as restaurant from information_schema.tables t
  left join information_schema.columns c on c.table_schema = 'public' and c.table_name = t.table_name
    and c.column_name = case t.table_name when 'locales' then 'id' when 'menu_loyalty_cards' then 'restaurant_id' else 'local_id' end
  where t.table_schema = 'public' group by t.table_name order by 1`

/**
 * Lists the parameters without a default, since those with one may be left out of a call: a
 * function with 5 parameters, 2 of them with defaults, gives 3. Functions that only serve triggers
 * are skipped, as they cannot be called by themselves.
 */
const functionsOfTheDatabase = `
  select p.proname::text as name, (
    select coalesce(json_agg(json_build_object('name', p.proargnames[n], 'type', format_type(p.proargtypes[n - 1], null)) order by n), '[]')
    from generate_series(1, p.pronargs - p.pronargdefaults) n) as parameters
  from pg_proc p where p.pronamespace = 'public'::regnamespace and p.prorettype <> 'trigger'::regtype order by 1`

/** What a try came to: refused by the access rules, without effect, or done. */
type Outcome = 'refused' | 'nothing' | 'done'

/** Does it as the caller, and takes it back. */
async function attempt(caller: Caller, sql: string, values: string[] = []): Promise<Outcome> {
  // Throwing is what makes the transaction roll back. The error is made anew for each attempt and
  // compared by identity, so it cannot be mistaken for one that the statement raised.
  const undo = new Error('taken back')
  let outcome: Outcome = 'nothing'
  try {
    await service.ground.db.as(caller, async query => {
      // A statement that runs but gives no rows stays at 'nothing'. For changes this means that
      // the access rules let the caller touch no row, which raises no error in Postgres.
      if ((await query(sql, values)).length) outcome = 'done'
      throw undo
    })
  } catch (error) {
    if (error === undo) return outcome
    // past the access rules: another rule stopped it
    return (error as { code?: string }).code === '42501' ? 'refused' : 'done'
  }
  return outcome
}

/**
 * For a table without a restaurant column there is no condition at all, so any row in it counts.
 */
const ofTheBodega = ({ restaurant }: { restaurant: string | null }) =>
  restaurant ? `where "${restaurant}" = '${bodega}'` : ''

async function readable(caller: Caller) {
  const found: string[] = []
  for (const table of allTables) {
    // Asks for the columns that the role may read, since select * fails as soon as one column is
    // withheld. No column at all gives null, and the table is skipped.
    const columns = await columnsFor(caller, table.name, 'select')
    if (!columns) continue
    const rows = `select ${columns} from public."${table.name}" ${ofTheBodega(table)} limit 1`
    if ((await attempt(caller, rows)) === 'done') found.push(table.name)
  }
  return found
}

/** Tables where the caller changes a row, removes one, or adds a copy of one. */
async function changeable(caller: Caller) {
  const found: string[] = []
  for (const table of allTables) {
    const whose = ofTheBodega(table)
    const name = `public."${table.name}"`
    // Each column is set to itself. The data stays the same, but Postgres still checks the rights
    // and the row rules as for a real change.
    const set = (await columnsFor(caller, table.name, 'update'))
      ?.split(', ')
      .map(column => `${column} = ${column}`)
    const added = await columnsFor(caller, table.name, 'insert')
    // Taken with all rights, because the caller may be unable to see the row but could still be
    // able to write one like it.
    const [copy] = await service.ground.db.withAllRights(query =>
      query<{ row: object }>(`select to_json(t) as row from ${name} t ${whose} limit 1`),
    )
    // A copied order could be paid or tied to an old seating, and would then be refused for that
    // reason. The replaced fields make it look like an order that a page sends.
    const row = { ...copy.row, ...(table.name === 'comandas' && newOrder()) }
    // Each change is wrapped so that it returns one row for each row it touched, which is what
    // attempt counts. Removing has no rights by column, so it is tried without asking first. A
    // copy may clash with the key of its original; that error is not about access, so attempt
    // takes it as done.
    const outcomes = [
      set &&
        (await attempt(caller, `with t as (update ${name} set ${set} ${whose} returning 1) select * from t`)),
      await attempt(caller, `with t as (delete from ${name} ${whose} returning 1) select * from t`),
      // a new restaurant belongs to whoever makes it
      added &&
        table.name !== 'locales' &&
        (await attempt(
          caller,
          `with t as (insert into ${name} (${added}) select ${added} from jsonb_populate_record(null::${name}, $1::text::jsonb) returning 1) select * from t`,
          [JSON.stringify(row)],
        )),
    ]
    if (outcomes.includes('done')) found.push(table.name)
  }
  return found
}

/** Pages send orders of tables, and each as it is at first. */
const newOrder = () => ({
  ...{ mesa_id: freeTable.id, sesion_id: null, tipo: 'Mesa', estado: 'en_cocina' },
  ...{ items: [], datos_cliente: {}, idempotency_key: null },
})

/**
 * Answers from the catalog which columns the database role of this caller holds the right for, as
 * a list ready for a statement, or null for none. System, dropped and generated columns are left
 * out; the last kind cannot be written by anyone.
 */
async function columnsFor(caller: Caller, table: string, right: string): Promise<string | null> {
  const [{ columns }] = await service.ground.db.withAllRights(query =>
    query<{ columns: string | null }>(
      `select string_agg(quote_ident(attname), ', ' order by attnum) as columns from pg_attribute
       where attrelid = ('public.' || quote_ident($1))::regclass and attnum > 0 and not attisdropped and attgenerated = ''
         and has_column_privilege($2, attrelid, attnum, $3)`,
      [table, `zantivo_${caller.role}`, right],
    ),
  )
  return columns
}

/** Calls every function about the Bodega, with things that are really there. */
async function callable(caller: Caller) {
  const found: string[] = []
  for (const { name, parameters } of allFunctions) {
    // The arguments are looked up with all rights. The caller is thus handed ids that do exist,
    // and a call that gives nothing was not merely aimed at something missing.
    const values = await Promise.all(parameters.map(parameter => argument(name, parameter)))
    // Parameters are passed by name, as in p_mesa_id => $1::text::uuid, so those with a default
    // can be left out wherever they stand.
    const given = parameters.map(({ name: to, type }, i) => `${to} => $${i + 1}::text::${type}`)
    // An answer of null or false counts as no effect, since a function may decline that way
    // without raising an error. Anything else that comes back counts as reached.
    if (
      (await attempt(
        caller,
        `select * from public.${name}(${given}) as answer where to_jsonb(answer) not in ('null', 'false')`,
        values,
      )) === 'done'
    )
      found.push(name)
  }
  return found
}

/** What a parameter of that name means in the Bodega. */
async function argument(called: string, { name, type }: { name: string; type: string }): Promise<string> {
  // The restaurant is handed over each time, so every statement given to it must mention $1, even
  // where it filters nothing, as the one for notifications does. If no row is found, reading the
  // id throws and the gap in the sample data shows.
  const one = (sql: string) =>
    service.ground.db.withAllRights(async query => (await query<{ id: string }>(sql, [bodega]))[0].id)
  const some = (table: string, also = 'true') =>
    one(`select id::text from public.${table} where local_id = $1::text::uuid and ${also} limit 1`)
  if (name === 'p_local_id') return bodega
  if (name === 'p_locales') return `{${bodega}}`
  if (name === 'p_mesa_id' || name === 'p_mesa_origen') return some('mesas', `estado = 'ocupada'`)
  if (name === 'p_sesion_id') return some('mesa_sesiones', `estado = 'activa'`)
  if (name === 'p_mesa_destino') return freeTable.id
  if (name === 'p_comandas') return `{${await some('comandas', 'mesa_id is not null and not pagado')}}`
  if (name === 'p_venta_id') return some('pagos')
  // Has to stand before the general rule for p_comanda_id: the functions about invoices get the
  // link made from a payment, not the id of an order.
  if (name === 'p_comanda_id' && called.includes('factura'))
    return one(
      `select private.invoice_link(id)::text as id from public.pagos where local_id = $1::text::uuid limit 1`,
    )
  // Also marks the order as not printed, so that a call about printing finds something to do. This
  // runs outside attempt and is not taken back with the try.
  if (name === 'p_comanda_id')
    return one(`update public.comandas set impresa = false
      where id = (select id from public.comandas where local_id = $1::text::uuid and estado = 'en_cocina' limit 1)
      returning id::text`)
  if (name === 'p_producto_id') return some('productos')
  // The support functions whose names begin with superadmin are left out here and fall through to
  // the random id further down.
  if (name === 'p_chat_id' && !called.startsWith('superadmin')) return some('soporte_chats')
  if (name === 'p_pedido_id') return some('pedidos_cocina')
  if (name === 'p_linea_id') return some('pedidos_lineas')
  if (name === 'p_receta_id') return some('recetas_componente')
  if (name === 'p_receta') return JSON.stringify({ id: randomUUID(), local_id: bodega, nombre: 'Robada' })
  // For rpc_cobrar_lineas this name means something other than recipe lines, so that call goes on
  // to the value for its type at the end.
  if (name === 'p_lineas' && called !== 'rpc_cobrar_lineas')
    return JSON.stringify([
      { id: randomUUID(), ingrediente_id: await some('ingredientes'), cantidad: 1, cantidad_receta: 1 },
    ])
  if (name === 'p_ids') return `{${await some('categorias')}}`
  if (name === 'p_tabla') return 'categorias'
  if (name === 'p_objeto') return 'config_kds'
  if (name === 'p_despues_de') return some('comandas', 'pagado')
  if (name === 'p_persona') return some('employees')
  if (name === 'p_cliente_id') return some('clientes')
  if (name === 'p_comensal_id') return some('comensales')
  if (['p_division', 'p_clave', 'p_acceso'].includes(name)) return randomUUID()
  if (name === 'p_ticket_original_id') return some('tickets_fiscales')
  if (name === 'p_apertura_id') return some('apertura_caja')
  if (name === 'p_cierre_id') return some('cierre_caja')
  if (name === 'p_id') return some('productos')
  if (name === 'p_recurrente_id') return some('gastos_recurrentes')
  if (name === 'p_pedido')
    return JSON.stringify({ local_id: bodega, tipo: 'Para Llevar', items: [{ nombre: 'Robado' }] })
  if (name === 'p_notif_id')
    return one('select id::text from public.notificaciones where $1::text is not null limit 1')
  if (name === 'p_match_id') return some('factura_linea_matches_pendientes')
  if (name === 'p_producto_id') return some('productos_catalogo')
  if (name === 'p_menu_id') return some('menus')
  if (name === 'p_menu')
    return JSON.stringify({ id: await some('menus'), local_id: bodega, nombre: 'Robado', menu_pases: [] })
  // what is not the restaurant's own is refused, whichever it is
  if (/^(superadmin|crm|comercial)_/.test(called) && type === 'uuid') return randomUUID()
  // Stops on a uuid that no rule above covers. A random id would make the call find nothing and
  // pass as harmless, so a new function with such a parameter needs a line here first.
  if (type === 'uuid') throw new Error(`${called}: say here which thing of the restaurant ${name} means`)
  // For the other types any valid value will do; 'today' and 'now' are words that Postgres itself
  // reads as dates. Types that are not listed get the text 'x'.
  return (
    {
      integer: '1',
      numeric: '1',
      boolean: 'true',
      jsonb: '{}',
      'uuid[]': '{}',
      date: 'today',
      'timestamp with time zone': 'now',
    }[type] ?? 'x'
  )
}

/**
 * What each outsider below may call. The tests for outsiders compare without sorting, so these
 * names have to stay in the order in which the database lists them.
 */
const publicCalls = [
  'crear_factura_cliente',
  'get_comanda_para_factura',
  'get_delivery_config',
  'get_public_categories',
  'get_public_local',
  'get_public_mesas_libres',
  'get_public_products',
  'get_public_reservas',
]

/** All of them are about the own table. */
const dinersCalls = [
  ...publicCalls,
  'rpc_anotar_en_carrito',
  'rpc_cantidad_en_carrito',
  'rpc_carta_mesa',
  'rpc_cashback_en_carrito',
  'rpc_dividir_entre_comensales',
  'rpc_llamar_camarero',
  'rpc_marcar_listo',
  'rpc_mi_mesa',
  'rpc_quitar_beneficio',
  'rpc_unirse_mesa',
]

// The third entry is optional and falls back to the public calls. An outsider with a longer list
// has to name all of it, the public ones included.
describe.each<[string, string[], string[]?]>([
  ['nobody', []],
  [
    'a diner at another table',
    ['categorias', 'menu_items', 'menu_pases', 'menus', 'modificadores', 'productos'],
    dinersCalls,
  ],
  ['staff of another restaurant', []],
  // whoever has an address can join the club
  ['the owner of another restaurant', [], ['claim_cliente_row', ...publicCalls]],
  ['an unconfirmed account with a manager’s address', []],
  ['a manager who has left', []],
])('%s', (who, reads, calls = publicCalls) => {
  test('sees only what is public', async () => expect(await readable(callers[who])).toEqual(reads))
  // The expectation is the same empty list for all of them, the diner included: whatever a diner
  // changes goes through functions, not through the tables.
  test('changes nothing', async () => expect(await changeable(callers[who])).toEqual([]))
  test('gets no more from functions', async () => expect(await callable(callers[who])).toEqual(calls))
})

test('a diner hears of the own table alone', async () => {
  // The query has no condition, so it is the row rules of the database that bring it down to the
  // one table whose code the diner holds.
  const seen = await service.ground.db.as(callers['a diner at another table'], query =>
    query('select id::text from mesas'),
  )
  expect(seen).toEqual([{ id: freeTable.id }])
})

test('what a page may write into a reference names only things of its own restaurant', async () => {
  // Looks for references made of a single column, to a table that has a local_id, which an account
  // or an employee may write. Such a key would accept the id of a thing in another restaurant; one
  // that pairs the id with local_id has two columns and is not listed. The result has to stay
  // empty.
  const across = await service.ground.db.withAllRights(query =>
    query(
      `select conrelid::regclass::text as table, conname::text as key from pg_constraint
       where contype = 'f' and connamespace = 'public'::regnamespace and cardinality(conkey) = 1
         and exists (select from pg_attribute where attrelid = confrelid and attname = 'local_id')
         and exists (select from unnest(array['zantivo_account', 'zantivo_staff']) caller
           where has_column_privilege(caller, conrelid, conkey[1], 'insert')
             or has_column_privilege(caller, conrelid, conkey[1], 'update'))`,
    ),
  )
  expect(across).toEqual([])
})

test('a colour is nothing but a colour, for pages put it into their styles', async () => {
  const colours = await db.withAllRights(query =>
    query<{ table: string; column: string }>(
      `select table_name::text as table, column_name::text as column from information_schema.columns
       where table_schema = 'public' and column_name like 'color%'`,
    ),
  )
  // Without this the test would pass on an empty list, for instance if the columns were given
  // other names.
  expect(colours.length).toBeGreaterThan(4)
  // The value begins with a proper colour, so a check of the beginning alone would let it through.
  // 23514 is Postgres' code for a broken check constraint, and such a check runs on rows, so each
  // of these tables needs at least one.
  for (const { table, column } of colours)
    await expect(
      db.withAllRights(query =>
        query(`update ${table} set ${column} = '#fff;background:url(//spy.example)'`),
      ),
    ).rejects.toMatchObject({ code: '23514' })
})

/** What every employee's app shows: the menu, the kitchen's stations, how the restaurant sells. */
const known = [
  'canales_reparto',
  'categorias',
  'config_marketing',
  'kds_stations',
  'locales',
  'menu_items',
].concat(['menu_pases', 'menus', 'modificadores', 'productos', 'zonas_reparto'])
/**
 * These groups are shared by several roles below. A new table of the same kind has to be added
 * here once, and is then expected for each role that spreads the group.
 */
const floor = ['mesa_sesiones', 'mesas', 'salones']
const guests = ['carrito_compartido', 'comensales']
const recipes = ['escandallos', 'ingredientes', 'proveedores'].concat([
  'receta_ingredientes',
  'recetas',
  'recetas_componente',
])
const tables = ['rpc_abrir_mesa', 'rpc_cambiar_mesa', 'rpc_crear_mesa_virtual', 'rpc_liberar_mesa']

// Each role is held to exactly these lists: something missing fails as much as something extra. A
// role added here also has to be added to the loop that signs the staff in, or there is no caller
// for it.
describe.each([
  {
    role: 'Camarero',
    reads: [...known, ...floor, ...guests, 'apertura_caja', 'comandas', 'pagos', 'tickets_fiscales'],
    changes: ['comandas', 'mesas'],
    calls: [...tables, 'rpc_cobrar_mesa', 'rpc_cuenta_mesa', 'rpc_pasar_pedido'],
  },
  {
    role: 'Cocina',
    reads: [
      ...known,
      ...floor,
      ...recipes,
      'comandas',
      'pedidos_cocina',
      'pedidos_lineas',
      'productos_catalogo',
      'tareas_cocina',
    ],
    changes: [...recipes, 'tareas_cocina'],
    calls: ['rpc_pasar_pedido', 'rpc_pasar_pedido_cocina', 'rpc_anadir_al_pedido_cocina'].concat([
      'rpc_quitar_linea_pedido_cocina',
      'compras_recurrentes',
      'rpc_guardar_ficha_receta',
      'rpc_guardar_componente',
      'rpc_aplicar_precio_sugerido',
      'rpc_escalar_receta',
      'rpc_guardar_receta',
    ]),
  },
  {
    role: 'Cajero',
    reads: [
      ...known,
      ...floor,
      ...guests,
      'comandas',
      'pagos',
      'cobros_datafono',
      'pending_table_payments',
      'tickets_fiscales',
    ].concat(
      ['apertura_caja', 'caja_sesiones', 'cierre_caja', 'retiradas_caja', 'terminales'],
      ['clientes', 'menu_loyalty_cards', 'recompensas_clientes', 'reservas', 'tarjetas_regalo'],
    ),
    changes: ['apertura_caja', 'clientes', 'comandas', 'locales', 'mesas', 'reservas'].concat([
      'retiradas_caja',
      'tarjetas_regalo',
      'terminales',
    ]),
    calls: [
      ...tables,
      'guardar_ajustes',
      'rpc_cobrar_mesa',
      'rpc_cuenta_mesa',
      'rpc_emitir_rectificativa',
      'rpc_cuenta_tras_rectificar',
    ].concat([
      'rpc_cancelar_mesa',
      'rpc_enviar_carrito',
      'rpc_cancelar_pendientes',
      'rpc_cerrar_caja',
      'rpc_resumen_caja',
      'rpc_cobrar_lineas',
      'rpc_cobrar_parte',
      'rpc_dividir_cuenta',
      'rpc_emitir_ticket_fiscal',
      'rpc_enlace_factura',
      'rpc_registrar_pago',
      'rpc_canjear_club',
      'rpc_canjear_regalo',
      'rpc_probar_descuento',
      'rpc_cobrar_con_tarjeta_regalo',
      'rpc_vender_tarjeta_regalo',
      'rpc_cancelar_pedido',
      'rpc_cobrar_pedido',
      'rpc_guardar_pedido',
      'rpc_pasar_pedido',
      'rpc_soltar_reparto',
    ]),
  },
  {
    role: 'Repartidor',
    reads: [...known, 'comandas'],
    changes: [],
    calls: ['rpc_aceptar_reparto', 'rpc_entregar_reparto', 'rpc_recoger_reparto'],
  },
])('$role', ({ role, reads, changes, calls }) => {
  // The expected names are sorted here, so the lists above may be kept in any order that reads
  // well.
  test('sees what the work needs', async () => expect(await readable(callers[role])).toEqual(reads.sort()))
  // Direct changes to tables alone. The rider's list is empty although three calls act on
  // deliveries: those changes go through the functions.
  test('changes what the work needs', async () =>
    expect(await changeable(callers[role])).toEqual(changes.sort()))
  // Two calls are common to all four roles and are added here, next to the public ones, so the
  // lists above hold what sets each role apart.
  test('calls what the work needs', async () =>
    expect(await callable(callers[role])).toEqual(
      [...publicCalls, 'mark_notification_as_read', 'rpc_novedades', ...calls].sort(),
    ))
})
