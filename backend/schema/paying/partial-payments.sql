-- Charging some lines of a table's bill, or one part of a divided one.

/** The answer to a partial payment, with whether the table is free by it. */
create function private.partial_payment(payment uuid) returns jsonb
  language sql stable set search_path = '' as $$
  select jsonb_build_object('pago', to_jsonb(p),
    'liberada', not exists (select from public.mesas where sesion_actual_id = p.mesa_sesion_id))
  from public.pagos p where id = payment
$$;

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

/** A line's identity, which no step changes. */
create function private.what_it_is(line jsonb) returns jsonb language sql immutable as $$
  select jsonb_build_array(line ->> 'id', line ->> 'nombre', line ->> 'producto_id', line ->> 'pase', line ->> 'notas',
    line ->> 'creado_el', private.unit_price(line))
$$;

/**
 * Of cashback and discounts just so much is used as comes off with the dishes that are paid (`importe`): the rest stays on the bill,
 * as a line of its own. Answers the picked lines as the orders have them now.
 */
create function private.cut_off_gifts(orders uuid[], picked jsonb, payer uuid, decimals integer) returns jsonb
  language plpgsql set search_path = '' as $$
declare
  wanted jsonb;
  gift record;
  share numeric;
  part jsonb;
  found_now jsonb := '[]';
begin
  perform from public.clientes where id = payer or picked @? '$[*].importe' and id in (
    select customer from private.benefit_uses where comanda_id = any (orders)) order by id for no key update;
  for wanted in select line from jsonb_array_elements(picked) line loop
    share := private.as_number(wanted -> 'importe');
    select o.id as placed, (place - 1)::text as place, line, -private.amount(line, decimals) as worth into gift
    from public.comandas o, jsonb_array_elements(items) with ordinality all_lines (line, place)
    where share > 0 and o.id = any (orders) and o.id::text = wanted ->> 'comanda_id' and private.is_owed(line)
      -- others may have used some of it since
      and private.what_it_is(line) - 6 = private.what_it_is(wanted -> 'line') - 6 and -private.amount(line, decimals) >= share
    order by abs(place - 1 - coalesce(private.as_number(wanted -> 'position'), 0)) limit 1;
    part := gift.line;
    if gift.worth > share then
      part := private.part_of_gift(gift.line, share, gift.placed, gift.placed);
      update public.comandas set items = jsonb_insert(
        jsonb_set(items, array[gift.place], private.gift_of(gift.line, gift.worth - share)), array[gift.place], part)
      where id = gift.placed;
    end if;
    found_now := found_now || (wanted || jsonb_strip_nulls(jsonb_build_object('line', part)));
  end loop;
  return found_now;
end $$;

/** The line of cashback or a discount, worth so much. */
create function private.gift_of(line jsonb, worth numeric) returns jsonb
  language sql immutable set search_path = '' as $$
  select line || jsonb_build_object('cantidad', 1, 'precio_unitario', -worth, 'precio_base', -worth)
    || case when line -> 'club_meta' ? 'amount'
      then jsonb_build_object('club_meta', line -> 'club_meta' || jsonb_build_object('amount', worth)) else '{}' end
$$;

/**
 * A part of such a line, for the same or another order. Of cashback it is also a use of its own: its member gets that back when the
 * line goes.
 */
create function private.part_of_gift(line jsonb, worth numeric, from_order uuid, to_order uuid) returns jsonb
  language plpgsql set search_path = '' as $$
declare
  part jsonb := private.gift_of(line, worth);
  use private.benefit_uses;
begin
  update private.benefit_uses set cashback = greatest(0, cashback - worth)
  where id::text = line -> 'club_meta' ->> 'clave' and kind = 'cashback' and comanda_id = from_order returning * into use;
  if not found then
    return part;
  end if;
  use.id := gen_random_uuid();
  use.cashback := worth;
  use.comanda_id := to_order;
  insert into private.benefit_uses select use.*;
  return jsonb_set(part, '{club_meta,clave}', to_jsonb(use.id));
end $$;

/**
 * Discounts go to the orders of the dishes that were paid with it: none costs less than nothing. A benefit that cannot be shared
 * out stays in one piece.
 */
create function private.carry_gifts(orders uuid[], mark jsonb, decimals integer) returns void
  language plpgsql set search_path = '' as $$
declare
  gift record;
  worth numeric;
begin
  loop
    with paid as (
      select id, place, line, -private.amount(line, decimals) as worth, sum(private.amount(line, decimals)) over (partition by id) as cost
      from public.comandas, jsonb_array_elements(items) with ordinality all_lines (line, place)
      where id = any (orders) and line @> mark
    )
    select p.id as placed, (p.place - 1)::integer as place, p.line, p.worth, dearest.id as target,
      least(p.worth, -p.cost, dearest.cost) as off into gift
    from paid p, (select id, cost from paid order by cost desc, id limit 1) dearest
    where p.cost < 0 and dearest.cost > 0 and p.worth > 0
      and (p.worth <= dearest.cost or p.line -> 'club_meta' ->> 'type' is not distinct from 'cashback')
    order by p.worth <= least(-p.cost, dearest.cost) desc, p.id, p.place limit 1;
    exit when not found;
    -- one that is no cashback goes as a whole
    worth := case when gift.line -> 'club_meta' ->> 'type' = 'cashback' then gift.off else gift.worth end;
    if worth = gift.worth then
      update private.benefit_uses set comanda_id = gift.target
      where id::text = gift.line -> 'club_meta' ->> 'clave' and comanda_id = gift.placed;
      update public.comandas set items = items || gift.line where id = gift.target;
      update public.comandas set items = items - gift.place where id = gift.placed;
    else
      update public.comandas set items = items || private.part_of_gift(gift.line, worth, gift.placed, gift.target)
      where id = gift.target;
      update public.comandas set items = jsonb_set(items, array[gift.place::text], private.gift_of(gift.line, gift.worth - worth))
      where id = gift.placed;
    end if;
  end loop;
end $$;

/** The lines with all dishes of these set menus marked as paid. */
create function private.with_menus_paid(lines jsonb, menus text[], mark jsonb) returns jsonb
  language plpgsql immutable set search_path = '' as $$
begin
  return (select jsonb_agg(case when line ->> 'parent_menu_id' = any (menus) and private.is_owed(line)
    then line || mark else line end order by place)
    from jsonb_array_elements(lines) with ordinality all_lines (line, place));
end $$;

/** Takes off a table's discount what has been used of it. A percentage counts for each dish, an amount once. */
create function private.use_discount(at_table public.mesas, used numeric) returns void
  language plpgsql set search_path = '' as $$
declare
  symbol text := (select private.currency_symbol(config_fiscal) from public.locales where id = at_table.local_id);
  discount text := at_table.valor_descuento_actual;
  worth text := substring(split_part(discount, symbol, 1) from '(\d+(?:[.,]\d+)?)$');
  rest numeric := greatest(0, replace(worth, ',', '.')::numeric - used);
begin
  if discount not like '%\%%' and worth is not null then
    update public.mesas set descuento_aplicado = rest > 0, tipo_descuento = case when rest > 0 then tipo_descuento end,
      valor_descuento_actual = case when rest > 0 then regexp_replace(split_part(discount, symbol, 1),
        '\d+(?:[.,]\d+)?$', rest::text) || substr(discount, strpos(discount, symbol)) end
    where id = at_table.id;
  end if;
end $$;

/** Takes an amount off orders that cost so much, as lines of theirs. Answers what they cost then. */
create function private.adjust_orders(orders uuid[], costs numeric[], off numeric, reason text, mark jsonb) returns numeric[]
  language plpgsql set search_path = '' as $$
begin
  update public.comandas o set items = items || (private.adjustment(reason, -share) -> 0 || mark)
  from private.shares_of(orders, costs, off) shares where o.id = shares.id;
  return array(select cost - coalesce(share, 0) from unnest(orders, costs) with ordinality bill (id, cost, place)
    left join private.shares_of(orders, costs, off) shares using (id) order by place);
end $$;

/**
 * Charges lines of a table's bill. `p_lineas` are the lines as the person saw them:
 * [{"comanda_id", "position", "line", "unidades"}], of cashback and discounts with what comes off ("importe"). Any dish of a set
 * menu stands for the whole menu, also for its dishes in other orders. `p_descuento` is their share of the table's discount. When nothing is left to pay, the guests are let go.
 * A refusal with the detail "a cuenta" says that the lines are still owed.
 */
create function private.charge_lines(
  p_mesa_id uuid, p_sesion_id uuid, p_lineas jsonb, p_importe numeric, p_metodo_pago text, p_idempotency_key text,
  p_terminal text, p_device text, p_descuento numeric default null, p_socio_id uuid default null
) returns jsonb language plpgsql set search_path = '' as $$
declare
  at_table public.mesas;
  payment public.pagos;
  decimals integer := (select private.decimals(config_fiscal) from public.locales l join public.mesas m on m.local_id = l.id
    where m.id = p_mesa_id);
  reason text;
  costs numeric[];
  before record;
  bill record;
  placed record;
  picked jsonb;
  lines jsonb;
  mark jsonb;
  menus text[];
  orders uuid[];
begin
  payment := private.table_payment('parcial_por_items', p_mesa_id, p_sesion_id, p_importe, p_metodo_pago,
    p_idempotency_key, p_terminal, p_device, p_socio_id);
  if payment.id is not null then
    return private.partial_payment(payment.id);
  end if;

  select * into at_table from public.mesas where id = p_mesa_id;
  before := private.bill_of(at_table);
  perform private.hold_ticket_numbers(at_table.local_id);
  p_lineas := private.cut_off_gifts(before.orders, p_lineas, payment.socio_id, decimals);
  mark := jsonb_build_object('pagado_el', now(), 'metodo_pago_item', p_metodo_pago);
  menus := array(select line -> 'line' ->> 'parent_menu_id' from jsonb_array_elements(p_lineas) line);
  for placed in select id, items from public.comandas where id = any (before.orders) order by creado_el, id loop
    lines := private.with_menus_paid(placed.items, menus, mark);
    -- from behind: a line that is split moves those after it
    for picked in select line from jsonb_array_elements(p_lineas) line
      where line ->> 'comanda_id' = placed.id::text and line -> 'line' ->> 'parent_menu_id' is null
      order by private.as_number(line -> 'position') desc
    loop
      lines := private.with_units_paid(lines, picked, mark);
    end loop;
    if lines <> placed.items then
      update public.comandas set items = lines where id = placed.id;
      orders := orders || placed.id;
    end if;
  end loop;
  perform private.carry_gifts(orders, mark, decimals);
  orders := (select array_agg(id order by creado_el, id) from public.comandas
    where id = any (orders) and items @> jsonb_build_array(mark));
  payment.items := (select coalesce(jsonb_agg(line - 'pagado_el' - 'metodo_pago_item' order by creado_el, id, place), '[]')
    from public.comandas, jsonb_array_elements(items) with ordinality all_lines (line, place)
    where id = any (orders) and line @> mark);
  bill := private.bill_of(at_table);
  if orders is null or before.total - bill.total - coalesce(p_descuento, 0) <> payment.importe
    -- a card has paid what its page showed, though the discount has gone since; a till takes none that is not there
    or access.claims() ? 'session' and p_descuento <> 0 and before.discount = 0 then
    raise 'La cuenta de la mesa ha cambiado. Revísala y vuelve a cobrar.' using detail = 'bill_changed';
  elsif private.orders_divided(at_table.split_config) && orders then
    raise 'La cuenta está dividida por personas. Termina de cobrar las partes o quita la división.'
      using detail = 'bill_divided';
  elsif payment.importe > before.due then
    raise 'La mesa solo debe ya %. Cobra la cuenta entera.', before.due using detail = 'owes_less';
  end if;
  reason := concat('Descuento: ', at_table.valor_descuento_actual);
  payment.items := payment.items || private.adjustment(reason, -coalesce(p_descuento, 0));
  costs := array(select private.paid_apart(jsonb_path_query_array(items, '$[*] ? (@.pagado_el == $pagado_el)', mark), decimals)
    from public.comandas where id = any (orders) order by array_position(orders, id));
  costs := private.adjust_orders(orders, costs, -(select sum(least(0, cost)) from unnest(costs) cost), 'Ajuste',
    mark || '{"parte_de_porcentaje": true}');
  perform private.adjust_orders(orders, costs, coalesce(p_descuento, 0), reason, mark
    -- should the payment be taken back, only an amount has been used up
    || case when p_descuento > 0 and at_table.valor_descuento_actual not like '%\%%' then '{}'
      else '{"parte_de_porcentaje": true}' end::jsonb);
  if p_descuento > 0 then
    perform private.use_discount(at_table, p_descuento);
  end if;
  select * into at_table from public.mesas where id = p_mesa_id;
  if abs(before.due - payment.importe - (private.bill_of(at_table)).due) > 1.5 * 10.0 ^ -decimals and p_descuento is not null then
    -- they have another discount now
    raise 'La cuenta de la mesa ha cambiado. Revísala y vuelve a cobrar.' using detail = 'discount_changed';
  end if;

  payment.comanda_id := orders[1];
  payment := private.register_payment(payment, orders);
  perform private.credit_spending(payment.socio_id, payment, true);
  perform private.stamp_cards(array[payment], payment.items);
  if bill.total = 0 then
    perform private.settle(bill.orders, payment, 0);
    perform private.let_go(at_table, payment);
  end if;
  return private.partial_payment(payment.id);
end $$;

-- ---------------------------------------------------------------- a part of a divided one

/**
 * After the last part: settles the orders that were divided, and lets the guests go unless something was ordered since.
 * When they became dearer or cheaper meanwhile, the bill stays open for the difference, and the parts come off it.
 */
create function private.settle_parts(at_table public.mesas, divided uuid[], payment public.pagos) returns void
  language plpgsql set search_path = '' as $$
declare
  bill record := private.bill_of(at_table);
  reason text := 'Descuento: ' || at_table.valor_descuento_actual;
begin
  if bill.due = 0 then
    -- where all has been deleted, freeing the table settles what was paid
    if bill.orders is not null then
      perform private.settle(bill.orders, payment, bill.parts, reason);
    end if;
    perform private.let_go(at_table, payment);
    return;
  end if;
  bill := private.bill_of(at_table, divided);
  if bill.total - bill.discount = bill.parts then
    perform private.settle(bill.orders, payment, bill.parts, reason);
    if bill.discount > 0 then
      perform private.end_discount(at_table.id);
    end if;
  end if;
end $$;

/**
 * Charges one part of a divided bill. The last one settles the orders that were divided, and lets the guests go unless
 * something was ordered since.
 */
create function private.charge_part(
  p_mesa_id uuid, p_sesion_id uuid, p_division uuid, p_parte integer, p_importe numeric, p_metodo_pago text,
  p_idempotency_key text, p_terminal text, p_device text, p_socio_id uuid
) returns jsonb language plpgsql set search_path = '' as $$
declare
  at_table public.mesas;
  payment public.pagos;
  chosen record;
  divided uuid[];
  place text;
begin
  payment := private.table_payment('parcial_por_partes', p_mesa_id, p_sesion_id, p_importe, p_metodo_pago,
    p_idempotency_key, p_terminal, p_device, p_socio_id);
  if payment.id is not null then
    return private.partial_payment(payment.id);
  end if;

  select * into at_table from public.mesas where id = p_mesa_id;
  if (at_table.split_config ->> 'id' = p_division::text) is not true then
    raise 'La cuenta ya no está dividida así. Revísala y vuelve a cobrar.' using detail = 'division_changed';
  end if;
  select * into chosen from private.parts_of(at_table) where part = p_parte;
  if chosen.paid then
    raise 'La parte % ya está cobrada.', p_parte;
  elsif chosen.amount is distinct from payment.importe then
    raise 'La cuenta de la mesa ha cambiado. Revísala y vuelve a cobrar.' using detail = 'bill_changed';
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
  else
    -- no order changes, but every till that shows this bill has to hear of it
    update public.mesas set split_config = split_config where id = p_mesa_id;
  end if;
  return private.partial_payment(payment.id);
end $$;

-- ---------------------------------------------------------------- what the pages call

create function public.rpc_cobrar_lineas(
  p_mesa_id uuid, p_sesion_id uuid, p_lineas jsonb, p_importe numeric, p_metodo_pago text, p_idempotency_key text,
  p_terminal text default null, p_device text default null, p_socio_id uuid default null,
  p_descuento numeric default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero');
  perform private.must_be_taken_by_hand(p_metodo_pago, p_idempotency_key);
  return private.charge_lines(p_mesa_id, p_sesion_id, p_lineas, p_importe, p_metodo_pago, p_idempotency_key,
    p_terminal, p_device, p_descuento, p_socio_id);
end $$;

create function public.rpc_cobrar_parte(
  p_mesa_id uuid, p_sesion_id uuid, p_division uuid, p_parte integer, p_importe numeric, p_metodo_pago text,
  p_idempotency_key text, p_terminal text default null, p_device text default null, p_socio_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero');
  perform private.must_be_taken_by_hand(p_metodo_pago, p_idempotency_key);
  return private.charge_part(p_mesa_id, p_sesion_id, p_division, p_parte, p_importe, p_metodo_pago, p_idempotency_key,
    p_terminal, p_device, p_socio_id);
end $$;

grant execute on function public.rpc_cobrar_lineas, public.rpc_cobrar_parte to zantivo_account, zantivo_staff;
