-- How much room each owner's data take, counted here for all processes. Anybody can make an account, and the disk is everybody's.
--
-- Each row counts as it lies on the disk, in whole kilobytes. Beyond an owner's bound nothing long is stored. What keeps a
-- restaurant running is short, or paid, and always stored.

create table private.room (
  -- a restaurant, or an account that keeps files for all of its restaurants
  keeper uuid primary key,
  bytes bigint not null,
  -- of long rows that were changed on that day: until they are tidied away, their old copies take room too
  rewritten bigint not null,
  day date not null default current_date
);
comment on table private.room is 'What each restaurant and account has stored, but for what is in `private.room_lately`.';

-- Whoever stores something waits for nobody else here. A breakdown of the database loses a minute of it.
create unlogged table private.room_lately (
  keeper uuid not null,
  bytes bigint not null,
  rewritten bigint not null
);
create index on private.room_lately (keeper);

-- One row. The service keeps it true where it can see the disk.
create table private.disk (is_scarce boolean not null);
insert into private.disk (is_scarce) values (false);

-- ---------------------------------------------------------------- bounds

/**
 * Whose data count together, and how many bytes they may have. `is_new` tells a demo, and an account in its first week. What
 * operators have made for nobody yet is known too.
 */
create function private.room_of(keeper uuid)
  returns table (keepers uuid[], most bigint, is_new boolean, owner_address text)
  language sql stable set search_path = '' as $$
  select array_agg(l.id) || array[a.id, room_of.keeper],
    1000000 * case
      when bool_or(d.local_id is not null) then 10
      when a.id is not null and a.confirmed_at is null then 100
      else 1000 + 25 * coalesce(sum(extract(day from now() - l.creado_el))
        filter (where l.creado_el < now() - interval '7 days'), 0)
    end::bigint,
    coalesce(a.created_at > now() - interval '7 days', bool_or(d.local_id is not null), false),
    case when a.confirmed_at is not null then a.email end
  from (select coalesce((select auth_user_id from public.locales where id = room_of.keeper), room_of.keeper) as id) owner
  left join private.accounts a on a.id = owner.id
  left join public.locales l on l.id = room_of.keeper or l.auth_user_id = a.id
  left join private.demos d on d.local_id = l.id
  group by a.id
$$;

create function private.room_taken(keepers uuid[]) returns table (bytes bigint, rewritten bigint)
  language sql stable set search_path = '' as $$
  select coalesce(sum(counted.bytes), 0)::bigint, coalesce(sum(counted.rewritten), 0)::bigint from (
    select r.bytes, case day when current_date then r.rewritten else 0 end as rewritten
    from private.room r where keeper = any (keepers)
    union all select l.bytes, l.rewritten from private.room_lately l where keeper = any (keepers)) counted
$$;

/**
 * Stops whoever stores something long beyond the bound, or `times` as much. What is there may still be changed, though not without
 * end.
 */
create function private.must_have_room(keeper uuid, is_more boolean, times integer default 1) returns void
  language plpgsql stable set search_path = '' as $$
declare
  own record;
  taken record;
begin
  select * into own from private.room_of(keeper);
  select * into taken from private.room_taken(own.keepers);
  if taken.rewritten + (case when is_more then taken.bytes else 0 end) > own.most * times then
    raise program_limit_exceeded using detail = 'no_room', message =
      'No queda espacio para más fotos, documentos ni textos largos. Borra los que ya no uses, o escribe a soporte.';
  elsif is_more and own.is_new then
    perform private.must_have_disk();
  end if;
end $$;

/** What little is left of the disk is for those who work with the service already. */
create function private.must_have_disk() returns void language plpgsql stable set search_path = '' as $$
begin
  if (select is_scarce from private.disk) then
    raise program_limit_exceeded using detail = 'no_disk', message =
      'Ahora mismo casi no queda espacio en el servidor. Prueba de nuevo mañana, por favor.';
  end if;
end $$;

-- ---------------------------------------------------------------- counting

create function private.count_room() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  kept record;
  keeper uuid;
  before integer := 0;
  after integer := 0;
  is_paying boolean := tg_table_name = any ('{pagos,tickets_fiscales,facturas_clientes,cierre_caja,cobros_datafono,pending_table_payments}');
  -- kilobytes from which on something is long
  long constant integer := 20;
begin
  if tg_op <> 'INSERT' then before := 1 + pg_column_size(old) / 1000; end if;
  if tg_op <> 'DELETE' then after := 1 + pg_column_size(new) / 1000; end if;
  if before = after and after <= long then return null; end if;

  if tg_op = 'DELETE' then kept := old; else kept := new; end if;
  case tg_argv[0]
    when 'id' then keeper := kept.id;
    when 'belongs_to' then keeper := kept.belongs_to;
    else keeper := kept.local_id;
  end case;
  if keeper is null then return null; end if;
  insert into private.room_lately (keeper, bytes, rewritten)
  values (keeper, 1000 * (after - before), case when tg_op = 'UPDATE' and after > long then 1000 * before else 0 end);
  if tg_op <> 'DELETE' and (after > long or tg_table_name = 'files') then
    if tg_table_name = 'comandas' and tg_op = 'UPDATE' then
      is_paying := (new.pagado, jsonb_path_query_array(new.items, '$[*].pagado_el'))
        is distinct from (old.pagado, jsonb_path_query_array(old.items, '$[*].pagado_el'));
    end if;
    -- whoever has filled the rest with photos still charges the longest bill
    perform private.must_have_room(keeper, tg_op = 'INSERT' or after > before + long, case when is_paying then 2 else 1 end);
  end if;
  return null;
end $$;

-- A new table is counted too.
do $$
declare command text;
begin
  for command in
    select format('create trigger count_room after insert or update or delete on %s
      for each row execute function private.count_room(%L)', attrelid::regclass, attname)
    from pg_attribute join pg_class c on c.oid = attrelid
    where relkind = 'r' and not attisdropped and case relnamespace
      when 'public'::regnamespace then attname = case relname when 'locales' then 'id' else 'local_id' end
      else c.oid = 'private.files'::regclass and attname = 'belongs_to' end
  loop execute command; end loop;
end $$;

/** Counts what a page says to others: it lies on the disk until all have heard it. */
create function private.count_message(place uuid, length integer) returns void
  language plpgsql set search_path = '' as $$
declare restaurant uuid := coalesce((select local_id from public.mesas where id = place), place);
begin
  insert into private.room_lately (keeper, bytes, rewritten) values (restaurant, 0, length);
  if length > 20000 then
    perform private.must_have_room(restaurant, false);
  end if;
end $$;

/** Adds up what was counted lately. Answers the owners who have nearly no room left, and have not heard of it this week. */
create function private.add_up_room() returns table (address text, megabytes integer)
  language plpgsql set search_path = '' as $$
declare
  grown uuid;
  own record;
begin
  for grown in
    with lately as (delete from private.room_lately returning *),
    sums as (select keeper, sum(bytes) as bytes, sum(rewritten) as rewritten from lately group by keeper order by keeper)
    insert into private.room as r (keeper, bytes, rewritten)
    select keeper, greatest(bytes, 0), rewritten from sums
    on conflict (keeper) do update set
      bytes = greatest(r.bytes + excluded.bytes, 0),
      rewritten = excluded.rewritten + case r.day when current_date then r.rewritten else 0 end,
      day = current_date
    returning keeper
  loop
    -- what belonged to a restaurant or an account that is gone
    delete from private.room where keeper = grown and bytes = 0
      and not exists (select from public.locales where id = grown) and not exists (select from private.accounts where id = grown);
    select * into own from private.room_of(grown);
    if own.owner_address is not null and (select bytes from private.room_taken(own.keepers)) > 0.9 * own.most
      and private.may_try('room', own.owner_address, 1, '7 days') then
      return query select own.owner_address, (own.most / 1000000)::integer;
    end if;
  end loop;
end $$;

/** Keeps whether the disk is scarce. Answers the operators who have to hear of it: once a day, however often it changes. */
create function private.note_disk(scarce boolean) returns table (email text)
  language plpgsql set search_path = '' as $$
begin
  update private.disk set is_scarce = scarce where is_scarce <> scarce;
  if found and scarce and private.may_try('disk', '', 1, '1 day') then
    return query select s.email from public.superadmins s;
  end if;
end $$;
