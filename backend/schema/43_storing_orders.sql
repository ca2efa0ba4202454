-- What happens to an order each time it is stored. Whoever writes it, its lines can be read by every screen, it belongs
-- to the guests at its table, and it costs what its lines say.

/** An amount in the data of an order's customer; 0 when there is none. */
create function private.extra(placed public.comandas, key text) returns numeric language sql immutable as $$
  select greatest(0, coalesce(private.number_in(placed.datos_cliente, key), 0))
$$;

/** What is charged for an order: its lines and, when it is taken along, what its customer's data say. */
create function private.lines_charged(placed public.comandas, decimals integer) returns jsonb
  language plpgsql immutable set search_path = '' as $$
declare
  products numeric;
  discounted numeric;
  tip numeric := round(private.extra(placed, 'propina'), decimals);
  delivery numeric := round(private.extra(placed, 'coste_envio'), decimals);
begin
  if placed.tipo = 'Mesa' then
    return placed.items;
  end if;
  products := private.total_of(placed.items, decimals);
  discounted := round(greatest(0, products * (1 - private.extra(placed, 'descuento_pct') / 100)
    - private.extra(placed, 'cashback_consumido')), decimals);
  return placed.items || (
    select coalesce(jsonb_agg(jsonb_build_object('nombre', name, 'cantidad', 1, 'precio_unitario', price) || mark), '[]')
    from (values
      ('Descuento', discounted - products, '{"es_descuento": true}'::jsonb),
      ('Propina', tip, '{"es_propina": true}'),
      ('Envío', delivery, '{}'),
      -- given at the checkout, off everything
      ('Descuento al cobrar', -least(private.extra(placed, 'descuento_cobro'), discounted + tip + delivery),
        '{"es_descuento": true}')
    ) extras (name, price, mark) where price <> 0);
end $$;

create function private.total_of_order(placed public.comandas) returns numeric
  language plpgsql stable set search_path = '' as $$
declare
  decimals integer := (select private.decimals(config_fiscal) from public.locales where id = placed.local_id);
begin
  return private.total_of(private.lines_charged(placed, decimals), decimals);
end $$;

/** The seating for which an order is stored: one that arrives just after its table was freed opens it again. */
create function private.seating_for(placed public.comandas) returns uuid
  language plpgsql set search_path = '' as $$
begin
  if not placed.pagado and placed.estado not in ('pagada', 'cancelada') then
    return private.seat(placed.mesa_id, placed.local_id);
  elsif not exists (select from public.mesas where id = placed.mesa_id and local_id = placed.local_id) then
    raise 'Mesa no encontrada.';
  end if;
  return placed.sesion_id;
end $$;

-- ---------------------------------------------------------------- set menus in several orders

/** Two waiters may complete the same menu: the second one is told. */
create function private.refuse_course_sent_twice(placed public.comandas) returns void
  language plpgsql set search_path = '' as $$
declare twice record;
begin
  select regexp_replace(dish ->> 'menu_nombre', '^MENU: ', '') as menu, dish ->> 'nombre_pase' as course into twice
  from jsonb_array_elements(placed.items) dish, public.comandas o, jsonb_array_elements(o.items) sent
  where o.sesion_id = placed.sesion_id and o.id <> placed.id and o.estado <> 'cancelada'
    -- the same order once more is refused as such
    and (o.idempotency_key = placed.idempotency_key) is not true
    and sent ->> 'parent_menu_id' = dish ->> 'parent_menu_id' and sent ->> 'menu_pase_id' = dish ->> 'menu_pase_id'
    and not private.is_cancelled(sent)
  limit 1;
  if found then
    raise 'Un compañero ya ha enviado «%» del menú «%». Quita esos platos del pedido.', twice.course, twice.menu;
  end if;
end $$;

/** Orders of one seating that change at once must not all take over a price, nor all leave it to the others. */
create function private.lock_menus_of(seating uuid) returns void language sql set search_path = '' as $$
  select pg_advisory_xact_lock(hashtextextended('menus ' || seating, 0))
$$;

/** The order's lines with the prices of their set menus, which may have dishes in other orders of the seating. */
create function private.with_menus_priced(placed public.comandas) returns jsonb
  language plpgsql set search_path = '' as $$
declare elsewhere text[];
begin
  perform private.lock_menus_of(placed.sesion_id);
  select array_agg(menu) into elsewhere
  from public.comandas o, private.menus_charged_in(o.items) menu
  where o.sesion_id = placed.sesion_id and o.id <> placed.id and o.estado <> 'cancelada';
  return private.with_menu_prices(placed.items, coalesce(elsewhere, '{}'));
end $$;

/** A menu's price that has gone from this order goes to the next of its dishes in another one. */
create function private.hand_menu_prices_on() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare menu text;
begin
  perform private.lock_menus_of(old.sesion_id);
  for menu in
    select private.menus_charged_in(old.items)
    except select private.menus_charged_in(new.items) where new.estado <> 'cancelada'
  loop
    -- stored with its price, the dish is priced like in every other change
    update public.comandas set items = private.with_menu_prices(items, '{}') where id = (
      select o.id from public.comandas o, jsonb_array_elements(o.items) dish
      where o.sesion_id = old.sesion_id and o.id <> old.id and not o.pagado and o.estado not in ('pagada', 'cancelada')
        and dish ->> 'parent_menu_id' = menu and private.is_menu_dish(dish) and private.is_owed(dish)
        and dish ->> 'nombre' <> 'Para más tarde'
      order by o.creado_el, o.id limit 1);
  end loop;
  return null;
end $$;
create trigger hand_menu_prices_on after update on public.comandas for each row
  when (old.estado <> 'cancelada' and (new.items <> old.items or new.estado = 'cancelada')
    and old.items @? '$[*] ? (@._menu_base_charged == true)')
  execute function private.hand_menu_prices_on();

-- ---------------------------------------------------------------- storing

create function private.take_order() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.check_lines(new.items);
  if new.mesa_id is not null then
    new.sesion_id := private.seating_for(new);
  end if;
  if new.items @? '$[*].parent_menu_id' then
    perform private.refuse_course_sent_twice(new);
    new.items := private.with_menus_priced(new);
  end if;
  new.total := private.total_of_order(new);
  return new;
end $$;
create trigger take_order before insert on public.comandas for each row execute function private.take_order();

create function private.change_order() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare amount numeric;
begin
  -- Kitchens and waiters write late: a paid order stays paid and a cancelled one cancelled, only its lines go on.
  if old.estado in ('pagada', 'cancelada') then
    if old.estado = 'pagada' and new.estado = 'cancelada' and (old.mesa_id is null or not new.pagado)
      or old.pagado and new.total < old.total and new.items = old.items then
      -- its money was given back, all of it or a part: no page writes these columns
      return new;
    elsif old.estado = 'pagada' and (new.estado = 'cancelada' or new.total <> old.total
      or new.items <> old.items and private.total_of(new.items, 2) <> private.total_of(old.items, 2)) then
      raise 'La comanda ya está cobrada.';
    end if;
    new.estado := old.estado;
    new.pagado := old.pagado;
  end if;

  if new.mesa_id is distinct from old.mesa_id and new.mesa_id is not null then
    new.sesion_id := private.seating_for(new);
  end if;
  if new.items <> old.items then
    perform private.check_lines(new.items);
    -- what is paid with this change keeps the prices at which it was charged
    if not new.pagado and private.menu_facts(new.items) is distinct from private.menu_facts(old.items) then
      new.items := private.with_menus_priced(new);
    end if;
  end if;

  -- What was paid stays. A payment that sets the total itself has its reasons.
  if not old.pagado and new.total = old.total and (new.items <> old.items or new.tipo <> old.tipo
    or new.tipo <> 'Mesa' and new.datos_cliente <> old.datos_cliente) then
    amount := private.total_of_order(new);
    if amount <> old.total and amount <> private.total_of_order(old) then
      new.total := amount;
    end if;
  end if;
  return new;
end $$;
create trigger change_order before update on public.comandas for each row execute function private.change_order();

create function private.is_cooking(lines jsonb) returns boolean language sql immutable as $$
  select lines @? '$[*] ? (!(@.es_menu == true && exists(@.sub_items[*]))
      && (!exists(@.estado_item) || @.estado_item == "en_cocina"))'
    or lines @? '$[*].sub_items[*] ? (!exists(@.estado_item) || @.estado_item == "en_cocina")'
$$;

/** The kitchen marks dishes, the till whole orders. */
create function private.note_when_ready() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.estado = 'listo' and old.estado <> 'listo' or private.is_cooking(old.items) and not private.is_cooking(new.items) then
    new.listo_el := now();
  end if;
  return new;
end $$;
create trigger note_when_ready before update of items, estado on public.comandas
  for each row when (new.items <> old.items or new.estado <> old.estado) execute function private.note_when_ready();

-- ---------------------------------------------------------------- who may change what

/** For what functions with rights of their own write: whoever writes it by hand is refused with the trigger's message. */
create function private.refuse_by_hand() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user in ('zantivo_account', 'zantivo_staff') then
    raise insufficient_privilege using message = tg_argv[0];
  end if;
  return new;
end $$;

-- Lines can be paid on their own, which takes them off the bill like the whole order.
create trigger only_payments_enter_paid after insert on public.comandas
  for each row when (new.pagado or new.estado = 'pagada' or new.items @? '$[*].pagado_el ? (@ != null)')
  execute function private.refuse_by_hand('Una comanda solo queda pagada al cobrarla.');
create trigger only_payments_mark_paid after update on public.comandas
  for each row when ((new.estado = 'pagada') <> (old.estado = 'pagada')
    or jsonb_path_query_array(new.items, '$[*].pagado_el ? (@ != null)')
      <> jsonb_path_query_array(old.items, '$[*].pagado_el ? (@ != null)'))
  execute function private.refuse_by_hand('Una comanda solo queda pagada al cobrarla.');

-- Otherwise the customer's money would stay in the till.
create trigger only_refunds_cancel_paid after update on public.comandas
  for each row when (old.pagado and new.estado = 'cancelada' and old.estado <> 'cancelada')
  execute function private.refuse_by_hand('Un pedido cobrado se cancela en la caja, que devuelve el dinero.');

/** Columns are given to all staff alike; this keeps each to its work. */
create function private.hold_to_work() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user = 'zantivo_staff' and new.local_id not in (select access.restaurants_as(variadic tg_argv)) then
    raise insufficient_privilege using message = 'No tienes permiso para descontar ni anular.';
  end if;
  return null;
end $$;

-- Afterwards, when the order is as it will stand: a cook who changes a price changes the total.
create trigger only_waiters_change_amounts after update on public.comandas
  for each row when (new.total <> old.total or (new.estado = 'cancelada') > (old.estado = 'cancelada'))
  execute function private.hold_to_work('Cajero', 'Camarero');
-- Who earns points, and what is still to be collected and by whom, belongs to the till as well, like a table's discount.
create trigger only_tills_change_the_account after update on public.comandas
  for each row when ((new.tipo, new.cliente_id, new.datos_cliente -> 'por_cobrar', new.datos_cliente -> 'tipo_cobro',
      new.datos_cliente -> 'cobrado_por_rider')
    is distinct from (old.tipo, old.cliente_id, old.datos_cliente -> 'por_cobrar', old.datos_cliente -> 'tipo_cobro',
      old.datos_cliente -> 'cobrado_por_rider'))
  execute function private.hold_to_work('Cajero');
create trigger only_tills_give_discounts after update on public.mesas
  for each row when ((new.cliente_id, new.descuento_aplicado, new.valor_descuento_actual)
    is distinct from (old.cliente_id, old.descuento_aplicado, old.valor_descuento_actual))
  execute function private.hold_to_work('Cajero');
