-- Uploaded files. They are kept in the database, so that every process has them and one backup holds everything.

create table private.buckets (
  name text primary key,
  most_bytes integer not null,
  media_types text[] not null,
  is_private boolean not null default false
);
comment on table private.buckets is 'Whoever has a file''s address may read it. No bucket can be listed: addresses hold codes that are worth money.';
comment on column private.buckets.is_private is 'Only managers of the restaurant to which a file belongs read it.';

create table private.bucket_paths (
  bucket text not null references private.buckets,
  path text not null,
  roles text[] not null,
  primary key (bucket, path)
);
comment on table private.bucket_paths is
  'Who puts files where: people with one of the roles, or managers, in the restaurant that the path names as <local>,
   or in any if it names none. All other paths are closed.';

insert into private.buckets (name, most_bytes, media_types)
select name, megabytes * 1024 * 1024,
  '{image/jpeg,image/png,image/webp,image/gif,image/avif,image/heic,image/svg+xml}'
from (values ('assets', 1), ('productos', 10), ('regalos', 5), ('empleados', 1)) as bucket (name, megabytes);
insert into private.bucket_paths (bucket, path, roles) values
  -- photos of products, and of dishes in set menus
  ('productos', '<local>/%', '{}'),
  ('productos', 'menu-items/%', '{}'),
  -- of recipes, which the kitchen writes
  ('productos', '<local>/recetas/%', '{Cocina}'),
  -- restaurants' logos, and pictures of gift cards
  ('regalos', 'logos/logo_<local>_%', '{}'),
  ('regalos', 'regalo_%.jpg', '{Cajero}'),
  -- pictures in mails to customers
  ('regalos', 'campanas/campana_<local>_%', '{}'),
  ('empleados', '<local>/%', '{}');

create table private.files (
  bucket text not null references private.buckets,
  path text not null
    check (length(path) <= 300 and path !~ '(^|/)\.{0,2}(/|$)' and path !~ '[[:cntrl:]\\]'),
  media_type text not null,
  content bytea not null,
  hash text not null generated always as (encode(sha256(content), 'hex')) stored,
  -- the restaurant in the path, or the account or restaurant that uploaded it; nobody else replaces it
  belongs_to uuid not null,
  changed_at timestamptz not null default now(),
  primary key (bucket, path)
);
-- pictures are compressed already
alter table private.files alter column content set storage external;

/** To whom a file at this place would belong if the caller put it there; null if the caller may not. */
create function private.keeper_of_file(bucket text, path text) returns uuid
  language sql stable set search_path = '' as $$
  select case when place.path like '%<local>%' then post.local_id else coalesce(access.account(), post.local_id) end
  from private.bucket_paths place
  join private.posts() post on post.roles && (place.roles || 'Manager'::text)
    and keeper_of_file.path like replace(place.path, '<local>', post.local_id::text)
  where place.bucket = keeper_of_file.bucket
  limit 1
$$;

/** Stops what a bucket does not take. */
create function private.check_file(bucket text, media_type text, size integer) returns void
  language plpgsql stable set search_path = '' as $$
declare
  rules private.buckets;
begin
  select * into rules from private.buckets where name = bucket;
  if media_type <> all (rules.media_types) then
    raise check_violation using message = 'Este tipo de archivo no se admite.';
  elsif size not between 1 and rules.most_bytes then
    raise check_violation using
      message = format('El archivo está vacío o supera los %s MB.', rules.most_bytes / 1024 / 1024);
  end if;
end $$;

/**
 * To whom such a file will belong; stops when the caller may not put it there. Asked before its content is sent, and
 * again when it is stored.
 */
create function access.place_for_file(bucket text, path text, media_type text, size integer) returns uuid
  language plpgsql stable security definer set search_path = '' as $$
declare
  keeper uuid := private.keeper_of_file(bucket, path);
begin
  if keeper is null then
    raise insufficient_privilege using message = 'No tienes permiso para guardar este archivo.';
  end if;
  perform private.check_file(bucket, media_type, size);
  return keeper;
end $$;

/** Takes an uploaded file in, its content as base64. */
create function access.store_file(bucket text, path text, media_type text, content text, overwrite boolean)
  returns void language plpgsql security definer set search_path = '' as $$
declare
  bytes bytea := decode(content, 'base64');
  keeper uuid := access.place_for_file(bucket, path, media_type, length(bytes));
begin
  insert into private.files as kept (bucket, path, media_type, content, belongs_to)
  values (bucket, path, media_type, bytes, keeper)
  on conflict on constraint files_pkey do update
    set media_type = excluded.media_type, content = excluded.content, changed_at = now()
    where overwrite and kept.belongs_to = excluded.belongs_to;
  if not found then
    raise unique_violation using message = 'Ya existe un archivo con ese nombre.';
  end if;
end $$;

/** Removes files and answers how many; one that is gone already is no error, one of somebody else is. */
create function access.remove_files(bucket text, paths text[]) returns integer
  language plpgsql security definer set search_path = '' as $$
#variable_conflict use_variable
declare removed integer;
begin
  if exists (select from private.files f where f.bucket = bucket and f.path = any (paths)
      and f.belongs_to is distinct from private.keeper_of_file(f.bucket, f.path)) then
    raise insufficient_privilege using message = 'No tienes permiso para borrar este archivo.';
  end if;
  delete from private.files f where f.bucket = bucket and f.path = any (paths);
  get diagnostics removed = row_count;
  return removed;
end $$;

/** A file of a private bucket; its content is left out when the reader has it already. */
create function access.read_private_file(bucket text, path text, known text)
  returns table (media_type text, hash text, content text)
  language sql stable security definer set search_path = '' as $$
  select f.media_type, f.hash, case when f.hash <> known then encode(f.content, 'base64') end
  from private.files f join private.buckets b on b.name = f.bucket and b.is_private
  where f.bucket = read_private_file.bucket and f.path = read_private_file.path
    and f.belongs_to in (select access.managed())
$$;

grant execute on function access.place_for_file, access.store_file, access.remove_files, access.read_private_file
  to zantivo_account, zantivo_staff;

/**
 * For tables whose rows show pictures: removes one that none of them shows any more. The trigger names the column and the
 * bucket. A row may name any address, so only what the restaurant or its people have uploaded goes.
 */
create function private.remove_old_picture() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  shown text := to_jsonb(old) ->> tg_argv[0];
  restaurant uuid := coalesce(to_jsonb(old) ->> 'local_id', to_jsonb(old) ->> 'id');
  file private.files;
  is_shown boolean;
begin
  if shown is not distinct from to_jsonb(new) ->> tg_argv[0] then return null; end if;
  select bucket, path into file.bucket, file.path from private.files
  where bucket = tg_argv[1] and path = split_part(shown, '/files/' || tg_argv[1] || '/', 2)
    and belongs_to in (restaurant, access.account(), (select auth_user_id from public.locales where id = restaurant));
  if found then
    execute format('select exists (select from %s where %I = $1)', tg_relid::regclass, tg_argv[0])
      into is_shown using shown;
    if not is_shown then
      delete from private.files where (bucket, path) = (file.bucket, file.path);
    end if;
  end if;
  return null;
end $$;
