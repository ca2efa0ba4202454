-- The guests at a table, who order from their own phones. Each phone sends the table's QR token, and is told from the others
-- at the table by its `device_id`, which nobody else learns.

create table public.comensales (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  sesion_id uuid not null references public.mesa_sesiones on delete cascade,
  nombre text not null,
  es_anfitrion boolean not null default false,
  device_id text,
  tipo_pedido text default 'grupal',
  color_asignado text check (color_asignado ~* '^#[0-9a-f]{6}$'),
  cliente_id uuid,
  listo boolean not null default false,
  ultima_conexion timestamptz,
  foreign key (cliente_id, local_id) references public.clientes (id, local_id) on delete set null (cliente_id)
);
comment on table public.comensales is 'A diner of a seating.';
create unique index one_diner_a_phone on public.comensales (sesion_id, device_id);
create index on public.comensales (cliente_id) where cliente_id is not null;
create index on public.comensales (local_id);

alter table public.comensales enable row level security;
-- whoever names a phone's `device_id` is that guest, and gets the invoice
grant select (id, local_id, sesion_id, nombre, es_anfitrion, tipo_pedido, color_asignado, cliente_id, listo, ultima_conexion)
  on public.comensales to zantivo_account, zantivo_staff;
grant select (id, sesion_id) on public.comensales to zantivo_anon;
create policy "staff see the diners" on public.comensales for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero')));
create policy "diners see their own seating" on public.comensales for select to zantivo_anon
  using (sesion_id = (select sesion_actual_id from public.mesas where id = access.table_id()));
create trigger tell_change after insert or delete on public.comensales
  for each row execute function private.tell_change();
-- that a phone is still there is no news: the others ask for it with the rest
create trigger tell_update after update of nombre, listo, cliente_id on public.comensales
  for each row execute function private.tell_change();

-- ---------------------------------------------------------------- at their table

/** A stranger's text, on one line and without signs that would turn a screen around. */
create function private.plain_line(written text, most integer) returns text
  language sql immutable set search_path = '' as $$
  select left(trim(regexp_replace(written, '[[:cntrl:][:space:]\u200b\u2028-\u202e\u2060-\u2069\ufeff]+', ' ', 'g')), most)
$$;

/** The table whose QR token the caller sends. Others get no further. */
create function private.own_table() returns public.mesas
  language plpgsql stable security definer set search_path = '' as $$
declare at_table public.mesas;
begin
  select * into at_table from public.mesas where id = access.table_id();
  if at_table.id is null then
    raise insufficient_privilege using message = 'Mesa no encontrada.';
  end if;
  return at_table;
end $$;

/** The diner who sits with this phone at the table whose token it sends; all null when nobody has joined with it. */
create function private.diner_with(device text) returns public.comensales
  language sql stable security definer set search_path = '' as $$
  select c from public.comensales c join public.mesas m on m.sesion_actual_id = c.sesion_id
  where m.id = access.table_id() and c.device_id = device
$$;

/** The same for what only a diner may do. */
create function private.must_have_joined(device text) returns public.comensales
  language plpgsql stable set search_path = '' as $$
declare diner public.comensales := private.diner_with(device);
begin
  perform private.own_table();
  if diner.id is null then
    raise 'Antes dinos tu nombre.';
  end if;
  return diner;
end $$;

/** The phone was heard of a moment ago. Nobody waits for one that was put away. */
create function private.is_awake(diner public.comensales) returns boolean language sql stable as $$
  select coalesce(diner.ultima_conexion > now() - interval '30 seconds', false)
$$;

/** With the own phone. */
create function private.has_paid_something(diner public.comensales) returns boolean language sql stable set search_path = '' as $$
  select exists (select from public.pagos where mesa_sesion_id = diner.sesion_id and estado = 'confirmado'
    and datos_cliente ->> 'comensal_id' = diner.id::text)
$$;

/** Nobody serves while every till is closed: a QR code that was photographed opens no table at night. */
create function private.must_serve_guests(restaurant uuid) returns void language plpgsql stable set search_path = '' as $$
begin
  if private.is_closed(restaurant) then
    raise 'Ahora mismo no se puede pedir desde el móvil. Pregunta al camarero.';
  end if;
end $$;

/** The page's data before anybody has joined. Null for a token that leads nowhere. */
create function public.rpc_carta_mesa() returns jsonb
  language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'mesa', jsonb_build_object('id', m.id, 'numero_mesa', m.numero_mesa),
    'local', to_jsonb(l),
    -- without a key nothing answers, but for the stand-in of a trial
    'asistente', case when l.bot_active is not false and (l.es_demo
        or exists (select from private.secrets where local_id = l.id and name = 'openrouter_api_key'))
      then coalesce((select nullif(name, '') from public.ai_config where local_id = l.id), 'TarvoBot') end,
    'club', (select jsonb_build_object('puntos_por_euro', puntos_por_euro, 'porcentaje_cashback', porcentaje_cashback,
        'puntos_meta', puntos_meta, 'permitir_acumulacion', permitir_acumulacion)
      from public.config_marketing where local_id = m.local_id))
  from public.mesas m, public.get_public_local(m.local_id) l where m.id = access.table_id()
$$;

/**
 * Registers this phone's diner under a name, and seats the first one. Idempotent: each phone has one diner. Where nobody can tell
 * whether those before have left, `p_somos_otros` says that they have. Answers the diner's id.
 */
create function public.rpc_unirse_mesa(p_nombre text, p_device_id text, p_somos_otros boolean default false) returns uuid
  language plpgsql security definer set search_path = '' as $$
declare
  at_table public.mesas := private.own_table();
  seating uuid;
  diner uuid;
  others integer;
  called text := private.plain_line(p_nombre, 40);
begin
  if coalesce(called, '') in ('', 'Cliente') or (length(p_device_id) between 8 and 100) is not true then
    raise 'Por favor, dime tu nombre para el ticket.';
  end if;
  perform private.must_serve_guests(at_table.local_id);
  seating := private.seat(at_table.id, at_table.local_id, phone => p_device_id, are_others => p_somos_otros);
  if not exists (select from public.comensales where sesion_id = seating and device_id = p_device_id) then
    perform private.must_be_a_party('mesas', p_device_id);
  end if;
  select count(*) into others from public.comensales where sesion_id = seating and device_id is distinct from p_device_id;
  if others >= 60 then
    raise 'En esta mesa ya se han unido demasiados móviles. Avisa al camarero.';
  end if;
  insert into public.comensales as known
    (local_id, sesion_id, nombre, es_anfitrion, device_id, color_asignado, ultima_conexion)
  values (at_table.local_id, seating, called, others = 0, p_device_id,
    (array['#FF5733', '#33FF57', '#3357FF', '#F333FF', '#33FFF3', '#FFD133', '#FF338A', '#33FF8A'])[1 + others % 8],
    now())
  on conflict (sesion_id, device_id) do update set nombre = excluded.nombre, ultima_conexion = now()
  returning id into diner;
  return diner;
end $$;

/**
 * The table as a phone may see it. Who has not joined finds it free where those before have left, or may have; and so does a
 * phone that has sat here with an earlier party, or has seen its bill (`seen` is that seating).
 */
create function private.table_for(at_table public.mesas, device text, seen uuid) returns public.mesas
  language plpgsql stable set search_path = '' as $$
declare free_one public.mesas;
begin
  if not exists (select from public.comensales where sesion_id = at_table.sesion_actual_id and device_id = device) and (
    private.have_left(at_table) is not false or seen <> at_table.sesion_actual_id or exists (
      select from public.mesa_sesiones s join public.comensales c on c.sesion_id = s.id and c.device_id = device
      where s.mesa_id = at_table.id and s.id <> at_table.sesion_actual_id and s.creado_el > now() - interval '1 day'))
  then
    free_one.local_id := at_table.local_id;
    free_one.estado := 'libre';
    free_one.llamada_camarero := at_table.llamada_camarero;
    return free_one;
  end if;
  return at_table;
end $$;

/**
 * The mark of all that a diner sees of the table: while it is the same, so is that. Every change of a row gives it another
 * `xmin`; of the diners only what is shown counts, since they are written whenever their phones ask.
 */
create function private.mark_of(at_table public.mesas, diner uuid) returns text
  language plpgsql stable set search_path = '' as $$
begin
  return (select md5(concat_ws(' ', diner, private.is_closed(at_table.local_id), at_table.llamada_camarero,
    (select xmin from public.mesas where id = at_table.id),
    (select xmin from public.locales where id = at_table.local_id),
    (select xmin from public.mesa_sesiones where id = at_table.sesion_actual_id),
    (select string_agg(concat_ws(' ', id, nombre, listo, color_asignado, es_anfitrion, private.is_awake(c)), ',' order by id)
      from public.comensales c where sesion_id = at_table.sesion_actual_id),
    '/', (select string_agg(xmin::text, ',' order by id) from public.carrito_compartido
      where sesion_id = at_table.sesion_actual_id),
    '/', (select string_agg(xmin::text, ',' order by id) from public.comandas
      where sesion_id = at_table.sesion_actual_id or mesa_id = at_table.id and not pagado and estado <> 'cancelada'),
    '/', (select string_agg(xmin::text, ',' order by id) from public.pagos where mesa_sesion_id = at_table.sesion_actual_id))));
end $$;

/**
 * The table as its diners see it now: its guests, the cart they share, and the bill. A phone polls it every few seconds and
 * whenever something has changed, and shows by it that its diner is still there. A phone that was left on after its visit learns
 * nothing of those who sit there next. With the mark of what it has, it gets null while that is still all.
 */
create function public.rpc_mi_mesa(p_device_id text, p_marca text default null, p_sesion_id uuid default null) returns jsonb
  language plpgsql security definer set search_path = '' as $$
declare
  at_table public.mesas := private.table_for(private.own_table(), p_device_id, p_sesion_id);
  diner public.comensales := private.diner_with(p_device_id);
  may_be_others boolean := diner.id is null and private.have_left(private.own_table()) is null;
  mark text;
begin
  -- that a phone is there need not wait for the disk
  perform set_config('synchronous_commit', 'off', true);
  update public.comensales set ultima_conexion = now()
  where id = diner.id and (ultima_conexion > now() - interval '8 seconds') is not true;
  -- before all that it stands for: what changes meanwhile is asked for again
  mark := private.mark_of(at_table, diner.id) || case when may_be_others then '?' else '' end;
  if mark = p_marca then
    return null;
  end if;
  return jsonb_build_object(
    'marca', mark,
    'ajustes', (select version from public.locales where id = at_table.local_id),
    'estado', at_table.estado,
    'cerrado', private.is_closed(at_table.local_id),
    'llamada_camarero', coalesce(at_table.llamada_camarero, false),
    'cliente_id', at_table.cliente_id,
    'beneficio', case when at_table.descuento_aplicado then at_table.valor_descuento_actual end,
    'sesion', (select jsonb_build_object('id', id, 'estado', estado, 'num_comensales_pago', num_comensales_pago)
      from public.mesa_sesiones where id = at_table.sesion_actual_id),
    'yo', diner.id,
    'quiza_otros', may_be_others,
    'comensales', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'nombre', nombre, 'listo', listo,
        'color_asignado', color_asignado, 'activo', private.is_awake(c), 'ha_pagado', private.has_paid_something(c))
        order by es_anfitrion desc, id), '[]')
      from public.comensales c where sesion_id = at_table.sesion_actual_id),
    'carrito', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'comensal_id', comensal_id, 'cantidad', cantidad,
        'item_data', item_data) order by created_at, id), '[]')
      from public.carrito_compartido where sesion_id = at_table.sesion_actual_id),
    'con_carrito', private.bill_with_cart(at_table),
    'cuenta', case when at_table.sesion_actual_id is not null then public.rpc_cuenta_mesa(at_table.id) end);
end $$;

/** Whether the diner is ready for the order to be sent. */
create function public.rpc_marcar_listo(p_device_id text, p_listo boolean) returns void
  language plpgsql security definer set search_path = '' as $$
declare diner public.comensales := private.must_have_joined(p_device_id);
begin
  update public.comensales set listo = p_listo where id = diner.id;
end $$;

/** Calls the waiter to the table, or takes the call back. */
create function public.rpc_llamar_camarero(p_llamar boolean, p_device_id text default null) returns void
  language plpgsql security definer set search_path = '' as $$
declare at_table public.mesas := private.own_table();
begin
  if at_table.estado = 'libre' then
    perform private.must_serve_guests(at_table.local_id);
  end if;
  if at_table.llamada_camarero is not distinct from p_llamar then
    return;
  elsif p_llamar and not (select waiter_call_active from public.locales where id = at_table.local_id) then
    raise 'Aquí no se llama desde el móvil. Avisa a tu camarero.';
  elsif p_llamar then
    perform private.must_be_a_party('llamadas', p_device_id);
  end if;
  update public.mesas set llamada_camarero = p_llamar where id = at_table.id;
end $$;

grant execute on function public.rpc_carta_mesa, public.rpc_unirse_mesa, public.rpc_mi_mesa, public.rpc_marcar_listo,
  public.rpc_llamar_camarero to zantivo_anon;

-- The diners' unsent cart goes with their seating.
create function private.empty_cart() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  delete from public.carrito_compartido where sesion_id = old.id;
  delete from private.cart_lines where sesion_id = old.id;
  return null;
end $$;
create trigger empty_cart after update of estado on public.mesa_sesiones for each row
  when (new.estado in ('cerrada', 'finalizada')) execute function private.empty_cart();
