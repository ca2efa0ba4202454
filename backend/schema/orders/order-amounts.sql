-- The price of an order, whose it is, and the price of a set menu that was sent in several orders.

/** An amount in the data of an order's customer; 0 when there is none. */
create function private.extra(placed public.comandas, key text) returns numeric language sql immutable as $$
  select greatest(0, coalesce(private.number_in(placed.datos_cliente, key), 0))
$$;

/** The lines charged for an order: its own and, when it is taken along, what its customer's data say. */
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
      ('Propina', tip, '{"es_propina": true, "iva_pct": 0}'),
      ('Envío', delivery, '{}'),
      -- given at the checkout, off everything; of an order that is cheaper by now the same share
      ('Descuento al cobrar', -least(private.extra(placed, 'descuento_cobro'), round((discounted + tip + delivery)
        * coalesce(private.number_in(placed.datos_cliente, 'descuento_cobro_parte'), 1), decimals)),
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

/**
 * The seating for which an order is stored. It names that for which it was taken; one that arrives just after its table was freed
 * opens it again.
 */
create function private.seating_for(placed public.comandas) returns uuid
  language plpgsql set search_path = '' as $$
begin
  if not placed.pagado and placed.estado not in ('pagada', 'cancelada') then
    return private.seat(placed.mesa_id, placed.local_id, acting_for => placed.sesion_id);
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

/** A lock: orders of one seating that change at once must not all take over a price, nor all leave it to the others. */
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
create function private.hand_menu_prices_on(before public.comandas, now public.comandas) returns void
  language plpgsql set search_path = '' as $$
declare menu text;
begin
  perform private.lock_menus_of(before.sesion_id);
  for menu in
    select private.menus_charged_in(before.items)
    except select private.menus_charged_in(now.items) where now.estado <> 'cancelada'
  loop
    -- stored with its price, the dish is priced like in every other change
    update public.comandas set items = private.with_menu_prices(items, '{}') where id = (
      select o.id from public.comandas o, jsonb_array_elements(o.items) dish
      where o.sesion_id = before.sesion_id and o.id <> before.id and not o.pagado and o.estado not in ('pagada', 'cancelada')
        and dish ->> 'parent_menu_id' = menu and private.is_menu_dish(dish) and private.is_owed(dish)
        and not private.is_to_be_chosen(dish)
      order by o.creado_el, o.id limit 1);
  end loop;
end $$;
