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
