/** What pages can reach in the database: tables with their columns and keys, and functions. Read once at start. */
import type { Caller, Query } from '../database/index.ts'

export interface Column {
  name: string
  /** The type's name in SQL, as `numeric` or `text[]`. */
  type: string
  notNull: boolean
  /** The default as SQL, or null. */
  usual: string | null
  /** Worked out by the database and never written. */
  generated: boolean
}

/**
 * Views and materialized views are listed like tables. Their `key` is empty, as is that of a table
 * without a primary key.
 */
export interface Table {
  name: string
  columns: Map<string, Column>
  /**
   * Names in the order of the primary key, not of the columns: a key declared as (b, a) gives
   * `['b', 'a']`.
   */
  key: string[]
  /** The columns that each role may read. */
  readable: Record<Caller['role'], string[]>
  /** Of these columns some callers see a part: SQL on a row that says what. */
  partlyShown: Record<string, string>
}

/** A foreign key: the columns `from` of `table` hold the columns `to` of `target`. */
export interface Link {
  name: string
  table: string
  /**
   * Pairs with `to` by position: `from[0]` holds what `to[0]` of `target` holds. A key over
   * several columns keeps the order of its constraint on both sides, so neither list may be sorted
   * alone.
   */
  from: string[]
  target: string
  to: string[]
}

interface Argument {
  name: string
  type: string
  /**
   * Postgres wants arguments with defaults at the end, so counting is enough: of 3 arguments with
   * 1 default, place 3 is over 3 - 1 = 2 and optional, while places 1 and 2 are not.
   */
  optional: boolean
}

export interface DatabaseFunction {
  name: string
  args: Argument[]
  /** The columns of `returns table (…)`. */
  columns: { name: string; type: string }[]
  returns: string
  /** The table whose rows it returns. */
  returnsRow: string | null
  returnsSet: boolean
  /** It changes nothing: the database would not let it. */
  onlyReads: boolean
}

export interface Catalogue {
  tables: Map<string, Table>
  links: Link[]
  functions: DatabaseFunction[]
}

/**
 * JSON has no maps: the columns arrive as a list here, and `readCatalogue` files them by name.
 */
interface FoundTable extends Omit<Table, 'columns'> {
  columns: Column[]
}

/**
 * Builds the whole catalogue in the database as one row with one text. The `coalesce` around an
 * aggregate turns the null that comes of no rows into an empty list or object, so that readers can
 * loop over it. An identity column gets `nextval` of its sequence as its usual value. Trigger
 * functions, aggregates and procedures are left out, and a function counts as only reading when it
 * is declared stable or immutable. Forms of one name are ordered by oid, which settles the one
 * that `findFunction` meets first.
 */
const everything = `select json_build_object(
  'tables', (
    select coalesce(json_agg(json_build_object(
      'name', c.relname,
      'columns', (
        select json_agg(json_build_object(
          'name', a.attname,
          'type', format_type(a.atttypid, -1),
          'notNull', a.attnotnull,
          'usual', case when a.attidentity <> ''
            then format('nextval(%L)', pg_get_serial_sequence(c.oid::regclass::text, a.attname))
            when a.attgenerated = '' then pg_get_expr(d.adbin, d.adrelid) end,
          'generated', a.attgenerated <> '' or a.attidentity = 'a') order by a.attnum)
        from pg_attribute a left join pg_attrdef d on d.adrelid = a.attrelid and d.adnum = a.attnum
        where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped),
      'key', (
        select coalesce(json_agg(a.attname order by array_position(k.conkey, a.attnum)), '[]')
        from pg_constraint k join pg_attribute a on a.attrelid = c.oid and a.attnum = any (k.conkey)
        where k.conrelid = c.oid and k.contype = 'p'),
      'readable', (
        select json_object_agg(role, (
          select coalesce(json_agg(a.attname order by a.attnum), '[]') from pg_attribute a
          where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
            and has_column_privilege('zantivo_' || role, c.oid, a.attnum, 'select')))
        from unnest(array['anon', 'account', 'staff']) role),
      'partlyShown', (
        select coalesce(json_object_agg(column_name, shown), '{}') from private.partly_shown()
        where table_name = c.relname)) order by c.relname), '[]')
    from pg_class c
    where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'p', 'v', 'm')),
  'links', (
    select coalesce(json_agg(json_build_object(
      'name', k.conname,
      'table', c.relname,
      'from', (select json_agg(a.attname order by p.place) from unnest(k.conkey) with ordinality p (attnum, place)
        join pg_attribute a on a.attrelid = k.conrelid and a.attnum = p.attnum),
      'target', t.relname,
      'to', (select json_agg(a.attname order by p.place) from unnest(k.confkey) with ordinality p (attnum, place)
        join pg_attribute a on a.attrelid = k.confrelid and a.attnum = p.attnum)) order by k.conname), '[]')
    from pg_constraint k join pg_class c on c.oid = k.conrelid join pg_class t on t.oid = k.confrelid
    where k.contype = 'f' and c.relnamespace = 'public'::regnamespace and t.relnamespace = 'public'::regnamespace),
  'functions', (
    select coalesce(json_agg(json_build_object(
      'name', f.proname,
      'args', (
        select coalesce(json_agg(json_build_object('name', coalesce(f.proargnames[place], ''),
          'type', format_type(type, null), 'optional', place > f.pronargs - f.pronargdefaults) order by place), '[]')
        from unnest(f.proargtypes::oid[]) with ordinality arg (type, place)),
      'columns', (
        select coalesce(json_agg(json_build_object('name', f.proargnames[place],
          'type', format_type(type, null)) order by place), '[]')
        from unnest(f.proallargtypes) with ordinality arg (type, place) where f.proargmodes[place] in ('t', 'o')),
      'returns', format_type(f.prorettype, null),
      'returnsRow', (select r.relname from pg_class r where r.reltype = f.prorettype),
      'returnsSet', f.proretset,
      'onlyReads', f.provolatile <> 'v') order by f.proname, f.oid), '[]')
    from pg_proc f
    where f.pronamespace = 'public'::regnamespace and f.prokind = 'f' and f.prorettype <> 'trigger'::regtype)
)::text as found`

export async function readCatalogue(query: Query): Promise<Catalogue> {
  // `found` is text because of the cast that ends the statement: `JSON.parse` needs a string, not
  // a value that the driver has parsed.
  const [{ found }] = await query<{ found: string }>(everything)
  const { tables, links, functions } = JSON.parse(found) as Omit<Catalogue, 'tables'> & {
    tables: FoundTable[]
  }
  // Names to look up come from addresses, and a map finds nothing under `constructor`, where a
  // plain object would find what it inherits. The columns stay in the table's order, since a map
  // keeps the order of insertion.
  return {
    tables: new Map(
      tables.map(table => [
        table.name,
        { ...table, columns: new Map(table.columns.map(column => [column.name, column])) },
      ]),
    ),
    links,
    functions,
  }
}
