-- Orders that the guests at a table send to the kitchen from their phones: all of their cart together, or each the own dishes.

/** By its category's name, as the phones do that offer one: a dessert goes with the desserts, whoever orders it. */
create function private.is_dessert(line jsonb) returns boolean language sql stable set search_path = '' as $$
  select exists (select from public.categorias where nombre ~* 'postre|dessert'
    and id = case when private.is_id(line ->> 'categoria_id') then (line ->> 'categoria_id')::uuid end)
$$;

/** A line of the cart as the kitchen gets it. Later courses of a set menu wait until the waiter releases them. */
create function private.lines_to_cook(lines jsonb, diner public.comensales) returns jsonb
  language sql stable set search_path = '' as $$
  select jsonb_agg(line || jsonb_build_object(
    'comensal_id', diner.id,
    'comensal_nombre', diner.nombre,
    'creado_el', to_char(now() at time zone 'utc', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"'),
    'estado_item', case when line ->> 'parent_menu_id' is not null and course > first_course then 'en_espera'
      else coalesce(line ->> 'estado_item', 'en_cocina') end)
    || case when private.is_dessert(line) then '{"pase": 5}' else '{}' end::jsonb order by place)
  from (
    select line, place, course, min(course) over (partition by line ->> 'parent_menu_id') as first_course
    from jsonb_array_elements(lines) with ordinality all_lines (line, place), private.as_number(line -> 'pase') course
  ) dishes
$$;

/**
 * A dish that is no product is not on its set menu any more, or another one stands in its place (`isOffItsMenu` of the pages). Who
 * chose from a menu that has gone since is served to the end.
 */
create function private.is_off_its_menu(line jsonb) returns boolean language plpgsql stable set search_path = '' as $$
declare menu uuid := line ->> 'menu_id';
begin
  if line ->> 'id' is null or line ->> 'producto_id' is not null or private.is_to_be_chosen(line)
    or not exists (select from public.menus where id = menu) then
    return false;
  end if;
  return not exists (
    select from public.menu_items dish join public.menu_pases course on course.id = dish.pase_id
    where course.menu_id = menu and strpos(line ->> 'id', dish.id::text) > 0 and (coalesce(dish.nombre_libre, '') = ''
      -- one of another course is followed by the name of that
      or line ->> 'nombre' = dish.nombre_libre or starts_with(line ->> 'nombre', dish.nombre_libre || ' (')));
end $$;

create function private.must_be_at(table_id uuid) returns void language plpgsql stable set search_path = '' as $$
begin
  if access.table_id() is distinct from table_id then
    raise insufficient_privilege using message = 'Mesa no encontrada.';
  end if;
end $$;

/**
 * Makes one order of the table's cart, or of one diner's lines in it. Whoever sends the same a second time finds nothing more
 * to send ("CARRITO_VACIO"). What the kitchen has run out of, or the card has no more, holds the order back until its diner has chosen something else
 * ("AGOTADO: " and the names); when that phone is asleep, the others do not wait for it.
 */
create function private.send_cart(table_id uuid, seating uuid, only_of uuid default null) returns text
  language plpgsql set search_path = '' as $$
declare
  at_table public.mesas;
  wanted record;
  items jsonb := '[]';
  sent uuid[] := '{}';
  senders text[] := '{}';
  sold_out text[] := '{}';
  left_waiting text[] := '{}';
  placed uuid;
begin
  select * into at_table from public.mesas where id = table_id for no key update;
  if at_table.sesion_actual_id is distinct from seating then
    raise 'La cuenta de esta mesa ya se ha cerrado.';
  end if;
  for wanted in
    select c.id, c.lineas, d as diner, private.is_awake(d) as awake, array(
      select distinct coalesce(p.nombre, line ->> 'nombre') from jsonb_array_elements(c.lineas) line
        left join public.productos p on p.id = (line ->> 'producto_id')::uuid
      where line ->> 'producto_id' is not null and p.activo is not true or private.is_off_its_menu(line)) as missing
    from public.carrito_compartido c join public.comensales d on d.id = c.comensal_id
    where c.sesion_id = seating and d.id = coalesce(only_of, d.id) and c.lineas <> '[]'
    order by c.created_at, c.id for update of c
  loop
    if wanted.missing = '{}' then
      items := items || private.lines_to_cook(wanted.lineas, wanted.diner);
      sent := sent || wanted.id;
      senders := senders || (wanted.diner).nombre;
    elsif wanted.awake then
      sold_out := sold_out || wanted.missing;
      perform private.take_back_ready((wanted.diner).id);
    else
      left_waiting := left_waiting || wanted.missing;
    end if;
  end loop;

  if sent = '{}' and left_waiting <> '{}' then
    sold_out := sold_out || left_waiting;
    update public.comensales set listo = false where sesion_id = seating;
  end if;
  if sold_out <> '{}' then
    return 'AGOTADO: ' || (select string_agg(distinct dish, ', ') from unnest(sold_out) dish);
  elsif sent = '{}' then
    return 'CARRITO_VACIO';
  end if;

  perform private.must_serve_guests(at_table.local_id);
  -- whoever sends it at the till has seen who sits there
  perform private.must_be_a_party('platos', device_id, units) from (
    select d.device_id, sum(c.cantidad)::integer as units
    from public.carrito_compartido c join public.comensales d on d.id = c.comensal_id
    where c.id = any (sent) and access.table_id() is not null group by d.device_id order by d.device_id) chosen;
  insert into public.comandas (local_id, mesa_id, sesion_id, items, datos_cliente)
  values (at_table.local_id, table_id, seating, items, jsonb_build_object(
    'comensales', coalesce(at_table.pax, (select count(*) from public.comensales where sesion_id = seating)),
    'creado_por', (select string_agg(sender, ', ') from (select distinct sender from unnest(senders) sender order by sender) s)))
  returning id into placed;
  -- phones make the ids of their lines: a benefit that somebody has used elsewhere stays where it is
  update private.benefit_uses u set comanda_id = placed
  where id = any (sent) and local_id = at_table.local_id and num_nonnulls(u.comanda_id, u.seating, u.payment) = 0;
  perform private.trim_cashback(at_table, placed);
  delete from public.carrito_compartido where id = any (sent);

  -- as when a waiter has sent it
  perform private.say('cashier-global-changes-' || at_table.local_id, 'force_sync',
    jsonb_build_object('mesa_id', table_id, 'comanda', jsonb_build_object('id', placed)));
  perform private.say('mesa_eventos:' || table_id, 'sync_table_status', jsonb_build_object('mesa_id', table_id,
    'payment_data', jsonb_build_object('amount', 0, 'user', senders[1], 'type', 'new_order')));
  return 'OK';
end $$;

/** Sends all that the diners have in their cart. They get ready anew for the next order. */
create function private.send_whole_cart(table_id uuid, seating uuid) returns text
  language plpgsql set search_path = '' as $$
declare outcome text := private.send_cart(table_id, seating);
begin
  if outcome = 'OK' then
    update public.comensales set listo = false where sesion_id = seating and listo;
    perform private.say('mesa_presencia:' || table_id, 'order_sent', jsonb_build_object('sesion_id', seating));
  elsif outcome like 'AGOTADO%' then
    perform private.say('mesa_presencia:' || table_id, 'order_held', jsonb_build_object('motivo', outcome));
  end if;
  return outcome;
end $$;

/**
 * With whom an order goes out together (`takingPart` of the guests' page): who is ready may have put the phone away, and nobody
 * waits for the others who have, nor for who has paid and chooses nothing more.
 */
create function private.takes_part(diner public.comensales) returns boolean language sql stable set search_path = '' as $$
  select diner.listo or private.is_awake(diner) and not (private.has_paid_something(diner)
    and not exists (select from public.carrito_compartido where comensal_id = diner.id))
$$;

/**
 * Sends the whole cart once all who take part are ready ("FALTA: " and the names before). Whoever is alone sends the own dishes.
 */
create function public.confirmar_pedido_grupal(p_mesa_id uuid, p_sesion_id uuid, p_device_id text) returns text
  language plpgsql security definer set search_path = '' as $$
declare
  sender public.comensales;
  others integer;
  missing text;
begin
  perform private.must_be_at(p_mesa_id);
  -- the lock for several who send at once: the others find what the first has left
  perform from public.mesas where id = p_mesa_id for no key update;
  sender := private.must_have_joined(p_device_id);
  if sender.sesion_id <> p_sesion_id then
    raise 'La cuenta de esta mesa ya se ha cerrado.';
  elsif not exists (select from public.carrito_compartido where sesion_id = p_sesion_id) then
    return 'CARRITO_VACIO';
  end if;
  select count(*) filter (where id <> sender.id), string_agg(nombre, ', ' order by nombre) filter (where not listo)
  into others, missing
  from public.comensales c where sesion_id = p_sesion_id and (id = sender.id or private.takes_part(c));
  return case
    when others = 0 then private.send_cart(p_mesa_id, p_sesion_id, sender.id)
    when missing is not null then 'FALTA: ' || missing
    else private.send_whole_cart(p_mesa_id, p_sesion_id) end;
end $$;

/** The till does it for guests who have left their cart unsent. */
create function public.rpc_enviar_carrito(p_mesa_id uuid, p_sesion_id uuid) returns text
  language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero');
  return private.send_whole_cart(p_mesa_id, p_sesion_id);
end $$;

/** Sends the diner's own dishes; those of the others stay in the cart. */
create function public.confirmar_pedido_individual(
  p_mesa_id uuid, p_sesion_id uuid, p_comensal_id uuid, p_device_id text
) returns text language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_be_at(p_mesa_id);
  if (private.must_have_joined(p_device_id)).id <> p_comensal_id then
    raise insufficient_privilege using message = 'Solo puedes enviar tus platos.';
  end if;
  return private.send_cart(p_mesa_id, p_sesion_id, p_comensal_id);
end $$;

grant execute on function public.confirmar_pedido_grupal, public.confirmar_pedido_individual to zantivo_anon;
grant execute on function public.rpc_enviar_carrito to zantivo_account, zantivo_staff;

-- ---------------------------------------------------------------- the dessert for later

/** A set menu with its courses and dishes, as pages read it. */
create function private.whole_menu(menu uuid) returns jsonb
  language sql stable set search_path = '' as $$
  select to_jsonb(m) || jsonb_build_object('menu_pases', (
    select coalesce(jsonb_agg(to_jsonb(c) || jsonb_build_object('menu_items', (
        select coalesce(jsonb_agg(to_jsonb(i) order by i.posicion), '[]') from public.menu_items i where i.pase_id = c.id))
      order by c.orden), '[]')
    from public.menu_pases c where c.menu_id = m.id))
  from public.menus m where m.id = menu
$$;

/**
 * The set menu from which a dessert is to be chosen, also when it is not offered any more. `p_linea` is the id of the line
 * that waits. Null when none does. Guests may have several of a kind: `con` has the other dishes of this one.
 */
create function public.rpc_menu_del_postre(p_comanda_id uuid, p_linea text) returns jsonb
  language sql stable security definer set search_path = '' as $$
  select private.whole_menu(m.id) || jsonb_build_object('con', (
    select coalesce(jsonb_agg(jsonb_build_object('id', dish -> 'id', 'nombre', dish -> 'nombre', 'menu_id', dish -> 'menu_id',
      'producto_id', dish -> 'producto_id') order by sent.creado_el, place), '[]')
    from public.comandas sent, jsonb_array_elements(sent.items) with ordinality dishes (dish, place)
    where sent.sesion_id = o.sesion_id and dish ->> 'parent_menu_id' = line ->> 'parent_menu_id'
      and not private.is_cancelled(dish) and not private.is_to_be_chosen(dish)))
  from public.mesas t
  -- guests who have paid may choose it when others sit there already
  join public.comandas o on o.local_id = t.local_id
  cross join jsonb_array_elements(o.items) line
  join public.menus m on m.id::text = line ->> 'menu_id' and m.local_id = t.local_id
  where t.id = access.table_id() and o.id = p_comanda_id and line ->> 'id' = p_linea and private.is_to_be_chosen(line)
$$;

grant execute on function public.rpc_menu_del_postre to zantivo_anon;
