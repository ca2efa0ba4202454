-- What is stored is counted by whose it is, all that is there already too; of long rows, changes tell the short columns alone.
create table private.room (
  keeper uuid primary key,
  bytes bigint not null,
  rewritten bigint not null,
  day date not null default current_date
);
-- By the columns: so long ones are not read for it.
do $$
declare counted record;
begin
  for counted in
    select c.oid::regclass as rows, max(attname) filter (where attname = keeper) as keeper,
      string_agg(format('coalesce(pg_column_size(%I), 0)', attname), ' + ') as size
    from pg_attribute join pg_class c on c.oid = attrelid,
      lateral (select case c.oid when 'public.locales'::regclass then 'id' when 'private.files'::regclass then 'belongs_to'
        else 'local_id' end) k (keeper)
    where relkind = 'r' and attnum > 0 and not attisdropped
      and (relnamespace = 'public'::regnamespace or c.oid = 'private.files'::regclass)
    group by c.oid having bool_or(attname = keeper)
  loop
    execute format('insert into private.room as r (keeper, bytes, rewritten)
      select %1$I, sum(1000 * (1 + (24 + %2$s) / 1000)), 0 from %3$s where %1$I is not null group by %1$I
      on conflict (keeper) do update set bytes = r.bytes + excluded.bytes', counted.keeper, counted.size, counted.rows);
  end loop;
end $$;
create unlogged table private.room_lately (
  keeper uuid not null,
  bytes bigint not null,
  rewritten bigint not null
);
create index on private.room_lately (keeper);
create table private.disk (is_scarce boolean not null);
insert into private.disk (is_scarce) values (false);
alter table private.changes add left_out text[] not null default '{}';

-- Visitors' demos know when they were last used.
alter table private.demos add used_at timestamptz not null default now();
