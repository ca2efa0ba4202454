-- Starting a restaurant up on the service: a rep does it, an operator approves it, and then it is paid.

create table public.comercial_setups (
  id uuid primary key default gen_random_uuid(),
  comercial_id uuid not null references public.comerciales on delete cascade,
  local_id uuid not null references public.locales on delete cascade,
  estado text not null default 'pendiente' check (estado in ('pendiente', 'completado_por_comercial', 'aprobado', 'rechazado')),
  fecha_asignado timestamptz not null default now(),
  fecha_completado timestamptz,
  -- the month in which the rep is paid for it
  fecha_aprobado timestamptz,
  -- what the restaurant pays, and what of it the rep earns
  precio_cobrado numeric not null check (precio_cobrado >= 0),
  pago_comercial numeric not null check (pago_comercial >= 0),
  notas text,
  motivo_rechazo text,
  check ((estado = 'aprobado') = (fecha_aprobado is not null))
);
create index on public.comercial_setups (comercial_id);
create index on public.comercial_setups (local_id);
alter table public.comercial_setups enable row level security;

-- ---------------------------------------------------------------- the operators

/** Set-ups that wait for an answer come first. */
create function public.superadmin_get_setups() returns table (
  id uuid, comercial_id uuid, comercial_nombre text, local_id uuid, local_nombre text, estado text, fecha_asignado timestamptz,
  fecha_completado timestamptz, precio_cobrado numeric, pago_comercial numeric, notas text)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return query
    select s.id, c.id, c.nombre, l.id, l.nombre, s.estado, s.fecha_asignado, s.fecha_completado, s.precio_cobrado, s.pago_comercial,
      coalesce(s.motivo_rechazo, s.notas)
    from public.comercial_setups s
    join public.comerciales c on c.id = s.comercial_id
    join public.locales l on l.id = s.local_id
    order by s.estado <> 'completado_por_comercial', s.fecha_asignado desc;
end $$;

/** Idempotent, also when a colleague has done the same: it is still one job, as each is paid. */
create function public.superadmin_create_setup(
  p_comercial_id uuid, p_local_id uuid, p_precio_cobrado numeric, p_pago_comercial numeric, p_notas text default null
) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  if p_precio_cobrado < 0 or p_pago_comercial < 0 then raise 'El precio y el pago no pueden ser negativos.'; end if;
  if not exists (select from public.comerciales where id = p_comercial_id and activo) then
    raise 'Este comercial está de baja.';
  end if;
  perform from public.locales where id = p_local_id for no key update;
  if not exists (select from private.customers where id = p_local_id and eliminado_el is null) then
    raise no_data_found using message = 'Este restaurante ya no existe.';
  end if;
  if exists (select from public.comercial_setups where comercial_id = p_comercial_id and local_id = p_local_id and estado = 'pendiente'
      and precio_cobrado = round(p_precio_cobrado, 2) and pago_comercial = round(p_pago_comercial, 2)) then
    return;
  end if;
  insert into public.comercial_setups (comercial_id, local_id, precio_cobrado, pago_comercial, notas)
  values (p_comercial_id, p_local_id, round(p_precio_cobrado, 2), round(p_pago_comercial, 2), p_notas);
end $$;

create function public.superadmin_approve_setup(p_setup_id uuid) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  update public.comercial_setups set estado = 'aprobado', fecha_aprobado = private.turn_at_the_books()
  where id = p_setup_id and estado = 'completado_por_comercial';
  if not found then raise 'Este setup ya no espera aprobación.'; end if;
end $$;

create function public.superadmin_reject_setup(p_setup_id uuid, p_motivo text default null) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  update public.comercial_setups set estado = 'rechazado', motivo_rechazo = nullif(trim(p_motivo), '')
  where id = p_setup_id and estado = 'completado_por_comercial';
  if not found then raise 'Este setup ya no espera aprobación.'; end if;
end $$;

-- ---------------------------------------------------------------- the rep

/** Set-ups still to do come first. Of a refused one the notes say why. */
create function public.comercial_get_setups(p_comercial_id uuid) returns table (
  id uuid, estado text, fecha_asignado timestamptz, local_nombre text, notas text, pago_comercial numeric)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_be_rep(p_comercial_id);
  return query
    select s.id, s.estado, s.fecha_asignado, l.nombre, coalesce(s.motivo_rechazo, s.notas), s.pago_comercial
    from public.comercial_setups s join public.locales l on l.id = s.local_id
    where s.comercial_id = p_comercial_id order by s.estado <> 'pendiente', s.fecha_asignado desc;
end $$;

create function public.comercial_mark_setup_completed(p_setup_id uuid, p_comercial_id uuid) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_be_rep(p_comercial_id);
  update public.comercial_setups set estado = 'completado_por_comercial', fecha_completado = now()
  where id = p_setup_id and comercial_id = p_comercial_id and estado = 'pendiente';
  if not found then raise 'Este setup ya no está pendiente.'; end if;
end $$;

grant execute on function public.superadmin_get_setups, public.superadmin_create_setup, public.superadmin_approve_setup,
  public.superadmin_reject_setup, public.comercial_get_setups, public.comercial_mark_setup_completed to zantivo_account;
