-- Guests who go to another table, or are joined with those of a busy one.

/**
 * The lock before any table's: whoever has to find the tables of orders that were paid waits until no guests are on their way.
 */
create function private.hold_moves(restaurant uuid) returns void language sql set search_path = '' as $$
  select pg_advisory_xact_lock(hashtextextended('moves ' || restaurant, 0))
$$;

/** Takes the guests' orders, cart and begun payments along to the other table. What they have had stays where they had it. */
create function private.take_along(from_table uuid, of_guests uuid, to_table uuid) returns void
  language sql set search_path = '' as $$
  update private.unpaid_orders set mesa_id = to_table where mesa_id = from_table;
  update public.comandas set mesa_id = to_table where sesion_id = of_guests and por_servir;
  update public.carrito_compartido set mesa_id = to_table where sesion_id = of_guests;
  -- parts come off the bill that is still open
  update public.pagos set mesa_id = to_table where mesa_sesion_id = of_guests and tipo_pago like 'parcial%';
  update public.pending_table_payments set mesa_id = to_table, cobro = cobro || jsonb_build_object('p_mesa_id', to_table)
  where estado = 'pendiente' and cobro ->> 'p_sesion_id' = of_guests::text
$$;

/** Guests who move take everything along: their seating itself goes to the other table. */
create function private.move_guests(origin public.mesas, target uuid) returns void
  language plpgsql set search_path = '' as $$
begin
  update public.mesa_sesiones set mesa_id = target where id = origin.sesion_actual_id;
  update public.mesas set estado = 'ocupada', sesion_actual_id = origin.sesion_actual_id, pax = origin.pax,
    comensales = origin.comensales, llamada_camarero = origin.llamada_camarero, cliente_id = origin.cliente_id,
    descuento_aplicado = origin.descuento_aplicado, valor_descuento_actual = origin.valor_descuento_actual,
    tipo_descuento = origin.tipo_descuento, split_config = origin.split_config
  where id = target;
  perform private.take_along(origin.id, origin.sesion_actual_id, target);
end $$;

-- ---------------------------------------------------------------- two parties become one

/** Two parties share their bill, what they have chosen, and their phones. Who had joined at both tables is one diner. */
create function private.merge_seatings(from_seating uuid, to_seating uuid) returns void
  language plpgsql set search_path = '' as $$
declare twice record;
begin
  update public.comandas set sesion_id = to_seating where sesion_id = from_seating;
  update public.pagos set mesa_sesion_id = to_seating where mesa_sesion_id = from_seating;
  update public.pending_table_payments set cobro = cobro || jsonb_build_object('p_sesion_id', to_seating)
  where estado = 'pendiente' and cobro ->> 'p_sesion_id' = from_seating::text;
  update private.benefit_uses set seating = to_seating where seating = from_seating;
  update private.cart_lines set sesion_id = to_seating where sesion_id = from_seating;
  for twice in
    select here.id, here.cliente_id, there.id as known from public.comensales here
      join public.comensales there on there.sesion_id = to_seating and there.device_id = here.device_id
    where here.sesion_id = from_seating
  loop
    update public.comensales set cliente_id = twice.cliente_id where id = twice.known and cliente_id is null;
    update public.carrito_compartido set comensal_id = twice.known,
      item_data = item_data || jsonb_build_object('comensal_id', twice.known) where comensal_id = twice.id;
    update public.comandas set items = replace(items::text, twice.id::text, twice.known::text)::jsonb
    where sesion_id = to_seating and items @> jsonb_build_array(jsonb_build_object('comensal_id', twice.id));
    update public.pagos set datos_cliente = datos_cliente || jsonb_build_object('comensal_id', twice.known)
    where mesa_sesion_id = to_seating and datos_cliente ->> 'comensal_id' = twice.id::text;
    update public.pending_table_payments set comensal_id = twice.known where comensal_id = twice.id;
    delete from public.comensales where id = twice.id;
  end loop;
  update public.comensales set sesion_id = to_seating where sesion_id = from_seating;
  update public.carrito_compartido set sesion_id = to_seating where sesion_id = from_seating;
end $$;

/** An amount that comes off these orders, by what each diner has in each of them: whoever pays the own dishes has the own share. */
create function private.shares_of_diners(orders uuid[], amount numeric, decimals integer)
  returns table (id uuid, diner text, name text, share numeric) language sql stable set search_path = '' as $$
  with dishes as (
    select o.id, line ->> 'comensal_id' as diner, line ->> 'comensal_nombre' as name, sum(private.amount(line, decimals)) as cost
    from public.comandas o, jsonb_array_elements(items) line
    where o.id = any (orders) and private.is_owed(line) and line -> 'club_meta' ->> 'type' is distinct from 'cashback'
    group by 1, 2, 3 having sum(private.amount(line, decimals)) > 0
  ), up_to as (
    select *, round(amount * sum(cost) over place / sum(cost) over (), decimals) as off
    from dishes window place as (order by dishes.id, dishes.diner, dishes.name)
  )
  select u.id, u.diner, u.name, off - lag(off, 1, 0) over (order by u.id, u.diner, u.name) from up_to u
$$;

/**
 * A table's discount stays with the dishes for which it was: it becomes lines of their orders, which name the code that gave it
 * (`canje`).
 */
create function private.leave_discount_to_dishes(table_id uuid) returns void
  language plpgsql set search_path = '' as $$
declare
  at_table public.mesas;
  bill record;
begin
  select * into at_table from public.mesas where id = table_id;
  bill := private.bill_of(at_table);
  if bill.discount > 0 then
    update public.comandas o set items = items || off.lines
    from (
      select s.id, jsonb_agg(private.adjustment('Descuento: ' || at_table.valor_descuento_actual, -share) -> 0
        || jsonb_strip_nulls(jsonb_build_object(
          'canje', at_table.tipo_descuento, 'comensal_id', diner, 'comensal_nombre', s.name))) as lines
      from public.locales l, private.shares_of_diners(bill.orders, bill.discount, private.decimals(l.config_fiscal)) s
      where l.id = at_table.local_id and share <> 0 group by s.id) off
    where o.id = off.id;
  end if;
  update public.mesas set descuento_aplicado = false, valor_descuento_actual = null, tipo_descuento = null
  where id = table_id and descuento_aplicado;
end $$;

/** What these dishes cost, paid or not. */
create function private.worth_of_dishes(lines jsonb, decimals integer) returns numeric
  language sql immutable set search_path = '' as $$
  select coalesce(sum(private.amount(line, decimals)), 0) from jsonb_array_elements(lines) line
  where not private.is_cancelled(line) and private.takes_off(line) is not true
$$;

/**
 * A percentage that guests have brought along to the others' table is one of the dishes that are left to them: when one is taken
 * off or given away, less comes off. What is paid apart takes its share along by itself.
 */
create function private.with_percentages(before jsonb, now jsonb, restaurant uuid) returns jsonb
  language plpgsql stable set search_path = '' as $$
declare
  decimals integer := (select private.decimals(config_fiscal) from public.locales where id = restaurant);
  percentage constant text := '^Descuento: -\s*(\d+(?:[.,]\d+)?)\s*%';
begin
  if private.worth_of_dishes(before, decimals) = private.worth_of_dishes(now, decimals)
    or jsonb_path_query_array(before, '$[*].pagado_el') <> jsonb_path_query_array(now, '$[*].pagado_el') then
    return now;
  end if;
  return (
    select jsonb_agg(case when line -> 'es_descuento' = 'true' and private.is_owed(line) and line ->> 'nombre' ~ percentage
      then line || jsonb_build_object('precio_unitario', -round(
        replace(substring(line ->> 'nombre' from percentage), ',', '.')::numeric / 100 * (
          select coalesce(sum(private.amount(dish, decimals)), 0) from jsonb_array_elements(now) dish
          where private.is_owed(dish) and private.takes_off(dish) is not true
            and dish ->> 'comensal_id' is not distinct from line ->> 'comensal_id'), decimals))
      else line end order by place)
    from jsonb_array_elements(now) with ordinality all_lines (line, place));
end $$;

/** The guests of one table sit down with those of another. A bill that was divided among some of them is now that of all. */
create function private.join_guests(from_table uuid, to_table uuid) returns void
  language plpgsql set search_path = '' as $$
declare
  origin public.mesas;
  target public.mesas;
begin
  perform private.leave_discount_to_dishes(from_table);
  perform private.leave_discount_to_dishes(to_table);
  select * into origin from public.mesas where id = from_table;
  select * into target from public.mesas where id = to_table;
  perform private.take_along(origin.id, origin.sesion_actual_id, target.id);
  perform private.merge_seatings(origin.sesion_actual_id, target.sesion_actual_id);
  update public.mesas set split_config = null,
    pax = nullif(coalesce(origin.pax, 0) + coalesce(pax, 0), 0),
    comensales = coalesce(origin.comensales, 0) + coalesce(comensales, 0),
    llamada_camarero = coalesce(llamada_camarero, false) or coalesce(origin.llamada_camarero, false),
    cliente_id = coalesce(cliente_id, origin.cliente_id)
  where id = target.id;
  -- together they have paid once both have
  update public.mesa_sesiones s
  set pagada_el = case when s.pagada_el is not null and other.pagada_el is not null then greatest(s.pagada_el, other.pagada_el) end
  from public.mesa_sesiones other where s.id = target.sesion_actual_id and other.id = origin.sesion_actual_id;
end $$;

-- ---------------------------------------------------------------- what the pages call

/**
 * Moves the guests of a table with all that is theirs to a free one, or joins them with those of a busy one. `p_juntar` says
 * which of the two the person chose: the table may have changed since.
 */
create function public.rpc_cambiar_mesa(
  p_mesa_origen uuid, p_mesa_destino uuid, p_juntar boolean, p_sesion_id uuid default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  origin public.mesas;
  target public.mesas;
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_origen), 'Cajero', 'Camarero');
  perform private.hold_moves((select local_id from public.mesas where id = p_mesa_origen));
  -- what is being paid from a phone goes first: it is registered in this order too
  perform from public.pending_table_payments where mesa_id = p_mesa_origen and estado = 'pendiente' order by id for no key update;
  -- always locked in one order, or two moves across each other would deadlock
  perform from public.mesas where id in (p_mesa_origen, p_mesa_destino) order by id for no key update;
  perform private.must_sit_there(p_sesion_id, p_mesa_origen);
  perform private.must_have_no_card_waiting(p_mesa_origen);
  select * into origin from public.mesas where id = p_mesa_origen;
  select * into target from public.mesas where id = p_mesa_destino and local_id = origin.local_id;
  if target.id is null or target.id = origin.id then
    raise 'Mesa no encontrada.';
  elsif p_juntar and target.estado = 'libre' then
    raise 'La mesa % ha quedado libre. Vuelve a elegir.', target.numero_mesa;
  elsif not p_juntar and target.estado = 'ocupada' then
    raise 'La mesa % se ha ocupado. Vuelve a elegir.', target.numero_mesa;
  elsif origin.estado = 'libre' then
    if p_juntar then
      -- they are there already: a colleague was quicker, or the first answer was lost
      return;
    end if;
    -- its guests have gone, and nobody would sit at the other one
    raise 'La mesa % ha quedado libre. Vuelve a elegir.', origin.numero_mesa;
  elsif p_juntar then
    perform private.seat(target.id, target.local_id, acting_for => target.sesion_actual_id);
    perform private.join_guests(origin.id, target.id);
  else
    perform private.move_guests(origin, target.id);
  end if;
  update public.mesas set estado = 'libre' where id = origin.id;
end $$;

grant execute on function public.rpc_cambiar_mesa to zantivo_account, zantivo_staff;
