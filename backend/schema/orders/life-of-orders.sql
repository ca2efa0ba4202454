-- An order's life: what is done each time it is sent or changed, in this order, whoever does it, and what each role may do
-- to it from its pages. It is charged, moved, handed over and given back by functions of their own, which write it too.

-- ---------------------------------------------------------------- sent

create function private.order_sent() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_be_one_days_orders(new.local_id);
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
create trigger order_sent before insert on public.comandas for each row execute function private.order_sent();

-- ---------------------------------------------------------------- changed

create function private.order_changed() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare amount numeric;
begin
  -- Kitchens and waiters write late: a paid order stays paid and a cancelled one cancelled, only its lines go on.
  if old.estado in ('pagada', 'cancelada') then
    if old.estado = 'pagada' and new.estado = 'cancelada' and (old.mesa_id is null or not new.pagado)
      or old.pagado and new.total < old.total and new.items = old.items then
      -- its money was given back, all of it or a part
      return new;
    elsif old.estado = 'pagada' and (new.estado = 'cancelada' or new.total <> old.total
      or new.items <> old.items and private.total_of(new.items, 2) <> private.total_of(old.items, 2)) then
      raise 'La comanda ya está cobrada.';
    end if;
    new.estado := old.estado;
    new.pagado := old.pagado;
  end if;

  -- the guests have moved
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

  if private.last_added(new.items) > private.last_added(old.items) then
    new := private.told_anew(old, new);
  end if;

  -- What was paid stays. A payment that sets the total itself has its reasons.
  if not old.pagado and new.total = old.total and (new.items <> old.items or new.tipo <> old.tipo
    or new.tipo <> 'Mesa' and new.datos_cliente <> old.datos_cliente) then
    amount := private.total_of_order(new);
    if amount <> old.total and amount <> private.total_of_order(old) then
      new.total := amount;
    end if;
  end if;

  -- the kitchen marks dishes, the till whole orders; what has waited at the pass was cooked before it is served
  if new.estado = 'listo' and old.estado <> 'listo' and (old.listo_el is null or private.is_cooking(old.items))
    or new.items <> old.items and private.is_cooking(old.items) and not private.is_cooking(new.items) then
    new.listo_el := now();
  end if;
  return new;
end $$;
create trigger order_changed before update on public.comandas for each row execute function private.order_changed();

/** A dish was added to an order that had been sent: kitchen and printers hear of it as of a new one. */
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
  now.impresa := false;
  if before.impresa then
    now.impresa_hasta := coalesce(before.impresa_hasta, private.last_added(before.items));
  elsif before.impresa_en <> '{}' then
    -- some of its tickets are out without it: all of it is printed anew
    now.impresa_en := '{}';
    now.impresion_dudosa := true;
  end if;
  return now;
end $$;

/**
 * Dishes that come to an order that has been sent are numbered: by that they are printed on their own. 0 when none has. A device may
 * have sent any number, with which the order still has to be paid.
 */
create function private.last_added(lines jsonb) returns integer language sql immutable as $$
  select case when lines @? '$[*].anadido' then (
    select coalesce(max(greatest(0, least(1000000, added::text::numeric)))::integer, 0)
    from jsonb_path_query(lines, '$[*].anadido ? (@.type() == "number")') added) else 0 end
$$;

create function private.is_cooking(lines jsonb) returns boolean language sql immutable as $$
  select lines @? '$[*] ? (!(@.es_menu == true && exists(@.sub_items[*]))
      && (!exists(@.estado_item) || @.estado_item == "en_cocina"))'
    or lines @? '$[*].sub_items[*] ? (!exists(@.estado_item) || @.estado_item == "en_cocina")'
$$;

/** What leaves a bill leaves something behind: the price of its set menu for the other dishes, its benefit for the member. */
create function private.left_the_bill() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if old.items @? '$[*] ? (@._menu_base_charged == true)' then
    perform private.hand_menu_prices_on(old, new);
  end if;
  perform private.give_benefits_back(private.benefits_gone_from(new));
  return null;
end $$;
create trigger left_the_bill after update on public.comandas for each row
  when (old.estado <> 'cancelada' and (new.items <> old.items or new.estado = 'cancelada'))
  execute function private.left_the_bill();

-- ---------------------------------------------------------------- who may do what

/** What each role may do to an order from its pages. What is not named here is refused, and managers may do all of it. */
create function private.may_do(roles text[], what text) returns boolean language sql immutable set search_path = '' as $$
  select exists (select from (values
    -- a dish waits, cooks, is at the pass and is served, and back; the kitchen is through with an order
    ('steps', array['Cocina', 'Camarero', 'Cajero']),
    -- notes, "Sale Ya", the course that was released last, how many sit at the table
    ('notes', array['Camarero', 'Cajero']),
    -- the dessert that was left for later is chosen, also by guests who have paid
    ('dessert', array['Camarero', 'Cajero']),
    -- dishes are taken out, all of them too
    ('dishes', array['Camarero', 'Cajero']),
    -- a dish is on the house
    ('gifts', array['Cajero'])
  ) rights (named, allowed) where named = what and roles && (allowed || 'Manager'::text))
$$;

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
  return new;
end $$;
-- by their names before what is done for everybody
create trigger a_page_sent_it before insert on public.comandas for each row
  when (current_user in ('zantivo_account', 'zantivo_staff')) execute function private.sent_from_page();

create function private.changed_from_page() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  roles text[] := array(select unnest(p.roles) from private.posts() p where p.local_id = old.local_id);
  is_closed boolean := old.pagado or old.estado in ('pagada', 'cancelada');
  what text;
begin
  if old.estado in ('pagada', 'cancelada') and new.estado <> 'cancelada' then
    -- it writes late
    new.estado := old.estado;
  end if;
  -- a page may have read a part of the customer's data only
  new.datos_cliente := old.datos_cliente || new.datos_cliente;
  foreach what in array private.done_to(old, new) loop
    if is_closed and (what not in ('steps', 'notes', 'dessert') or what = 'dessert' and old.estado = 'cancelada') then
      raise '%', case old.estado when 'cancelada' then 'La comanda está cancelada.' else 'La comanda ya está cobrada.' end;
    elsif not private.may_do(roles, what) then
      raise insufficient_privilege using message = 'No tienes permiso para cambiar eso en la comanda.';
    end if;
  end loop;
  return new;
end $$;
create trigger a_page_changed_it before update on public.comandas for each row
  when (current_user in ('zantivo_account', 'zantivo_staff')) execute function private.changed_from_page();

/** What a change does to an order, in the words of `may_do`; "other" is nothing that a page does. */
create function private.done_to(before public.comandas, now public.comandas) returns text[]
  language plpgsql immutable set search_path = '' as $$
declare
  done text[] := '{}';
  -- what is taken along goes its way by functions, from its kitchen on
  states constant text[] := case before.tipo when 'Mesa' then '{abierta,pendiente_pago,en_cocina,listo,parcial}'
    else '{en_cocina,listo}' end;
begin
  if now.items <> before.items then
    done := done || private.done_to_lines(before.items, now.items);
  end if;
  if now.estado <> before.estado then
    done := done || case when array[now.estado, before.estado] <@ states then 'steps'
      when now.estado = 'cancelada' and before.tipo = 'Mesa' and not now.items @? '$[*].pagado_el ? (@ != null)' then 'dishes'
      else 'other' end;
  end if;
  if (now.urgente, now.ultimo_pase_marchado, now.ultimo_pase_marchado_el)
    is distinct from (before.urgente, before.ultimo_pase_marchado, before.ultimo_pase_marchado_el) then
    done := done || 'notes'::text;
  end if;
  if now.datos_cliente <> before.datos_cliente then
    done := done || case when now.datos_cliente - 'comensales' = before.datos_cliente - 'comensales'
      and private.as_number(now.datos_cliente -> 'comensales') between 0 and 999 then 'notes' else 'other' end;
  end if;
  return done;
end $$;

create function private.done_to_lines(before jsonb, now jsonb) returns text
  language plpgsql immutable set search_path = '' as $$
declare
  notes constant text[] := '{notas,nota,urgente,urgente_marcado_el}';
  prices constant text[] := '{precio_unitario,precio_menu,suplemento,recargo,_menu_base_charged,es_regalo}';
begin
  if private.as_sold(before, '{}') = private.as_sold(now, '{}') then
    return 'steps';
  elsif private.as_sold(before, notes) = private.as_sold(now, notes) then
    return 'notes';
  elsif private.has_only_desserts_chosen(before, now, notes) then
    return 'dessert';
  elsif exists (select from private.more_in(
      jsonb_path_query_array(now, '$[*] ? (@.pagado_el != null)'), jsonb_path_query_array(before, '$[*] ? (@.pagado_el != null)'), notes))
  then
    -- what was paid on its own has gone
    return 'other';
  elsif not exists (select from private.more_in(before, now, notes)) then
    return 'dishes';
  elsif not exists (select from private.more_in(before, now, notes || prices))
    and not exists (select from private.more_in(before, now, notes) line
      where line -> 'es_regalo' is distinct from 'true' or private.unit_price(line) <> 0
        or coalesce(private.as_number(line -> 'precio_menu'), 0) <> 0) then
    return 'gifts';
  end if;
  return 'other';
end $$;

/** The lines without what kitchen and waiters do about them, and without these keys. A cancelled one is another line. */
create function private.as_sold(lines jsonb, without text[]) returns jsonb
  language plpgsql immutable set search_path = '' as $$
begin
  return (select coalesce(jsonb_agg(line - '{estado_item,_paso,_cancelled,subItems,sub_items,off,dishes}'::text[] - without
    || case when private.is_cancelled(line) then '{"off": true}' else '{}' end::jsonb
    || case when coalesce(line -> 'subItems', line -> 'sub_items', '[]') = '[]' then '{}'
      else jsonb_build_object('dishes', private.as_sold(coalesce(line -> 'subItems', line -> 'sub_items'), without)) end
    order by place), '[]')
  from jsonb_array_elements(lines) with ordinality all_lines (line, place));
end $$;

/** Of which lines there are more units now than before, wherever they stand and however they are split. */
create function private.more_in(before jsonb, now jsonb, without text[]) returns setof jsonb
  language sql immutable set search_path = '' as $$
  with units as (
    select line - '{cantidad,off}'::text[] as line, sign,
      sign * coalesce(private.as_number(line -> 'cantidad'), 1) as units, line ? 'off' as is_off
    from (values (1, private.as_sold(now, without)), (-1, private.as_sold(before, without))) both_of_them (sign, lines),
      jsonb_array_elements(lines) line
  )
  select line from units group by line having sum(units) > 0 or sum(units) filter (where not is_off) > 0
$$;

/**
 * A dessert that stands in the place of one that was left for later, in the same course of the same set menu. It may cost more,
 * unless that one has been paid.
 */
create function private.is_chosen_dessert(line jsonb, before jsonb, now jsonb) returns boolean
  language sql immutable set search_path = '' as $$
  select exists (
    select from jsonb_array_elements(before) waiting
    where waiting ->> 'nombre' = 'Para más tarde' and not private.is_cancelled(waiting)
      and private.only_keys(waiting, 'parent_menu_id', 'menu_pase_id', 'menu_id', 'precio_menu', 'recargo', 'pagado_el')
        = private.only_keys(line, 'parent_menu_id', 'menu_pase_id', 'menu_id', 'precio_menu', 'recargo', 'pagado_el')
      and (private.unit_price(line) = private.unit_price(waiting)
        or waiting ->> 'pagado_el' is null and private.unit_price(line) > private.unit_price(waiting))
      and not exists (select from jsonb_array_elements(now) still where still -> 'id' = waiting -> 'id'))
$$;

/** Nothing else has come or gone. */
create function private.has_only_desserts_chosen(before jsonb, now jsonb, notes text[]) returns boolean
  language sql immutable set search_path = '' as $$
  select count(*) > 0 and bool_and(private.is_chosen_dessert(line, before, now))
    and count(*) = (select count(*) from private.more_in(now, before, notes))
  from private.more_in(before, now, notes) line
$$;
