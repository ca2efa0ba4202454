-- Charging a table: the whole bill, lines of it, or a part of a divided one. Each names the guests and the amount that
-- its screen showed, and charges nothing when they are others by now. Each page makes one key for a checkout: repeating
-- the call after a lost answer charges nothing more.

/** Locks a table and its orders: from here on nobody adds, changes or pays one. Its guests must be those of the screen. */
create function private.lock_bill(table_id uuid, seating uuid) returns public.mesas
  language plpgsql set search_path = '' as $$
declare at_table public.mesas;
begin
  select * into at_table from public.mesas where id = table_id for no key update;
  if (at_table.sesion_actual_id = seating) is not true then
    raise 'Los clientes de esta cuenta ya no están en la mesa. Revísala y vuelve a cobrar.';
  end if;
  perform from private.unpaid_orders where mesa_id = table_id order by id for no key update;
  return at_table;
end $$;

/** The payment that this call has registered before. Else one to be registered, without an id, and the bill is locked. */
create function private.table_payment(kind text, table_id uuid, seating uuid, amount numeric, method text, key text,
  terminal text, device text) returns public.pagos language plpgsql set search_path = '' as $$
declare
  restaurant public.locales;
  payment public.pagos;
begin
  select l.* into restaurant from public.locales l join public.mesas m on m.local_id = l.id where m.id = table_id;
  perform private.must_be_payable(amount);
  amount := private.money(restaurant, amount);
  payment := private.registered_payment(restaurant.id, key, amount, method, seating);
  if payment.id is null then
    perform private.lock_bill(table_id, seating);
    payment.local_id := restaurant.id;
    payment.tipo_pago := kind;
    payment.importe := amount;
    payment.metodo_pago := method;
    payment.mesa_id := table_id;
    payment.mesa_sesion_id := seating;
    payment.idempotency_key := key;
    payment.datos_cliente := jsonb_build_object('metodo_pago', method, 'pagado_el', now(), 'pagado_en', now(),
      'cobrado_por_terminal', terminal, 'cobrado_por_device', device);
  end if;
  return payment;
end $$;

/** A line for what is no dish, or none when it is worth nothing. */
create function private.adjustment(name text, amount numeric) returns jsonb
  language sql immutable set search_path = '' as $$
  select case when amount = 0 then '[]' else jsonb_build_array(jsonb_build_object('nombre', name, 'cantidad', 1,
    'precio_unitario', amount, 'es_descuento', true, 'estado_item', 'servido')) end
$$;

/**
 * Marks orders as paid, the last payment for them being this one. `taken` is all that was taken for what they still owed.
 * The difference is a discount: it goes onto the orders, so that their totals say what was taken.
 */
create function private.settle(orders uuid[], payment public.pagos, taken numeric, discount text default null)
  returns void language plpgsql set search_path = '' as $$
declare
  off numeric := (select sum(total) from public.comandas where id = any (orders)) - taken;
  decimals integer := (select private.decimals(config_fiscal) from public.locales where id = payment.local_id);
begin
  update public.pagos set comanda_id = orders[1]
  where mesa_sesion_id = payment.mesa_sesion_id and tipo_pago = 'parcial_por_partes' and comanda_id is null;
  -- No order bears more than it costs: one of less than nothing would be no sale.
  update public.comandas o set items = items || private.adjustment(coalesce(discount, 'Descuento'), -share)
  from (
    select id, greatest(0, least(total, off - coalesce(sum(greatest(0, total)) over (
      order by creado_el, id rows between unbounded preceding and 1 preceding), 0))) as share
    from public.comandas where id = any (orders)
  ) shares where o.id = shares.id and share <> 0;
  if off < 0 then
    update public.comandas set items = items || private.adjustment('Ajuste', -off) where id = orders[1];
  end if;
  update public.comandas set estado = 'pagada', pagado = true, pagado_el = now(),
    total = total + private.paid_apart(items, decimals),
    metodo_pago = payment.metodo_pago, numero_ticket = payment.numero_ticket,
    cobrado_por_terminal = payment.datos_cliente ->> 'cobrado_por_terminal',
    cobrado_por_device = payment.datos_cliente ->> 'cobrado_por_device',
    datos_cliente = datos_cliente || private.stamp_of(payment)
  where id = any (orders);
end $$;

/** What paid orders say of their payment. */
create function private.stamp_of(payment public.pagos) returns jsonb
  language sql immutable set search_path = '' as $$
  select jsonb_build_object('numero_ticket', payment.numero_ticket, 'ticket_fiscal_id', payment.ticket_fiscal_id,
    'pago_id', payment.id) || (select jsonb_object_agg(key, value) from jsonb_each(payment.datos_cliente)
      where key in ('metodo_pago', 'pagado_el', 'pagado_en', 'cobrado_por_terminal', 'cobrado_por_device'))
$$;

/** The answer to a partial payment. The table is free once nothing is left to pay. */
create function private.partial_payment(payment uuid) returns jsonb
  language sql stable set search_path = '' as $$
  select jsonb_build_object('pago', to_jsonb(p),
    'liberada', not exists (select from public.mesas where sesion_actual_id = p.mesa_sesion_id))
  from public.pagos p where id = payment
$$;

-- ---------------------------------------------------------------- the whole bill

/**
 * Charges a whole table: registers the payment, marks its orders paid and frees the table, all or nothing.
 * `p_comandas` and `p_importe` are what the screen showed. `p_descuento_pct` comes off what is due, on top of the table's
 * own discount. A tip (`p_propina`) is kept with the payment and is no part of its amount.
 */
create function public.rpc_cobrar_mesa(
  p_mesa_id uuid, p_sesion_id uuid, p_comandas uuid[], p_importe numeric, p_metodo_pago text,
  p_idempotency_key text, p_terminal text default null, p_device text default null,
  p_descuento_pct numeric default null, p_propina numeric default null
) returns public.pagos language plpgsql security definer set search_path = '' as $$
declare
  at_table public.mesas;
  payment public.pagos;
  bill record;
  typed numeric;
  reason text;
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero', 'Camarero');
  payment := private.table_payment('completo', p_mesa_id, p_sesion_id, p_importe, p_metodo_pago, p_idempotency_key,
    p_terminal, p_device);
  if payment.id is not null then
    return payment;
  end if;

  select * into at_table from public.mesas where id = p_mesa_id;
  bill := private.bill_of(at_table);
  typed := (select private.money(l, bill.due * coalesce(p_descuento_pct, 0) / 100)
    from public.locales l where id = at_table.local_id);
  if coalesce(p_descuento_pct, 0) not between 0 and 100 then
    raise 'El descuento no es válido.';
  elsif bill.orders is null then
    raise 'No hay comandas activas en esta mesa.';
  elsif (bill.orders <@ p_comandas and bill.due - typed = payment.importe) is not true then
    raise 'La cuenta de la mesa ha cambiado. Revísala y vuelve a cobrar.';
  end if;
  perform private.must_be_uncharged(bill.orders[1]);

  reason := 'Descuento: ' || concat_ws(' y ', case when bill.discount > 0 then at_table.valor_descuento_actual end,
    case when typed > 0 then '-' || trim_scale(p_descuento_pct) || '%' end);
  payment.comanda_id := bill.orders[1];
  payment.items := private.owed_of(private.lines_of(bill.orders))
    || private.adjustment(reason, -bill.discount - typed)
    || private.adjustment('Ya pagado en partes', -bill.parts)
    || private.adjustment('Descuento sin usar', bill.due - (bill.total - bill.discount - bill.parts));
  payment.datos_cliente := (select datos_cliente from public.comandas where id = bill.orders[1])
    || payment.datos_cliente;
  if p_propina <> 0 then
    perform private.must_be_payable(p_propina);
    payment.datos_cliente := payment.datos_cliente || jsonb_build_object('propina', p_propina);
  end if;
  payment := private.register_payment(payment, bill.orders);
  perform private.settle(bill.orders, payment, bill.parts + payment.importe, reason);
  perform private.free_table(p_mesa_id);
  return payment;
end $$;

-- ---------------------------------------------------------------- lines of it

/**
 * An order's lines with some units of one marked as paid. The line may have moved or been split since the person saw it:
 * it is found by what it is, the nearest first.
 */
create function private.with_units_paid(lines jsonb, picked jsonb, mark jsonb) returns jsonb
  language plpgsql immutable set search_path = '' as $$
declare
  missing numeric := coalesce(private.as_number(picked -> 'unidades'), 1);
  nearest record;
begin
  while missing > 0 loop
    select (place - 1)::text as place, line, coalesce(private.as_number(line -> 'cantidad'), 1) as units into nearest
    from jsonb_array_elements(lines) with ordinality all_lines (line, place)
    where private.is_owed(line) and private.what_it_is(line) = private.what_it_is(picked -> 'line')
    order by abs(place - 1 - coalesce(private.as_number(picked -> 'position'), 0)) limit 1;
    exit when not found;
    lines := jsonb_set(lines, array[nearest.place], nearest.line || mark
      || case when nearest.units > missing then jsonb_build_object('cantidad', missing) else '{}' end);
    if nearest.units > missing then
      lines := jsonb_insert(lines, array[nearest.place],
        nearest.line || jsonb_build_object('cantidad', nearest.units - missing), insert_after => true);
    end if;
    missing := missing - nearest.units;
  end loop;
  return lines;
end $$;

/** What a line keeps from the kitchen to the till. */
create function private.what_it_is(line jsonb) returns jsonb language sql immutable as $$
  select jsonb_build_array(line ->> 'id', line ->> 'nombre', line ->> 'producto_id', line ->> 'pase', line ->> 'notas',
    line ->> 'creado_el', private.unit_price(line))
$$;

/** The lines with all dishes of these set menus marked as paid. */
create function private.with_menus_paid(lines jsonb, menus text[], mark jsonb) returns jsonb
  language plpgsql immutable set search_path = '' as $$
begin
  return (select jsonb_agg(case when line ->> 'parent_menu_id' = any (menus) and private.is_owed(line)
    then line || mark else line end order by place)
    from jsonb_array_elements(lines) with ordinality all_lines (line, place));
end $$;

/**
 * Charges lines of a table's bill. `p_lineas` are the lines as the person saw them:
 * [{"comanda_id", "position", "line", "unidades"}]. Any dish of a set menu stands for the whole menu, also for its dishes
 * in other orders. When nothing is left to pay, the table is free.
 */
create function public.rpc_cobrar_lineas(
  p_mesa_id uuid, p_sesion_id uuid, p_lineas jsonb, p_importe numeric, p_metodo_pago text, p_idempotency_key text,
  p_terminal text default null, p_device text default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  at_table public.mesas;
  payment public.pagos;
  before record;
  bill record;
  placed record;
  picked jsonb;
  lines jsonb;
  mark jsonb;
  menus text[];
  orders uuid[];
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero');
  payment := private.table_payment('parcial_por_items', p_mesa_id, p_sesion_id, p_importe, p_metodo_pago,
    p_idempotency_key, p_terminal, p_device);
  if payment.id is not null then
    return private.partial_payment(payment.id);
  end if;

  select * into at_table from public.mesas where id = p_mesa_id;
  if at_table.split_config is not null then
    raise 'La cuenta está dividida por personas. Termina de cobrar las partes o quita la división.';
  end if;
  before := private.bill_of(at_table);
  mark := jsonb_build_object('pagado_el', now(), 'metodo_pago_item', p_metodo_pago);
  menus := array(select line -> 'line' ->> 'parent_menu_id' from jsonb_array_elements(p_lineas) line);
  payment.items := '[]';
  for placed in select id, items from public.comandas where id = any (before.orders) order by creado_el, id loop
    lines := private.with_menus_paid(placed.items, menus, mark);
    for picked in select line from jsonb_array_elements(p_lineas) line
      where line ->> 'comanda_id' = placed.id::text and line -> 'line' ->> 'parent_menu_id' is null
    loop
      lines := private.with_units_paid(lines, picked, mark);
    end loop;
    if lines <> placed.items then
      update public.comandas set items = lines where id = placed.id;
      orders := orders || placed.id;
      payment.items := payment.items || (
        select jsonb_agg(line - 'pagado_el' - 'metodo_pago_item' order by place)
        from jsonb_array_elements(lines) with ordinality all_lines (line, place) where line @> mark);
    end if;
  end loop;
  bill := private.bill_of(at_table);
  if orders is null or before.total - bill.total <> payment.importe then
    raise 'La cuenta de la mesa ha cambiado. Revísala y vuelve a cobrar.';
  elsif payment.importe > before.due then
    raise 'La mesa solo debe ya %. Cobra la cuenta entera.', before.due;
  end if;

  payment.comanda_id := orders[1];
  payment := private.register_payment(payment, orders);
  if bill.total = 0 then
    perform private.settle(bill.orders, payment, 0);
    perform private.free_table(p_mesa_id);
  end if;
  return private.partial_payment(payment.id);
end $$;

-- ---------------------------------------------------------------- a part of a divided one

/**
 * After the last part: settles the orders that were divided, and frees the table unless something was ordered since. When
 * they became dearer or cheaper meanwhile, the bill stays open for the difference, and the parts come off it.
 */
create function private.settle_parts(at_table public.mesas, divided uuid[], payment public.pagos) returns void
  language plpgsql set search_path = '' as $$
declare
  bill record := private.bill_of(at_table);
  reason text := 'Descuento: ' || at_table.valor_descuento_actual;
begin
  if bill.due = 0 then
    perform private.settle(bill.orders, payment, bill.parts, reason);
    perform private.free_table(at_table.id);
    return;
  end if;
  bill := private.bill_of(at_table, divided);
  if bill.total - bill.discount = bill.parts then
    perform private.settle(bill.orders, payment, bill.parts, reason);
    -- an amount is taken off once, a percentage also of what comes later
    update public.mesas set descuento_aplicado = false, valor_descuento_actual = null, tipo_descuento = null
    where id = at_table.id and bill.discount > 0 and valor_descuento_actual not like '%\%%';
  end if;
end $$;

/**
 * Charges one part of a divided bill. The last one settles the orders that were divided, and frees the table unless
 * something was ordered since.
 */
create function public.rpc_cobrar_parte(
  p_mesa_id uuid, p_sesion_id uuid, p_division uuid, p_parte integer, p_importe numeric, p_metodo_pago text,
  p_idempotency_key text, p_terminal text default null, p_device text default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  at_table public.mesas;
  payment public.pagos;
  chosen record;
  divided uuid[];
  place text;
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero');
  payment := private.table_payment('parcial_por_partes', p_mesa_id, p_sesion_id, p_importe, p_metodo_pago,
    p_idempotency_key, p_terminal, p_device);
  if payment.id is not null then
    return private.partial_payment(payment.id);
  end if;

  select * into at_table from public.mesas where id = p_mesa_id;
  if (at_table.split_config ->> 'id' = p_division::text) is not true then
    raise 'La cuenta ya no está dividida así. Revísala y vuelve a cobrar.';
  end if;
  select * into chosen from private.parts_of(at_table) where part = p_parte;
  if chosen.paid then
    raise 'La parte % ya está cobrada.', p_parte;
  elsif chosen.amount is distinct from payment.importe then
    raise 'La cuenta de la mesa ha cambiado. Revísala y vuelve a cobrar.';
  end if;

  divided := private.orders_divided(at_table.split_config);
  payment.split_total_partes := at_table.split_config -> 'partes';
  payment.split_parte_num := p_parte;
  place := p_parte || '/' || payment.split_total_partes;
  payment.items := jsonb_build_array(
    jsonb_build_object('nombre', 'PARTE ' || place, 'cantidad', 1, 'precio_unitario', payment.importe));
  payment.datos_cliente := payment.datos_cliente
    || jsonb_build_object('division', p_division, 'split_info', 'Parte ' || place);
  payment := private.register_payment(payment, divided);

  if not exists (select from private.parts_of(at_table) where not paid) then
    update public.mesas set split_config = null where id = p_mesa_id;
    perform private.settle_parts(at_table, divided, payment);
  end if;
  return private.partial_payment(payment.id);
end $$;

grant execute on function public.rpc_cobrar_mesa, public.rpc_cobrar_lineas, public.rpc_cobrar_parte
  to zantivo_account, zantivo_staff;
