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

/** What of an order's data is written by whoever enters it. */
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

/** What the customer has ordered with a line, whatever the kitchen has done about it. */
create function private.as_ordered(line jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_array(line ->> 'nombre', coalesce(private.as_number(line -> 'cantidad'), 1), private.unit_price(line),
    coalesce(nullif(line ->> 'notas', ''), line ->> 'nota', ''))
$$;

create function private.ordered_in(lines jsonb) returns table (place bigint, line jsonb, ordered jsonb, nth bigint)
  language sql immutable set search_path = '' as $$
  select place, line, private.as_ordered(line), row_number() over (partition by private.as_ordered(line) order by place)
  from jsonb_array_elements(lines) with ordinality all_lines (line, place) where not private.is_cancelled(line)
$$;

/** Whether the customer gets something else by now. */
create function private.are_other_lines(lines jsonb, earlier jsonb) returns boolean
  language sql immutable set search_path = '' as $$
  select exists (
    select from private.ordered_in(lines) a full join private.ordered_in(earlier) b using (ordered, nth)
    where a.place is null or b.place is null)
$$;

/** The new lines of a changed order. What stays keeps the steps that the kitchen has made; who is paid is no page's to say. */
create function private.with_progress(lines jsonb, earlier jsonb) returns jsonb
  language plpgsql immutable set search_path = '' as $$
begin
  return (select coalesce(jsonb_agg(now.line - '{club_meta,canje,pagado_el}'::text[]
      || private.only_keys(coalesce(before.line, '{}'), 'id', 'creado_el', 'estado_item', '_paso') order by now.place), '[]')
    from private.ordered_in(lines) now left join private.ordered_in(earlier) before using (ordered, nth));
end $$;

/**
 * What an order's data say of its channel and of the change that the rider takes along, as it costs now. What was agreed with
 * a channel that has been deleted since still holds for its orders: `stored` is the order as it was.
 */
create function private.with_amounts(placed public.comandas, stored public.comandas) returns jsonb
  language plpgsql stable set search_path = '' as $$
declare
  restaurant public.locales;
  channel public.canales_reparto;
  bag jsonb := placed.datos_cliente;
  agreed jsonb;
  products numeric;
  fee numeric;
begin
  select * into restaurant from public.locales where id = placed.local_id;
  select * into channel from public.canales_reparto where local_id = placed.local_id and id::text = bag ->> 'canal_reparto';
  if not found and bag ->> 'canal_reparto' is not null then
    agreed := case when stored.datos_cliente ->> 'canal_reparto' = bag ->> 'canal_reparto' then stored.datos_cliente else bag end;
    channel.nombre := agreed ->> 'canal_nombre';
    channel.tipo_cobro := agreed ->> 'tipo_cobro';
    channel.comision_pct := private.number_in(agreed, 'comision_pct');
  end if;
  if channel.comision_pct is not null then
    -- neither discount nor tip nor delivery change what the platform keeps
    products := private.total_of(placed.items, private.decimals(restaurant.config_fiscal));
    fee := private.money(restaurant, products * channel.comision_pct / 100);
    bag := bag || jsonb_build_object('canal_nombre', channel.nombre, 'tipo_cobro', channel.tipo_cobro,
      'comision_pct', channel.comision_pct, 'comision_importe', fee, 'neto_restaurante', products - fee);
  end if;
  if private.extra(placed, 'cambio_de') > 0 then
    bag := bag || jsonb_build_object('cambio', greatest(0, private.extra(placed, 'cambio_de') - placed.total));
  end if;
  return bag;
end $$;

/** Where an order stands once it is stored as `placed`. `stored` is what it was, if anything. */
create function private.state_when_saved(placed public.comandas, stored public.comandas, is_for_later boolean)
  returns text language plpgsql stable set search_path = '' as $$
begin
  return case
    -- another address sends nothing back to the stove
    when stored.estado in ('listo', 'en_reparto', 'entregado') and not exists (
      select from private.ordered_in(placed.items) a left join private.ordered_in(stored.items) b using (ordered, nth)
      where b.place is null) then case placed.tipo when 'Domicilio' then stored.estado else 'listo' end
    when is_for_later and (private.kitchen_time(placed) <= now()) is not true
      -- what the kitchen was given before its time stays there, unless it is for another hour now
      and (stored.estado in ('abierta', 'pendiente_pago')
        or placed.datos_cliente -> 'hora_recogida' is distinct from stored.datos_cliente -> 'hora_recogida') is not false
      then 'pendiente_pago'
    else 'en_cocina' end;
end $$;

/**
 * Stores an order with the columns that a page gives it, or changes the one whose `id` it names. `estado` "pendiente_pago"
 * means for later: it waits until shortly before its `hora_recogida`. `visto` are the lines that the person began to change:
 * when a colleague has changed them since, nothing is stored. `p_clave` is made by the page for one send.
 *
 * Answers the order, and what is to be done about money when it was paid: a positive `diferencia` is still to be collected
 * (`rpc_cobrar_pedido`), a negative one has been booked as given back and goes to the customer.
 */
create function public.rpc_guardar_pedido(p_pedido jsonb, p_clave text) returns jsonb
  language plpgsql security definer set search_path = '' as $$
declare
  stored public.comandas;
  placed public.comandas;
  saved private.saved_orders;
  payment public.pagos;
  difference numeric := 0;
  began timestamptz;
begin
  select * into stored from public.comandas where id = (p_pedido ->> 'id')::uuid;
  placed.local_id := coalesce(stored.local_id, (p_pedido ->> 'local_id')::uuid);
  perform access.must_work_for(placed.local_id, 'Cajero');
  perform pg_advisory_xact_lock(hashtextextended(placed.local_id || ':pedido:' || p_clave, 0));
  select * into saved from private.saved_orders where local_id = placed.local_id and key = p_clave;
  if found then
    return jsonb_build_object('diferencia', saved.difference,
      'comanda', (select to_jsonb(o) from public.comandas o where id = saved.comanda_id));
  elsif p_pedido ->> 'id' is not null then
    perform private.pay_into_till(placed.local_id);
    stored := private.lock_outside_order((p_pedido ->> 'id')::uuid);
    if stored.id is null then
      raise 'Ese pedido ya no existe.';
    elsif stored.estado in ('pagada', 'cancelada') then
      raise 'El pedido ya está %.', private.where_it_is(stored.estado);
    elsif p_pedido ? 'visto' and private.are_other_lines(stored.items, p_pedido -> 'visto') then
      raise 'Otra persona ha cambiado este pedido mientras tanto. Ábrelo otra vez.';
    end if;
    placed := stored;
  end if;

  perform private.check_lines(p_pedido -> 'items');
  placed.items := private.with_progress(p_pedido -> 'items', coalesce(stored.items, '[]'));
  placed.tipo := p_pedido ->> 'tipo';
  placed.datos_cliente := (private.as_entered(p_pedido -> 'datos_cliente') || coalesce(private.added_later(stored.datos_cliente)
    -- an order from the web page stays one, and what was paid was paid in one way
    || private.only_keys(stored.datos_cliente, variadic array_remove(array[
      case when stored.datos_cliente ->> 'canal_reparto' = 'web' then 'canal_reparto' end,
      case when stored.pagado then 'metodo_pago' end], null)), '{}')) - 'por_cobrar';
  if placed.items = '[]' then
    raise 'El pedido no tiene productos.';
  elsif exists (select from private.ordered_in(placed.items) a left join private.ordered_in(stored.items) b using (ordered, nth)
    where private.unit_price(a.line) < 0 and b.place is null) then
    raise 'Un descuento se escribe en su casilla, no entre los productos.';
  elsif placed.tipo not in ('Para Llevar', 'Domicilio') or placed.tipo is null then
    raise 'Un pedido es para llevar o a domicilio.';
  elsif placed.datos_cliente ->> 'canal_reparto' = 'web' and stored.datos_cliente ->> 'canal_reparto' is distinct from 'web' then
    raise insufficient_privilege using message = 'Los pedidos online solo llegan por la página web del restaurante.';
  end if;
  placed.items := private.with_menu_prices(placed.items, '{}');
  if stored.datos_cliente ->> 'canal_reparto' = 'web' and stored.datos_cliente ?| '{puntos_consumidos,cashback_consumido}' then
    placed := private.with_benefits_left(placed, stored);
  end if;
  placed.total := private.total_of_order(placed);
  placed.datos_cliente := private.with_amounts(placed, stored);
  placed.urgente := coalesce((p_pedido ->> 'urgente')::boolean, stored.urgente, false);
  placed.notas_pedido := coalesce(p_pedido ->> 'notas_pedido', placed.datos_cliente ->> 'notas_pedido');
  placed.nombre_cliente := placed.datos_cliente ->> 'nombre';
  if not coalesce(stored.pagado, false) then
    placed.cliente_id := (select id from public.clientes where local_id = placed.local_id
      and id::text = coalesce(p_pedido ->> 'cliente_id', placed.datos_cliente ->> 'club_member_id'));
  end if;
  placed.estado := private.state_when_saved(placed, stored, p_pedido ->> 'estado' = 'pendiente_pago');
  if placed.estado <> stored.estado then
    -- the rider comes for it once more
    placed.entregado_el := null;
    placed.datos_cliente := placed.datos_cliente - '{recogido_el,entregado_el,cobrado_por_rider}'::text[]
      || case when placed.datos_cliente ? 'estado_reparto' then '{"estado_reparto": "asignado"}' else '{}'::jsonb end
      || case when stored.datos_cliente -> 'cobrado_por_rider' = 'true'
        then jsonb_build_object('cobrado_en_puerta', private.owed_for(stored)) else '{}' end;
  end if;
  if placed.tipo = 'Para Llevar' then
    placed.datos_cliente := placed.datos_cliente
      - '{repartidor_nombre,repartidor_id,hora_aceptacion,estado_reparto}'::text[];
  end if;

  if stored.id is null then
    insert into public.comandas (local_id, tipo, estado, items, datos_cliente, cliente_id, urgente, notas_pedido,
      nombre_cliente, idempotency_key)
    values (placed.local_id, placed.tipo, placed.estado, placed.items, placed.datos_cliente, placed.cliente_id,
      placed.urgente, placed.notas_pedido, placed.nombre_cliente, p_clave)
    returning * into placed;
  else
    if stored.pagado then
      difference := placed.total - stored.total + private.owed_for(stored);
      began := clock_timestamp();
      payment := private.give_back(placed, placed.total, 'Cambio del pedido');
      placed.datos_cliente := placed.datos_cliente || private.given_back(placed.id, began);
      if payment.id is not null then
        placed.datos_cliente := placed.datos_cliente || private.stamp_of(payment);
      elsif difference > 0 then
        placed.datos_cliente := placed.datos_cliente || jsonb_build_object('por_cobrar', difference);
      end if;
    end if;
    update public.comandas set tipo = placed.tipo, estado = placed.estado, items = placed.items, total = placed.total,
      datos_cliente = placed.datos_cliente, cliente_id = placed.cliente_id, urgente = placed.urgente,
      notas_pedido = placed.notas_pedido, nombre_cliente = placed.nombre_cliente, entregado_el = placed.entregado_el,
      numero_ticket = coalesce(payment.numero_ticket, numero_ticket),
      en_cocina_el = case when placed.estado = 'en_cocina' and stored.estado in ('abierta', 'pendiente_pago') then now()
        else en_cocina_el end,
      kds_archivada = false
    where id = placed.id returning * into placed;
    if placed.datos_cliente ->> 'canal_reparto' = 'web' then
      perform private.return_unspent(placed);
    end if;
    if difference > 0 and private.is_of_platform(placed) then
      placed := private.pay_by_platform(placed);
      difference := 0;
    end if;
  end if;
  insert into private.saved_orders (local_id, key, comanda_id, difference)
  values (placed.local_id, p_clave, placed.id, difference);
  return jsonb_build_object('comanda', to_jsonb(placed), 'diferencia', difference);
end $$;

grant execute on function public.rpc_guardar_pedido to zantivo_account, zantivo_staff;
