-- Dates, amounts and quantities that no honest restaurant meets: a row that holds one could stop whoever adds it up, or counts the
-- days since then. Every table refuses them here, a new one too. Narrower bounds stand with their columns.

do $$
declare command text;
begin
  for command in
    select format('alter table %s %s', attrelid::regclass,
      string_agg(format('add constraint %I check (%I between %s)', attname || ' is possible', attname, case
        when atttypid in ('date'::regtype, 'timestamptz'::regtype) then '''2000-01-01'' and ''2100-01-01'''
        when attname ~ 'dias' then '0 and 36500'
        when attname ~ 'tiempo' then '0 and 10080'
        when attname ~ 'pax|comensales|capacidad' then '0 and 10000'
        when atttypid = 'integer'::regtype then '-1000000000 and 1000000000'
        else '-1e12 and 1e12' end), ', ' order by attname))
    from pg_attribute join pg_class c on c.oid = attrelid
    where relnamespace = 'public'::regnamespace and relkind = 'r' and attnum > 0 and not attisdropped
      and atttypid = any ('{date,timestamptz,integer,numeric,double precision}'::regtype[])
      -- bringing older data forward comes by here again: other bounds than before need a change that drops these
      and not exists (select from pg_constraint where conrelid = attrelid and conname = attname || ' is possible')
    group by attrelid
  loop execute command; end loop;
end $$;

/**
 * Anybody can make an account with a restaurant, and its orders are kept for good. The largest dining room sends a few thousand
 * in a day. In an account's first week all of its restaurants count as one.
 */
create function private.must_be_one_days_orders(restaurant uuid) returns void
  language plpgsql set search_path = '' as $$
declare
  new_owner uuid := (select a.id from public.locales l join private.accounts a on a.id = l.auth_user_id
    where l.id = restaurant and a.created_at > now() - interval '7 days');
  together uuid[] := array[restaurant];
begin
  if new_owner is not null then
    together := array(select id from public.locales where auth_user_id = new_owner);
  end if;
  if exists (select from public.comandas where local_id = any (together) and creado_el > now() - interval '1 day' offset 9999) then
    raise program_limit_exceeded using message = 'Son demasiadas comandas en un día. Si son de verdad, escribe a soporte.';
  end if;
end $$;
