/** Writes the types of the database's rows and functions to `domain/rows.ts`: `npm run types`. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openEmbedded } from '../backend/server/database/embedded.ts'
import type { Query } from '../backend/server/database/index.ts'
import { filesThere, readFiles } from '../backend/server/database/schema-files.ts'
import {
  type Catalogue,
  type Column,
  type DatabaseFunction,
  readCatalogue,
  type Table,
} from '../backend/server/rows/catalogue.ts'

/** What JSON columns hold and JSON functions answer, by types of `domain/`; what is not named here is `unknown`. */
const shapes: Record<string, string> = {
  'comandas.items': 'OrderLine[]',
  'comandas.datos_cliente': 'CustomerBag',
  'pagos.items': 'OrderLine[]',
  'facturas_clientes.items': 'OrderLine[]',
  'facturas_clientes.emisor': 'Issuer',
  get_comanda_para_factura: "Uninvoiced | Invoiced<Rows['facturas_clientes']> | null",
  'menus.reglas_oro': 'GoldenRule[]',
  'menus.franjas_horarias': 'TimeBand[]',
  'menu_items.opciones_productos': 'ProductChoice[]',
  'modificadores.opciones': 'ModifierOption[]',
  'locales.datos_fiscales': 'BusinessData',
  'locales.config_fiscal': 'FiscalSettings',
  'locales.config_servicio': 'ServiceSettings',
  'locales.config_alertas': 'AlertSettings',
  'locales.config_impresoras': 'PrinterSettings',
  'locales.config_kds': 'KitchenSettings',
  'locales.pausa_servicios': 'ServicePauses',
  'locales.horarios': 'WeekHours',
  'locales.horarios_servicios': 'Record<string, WeekHours | undefined>',
  'locales.horario_reparto': 'WeekHours',
  'locales.dias_cerrados': 'ClosedDay[]',
  'get_delivery_config.zonas': "Omit<Rows['zonas_reparto'], 'local_id' | 'activo'>[]",
  'get_public_local.config_fiscal': 'FiscalSettings',
  'get_public_local.config_servicio': 'ServiceSettings',
  'get_public_local.horarios': 'WeekHours',
  'get_public_local.horarios_servicios': 'Record<string, WeekHours | undefined>',
  'get_public_local.dias_cerrados': 'ClosedDay[]',
  'get_public_local.pausa_servicios': 'ServicePauses',
  'get_public_local.horario_reparto': 'WeekHours | null',
  'get_public_local.config_impresoras': 'PrinterSettings',
  'get_public_reservas.config_servicio': 'ServiceSettings',
  'get_public_reservas.horarios': 'WeekHours',
  'get_public_reservas.dias_cerrados': 'ClosedDay[]',
  'get_public_reservas.bloqueos': 'BlockedSlot[] | null',
  'cifras_ventas.productos': '{ nombre: string; cantidad: number }[]',
  'cifras_reparto.repartidores': '{ nombre: string; entregas: number; importe: number }[]',
  'cifras_en_vivo.pendientes': 'Sale[]',
  rpc_abrir_mesa:
    "{ sesion: Rows['mesa_sesiones']; pax: number | null; ya_abierta: boolean; mesa: Rows['mesas'] }",
  rpc_cuenta_mesa: 'TableBill',
  rpc_dividir_cuenta: 'TableBill',
  rpc_cobrar_lineas: "{ pago: Rows['pagos']; liberada: boolean }",
  rpc_cobrar_parte: "{ pago: Rows['pagos']; liberada: boolean }",
  rpc_cobrar_con_tarjeta_regalo: "{ pago: Rows['pagos']; liberada: boolean }",
  rpc_vender_tarjeta_regalo: "{ pago: Rows['pagos']; tarjeta: Rows['tarjetas_regalo'] }",
  rpc_cancelar_mesa: "Rows['comandas'] | null",
  rpc_resumen_caja: 'TillSummary',
  historial_ventas: 'SalesPage',
  ventas_de_cierre: 'SalesPage',
  buscar_ticket: 'Sale[]',
  cierres_caja: `{
      total: number
      cierres: (Rows['cierre_caja'] &
        Pick<Sale, 'zona_horaria' | 'simbolo' | 'decimales'> & { moneda: string; impuesto: string })[]
    }`,
  guardar_ajustes: 'Record<string, unknown>',
  carta_por_traducir: 'Record<string, number>',
  libros_iva: 'StoredQuarter',
  rpc_carta_mesa: `{
      mesa: { id: string; numero_mesa: string }
      local: Functions['get_public_local']['answer'][number]
      asistente: string | null
      club: ClubRules | null
    } | null`,
  rpc_mi_mesa: 'TableNow | null',
  rpc_despedida: 'Farewell | Moved | null',
  rpc_menu_del_postre: 'DessertMenu | null',
  rpc_mi_club: 'Member | null',
  rpc_entrar_club: 'Member | null',
  rpc_mi_tarjeta_club: 'Member | null',
  rpc_mis_compras: '{ total: number; compras: Purchase[] }',
  soporte_get_chat: 'SupportChat | null',
  'crm_health_scores_all.metricas': `{
        dias_sin_actividad: number | null
        comandas_7d: number
        comandas_30d: number
        pagos_30d_total: number
        simbolo: string
      }`,
  crm_get_local_timeline:
    '{ eventos: { ts: string; fuente: string; titulo: string; detalle: string | null }[] }',
  crm_get_pipeline: '{ stages: Stage[] }',
  crm_move_deal: '{ new_stage?: string; error?: string }',
  rpc_guardar_pedido: "{ comanda: Rows['comandas']; diferencia: number }",
  rpc_novedades: '{ marca: string; filas: Record<string, Record<string, number | null>> | null } | null',
}
/**
 * The paths are relative to `domain/rows.ts`, where the imports end up. A type of `domain/` that
 * `shapes` names has to be listed here too, or `importsFor` does not find it and the written file
 * uses a name that it never imports. `Rows` and `Functions` need no entry, as the written file
 * declares them itself.
 */
const madeIn: Record<string, string> = {
  OrderLine: './orders/order-line.ts',
  CustomerBag: './orders/order-line.ts',
  TableBill: './orders/table-bill.ts',
  ClubRules: './diners.ts',
  Farewell: './diners.ts',
  Moved: './diners.ts',
  DessertMenu: './diners.ts',
  TableNow: './diners.ts',
  Member: './club.ts',
  Purchase: './club.ts',
  StoredQuarter: './quarter-books/books.ts',
  SupportChat: './support-chat.ts',
  Invoiced: './invoices/issuer.ts',
  Uninvoiced: './invoices/issuer.ts',
  Issuer: './invoices/issuer.ts',
  TillSummary: './till.ts',
  Sale: './sales/history.ts',
  SalesPage: './sales/history.ts',
  Stage: './deals.ts',
  GoldenRule: './set-menus/menu.ts',
  TimeBand: './set-menus/menu.ts',
  ProductChoice: './set-menus/menu.ts',
  ModifierOption: './orders/order-line.ts',
  BusinessData: './settings.ts',
  FiscalSettings: './settings.ts',
  ServiceSettings: './settings.ts',
  AlertSettings: './settings.ts',
  ClosedDay: './closed-days.ts',
  PrinterSettings: './settings.ts',
  KitchenSettings: './settings.ts',
  ServicePauses: './service-pauses.ts',
  BlockedSlot: './service-pauses.ts',
  WeekHours: './week-hours.ts',
}

/**
 * Matched from the start and up to a word's end, so `numeric(10,2)` counts as a number and
 * `interval` does not.
 */
const numbers = /^(smallint|integer|bigint|real|double precision|numeric|oid)\b/

/**
 * The shape matters for `json` and `jsonb` only. Whatever is neither a list, a number, a boolean
 * nor JSON is taken for a string, so `uuid` and `date` both come out as `string`.
 */
function typeName(sql: string, shape = 'unknown'): string {
  // This has to come before the test for numbers, which `integer[]` would pass as well and lose
  // its brackets. Each round takes off one pair: `text[]` becomes `string[]`. The shape is not
  // handed on, so `jsonb[]` becomes `unknown[]`.
  if (sql.endsWith('[]')) return `${typeName(sql.slice(0, -2))}[]`
  if (numbers.test(sql)) return 'number'
  if (sql === 'boolean') return 'boolean'
  return sql === 'json' || sql === 'jsonb' ? shape : 'string'
}

/**
 * `unknown` takes in null already, so adding it would say nothing more.
 */
const orNull = (type: string, notNull: boolean) => (notNull || type === 'unknown' ? type : `${type} | null`)

/**
 * A column without an entry in `shapes` hands on `undefined`, for which `typeName` puts its
 * default, `unknown`. With `comandas.items` as `jsonb` the answer is `OrderLine[]` if the column
 * is not null, and otherwise `OrderLine[] | null`.
 */
function columnType(table: string, column: Column) {
  return orNull(typeName(column.type, shapes[`${table}.${column.name}`]), column.notNull)
}

/**
 * `indent` is that of the closing brace; the fields stand two spaces further in. No fields give
 * `Record<string, never>`, because `{}` as a type would accept nearly every value.
 */
const asObject = (fields: string[], indent: string) =>
  fields.length
    ? `{\n${fields.map(field => `${indent}  ${field}\n`).join('')}${indent}}`
    : 'Record<string, never>'

/**
 * Takes all columns of the catalogue, whoever may read them; the rights narrow down only the other
 * three kinds of row.
 */
function writeRow({ name, columns }: Table) {
  const fields = [...columns.values()].map(column => `${column.name}: ${columnType(name, column)}`)
  return `  ${name}: ${asObject(fields, '  ')}`
}

/** The columns that pages may give a table's new rows, change in those that are there, and read for somebody unknown. */
interface Rights {
  /**
   * These are column names in the order of the table. Each has to exist in the catalogue's table
   * of the same name, since the writers below look it up there without checking.
   */
  insert: string[]
  update: string[]
  guests: string[]
}

/**
 * A table of which guests may read nothing gives an empty list, which `flatMap` in `writeTypes`
 * drops, so `GuestRows` does not name it at all. New rows and changes keep such a table, as
 * `Record<string, never>`.
 */
function writeGuestRow({ name, columns }: Table, { guests }: Rights) {
  const fields = guests.map(each => `${each}: ${columnType(name, columns.get(each) as Column)}`)
  return fields.length ? `  ${name}: ${asObject(fields, '  ')}` : []
}

function writeNewRow({ name, columns }: Table, { insert }: Rights) {
  const fields = insert.map(each => {
    const column = columns.get(each) as Column
    // May be left out if the column has a `usual` value or may be null. Only a column that is not
    // null and has no such value is required, as in `nombre: string`.
    const optional = column.usual !== null || !column.notNull
    return `${each}${optional ? '?' : ''}: ${columnType(name, column)}`
  })
  return `  ${name}: ${asObject(fields, '  ')}`
}

/**
 * Every field is optional, since a change names just the columns it touches. Null is still refused
 * for a column that is not null.
 */
function writeChanges({ name, columns }: Table, { update }: Rights) {
  const fields = update.map(each => `${each}?: ${columnType(name, columns.get(each) as Column)}`)
  return `  ${name}: ${asObject(fields, '  ')}`
}

export async function readRights(query: Query): Promise<Map<string, Rights>> {
  // Builds a piece of SQL that lists the columns for which at least one of the roles has the
  // privilege. Without the `coalesce`, a table with no such column would give null instead of an
  // empty list. Both parameters go into the SQL as they are, so they have to be constants of this
  // code.
  const may = (
    what: string,
    roles = "'anon', 'account', 'staff'",
  ) => `coalesce(json_agg(attname order by attnum) filter (where exists (
    select from unnest(array[${roles}]) role
    where has_column_privilege('zantivo_' || role, attrelid, attnum, '${what}'))), '[]')`
  // Only ordinary tables of `public` count, without system columns and dropped ones. Generated
  // columns and identities that are `always` generated are left out too, because PostgreSQL
  // refuses values for them. The rights are cast to text so that a string arrives for `JSON.parse`
  // below.
  const tables = await query<{ name: string; rights: string }>(
    `select relname as name, json_build_object('insert', ${may('insert')}, 'update', ${may('update')},
       'guests', ${may('select', "'anon'")})::text as rights
     from pg_class c join pg_attribute on attrelid = c.oid
     where relnamespace = 'public'::regnamespace and relkind = 'r'
       and attnum > 0 and not attisdropped and attgenerated = '' and attidentity <> 'a'
     group by relname`,
  )
  return new Map(tables.map(({ name, rights }) => [name, JSON.parse(rights)]))
}

/**
 * Any argument may be null, as PostgreSQL has no way to declare one that may not. JSON arguments
 * stay `unknown`, since no shape is looked up for them.
 */
function writeFunction(fn: DatabaseFunction) {
  const args = fn.args.map(
    ({ name, type, optional }) => `${name}${optional ? '?' : ''}: ${orNull(typeName(type), false)}`,
  )
  return `  ${fn.name}: {\n    args: ${asObject(args, '    ')}\n    answer: ${answerOf(fn)}\n  }`
}

/**
 * Columns of an answer are written without null, as `orNull` is not asked here; where null can
 * come, the entry in `shapes` has to say so, as that of `get_public_local.horario_reparto` does.
 */
function answerOf({ name, returns, returnsRow, returnsSet, columns }: DatabaseFunction) {
  if (returns === 'void') return 'null'
  // A set with a single column is still a list of objects, hence the limit of 0. A function that
  // answers once with a single column gives the bare value, so there it takes two columns to make
  // an object. `rpc_cuenta_mesa` is looked up by its name alone and becomes `TableBill`.
  const one =
    columns.length > (returnsSet ? 0 : 1)
      ? asObject(
          columns.map(column => `${column.name}: ${typeName(column.type, shapes[`${name}.${column.name}`])}`),
          '    ',
        )
      : returnsRow
        ? `Rows['${returnsRow}']`
        : typeName(returns, shapes[name])
  return returnsSet ? `${one}[]` : one
}

export function writeTypes({ tables, functions }: Catalogue, rights: Map<string, Rights>): string {
  // A table that `rights` does not know counts as one where pages may do nothing.
  const each = (write: (table: Table, rights: Rights) => string | string[]) =>
    [...tables.values()]
      .flatMap(table => write(table, rights.get(table.name) ?? { insert: [], update: [], guests: [] }))
      .join('\n')
  // The body is made before the head, because `importsFor` finds out from the finished text which
  // types it needs.
  const body = `/** A row as it is read. */
export interface Rows {
${each(writeRow)}
}

/** What guests may read of a row, who are unknown to the restaurant. */
export interface GuestRows {
${each(writeGuestRow)}
}

/** A row as a page adds it, with the columns that pages may give. What the database fills in may be left out. */
export interface NewRows {
${each(writeNewRow)}
}

/** What pages may change in a row. */
export interface Changes {
${each(writeChanges)}
}

/** What each function takes and answers. */
export interface Functions {
${functions.map(writeFunction).join('\n')}
}
`
  return `/** The rows and functions of the database. Written by \`npm run types\`; change \`backend/schema\` instead. */
${importsFor(body)}\n${body}`
}

/**
 * Needs no database: the list is that of `filesThere` at the moment of the call.
 */
export const writeFileList =
  () => `/** This version's schema files; what else may lie there belongs to another one. Written by \`npm run types\`. */
export const schemaFiles = [
${filesThere()
  .map(file => `  '${file}',\n`)
  .join('')}]
`

function importsFor(body: string) {
  // Looks for whole words, so `SalesPage` in the body does not bring in `Sale`.
  const used = Object.keys(madeIn).filter(type => new RegExp(`\\b${type}\\b`).test(body))
  // One import for each module, however many types it gives. Modules and types are sorted, so the
  // order in `madeIn` does not change what is written.
  const modules = [...new Set(used.map(type => madeIn[type]))].sort()
  return modules
    .map(module => {
      const types = used.filter(type => madeIn[type] === module).sort()
      const line = `import type { ${types.join(', ')} } from '${module}'`
      // as the formatter breaks it
      return line.length > 110
        ? `import type {\n  ${types.join(',\n  ')},\n} from '${module}'\n`
        : `${line}\n`
    })
    .join('')
}

/** The schema is read from a database that lives only as long as this takes. */
async function main() {
  const folder = mkdtempSync(join(tmpdir(), 'zantivo-types-'))
  const db = await openEmbedded(folder)
  try {
    // A statement that fails ends the run here, before anything is written, and the files of the
    // last run stay as they were.
    await db.run(`${readFiles(filesThere()).statements.join(';\n')};`)
    const types = writeTypes(await db.withAllRights(readCatalogue), await db.withAllRights(readRights))
    writeFileSync(join(import.meta.dirname, '../domain/rows.ts'), types)
    writeFileSync(join(import.meta.dirname, '../backend/schema/files.ts'), writeFileList())
  } finally {
    // Closed first, as the database was opened on the folder that is removed next. Both happen
    // after a failure too.
    await db.close()
    rmSync(folder, { recursive: true, force: true })
  }
}

// Only when started as a script. Whoever imports `writeTypes`, `readRights` or `writeFileList`
// gets the functions without having the files written.
if (process.argv[1] === import.meta.filename) await main()
