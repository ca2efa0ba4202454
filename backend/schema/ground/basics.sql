-- Who may call, and the small tools that every table uses.
--
-- `public` holds what pages reach. `private` holds secrets and inner functions: no caller's role may enter it.
-- `access` holds what the access rules ask. Nothing is granted by default; each table names its own grants.

create schema private;
create schema access;
revoke all on schema public from public;
revoke execute on all functions in schema public from public;
alter default privileges revoke execute on functions from public;

-- The callers' roles belong to the whole server, so a second database on it finds them there.
do $$
declare caller text;
begin
  foreach caller in array array['zantivo_anon', 'zantivo_account', 'zantivo_staff'] loop
    begin
      execute format('create role %I nologin noinherit', caller);
    exception when duplicate_object or unique_violation then null;
    end;
    begin
      execute format('grant %I to current_user', caller);
    exception when insufficient_privilege then
      -- from Postgres 16 on only the user who made a role gives it: for another one the administrator has to do it
      if not pg_has_role(caller, 'MEMBER') then raise; end if;
    end;
    execute format('grant usage on schema public, access to %I', caller);
  end loop;
end $$;

create table private.schema_version (
  -- a fingerprint of the whole schema, and one of what holds data in it
  version text not null,
  tables text not null,
  -- the last numbered change that these data have been through
  change integer not null,
  made_on timestamptz not null default now()
);
comment on table private.schema_version is 'One row: for which version of the service these data are ready.';
create table private.keys (name text primary key, value text not null);
comment on table private.keys is 'Secrets that all processes on this database share.';

/**
 * Passes an answer on to its page, unless it would fill the memory of everything on its way. An owner's quarter with
 * all its orders takes some 50 MB.
 */
create function access.fitting_answer(answer text) returns text
  language plpgsql stable set search_path = '' as $$
begin
  if octet_length(answer) > (case current_user when 'zantivo_anon' then 16 else 64 end) * 1024 * 1024 then
    raise program_limit_exceeded using message = 'La respuesta es demasiado larga. Pide menos filas o menos columnas.';
  end if;
  return answer;
end $$;
grant execute on function access.fitting_answer to zantivo_anon, zantivo_account, zantivo_staff;

-- ---------------------------------------------------------------- changes

-- Live pages hear of changes from here: the row as it was and as it is, kept for a few minutes.
create unlogged table private.changes (
  id bigint generated always as identity primary key,
  at timestamptz not null default now(),
  transaction_id xid8 not null default pg_current_xact_id(),
  -- the restaurant to which the row belongs
  place text not null,
  table_name text not null,
  kind text not null,
  old_row jsonb,
  new_row jsonb,
  -- the long columns, which both rows lack: whoever needs them reads them
  left_out text[] not null default '{}'
);
create index on private.changes (place, transaction_id, id);

/** The columns of more than 20 kB in any of these rows. */
create function private.long_columns(variadic changed jsonb[]) returns text[] language sql immutable set search_path = '' as $$
  select coalesce(array_agg(distinct key), '{}')
  from unnest(changed) row, jsonb_each(row) where pg_column_size(value) > 20000
$$;

create function private.tell_change() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  before jsonb := case when tg_op <> 'INSERT' then to_jsonb(old) end;
  after jsonb := case when tg_op <> 'DELETE' then to_jsonb(new) end;
  place text := coalesce(coalesce(after, before) ->> case tg_table_name when 'locales' then 'id' else 'local_id' end, '');
  left_out text[] := '{}';
begin
  if greatest(pg_column_size(before), pg_column_size(after)) > 20000 then
    left_out := private.long_columns(before, after);
  end if;
  insert into private.changes (place, table_name, kind, old_row, new_row, left_out)
  values (place, tg_table_name, tg_op, before - left_out, after - left_out, left_out);
  -- the same words twice in one transaction are sent once: however many rows change, listeners are woken once
  perform pg_notify('changes', pg_current_xact_id() || ' ' || place);
  return null;
end $$;

/** Gives a table its change feed. */
create procedure private.feed(table_name text) language plpgsql as $$
begin
  execute format('create trigger tell_change after insert or update or delete on public.%I
    for each row execute function private.tell_change()', table_name);
end $$;

-- ---------------------------------------------------------------- versions

-- Rows that several devices change carry a `version`: a page writes only over the version it has read.
create function private.count_version() returns trigger
  language plpgsql set search_path = '' as $$
begin
  new.version := old.version + 1;
  return new;
end $$;

/** Lets a table with a `version` column count its changes. */
create procedure private.versioned(table_name text) language plpgsql as $$
begin
  execute format('create trigger count_version before update on public.%I
    for each row execute function private.count_version()', table_name);
end $$;

-- ---------------------------------------------------------------- words

/** Small letters without accents: "Jamón" is found by "jamon". */
create function private.folded(words text) returns text language sql immutable as $$
  select lower(regexp_replace(normalize(words, NFD), '[\u0300-\u036f]', '', 'g'))
$$;
