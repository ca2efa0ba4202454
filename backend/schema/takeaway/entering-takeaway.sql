-- Entering an order that is picked up or delivered, and changing it later, also when it is paid or on its way.

create table private.saved_orders (
  local_id uuid not null references public.locales on delete cascade,
  key text not null,
  comanda_id uuid not null references public.comandas on delete cascade,
  difference numeric not null,
  primary key (local_id, key)
);
comment on table private.saved_orders is
  'What was answered to whoever entered or changed an order: sent again, it is no second one.';
create index on private.saved_orders (comanda_id);

/** The keys of an order's data that are written by whoever enters it. */
create function private.entered_keys() returns text[] language sql immutable as $$
  select '{nombre,telefono,email,codigo_pedido,client_id,metodo_pago,hora_recogida,club_member_id,canal_reparto,
    canal_nombre,tipo_cobro,comision_pct,comision_importe,neto_restaurante,notas_pedido,descuento_pct,propina,direccion,
    zona_reparto,coste_envio,notas_reparto,direccion_lat,direccion_lng,direccion_formato,direccion_km,metodo_pago_cliente,
    cambio_de,cambio}'::text[]
$$;

create function private.as_entered(bag jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select private.only_keys(coalesce(bag, '{}'), variadic private.entered_keys())
$$;

/** The rest is added by later steps: the payment, the rider, what the order has spent of a member's balances. */
create function private.added_later(bag jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select bag - private.entered_keys()
$$;

/**
 * The channel through which an order came. What was agreed with one that has been deleted since still holds for its orders:
 * `stored` is the order as it was.
 */
create function private.channel_of(placed public.comandas, stored public.comandas) returns public.canales_reparto
  language plpgsql stable set search_path = '' as $$
declare
  named constant text := placed.datos_cliente ->> 'canal_reparto';
  agreed constant jsonb := stored.datos_cliente;
  channel public.canales_reparto;
begin
  select * into channel from public.canales_reparto where local_id = placed.local_id and id::text = named;
  if channel.id is null and agreed ->> 'canal_reparto' = named and named <> 'web' then
    channel.nombre := agreed ->> 'canal_nombre';
    channel.tipo_cobro := agreed ->> 'tipo_cobro';
    channel.comision_pct := private.number_in(agreed, 'comision_pct');
  elsif channel.id is null and named <> 'web' then
    raise 'Ese canal de reparto ya no existe. Elige otro.';
  end if;
  return channel;
end $$;

/** The order's data with its channel's fee and the change that the rider takes along, as it costs now. */
create function private.with_amounts(placed public.comandas, stored public.comandas) returns jsonb
  language plpgsql stable set search_path = '' as $$
declare
  restaurant public.locales;
  channel constant public.canales_reparto := private.channel_of(placed, stored);
  bag jsonb := placed.datos_cliente || jsonb_build_object('tipo_cobro', coalesce(channel.tipo_cobro, 'directo'));
  products numeric;
  fee numeric;
begin
  select * into restaurant from public.locales where id = placed.local_id;
  if channel.comision_pct is not null then
    -- neither discount nor tip nor delivery change what the platform keeps
    products := private.total_of(placed.items, private.decimals(restaurant.config_fiscal));
    fee := private.money(restaurant, products * channel.comision_pct / 100);
    bag := bag || jsonb_build_object('canal_nombre', channel.nombre, 'comision_pct', channel.comision_pct,
      'comision_importe', fee, 'neto_restaurante', products - fee);
  end if;
  if private.extra(placed, 'cambio_de') > 0 then
    bag := bag || jsonb_build_object('cambio', greatest(0, private.extra(placed, 'cambio_de') - placed.total));
  end if;
  return bag;
end $$;

/** Where an order stands once it is stored as `placed`: food is where its dishes are. `stored` is what it was, if anything. */
create function private.state_when_saved(placed public.comandas, stored public.comandas, is_for_later boolean)
  returns text language plpgsql stable set search_path = '' as $$
begin
  return case
    -- another address calls no rider back
    when placed.tipo = 'Domicilio' and stored.estado in ('en_reparto', 'entregado')
      and private.last_added(placed.items) = private.last_added(stored.items) then stored.estado
    when not exists (select from jsonb_array_elements(placed.items) line where not private.is_done(line)) then 'listo'
    when is_for_later and (private.kitchen_time(placed) <= now()) is not true
      -- what the kitchen was given before its time stays there, unless it is for another hour now
      and (stored.estado in ('abierta', 'pendiente_pago')
        or placed.datos_cliente -> 'hora_recogida' is distinct from stored.datos_cliente -> 'hora_recogida') is not false
      then 'pendiente_pago'
    else 'en_cocina' end;
end $$;

/** The customer's data as a page sends them, with what later steps have added. */
create function private.customer_as_wanted(entered jsonb, stored public.comandas) returns jsonb
  language plpgsql stable set search_path = '' as $$
declare is_web constant boolean := coalesce(stored.datos_cliente ->> 'canal_reparto' = 'web', false);
begin
  if entered ->> 'canal_reparto' = 'web' and not is_web then
    raise insufficient_privilege using message = 'Los pedidos online solo llegan por la página web del restaurante.';
  end if;
  return private.as_entered(entered)
    || coalesce(private.added_later(stored.datos_cliente), '{}') - '{por_cobrar,sin_cobrar_al_cerrar,devuelto}'::text[]
    -- an order from the web page stays one, and what was paid was paid in one way
    || case when is_web then '{"canal_reparto": "web"}' else '{}'::jsonb end
    || case when stored.pagado then private.only_keys(stored.datos_cliente, 'metodo_pago') else '{}' end;
end $$;

/** The order as a page wants it. `stored` is the one that is changed; a new one has but its restaurant. */
create function private.as_wanted(wanted jsonb, stored public.comandas) returns public.comandas
  language plpgsql stable set search_path = '' as $$
declare placed public.comandas := stored;
begin
  perform private.check_lines(wanted -> 'items');
  placed.items := private.lines_as_wanted(wanted -> 'items', stored);
  placed.tipo := wanted ->> 'tipo';
  if not exists (select from private.ordered_in(placed.items)) then
    raise 'El pedido no tiene productos.';
  elsif exists (select from private.beyond(placed.items, coalesce(stored.items, '[]')) where private.unit_price(line) < 0) then
    raise 'Un descuento se escribe en su casilla, no entre los productos.';
  elsif placed.tipo not in ('Para Llevar', 'Domicilio') or placed.tipo is null then
    raise 'Un pedido es para llevar o a domicilio.';
  end if;
  placed.datos_cliente := private.customer_as_wanted(wanted -> 'datos_cliente', stored);
  placed.items := private.with_menu_prices(placed.items, '{}');
  if stored.datos_cliente ->> 'canal_reparto' = 'web' and stored.datos_cliente ?| '{puntos_consumidos,cashback_consumido}' then
    placed := private.with_benefits_left(placed, stored);
  end if;
  placed.total := private.total_of_order(placed);
  placed.datos_cliente := private.with_amounts(placed, stored);
  placed.urgente := coalesce((wanted ->> 'urgente')::boolean, stored.urgente, false);
  placed.notas_pedido := coalesce(wanted ->> 'notas_pedido', placed.datos_cliente ->> 'notas_pedido');
  if private.notes_of_order(placed) <> private.notes_of_order(stored) then
    placed.items := private.with_other_notes(placed.items);
  end if;
  placed.nombre_cliente := placed.datos_cliente ->> 'nombre';
  if not coalesce(stored.pagado, false) then
    placed.cliente_id := (select id from public.clientes where local_id = placed.local_id
      and id::text = coalesce(wanted ->> 'cliente_id', placed.datos_cliente ->> 'club_member_id'));
  end if;
  placed.estado := private.state_when_saved(placed, stored, wanted ->> 'estado' = 'pendiente_pago');
  if placed.estado = 'en_cocina' and stored.estado in ('abierta', 'pendiente_pago') then
    placed.en_cocina_el := now();
  end if;
  if private.is_with_rider(stored) and placed.estado = 'entregado' then
    -- what is too much by now is the customer's
    placed.datos_cliente := placed.datos_cliente || jsonb_build_object('cobrado_en_puerta',
      greatest(private.owed_for(stored), private.extra(stored, 'cobrado_en_puerta')));
  end if;
  if placed.tipo = 'Para Llevar' then
    placed.datos_cliente := placed.datos_cliente
      - '{repartidor_nombre,repartidor_id,hora_aceptacion,estado_reparto}'::text[];
  end if;
  return placed;
end $$;

/** Stores what has become of an order, and of its payment. */
create function private.store_change(placed public.comandas, stored public.comandas) returns public.comandas
  language plpgsql set search_path = '' as $$
begin
  if stored.pagado then
    placed := private.with_payment_mended(placed, stored);
  end if;
  update public.comandas set tipo = placed.tipo, estado = placed.estado, items = placed.items, total = placed.total,
    datos_cliente = placed.datos_cliente, cliente_id = placed.cliente_id, urgente = placed.urgente,
    notas_pedido = placed.notas_pedido, nombre_cliente = placed.nombre_cliente, entregado_el = placed.entregado_el,
    en_cocina_el = placed.en_cocina_el, kds_archivada = false, pagado = placed.pagado, pagado_el = placed.pagado_el,
    metodo_pago = placed.metodo_pago, numero_ticket = placed.numero_ticket
  where id = placed.id returning * into placed;
  if placed.datos_cliente ->> 'canal_reparto' = 'web' then
    perform private.return_unspent(placed);
  end if;
  return placed;
end $$;

/** Locks the order that somebody changes, as long as it stands as that person has seen it (`visto`). */
create function private.order_to_change(wanted jsonb) returns public.comandas language plpgsql set search_path = '' as $$
declare stored constant public.comandas := private.lock_outside_order((wanted ->> 'id')::uuid);
begin
  if stored.id is null then
    raise 'Ese pedido ya no existe.';
  elsif stored.estado in ('pagada', 'cancelada') then
    raise 'El pedido ya está %.', private.where_it_is(stored.estado);
  elsif wanted ? 'visto' and private.are_other_lines(stored.items, wanted -> 'visto') then
    raise 'Otra persona ha cambiado este pedido mientras tanto. Ábrelo otra vez.';
  end if;
  return stored;
end $$;

/**
 * Stores an order with the columns that a page gives it, or changes the one whose `id` it names. `estado` "pendiente_pago"
 * means for later: it waits until shortly before its `hora_recogida`. `visto` are the lines that the person began to change:
 * when a colleague has changed them since, nothing is stored. `p_clave` is the idempotency key of one send.
 *
 * What a platform collects is paid with it. Answers the order, and what is to be done about money when it was paid: a positive
 * `diferencia` is still to be collected (`rpc_cobrar_pedido`), a negative one has been booked as given back (`devuelto`).
 */
create function public.rpc_guardar_pedido(p_pedido jsonb, p_clave text) returns jsonb
  language plpgsql security definer set search_path = '' as $$
declare
  stored public.comandas;
  placed public.comandas;
  saved private.saved_orders;
begin
  select * into stored from public.comandas where id = (p_pedido ->> 'id')::uuid;
  stored.local_id := coalesce(stored.local_id, (p_pedido ->> 'local_id')::uuid);
  perform access.must_work_for(stored.local_id, 'Cajero');
  perform pg_advisory_xact_lock(hashtextextended(stored.local_id || ':pedido:' || p_clave, 0));
  select * into saved from private.saved_orders where local_id = stored.local_id and key = p_clave;
  if found then
    return jsonb_build_object('diferencia', saved.difference,
      'comanda', (select to_jsonb(o) from public.comandas o where id = saved.comanda_id));
  end if;

  if p_pedido ->> 'id' is null then
    placed := private.as_wanted(p_pedido, stored);
    insert into public.comandas (local_id, tipo, estado, items, datos_cliente, cliente_id, urgente, notas_pedido,
      nombre_cliente, idempotency_key)
    values (placed.local_id, placed.tipo, placed.estado, placed.items, placed.datos_cliente, placed.cliente_id,
      placed.urgente, placed.notas_pedido, placed.nombre_cliente, p_clave)
    returning * into placed;
  else
    perform private.pay_into_till(stored.local_id);
    stored := private.order_to_change(p_pedido);
    placed := private.store_change(private.as_wanted(p_pedido, stored), stored);
  end if;
  if private.is_of_platform(placed) and (not placed.pagado or private.owed_for(placed) > 0) then
    placed := private.pay_by_platform(placed);
  end if;
  insert into private.saved_orders (local_id, key, comanda_id, difference)
  values (placed.local_id, p_clave, placed.id, private.difference_of(placed)) returning * into saved;
  return jsonb_build_object('comanda', to_jsonb(placed), 'diferencia', saved.difference);
end $$;

grant execute on function public.rpc_guardar_pedido to zantivo_account, zantivo_staff;
