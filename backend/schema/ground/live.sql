-- What the live channels ask of the database, and the messages that its processes pass on through it.

-- ---------------------------------------------------------------- who hears a changed row

-- What is asked for each change keeps its plans, and they were perhaps made while hardly anything had changed: reading all
-- changes for the few that are asked for is never right.

/** The next changes of these tables in each heap: transactions of one restaurant, of whose first the changes up to `after` are known. */
create function private.untold_changes(heaps jsonb, tables text[], most integer)
  returns table (id text, transaction text, place text, "table" text, event text, old jsonb, new jsonb, "leftOut" text[])
  language plpgsql stable set plan_cache_mode = force_generic_plan set enable_seqscan = off as $$
#variable_conflict use_column
begin
  return query
    select c.id::text, c.transaction_id::text, c.place, c.table_name, c.kind, c.old_row, c.new_row, c.left_out
    from jsonb_to_recordset(heaps) heap (place text, transactions text[], after bigint), lateral (
      select c.*, nth from unnest(transactions) with ordinality t (id, nth)
      join private.changes c on c.transaction_id = t.id::xid8 and c.place = heap.place
      where c.table_name = any (tables) and (nth > 1 or c.id > after)
      order by nth, c.id limit most) c
    order by heap.place, nth, c.id;
end $$;

/**
 * How a caller's role reads a table: the columns it may see, `partly` the SQL that gives those of which it may see a part, and
 * the table's own reading rules as one condition.
 * `shared` tells that the rules look at nothing but the caller's posts and table: then callers who have these
 * in common see the same rows, and one of them can be asked for all. `own` tells that every rule asks for the
 * caller's restaurants or table: then nobody hears of rows of other restaurants.
 */
create function private.reading_rules(asked text, caller text)
  returns table (columns text[], partly text, condition text, shared boolean, own boolean)
  language sql stable set search_path = '' as $$
  with place (asked_for) as (
    values ('access\.(restaurants|restaurants_as|managed|owned|live_seatings|reads_since|table_id|table_restaurant|rider)\(')
  ), fed as (
    select t.oid, t.relrowsecurity from pg_catalog.pg_class t
    join pg_catalog.pg_trigger g on g.tgrelid = t.oid and g.tgname = 'tell_change'
    where t.relname = asked and t.relnamespace = 'public'::regnamespace
  ), rules as (
    select string_agg(format('(%s)', qual), ' or ') filter (where permissive = 'PERMISSIVE') as one,
      string_agg(format('(%s)', qual), ' and ') filter (where permissive = 'RESTRICTIVE') as every,
      bool_and(qual ~ place.asked_for) filter (where permissive = 'PERMISSIVE') as own
    from pg_catalog.pg_policies, place
    where schemaname = 'public' and tablename = asked and cmd in ('SELECT', 'ALL')
      and roles && array[caller, 'public']::name[]
  ), reading as (
    select fed.oid, case when fed.relrowsecurity
      then format('(%s) and (%s)', coalesce(one, 'false'), coalesce(every, 'true')) else 'true' end as condition,
      fed.relrowsecurity and coalesce(own, true) as own
    from fed, rules
  ), seen as (
    select attname, shown from reading join pg_catalog.pg_attribute on attrelid = oid and attnum > 0 and not attisdropped
    left join private.partly_shown() on table_name = asked and column_name = attname
    where has_column_privilege(caller, attrelid, attnum, 'select') order by attnum
  )
  select
    array(select attname from seen where shown is null),
    (select format('jsonb_build_object(%s)', string_agg(format('%L, %s', attname, shown), ', ')) from seen
      where shown is not null),
    condition,
    regexp_replace(condition, place.asked_for, '', 'g') !~ '(access|private|public)\.|current_',
    own
  from reading, place
$$;

/**
 * Makes the functions that put the reading rules to changed rows: one for each table and role, so that the database plans them
 * once, and not for each change. It looks at all tables and rules, and is called after them.
 */
create procedure private.make_reading_functions() language plpgsql as $$
declare command text;
begin
  for command in
    select format($function$
      create or replace function private.%1$I(changed jsonb, claims text, table_token text, out readable_old jsonb, out readable_new jsonb)
        language plpgsql as $body$
      begin
        perform set_config('role', %2$L, true), set_config('request.claims', claims, true),
          set_config('request.table_token', table_token, true);
        select jsonb_object_agg(id, partly) filter (where not is_new), jsonb_object_agg(id, partly) filter (where is_new)
        into readable_old, readable_new
        from (select c ->> 'id' as id, (c -> 'is_new')::boolean as is_new, (
            select case when %3$s then %4$s end
            from jsonb_populate_record(null::public.%5$I, c -> 'row') %5$I) as partly
          from jsonb_array_elements(changed) c offset 0) changed_rows
        where partly is not null;
        perform set_config('role', 'none', true);
      end $body$ $function$,
      relname || '_read_by_' || caller, 'zantivo_' || caller, condition, partly, relname)
    from pg_catalog.pg_trigger join pg_catalog.pg_class c on c.oid = tgrelid, unnest('{anon,account,staff}'::text[]) caller,
      private.reading_rules(relname, 'zantivo_' || caller)
    where tgname = 'tell_change'
  loop execute command; end loop;
end $$;
call private.make_reading_functions();

/**
 * Tells for each listener which of the changed rows it may read, as they were and as they are, by the ids of the changes. With
 * each row come the columns of which the listener sees a part. The rules are put to the kept rows under the listener's own
 * role, so they also hold for rows that are deleted by now.
 */
create function private.who_hears(listeners jsonb)
  returns table (listener integer, readable_old jsonb, readable_new jsonb, problem text)
  language plpgsql set plan_cache_mode = force_generic_plan set enable_seqscan = off as $$
declare
  asked jsonb;
  read jsonb;
  changed jsonb;
begin
  listener := 0;
  for asked in select * from jsonb_array_elements(listeners) loop
    readable_old := null;
    readable_new := null;
    problem := null;
    -- mostly the next listener follows the same changes
    if read is distinct from asked -> 'changes' then
      read := asked -> 'changes';
      select jsonb_agg(jsonb_build_object('id', c.id, 'is_new', v.is_new, 'row', v.row)) into changed
      from private.changes c, lateral (values (false, c.old_row), (true, c.new_row)) v (is_new, row)
      where c.id = any (array(select jsonb_array_elements_text(read)::bigint)) and v.row is not null;
    end if;
    begin
      execute format('select * from private.%I($1, $2, $3)', concat(asked ->> 'table', '_read_by_', asked ->> 'role'))
        into readable_old, readable_new using changed, asked ->> 'claims', asked ->> 'tableToken';
    exception when others then
      -- a rule that fails keeps its own listeners in the dark, not everybody; the role is as before again
      problem := sqlerrm;
    end;
    return next;
    listener := listener + 1;
  end loop;
end $$;

/**
 * What the caller is signed in for: `posts` is one short text, the same for all who read the same. Each rider has an own one. Null once the
 * sign-in has ended.
 */
create function private.posts_held() returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'posts', md5(concat(access.rider(), string_agg(distinct concat_ws(' ', p.local_id, p.roles, p.owns), ';'))),
    'restaurants', coalesce(jsonb_agg(distinct p.local_id) filter (where p.local_id is not null), '[]'),
    'house', coalesce(s.local_id, s.account_id))
  from private.sign_ins s left join private.posts() p on true
  where s.id = (access.claims() ->> 'session')::uuid
  group by s.id
$$;

-- Listeners keep the posts they joined with. When somebody loses or gets one, the sign-in concerned is asked anew;
-- no sign-in means all of them.
create function private.tell_posts() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  case tg_table_name
    when 'sign_ins' then perform pg_notify('posts', old.id::text);
    when 'employees' then
      perform pg_notify('posts', id::text) from private.sign_ins where employee_id = old.id;
    when 'locales_accesos' then
      perform pg_notify('posts', s.id::text)
      from private.sign_ins s join private.accounts a on a.id = s.account_id
      where a.email = coalesce(new.email_usuario, old.email_usuario);
    when 'comerciales', 'superadmins' then
      perform pg_notify('posts', s.id::text)
      from private.sign_ins s join private.accounts a on a.id = s.account_id where a.email in (new.email, old.email);
    when 'comercial_ventas' then
      perform pg_notify('posts', s.id::text)
      from public.comerciales c join private.accounts a on a.email = c.email join private.sign_ins s on s.account_id = a.id
      where c.id in (new.comercial_id, old.comercial_id);
    else perform pg_notify('posts', '');
  end case;
  return null;
end $$;
create trigger tell_posts after delete on private.sign_ins
  for each row execute function private.tell_posts();
create trigger tell_posts after delete or update of rol, estado on public.employees
  for each row execute function private.tell_posts();
create trigger tell_posts after update on public.locales for each row
  when ((old.eliminado_el, old.owner_email, old.auth_user_id)
    is distinct from (new.eliminado_el, new.owner_email, new.auth_user_id))
  execute function private.tell_posts();
create trigger tell_posts after insert or delete on public.locales_accesos
  for each row execute function private.tell_posts();
create trigger tell_posts after delete or update of activo, email on public.comerciales
  for each row execute function private.tell_posts();
create trigger tell_posts after delete or update of email on public.superadmins
  for each row execute function private.tell_posts();
create trigger tell_posts after insert or update or delete on public.comercial_ventas
  for each row execute function private.tell_posts();

/** As what the caller stands to a restaurant or a table: "staff", "diner" or null. */
create function access.standing(place uuid) returns text
  language sql stable security definer set search_path = '' as $$
  select case
    when place in (select access.restaurants())
      or (select local_id from public.mesas where id = place) in (select access.restaurants()) then 'staff'
    when exists (select from public.mesas where id = access.table_id() and place in (id, local_id)) then 'diner'
  end
$$;
grant execute on function access.standing to zantivo_anon, zantivo_account, zantivo_staff;

-- ---------------------------------------------------------------- messages

-- A notification holds 8000 bytes; what is longer waits here for a few minutes.
create unlogged table private.long_messages (
  id bigint generated always as identity primary key,
  at timestamptz not null default now(),
  body text not null
);

/** Sends a message to the live pages of all processes. */
create function private.send_message(body text) returns void
  language plpgsql set search_path = '' as $$
declare kept bigint;
begin
  if octet_length(body) < 7900 then
    perform pg_notify('messages', body);
  else
    insert into private.long_messages (body) values (send_message.body) returning id into kept;
    perform pg_notify('messages', kept::text);
  end if;
end $$;

/** Says something to all pages that have joined a channel, as if another page had said it. */
create function private.say(channel text, event text, payload jsonb) returns void language sql set search_path = '' as $$
  select private.send_message(
    jsonb_build_object('name', channel, 'from', '', 'event', event, 'payload', payload)::text)
$$;

-- ---------------------------------------------------------------- presence

create unlogged table private.present (
  channel text not null,
  connection uuid not null,
  person jsonb not null,
  since timestamptz not null default now(),
  -- renewed by the process that holds the connection; people of a process that died fade
  seen_at timestamptz not null default now(),
  primary key (connection, channel)
);
create index on private.present (channel);
comment on table private.present is 'Who is in a live channel now, for all processes.';
