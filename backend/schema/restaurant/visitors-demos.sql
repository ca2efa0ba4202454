-- Restaurants that visitors of the public site try out: one each, small, gone after a day.

create table private.demos (
  local_id uuid primary key references public.locales on delete cascade,
  ends_at timestamptz not null default now() + interval '1 day',
  -- when one of its pages last asked for something, to the minute
  used_at timestamptz not null default now()
);
create index on private.demos (ends_at);
comment on table private.demos is
  'Strangers work there: they are served after everybody else, and nothing leaves the service in their name.';

create function private.is_visitors_demo(restaurant uuid) returns boolean
  language sql stable set search_path = '' as $$
  select exists (select from private.demos where local_id = restaurant)
$$;

/**
 * Counts a new one from this place. Null when it may be made, else why not. When all are taken, the one makes room that nobody has
 * used for longest.
 */
create function private.refuse_demo(source text) returns text language plpgsql set search_path = '' as $$
begin
  if (select is_scarce from private.disk) then
    return 'Ahora mismo no se pueden abrir demos. Prueba mañana, por favor.';
  elsif not private.may_try('demo', source, 30, interval '1 day') then
    return 'Desde esta conexión ya se han abierto muchas demos hoy. Prueba mañana, o crea tu cuenta gratis.';
  elsif (select count(*) from private.demos where ends_at > now()) < 1000 then
    return null;
  end if;
  update private.demos set ends_at = now() where local_id = (
    select local_id from private.demos where ends_at > now() and used_at < now() - interval '10 minutes'
    order by used_at limit 1 for update skip locked);
  if found or private.may_try('demo', source || ' in a crowd', 2, interval '1 day') then return null; end if;
  return 'Ahora mismo hay demasiadas demos abiertas. Prueba dentro de un rato, o crea tu cuenta gratis.';
end $$;

/** Takes one away whose day is over, its tickets too: nobody has sold anything there. Answers whether there is more to do. */
create function private.remove_demo(restaurant uuid) returns boolean language plpgsql set search_path = '' as $$
begin
  if not exists (select from private.demos where local_id = restaurant and ends_at <= now()) then return false; end if;
  delete from private.sign_ins where local_id = restaurant;
  delete from public.pagos where id in (select id from public.pagos where local_id = restaurant limit 300);
  if found and exists (select from public.pagos where local_id = restaurant) then return true; end if;
  delete from public.comandas where id in (select id from public.comandas where local_id = restaurant limit 300);
  if found and exists (select from public.comandas where local_id = restaurant) then return true; end if;
  delete from public.facturas_clientes where local_id = restaurant;
  delete from public.tickets_fiscales where local_id = restaurant;
  delete from public.series_fiscales where local_id = restaurant;
  delete from private.files where belongs_to = restaurant;
  delete from public.locales where id = restaurant;
  return false;
end $$;

-- ---------------------------------------------------------------- who has tried it

create table public.demo_leads (
  id uuid primary key default gen_random_uuid(),
  creado_el timestamptz not null default now(),
  nombre text not null check (trim(nombre) <> ''),
  email text not null check (trim(email) <> ''),
  telefono text,
  restaurante text,
  localidad text
);
comment on table public.demo_leads is
  'What visitors say of themselves as their demo begins, for three months, as the page on privacy tells them. No page reads it.';
create index on public.demo_leads (creado_el);
alter table public.demo_leads enable row level security;

/** True while there may be more. */
create function private.tidy_leads() returns boolean language sql set search_path = '' as $$
  with old as (
    delete from public.demo_leads where id in (
      select id from public.demo_leads where creado_el < now() - interval '90 days' limit 1000)
    returning 1
  ) select count(*) = 1000 from old
$$;
