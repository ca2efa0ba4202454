/** Says all that a database's schema consists of, so that two of them can be compared. */
import type { Driver } from '../../backend/server/database/index.ts'

/** A line for each thing, sorted. The order of a table's columns does not matter: a later one stands last in old data. */
export async function describeSchema({ withAllRights }: Pick<Driver, 'withAllRights'>) {
  // The function in `pg_temp` exists only for the database session that made it, so `everything`
  // has to run through this same `query`.
  const lines = await withAllRights(async query => {
    // Writes a list of rights as text in a fixed order, so that the same grants given in another
    // order compare as equal. Null, or an empty list, gives null.
    await query(`create or replace function pg_temp.rights(acl aclitem[]) returns text language sql as $$
      select string_agg(entry::text, ' ' order by entry::text) from unnest(acl) entry $$`)
    const things = await query<{ line: string }>(everything)
    return [...things, ...(await rowsOfSchema(query))]
  })
  // Sorted only here, over both sources together, since neither query orders its rows.
  return lines.map(({ line }) => line).sort()
}

/**
 * Each branch gives a name and a JSON array of properties, joined as in `index some_name: [...]`.
 * Objects are named, not numbered, because oids differ between databases; `seqrelid` is dropped
 * for that reason. Missing rights mean the built-in ones in Postgres, so `acldefault` fills them
 * in, and a table never granted on equals one with the same rights written out. Column numbers are
 * left out of the lines, which makes their order irrelevant. Names cast from `regclass` lack the
 * schema when it is on the search path, so both databases need the same path. All three schemas
 * must exist, or the cast to `regnamespace[]` fails.
 */
const everything = `
with classes as (
  select oid::regclass::text as name, * from pg_class
  where relnamespace = any ('{public,private,access}'::regnamespace[])
), things (thing, said) as (
  select 'schema ' || nspname, jsonb_build_array(nspowner::regrole, pg_temp.rights(coalesce(nspacl, acldefault('n', nspowner))))
  from pg_namespace where nspname !~ '^(pg_|information_schema)'
union all
  select 'usual rights', jsonb_build_array(defaclnamespace, defaclobjtype, pg_temp.rights(defaclacl)) from pg_default_acl
union all
  select concat_ws(' ', case relkind when 'r' then 'table' when 'v' then 'view' when 'S' then 'sequence' end, name),
    jsonb_build_array(relkind, relpersistence, relrowsecurity, relforcerowsecurity, relowner::regrole, reloptions,
      pg_temp.rights(coalesce(relacl, acldefault((case relkind when 'S' then 's' else 'r' end)::"char", relowner))),
      obj_description(oid, 'pg_class'), case relkind when 'v' then pg_get_viewdef(oid) end)
  from classes where relkind not in ('i', 't')
union all
  select format('column %s.%I', name, attname), jsonb_build_array(format_type(atttypid, atttypmod), attnotnull,
    attidentity, attgenerated, attstorage, attcompression, attcollation::regcollation, pg_get_expr(adbin, adrelid),
    pg_temp.rights(attacl), col_description(attrelid, attnum))
  from pg_attribute join classes c on c.oid = attrelid left join pg_attrdef on adrelid = attrelid and adnum = attnum
  where relkind = 'r' and attnum > 0 and not attisdropped
union all
  select format('sequence %s of %s', s.objid::regclass, (select format('%s.%I', attrelid::regclass, attname)
    from pg_attribute where attrelid = s.refobjid and attnum = s.refobjsubid)), to_jsonb(pg_sequence) - 'seqrelid'
  from pg_sequence join pg_depend s on objid = seqrelid and classid = 'pg_class'::regclass and deptype in ('a', 'i')
union all
  select format('constraint %I on %s', conname, name),
    jsonb_build_array(pg_get_constraintdef(n.oid), obj_description(n.oid, 'pg_constraint'))
  from pg_constraint n join classes c on c.oid = conrelid
union all
  select 'index ' || name, jsonb_build_array(pg_get_indexdef(oid), obj_description(oid, 'pg_class'))
  from classes where relkind = 'i'
union all
  select format('policy %I on %I', policyname, tablename), to_jsonb(p) from pg_policies p
union all
  select format('trigger %I on %s', tgname, name), jsonb_build_array(pg_get_triggerdef(t.oid), tgenabled)
  from pg_trigger t join classes c on c.oid = tgrelid where not tgisinternal
union all
  select 'function ' || oid::regprocedure, jsonb_build_array(pg_get_functiondef(oid), proowner::regrole,
    pg_temp.rights(coalesce(proacl, acldefault('f', proowner))), obj_description(oid, 'pg_proc'))
  from pg_proc where pronamespace = any ('{public,private,access}'::regnamespace[])
union all
  select 'type ' || t.oid::regtype, jsonb_build_array(format_type(typbasetype, typtypmod), typnotnull, typdefault,
    array(select enumlabel::text from pg_enum where enumtypid = t.oid order by enumsortorder))
  from pg_type t where typtype in ('d', 'e') and typnamespace = any ('{public,private,access}'::regnamespace[])
)
select thing || ': ' || said::text as line from things`

/** The rows that the schema itself brings along, without what differs from one database to the other. */
async function rowsOfSchema(query: Parameters<Parameters<Driver['withAllRights']>[0]>[0]) {
  // Only ordinary tables are read. The cast to `regclass` already quotes the name and adds the
  // schema where needed, so it can stand in a query as it is.
  const tables = await query<{ name: string }>(`select oid::regclass::text as name from pg_class
    where relkind = 'r' and relnamespace = any ('{public,private,access}'::regnamespace[])`)
  // Every row becomes a line, so data entered later would show up as a difference. The keys
  // `value` and `made_on` are cut from each: `{"id": 1, "value": "x"}` is told as `{"id": 1}`.
  // Tables without these columns keep their rows whole.
  const rows = await Promise.all(
    tables.map(({ name }) =>
      query<{ line: string }>(
        `select 'row of ${name}: ' || (to_jsonb(t) - '{value,made_on}'::text[])::text as line from ${name} t`,
      ),
    ),
  )
  // One list for each table becomes a single list; an empty table adds nothing.
  return rows.flat()
}
