-- Orders that are picked up or delivered, from the kitchen to the door. Every step names the state that the person saw:
-- of two who take it at once, one moves the order and the other one finds it moved.

/**
 * When the kitchen begins with an order for later: 15 minutes before its hour at the restaurant, or as many as the order says.
 * Null when it names no hour. One without a day is of the day on which it was ordered.
 */
create function private.kitchen_time(placed public.comandas) returns timestamptz
  language plpgsql stable set search_path = '' as $$
declare
  hour text := placed.datos_cliente ->> 'hora_recogida';
  zone text := (select zona_horaria from public.locales where id = placed.local_id);
begin
  if hour not like '%T%' then
    hour := to_char(coalesce(placed.creado_el, now()) at time zone zone, 'YYYY-MM-DD"T"') || hour;
  end if;
  return hour::timestamp at time zone zone
    - make_interval(mins => coalesce(private.number_in(placed.datos_cliente, 'tiempo_preparacion_min'), 15)::integer);
exception when data_exception then
  return null;
end $$;

/** Ordered for later, and the kitchen does not have it yet: nobody can have collected it. */
create function private.is_for_later(placed public.comandas) returns boolean
  language plpgsql stable set search_path = '' as $$
begin
  return placed.tipo <> 'Mesa' and placed.estado in ('abierta', 'pendiente_pago') and coalesce(private.kitchen_time(placed) > now(), false);
end $$;

create table private.orders_for_later (
  comanda_id uuid primary key references public.comandas on delete cascade,
  local_id uuid not null,
  due_at timestamptz not null
);
create index on private.orders_for_later (due_at);
comment on table private.orders_for_later is 'Orders that go to the kitchen by themselves, and when.';

/** An order taken back from the kitchen after its time is sent by hand. */
create function private.note_order_for_later() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare due timestamptz := private.kitchen_time(new);
begin
  if new.tipo <> 'Mesa' and new.estado in ('abierta', 'pendiente_pago') and (new.en_cocina_el >= due) is not true
    and due is not null
  then
    insert into private.orders_for_later (comanda_id, local_id, due_at) values (new.id, new.local_id, due)
    on conflict (comanda_id) do update set due_at = excluded.due_at;
  else
    delete from private.orders_for_later where comanda_id = new.id;
  end if;
  return null;
end $$;
create trigger note_order_for_later after insert on public.comandas for each row
  when (new.tipo <> 'Mesa' and new.estado in ('abierta', 'pendiente_pago')) execute function private.note_order_for_later();
create trigger note_changed_order_for_later after update on public.comandas for each row
  when ((old.tipo <> 'Mesa' or new.tipo <> 'Mesa')
    and (new.tipo, new.estado, new.datos_cliente) is distinct from (old.tipo, old.estado, old.datos_cliente))
  execute function private.note_order_for_later();

create function private.reckon_by_new_clock() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  update private.orders_for_later set due_at = private.kitchen_time(o)
  from public.comandas o where o.id = comanda_id and o.local_id = new.id;
  return null;
end $$;
create trigger reckon_by_new_clock after update on public.locales for each row
  when (new.zona_horaria <> old.zona_horaria) execute function private.reckon_by_new_clock();

/** Orders whose time has come, some of each restaurant. */
create function private.due_orders() returns setof uuid language sql stable set search_path = '' as $$
  select comanda_id from (
    select comanda_id, row_number() over (partition by local_id order by due_at) as place
    from private.orders_for_later where due_at <= now()) waiting
  where place <= 100 order by place
$$;

/** Sends an order whose time has come to the kitchen. True when it was one: there may be more. */
create function private.send_due_order(order_id uuid) returns boolean language plpgsql set search_path = '' as $$
begin
  -- a till may be giving it another hour
  perform from public.comandas where id = order_id for no key update skip locked;
  if not found then
    return false;
  end if;
  update public.comandas set estado = 'en_cocina', en_cocina_el = now(), kds_archivada = false
  where id = order_id and exists (select from private.orders_for_later where comanda_id = order_id and due_at <= now());
  return found;
end $$;

create function private.where_it_is(state text) returns text language sql immutable set search_path = '' as $$
  select case state when 'abierta' then 'en espera' when 'pendiente_pago' then 'en espera' when 'en_cocina' then 'en cocina'
    when 'en_reparto' then 'en reparto' when 'pagada' then 'cerrado' when 'cancelada' then 'cancelado' else state end
$$;

/** Locks an order that is picked up or delivered. */
create function private.lock_outside_order(order_id uuid) returns public.comandas
  language plpgsql set search_path = '' as $$
declare placed public.comandas;
begin
  select * into placed from public.comandas where id = order_id for no key update;
  if placed.mesa_id is not null or placed.tipo = 'Mesa' then
    raise 'Esta comanda es de una mesa.';
  end if;
  return placed;
end $$;

create function private.is_of_platform(placed public.comandas) returns boolean
  language sql immutable set search_path = '' as $$
  select placed.datos_cliente ->> 'tipo_cobro' is not distinct from 'plataforma'
$$;

/**
 * Moves an order one step, forwards or back. To close it ("pagada") it has to be paid; what a platform collects is booked
 * then at the latest.
 */
create function public.rpc_pasar_pedido(p_comanda_id uuid, p_desde text, p_hasta text) returns public.comandas
  language plpgsql security definer set search_path = '' as $$
declare
  restaurant uuid := (select local_id from public.comandas where id = p_comanda_id);
  placed public.comandas;
begin
  perform access.must_work_for(restaurant, 'Cajero', 'Camarero', 'Cocina');
  if p_hasta = 'pagada' then
    perform access.must_work_for(restaurant, 'Cajero');
    perform private.pay_into_till(restaurant);
  end if;
  placed := private.lock_outside_order(p_comanda_id);
  if placed.estado = p_hasta then
    return placed;
  elsif placed.estado is distinct from p_desde then
    raise 'El pedido ya está %.', private.where_it_is(placed.estado);
  elsif (case p_hasta
    when 'en_cocina' then placed.estado in ('abierta', 'pendiente_pago', 'listo')
    when 'abierta' then placed.estado = 'en_cocina'
    when 'listo' then placed.estado = 'en_cocina'
    when 'en_reparto' then placed.estado = 'listo' and placed.tipo = 'Domicilio'
    when 'pagada' then placed.estado in ('listo', 'en_reparto', 'entregado')
  end) is not true then
    raise 'Un pedido no pasa de % a %.', private.where_it_is(placed.estado), private.where_it_is(p_hasta);
  end if;

  if p_hasta = 'pagada' and not placed.pagado and private.is_of_platform(placed) then
    placed := private.pay_by_platform(placed);
  elsif p_hasta = 'pagada' and (not placed.pagado or private.owed_for(placed) > 0) then
    raise 'Faltan % por cobrar.', private.owed_for(placed);
  end if;
  update public.comandas set estado = p_hasta,
    items = case when p_hasta = 'listo' then private.called_ready(items)
      when p_hasta = 'en_cocina' and estado = 'listo' then private.called_back(items) else items end,
    en_cocina_el = case when p_hasta = 'en_cocina' and estado <> 'listo' then now()
      when p_hasta = 'abierta' then coalesce(en_cocina_el, creado_el) else en_cocina_el end,
    kds_archivada = kds_archivada and p_hasta <> 'en_cocina',
    entregado_el = case when p_hasta = 'pagada' then coalesce(entregado_el, now()) else entregado_el end
  where id = placed.id returning * into placed;
  return placed;
end $$;

grant execute on function public.rpc_pasar_pedido to zantivo_account, zantivo_staff;

create table private.told_ready (comanda_id uuid primary key references public.comandas on delete cascade);
comment on table private.told_ready is 'Orders whose customer has had the mail that they are ready.';
