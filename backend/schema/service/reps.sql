-- The sales reps of the service, and the restaurants that they brought. A rep manages these, and owns none of them.

create table public.comerciales (
  id uuid primary key default gen_random_uuid(),
  -- it stands in brackets before what a rep writes to a restaurant
  nombre text not null check (trim(nombre) <> '' and nombre !~ '[][]'),
  email text not null unique check (email = lower(trim(email)) and email <> ''),
  telefono text,
  activo boolean not null default true,
  fecha_baja timestamptz,
  -- how many sales in a year bring the prize; 0 is none
  objetivo_anual_ventas integer not null default 0 check (objetivo_anual_ventas >= 0),
  objetivo_anual_premio numeric not null default 0 check (objetivo_anual_premio >= 0),
  creado_el timestamptz not null default now(),
  check (activo = (fecha_baja is null))
);
alter table public.comerciales enable row level security;

create table public.comercial_ventas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  comercial_id uuid not null references public.comerciales on delete cascade,
  plan_vendido text not null,
  periodo text not null default 'mensual' check (periodo in ('mensual', 'anual')),
  precio_mensual numeric not null check (precio_mensual >= 0),
  -- what the rep earns once, and how much of it for the whole year
  bonus_euros numeric not null default 0,
  bonus_anual numeric not null default 0,
  -- false where the restaurant only got another rep: it is no new customer
  es_captacion boolean not null default true,
  fecha_venta timestamptz not null default now(),
  es_renovacion boolean not null default false
);
comment on table public.comercial_ventas is 'A restaurant''s first sale says who its rep is.';
create unique index one_rep on public.comercial_ventas (local_id) where not es_renovacion;
create index on public.comercial_ventas (comercial_id);
alter table public.comercial_ventas enable row level security;
grant select, delete on public.comercial_ventas to zantivo_account;
create policy "operators see and end them" on public.comercial_ventas to zantivo_account
  using ((select access.operates()));

create table private.ended_sales (
  like public.comercial_ventas,
  ended_at timestamptz not null default now()
);
comment on table private.ended_sales is 'What a rep earned with a restaurant stays earned when somebody else takes care of it.';
create index on private.ended_sales (comercial_id);
create index on private.ended_sales (local_id);

create function private.keep_ended_sale() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  insert into private.ended_sales select old.*, now();
  return null;
end $$;
create trigger keep_ended_sale after delete on public.comercial_ventas
  for each row execute function private.keep_ended_sale();

-- ---------------------------------------------------------------- who is signed in

/** The signed-in sales rep, or null. One on leave keeps the own papers, and nothing else. */
create function access.rep(on_leave_too boolean default false) returns uuid
  language sql stable security definer set search_path = '' as $$
  select id from public.comerciales where email = access.email() and (activo or on_leave_too)
$$;
grant execute on function access.rep to zantivo_anon, zantivo_account, zantivo_staff;

/** Stops whoever is not this rep. */
create function private.must_be_rep(rep uuid, on_leave_too boolean default false) returns void
  language plpgsql stable set search_path = '' as $$
begin
  if access.rep(on_leave_too) is distinct from rep or rep is null then
    raise insufficient_privilege using message = 'Solo puede hacerlo este comercial.';
  end if;
end $$;

/** The restaurants in the care of a rep. */
create function private.restaurants_of_rep(rep uuid) returns setof uuid
  language sql stable set search_path = '' as $$
  select v.local_id from public.comercial_ventas v join public.locales l on l.id = v.local_id and l.eliminado_el is null
  where v.comercial_id = rep and not v.es_renovacion
$$;

/**
 * The rep with this address. Before a sign-in a page only hears whether it is listed; who it is hears nobody else.
 */
create function public.check_comercial(p_email text) returns table (id uuid, email text, nombre text)
  language plpgsql security definer set search_path = '' as $$
declare address text := lower(trim(p_email));
begin
  if address = access.email() then
    return query select c.id, c.email, c.nombre from public.comerciales c where c.email = address;
  elsif not private.may_try('comercial', private.source(), 30, '1 hour') then
    raise program_limit_exceeded using message = 'Demasiados intentos seguidos. Espera un rato.';
  else
    return query select null::uuid, c.email, null::text from public.comerciales c where c.email = address;
  end if;
end $$;
grant execute on function public.check_comercial to zantivo_anon, zantivo_account, zantivo_staff;

/** Whether the restaurant is in the care of the signed-in sales representative. */
create function public.check_comercial_local(p_local_id uuid) returns boolean
  language sql stable security definer set search_path = '' as $$
  select p_local_id in (select private.restaurants_of_rep(access.rep()))
$$;
grant execute on function public.check_comercial_local to zantivo_anon, zantivo_account, zantivo_staff;
