-- What has changed since somebody last looked: who asks again and again learns the little that is new, or that nothing is.
--
-- Whoever has read something gets a mark: the transactions whose changes were in it. One that began earlier and is stored
-- later is not among them, so nothing is passed over. All of it is plpgsql, which keeps its plans: it is asked all day.

-- Lost with the changes when the database breaks down. Since this moment all of them are kept.
create unlogged table private.changes_kept (since timestamptz not null default now());

/** For one who has now read what `reader` may see. It holds while that word is the same. */
create function private.new_mark(reader text) returns text language plpgsql stable set search_path = '' as $$
begin
  return concat_ws(' ', extract(epoch from now()), md5(reader), pg_current_snapshot());
end $$;

/** How old a mark is. Null when nobody can tell any more what has changed since, and all has to be read again. */
create function private.age_of(mark text, reader text) returns interval language plpgsql stable set search_path = '' as $$
declare given timestamptz := to_timestamp(split_part(mark, ' ', 1)::double precision);
begin
  return case when split_part(mark, ' ', 2) = md5(reader)
    -- changes are kept for three minutes from the start of their transaction
    and given > now() - interval '2 minutes'
    and given >= (select max(since) from private.changes_kept)
    -- what a new version has changed in the data is not told
    and given > (select made_on from private.schema_version)
    then now() - given end;
end $$;

/** A restaurant's changes that are not in that mark. */
create function private.changes_since(mark text, restaurant uuid) returns setof private.changes
  language plpgsql stable set search_path = '' as $$
declare seen pg_snapshot := split_part(mark, ' ', 3);
begin
  return query select * from private.changes
  where place = restaurant::text and transaction_id >= pg_snapshot_xmin(seen)
    and not pg_visible_in_snapshot(transaction_id, seen);
end $$;

/**
 * Which orders, tables and bookings have changed since the caller's lists were read, each with its version, or null when it is
 * gone: whoever has that version already need not read it. `filas` is null when the lists have to be read again, and the
 * answer when nothing has changed: then the marks go on to hold.
 */
create function public.rpc_novedades(p_local_id uuid, p_marcas text[] default '{}') returns jsonb
  language plpgsql stable security definer set search_path = '' set plan_cache_mode = force_generic_plan
  -- a plan that was made while hardly anything had changed would go on reading all changes
  set enable_seqscan = off as $$
declare
  reader text;
  told text[];
  mark text;
  age interval;
  oldest interval;
  change private.changes;
  changed jsonb := '{}';
begin
  -- of the tables that each role reads
  select string_agg(concat_ws(' ', access.claims() ->> 'session', roles, owns), ','), array['comandas']
    || case when bool_or(roles && '{Cajero,Camarero,Cocina,Manager}') then '{mesas}' else '{}' end::text[]
    || case when bool_or(roles && '{Cajero,Manager}') then '{reservas}' else '{}' end::text[]
  into reader, told from private.posts() where local_id = p_local_id;
  if reader is null then
    perform access.must_work_for(p_local_id);
  end if;
  foreach mark in array p_marcas loop
    age := private.age_of(mark, reader);
    exit when age is null;
    oldest := greatest(oldest, age);
    for change in select * from private.changes_since(mark, p_local_id)
      where table_name = any (told)
        -- riders, who read no tables, have the deliveries alone
        and ('mesas' = any (told) or 'Domicilio' in (coalesce(old_row ->> 'tipo', ''), coalesce(new_row ->> 'tipo', '')))
      order by id
    loop
      changed := changed || jsonb_build_object(change.table_name, coalesce(changed -> change.table_name, '{}')
        || jsonb_build_object(coalesce(change.new_row, change.old_row) ->> 'id', change.new_row -> 'version'));
    end loop;
  end loop;
  if age is null then
    return jsonb_build_object('marca', private.new_mark(reader), 'filas', null);
  elsif changed = '{}' and oldest < interval '1 minute' then
    return null;
  end if;
  return jsonb_build_object('marca', private.new_mark(reader), 'filas', changed);
end $$;
grant execute on function public.rpc_novedades to zantivo_account, zantivo_staff;
