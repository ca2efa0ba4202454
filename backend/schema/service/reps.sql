-- The sales reps of the service. A rep manages the restaurants that are in the own care, and owns none of them.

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

create table private.past_leaves (
  comercial_id uuid not null references public.comerciales on delete cascade,
  desde timestamptz not null,
  hasta timestamptz not null default now()
);
comment on table private.past_leaves is 'Nothing monthly is earned during a leave, also when its month is settled later.';
create index on private.past_leaves (comercial_id);

create table private.past_targets (
  comercial_id uuid not null references public.comerciales on delete cascade,
  objetivo_anual_ventas integer not null,
  objetivo_anual_premio numeric not null,
  hasta timestamptz not null
);
comment on table private.past_targets is 'Which target was set until then: that of a new year takes no prize from the last one.';
create index on private.past_targets (comercial_id);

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

/** Whether the caller is at work in a restaurant as its sales rep alone. */
create function private.is_only_rep_of(restaurant uuid) returns boolean
  language sql stable set search_path = '' as $$
  select restaurant in (select private.restaurants_of_rep(access.rep())) and restaurant not in (select access.owned())
    and not exists (select from public.locales_accesos
      where local_id = restaurant and (email_usuario = access.email() or cuenta_id = access.account()))
$$;

/**
 * A rep gives no manager a PIN, nor makes one of somebody who has one: with it the rep would still get in when somebody else takes
 * care of the restaurant.
 */
create function private.keep_managers_from_rep() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if (new.pin is not null or tg_op = 'UPDATE' and old.rol !~ 'Manager') and private.is_only_rep_of(new.local_id) then
    raise insufficient_privilege using message = 'El PIN de un encargado lo pone el propio restaurante.';
  end if;
  return new;
end $$;
-- before the PIN is put away
create trigger keep_managers_from_rep before insert or update of rol, pin on public.employees
  for each row when (new.rol ~ 'Manager') execute function private.keep_managers_from_rep();

/**
 * The rep with this address. Before a sign-in a page only hears whether it is listed; who it is hears nobody else.
 */
create function public.check_comercial(p_email text) returns table (id uuid, email text, nombre text, nivel text, activo boolean)
  language plpgsql security definer set search_path = '' as $$
declare address text := lower(trim(p_email));
begin
  if address = access.email() then
    return query select c.id, c.email, c.nombre, s.nivel, c.activo
      from public.comerciales c cross join lateral private.standing(c.id, private.month_of(now())) s where c.email = address;
  elsif not private.may_try('comercial', private.source(), 30, '1 hour') then
    raise program_limit_exceeded using message = 'Demasiados intentos seguidos. Espera un rato.';
  else
    return query select null::uuid, c.email, null::text, null::text, null::boolean from public.comerciales c where c.email = address;
  end if;
end $$;
grant execute on function public.check_comercial to zantivo_anon, zantivo_account, zantivo_staff;

/** Whether the restaurant is in the care of the signed-in sales representative. */
create function public.check_comercial_local(p_local_id uuid) returns boolean
  language sql stable security definer set search_path = '' as $$
  select p_local_id in (select private.restaurants_of_rep(access.rep()))
$$;
grant execute on function public.check_comercial_local to zantivo_anon, zantivo_account, zantivo_staff;

-- ---------------------------------------------------------------- taken on, and on leave

create function public.superadmin_create_comercial(p_email text, p_nombre text, p_telefono text default null) returns void
  language plpgsql security definer set search_path = '' as $$
declare address text := lower(trim(p_email));
begin
  perform private.must_operate();
  if address !~ '^[^@\s]+@[^@\s]+\.[^@\s]+$' or length(address) > 254 then raise 'Revisa el email: no parece una dirección.'; end if;
  perform private.must_be_rep_name(p_nombre);
  insert into public.comerciales (email, nombre, telefono) values (address, trim(p_nombre), nullif(trim(p_telefono), ''))
  on conflict (email) do nothing;
  if not found then raise unique_violation using message = 'Ya hay un comercial con este email.'; end if;
end $$;

create function private.must_be_rep_name(name text) returns void language plpgsql immutable set search_path = '' as $$
begin
  if coalesce(trim(name), '') = '' or name ~ '[][]' or length(name) > 120 then
    raise 'Revisa el nombre: hace falta uno, de hasta 120 letras y sin corchetes.';
  end if;
end $$;

/** From now on the rep reaches no restaurant, and earns nothing monthly. */
create function public.superadmin_dar_baja_comercial(p_comercial_id uuid) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  update public.comerciales set activo = false, fecha_baja = coalesce(fecha_baja, now()) where id = p_comercial_id;
  if not found then raise no_data_found using message = 'Este comercial ya no existe.'; end if;
end $$;

create function public.superadmin_update_comercial(p_id uuid, p_nombre text, p_telefono text, p_activo boolean) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  perform private.must_be_rep_name(p_nombre);
  insert into private.past_leaves (comercial_id, desde)
  select id, fecha_baja from public.comerciales where id = p_id and fecha_baja is not null and p_activo for update;
  update public.comerciales set nombre = trim(p_nombre), telefono = nullif(trim(p_telefono), ''), activo = p_activo,
    fecha_baja = case when not p_activo then coalesce(fecha_baja, now()) end
  where id = p_id;
  if not found then raise no_data_found using message = 'Este comercial ya no existe.'; end if;
end $$;

create function public.superadmin_set_objetivo_anual(p_comercial_id uuid, p_ventas integer, p_premio numeric) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  if p_ventas < 0 or p_premio < 0 then raise 'El objetivo y el premio no pueden ser negativos.'; end if;
  insert into private.past_targets
  select id, objetivo_anual_ventas, objetivo_anual_premio, private.turn_at_the_books() from public.comerciales
  where id = p_comercial_id;
  update public.comerciales set objetivo_anual_ventas = p_ventas, objetivo_anual_premio = round(p_premio, 2)
  where id = p_comercial_id;
  if not found then raise no_data_found using message = 'Este comercial ya no existe.'; end if;
end $$;

grant execute on function public.superadmin_create_comercial, public.superadmin_dar_baja_comercial,
  public.superadmin_update_comercial, public.superadmin_set_objetivo_anual to zantivo_account;
