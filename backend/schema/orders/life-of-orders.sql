-- An order's life: what is done each time it is sent or changed, in this order, whoever does it. Food stands in its dishes,
-- money in the order: `estado_item` alone says what is to be cooked.

-- ---------------------------------------------------------------- sent

create function private.order_sent() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_be_one_days_orders(new.local_id);
  perform private.check_lines(new.items);
  perform private.must_fit_an_order(new);
  if new.mesa_id is not null then
    new.sesion_id := private.seating_for(new);
  end if;
  if new.items @? '$[*].parent_menu_id' then
    perform private.refuse_course_sent_twice(new);
    new.items := private.with_menus_priced(new);
  end if;
  new.total := private.total_of_order(new);
  -- whoever takes the order answers for it until it is paid
  new.datos_cliente := jsonb_strip_nulls(jsonb_build_object('camarero', private.colleague_at(new.local_id))) || new.datos_cliente;
  return new;
end $$;
create trigger order_sent before insert on public.comandas for each row execute function private.order_sent();

-- ---------------------------------------------------------------- changed

create function private.order_changed() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare amount numeric;
begin
  -- Kitchens and waiters write late: a paid order stays paid and a cancelled one cancelled, only its lines go on.
  if old.estado in ('pagada', 'cancelada') then
    if old.estado = 'pagada' and new.estado = 'cancelada' and old.mesa_id is null or old.pagado and not new.pagado
      or old.pagado and new.total < old.total and new.items = old.items then
      -- its money was given back, all of it or a part: that stops no kitchen
      return new;
    elsif old.estado = 'pagada' and (new.estado = 'cancelada' or new.total <> old.total
      or new.items <> old.items and private.total_of(new.items, 2) <> private.total_of(old.items, 2)) then
      raise 'La comanda ya está cobrada.';
    end if;
    new.estado := old.estado;
    new.pagado := old.pagado;
  end if;

  if new.items <> old.items then
    perform private.check_lines(new.items);
    -- what is there goes on to be cooked and served, however long it gets by that
    if jsonb_array_length(new.items) > jsonb_array_length(old.items) then
      perform private.must_fit_an_order(new);
    end if;
    if private.has_started(old.items, new.items) then
      new.ultimo_plato_el := now();
    end if;
    -- what is paid with this change keeps the prices at which it was charged
    if not new.pagado and private.menu_facts(new.items) is distinct from private.menu_facts(old.items) then
      new.items := private.with_menus_priced(new);
    end if;
    if not new.pagado and new.items @? '$[*] ? (@.es_descuento == true && @.nombre starts with "Descuento: -")' then
      new.items := private.with_percentages(old.items, new.items, new.local_id);
    end if;
  end if;

  if private.last_added(new.items) > private.last_added(old.items) then
    new := private.told_anew(old, new);
  end if;

  -- The total of a paid or cancelled order stays. A payment that sets the total itself has its reasons.
  if not old.pagado and old.estado <> 'cancelada' and new.total = old.total and (new.items <> old.items or new.tipo <> old.tipo
    or new.tipo <> 'Mesa' and new.datos_cliente <> old.datos_cliente) then
    amount := private.total_of_order(new);
    if amount <> old.total and amount <> private.total_of_order(old) then
      new.total := amount;
    end if;
  end if;

  -- The kitchen marks dishes, the till whole orders; what has waited at the pass was cooked before it is served. What the last
  -- closing clears away was cooked nobody knows when.
  if not new.kds_archivada and (
    new.estado = 'listo' and old.estado <> 'listo' and (old.listo_el is null or private.is_cooking(old.items))
    or new.items <> old.items and private.is_cooking(old.items) and not private.is_cooking(new.items)
  ) then
    new.listo_el := now();
  end if;

  if old.estado in ('en_reparto', 'entregado') and new.estado in ('en_cocina', 'listo', 'pendiente_pago') then
    new := private.for_another_ride(new, old);
  end if;

  -- nobody cooks for an order that is cancelled, nor for one that the customer has
  if new.estado = 'cancelada' and old.estado <> 'cancelada' then
    new := private.called_off(new);
  elsif new.tipo <> 'Mesa' and new.estado in ('entregado', 'pagada') then
    new.items := private.called_ready(new.items);
  end if;
  return new;
end $$;
create trigger order_changed before update on public.comandas for each row execute function private.order_changed();

/** By its date the kitchen tells an order that is cancelled as a whole from one that has lost its last dish. */
create function private.called_off(cancelled public.comandas) returns public.comandas
  language plpgsql set search_path = '' as $$
declare lines jsonb := private.with_open_cancelled(cancelled.items);
begin
  if lines <> cancelled.items then
    cancelled.items := lines;
    cancelled.datos_cliente := cancelled.datos_cliente || jsonb_build_object('cancelada_fecha', now());
  end if;
  return cancelled;
end $$;

/** A dish was added to an order that had been sent: the kitchen has work on it again. */
create function private.told_anew(before public.comandas, now public.comandas) returns public.comandas
  language plpgsql set search_path = '' as $$
begin
  -- it comes now; beside dishes that are still cooking the order does not start anew
  if not private.is_cooking(jsonb_path_query_array(before.items, '$[*] ? (@.nombre != "Para más tarde")')) then
    now.en_cocina_el := now();
  end if;
  if now.estado in ('abierta', 'listo') then
    now.estado := 'en_cocina';
  end if;
  now.kds_archivada := false;
  return now;
end $$;

/** Dishes that come to an order that has been sent are numbered. 0 when none has. A device may have sent any number. */
create function private.last_added(lines jsonb) returns integer language plpgsql immutable as $$
begin
  return case when lines @? '$[*].anadido' then (
    select coalesce(max(greatest(0, least(1000000, added::text::numeric)))::integer, 0)
    from jsonb_path_query(lines, '$[*].anadido ? (@.type() == "number")') added) else 0 end;
end $$;

/** The kitchen has got another dish: one that was held, or that came to the order. */
create function private.has_started(before jsonb, now jsonb) returns boolean language plpgsql immutable set search_path = '' as $$
begin
  return private.last_added(now) > private.last_added(before) or before @? '$[*] ? (@.estado_item == "en_espera")' and exists (
    select from jsonb_array_elements(before) with ordinality held (line, place)
      join jsonb_array_elements(now) with ordinality started (line, place) using (place)
    where held.line ->> 'estado_item' = 'en_espera' and started.line ->> 'estado_item' = 'en_cocina');
end $$;

create function private.is_cooking(lines jsonb) returns boolean language sql immutable as $$
  select lines @? '$[*] ? (!(@.es_menu == true && exists(@.sub_items[*]))
      && (!exists(@.estado_item) || @.estado_item == "en_cocina"))'
    or lines @? '$[*].sub_items[*] ? (!exists(@.estado_item) || @.estado_item == "en_cocina")'
$$;

/**
 * Lines that leave a bill leave something behind: the price of their set menu for the other dishes, their benefit for the member.
 */
create function private.left_the_bill() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if old.items @? '$[*] ? (@._menu_base_charged == true)' then
    perform private.hand_menu_prices_on(old, new);
  end if;
  perform private.give_benefits_back(private.benefits_gone_from(new));
  if new.sesion_id is not null and not old.pagado then
    perform private.take_gifts_off(old, new);
  end if;
  return null;
end $$;
create trigger left_the_bill after update on public.comandas for each row
  when (old.estado <> 'cancelada' and (new.items <> old.items or new.estado = 'cancelada'))
  execute function private.left_the_bill();

-- ---------------------------------------------------------------- what pages send

/** Pages send the orders of tables, with dishes at their price. What takes something off a bill has functions of its own. */
create function private.sent_from_page() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if new.mesa_id is null or new.tipo <> 'Mesa' or new.estado not in ('abierta', 'en_cocina')
    or new.datos_cliente - '{comensales,creado_por}'::text[] <> '{}' then
    raise insufficient_privilege using message = 'Desde aquí solo se envían comandas de mesas.';
  elsif exists (select from jsonb_array_elements(new.items) line
    where private.takes_off(line) or line ?| '{club_meta,canje,pagado_el}') then
    raise insufficient_privilege using message = 'Los descuentos, beneficios y cobros se hacen en la caja.';
  end if;
  -- what kitchen and printers note on its dishes is not the page's to say
  new.items := (select coalesce(jsonb_agg(line - '{papel,en_impresora,antes_de_listo}'::text[] order by place), '[]')
    from jsonb_array_elements(new.items) with ordinality all_lines (line, place));
  new.impresa := false;
  return new;
end $$;
-- by their names before what is done for everybody
create trigger a_page_sent_it before insert on public.comandas for each row
  when (current_user in ('zantivo_account', 'zantivo_staff')) execute function private.sent_from_page();
