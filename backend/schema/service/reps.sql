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

-- ---------------------------------------------------------------- what they have sold

/** From how many paying restaurants on a rep has a level, and which part of their monthly price comes with it. */
create function private.rep_levels() returns table (nivel text, desde integer, porcentaje integer)
  language sql immutable set search_path = '' as $$
  values ('Bronce', 1, 10), ('Plata', 11, 15), ('Oro', 21, 20), ('Master', 100, 25)
$$;

create function private.level_of(paying bigint) returns table (nivel text, porcentaje integer)
  language sql immutable set search_path = '' as $$
  select nivel, porcentaje from private.rep_levels() where desde <= greatest(paying, 1) order by desde desc limit 1
$$;

/**
 * The restaurants in the care of each rep. Those that pay count for the level, and each month brings a part of the price in the
 * list, or of the negotiated one; who has paid for a year brings nothing monthly.
 */
create view private.rep_clients as
  select v.*, l.nombre, l.plan_suscripcion, l.subscription_status,
    paying.yes as is_paying,
    case when paying.yes and v.periodo = 'mensual' then coalesce(nullif(p.precio_mensual, 0), v.precio_mensual) else 0 end as monthly
  from public.comercial_ventas v
  join public.locales l on l.id = v.local_id and l.eliminado_el is null
  left join public.planes p on p.nombre = l.plan_suscripcion
  cross join lateral (select p.tipo is distinct from 'gratis' and coalesce(l.subscription_status, 'active') = 'active' as yes) paying
  where not v.es_renovacion;

/** Every sale that has brought a new restaurant, also where another rep takes care of it by now. */
create view private.sales_made as
  select comercial_id, local_id, fecha_venta, bonus_euros, bonus_anual from public.comercial_ventas where es_captacion and not es_renovacion
  union all
  select comercial_id, local_id, fecha_venta, bonus_euros, bonus_anual from private.ended_sales where es_captacion and not es_renovacion;

/** "2027-01": the month to which a moment belongs where the service keeps its books. */
create function private.month_of(moment timestamptz) returns text language sql stable set search_path = '' as $$
  select to_char(moment at time zone 'Europe/Madrid', 'YYYY-MM')
$$;

create function public.superadmin_get_comerciales() returns table (
  id uuid, nombre text, email text, telefono text, nivel text, activo boolean, fecha_baja timestamptz,
  objetivo_anual_ventas integer, objetivo_anual_premio numeric, total_ventas integer, clientes_activos integer)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return query
    select c.id, c.nombre, c.email, c.telefono, level.nivel, c.activo, c.fecha_baja, c.objetivo_anual_ventas,
      c.objetivo_anual_premio,
      (select count(*)::integer from private.sales_made s where s.comercial_id = c.id
        and left(private.month_of(s.fecha_venta), 4) = left(private.month_of(now()), 4)),
      clients.cared_for
    from public.comerciales c
    cross join lateral (
      select count(*)::integer as cared_for, count(*) filter (where is_paying) as paying
      from private.rep_clients where comercial_id = c.id) clients
    cross join lateral private.level_of(clients.paying) level
    order by c.nombre;
end $$;

/**
 * Records the sale of a restaurant, which is in the care of this rep from then on and has the plan that was sold. The bonus is
 * earned once for a restaurant, whoever takes care of it later; a rep chosen by mistake may be changed for a day.
 */
create function public.superadmin_assign_venta(
  p_local_id uuid, p_comercial_id uuid, p_plan text, p_periodo text, p_business_price numeric default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  plan public.planes;
  price numeric;
  before public.comercial_ventas;
begin
  perform private.must_operate();
  select * into plan from public.planes where nombre = p_plan;
  if plan.nombre is null or plan.tipo = 'gratis' then raise 'Este plan no se vende.'; end if;
  price := case plan.tipo when 'negociado' then p_business_price else plan.precio_mensual end;
  if price is null or price <= 0 then raise 'Indica el precio mensual acordado.'; end if;
  if not exists (select from public.comerciales where id = p_comercial_id and activo) then
    raise 'Este comercial está de baja.';
  end if;
  -- two operators at the same restaurant come one after the other
  perform from private.customers where id = p_local_id and eliminado_el is null;
  if not found then raise no_data_found using message = 'Este restaurante ya no existe.'; end if;
  update public.locales set plan_suscripcion = plan.nombre where id = p_local_id;

  select * into before from public.comercial_ventas where local_id = p_local_id and not es_renovacion;
  if before.comercial_id = p_comercial_id or before.fecha_venta > now() - interval '1 day' then
    update public.comercial_ventas set comercial_id = p_comercial_id, plan_vendido = plan.nombre, periodo = p_periodo,
      precio_mensual = price
    where id = before.id;
    -- the month of the sale may be paid already
    update public.comercial_ventas set bonus_anual = case periodo when 'anual' then plan.bonus_anual else 0 end,
      bonus_euros = plan.bonus_euros + case periodo when 'anual' then plan.bonus_anual else 0 end
    where id = before.id and es_captacion and private.month_of(fecha_venta) = private.month_of(now());
    return;
  end if;
  delete from public.comercial_ventas where id = before.id;
  insert into public.comercial_ventas (local_id, comercial_id, plan_vendido, periodo, precio_mensual, es_captacion,
    bonus_anual, bonus_euros)
  select p_local_id, p_comercial_id, plan.nombre, p_periodo, price, is_new,
    case when is_new and p_periodo = 'anual' then plan.bonus_anual else 0 end,
    case when is_new then plan.bonus_euros + case p_periodo when 'anual' then plan.bonus_anual else 0 end else 0 end
  from (select not exists (select from private.sales_made where local_id = p_local_id) as is_new) sale;
end $$;

/** Nobody takes care of the restaurant any more. */
create function public.superadmin_unassign_venta(p_local_id uuid) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  delete from public.comercial_ventas where local_id = p_local_id and not es_renovacion;
end $$;

grant execute on function public.superadmin_get_comerciales, public.superadmin_assign_venta, public.superadmin_unassign_venta
  to zantivo_account;
