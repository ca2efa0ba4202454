-- The loyalty club on the diners' phones. A member is known by the sign-in beside the table's token, never by what the page
-- says. What is spent lies in the cart until it is ordered; the id of its row is the benefit's key.

/**
 * The caller's own row among the customers of a restaurant, by the verified address of the sign-in: the one that the account
 * has, else the oldest under that address that belongs to no account. All null when there is none.
 */
create function private.known_member(restaurant uuid) returns public.clientes
  language sql stable set search_path = '' as $$
  select c from public.clientes c
  where local_id = restaurant and access.email() is not null
    and (auth_user_id = access.account() or auth_user_id is null and email = access.email())
  order by auth_user_id nulls last, creado_el, id limit 1
$$;

/** The same row, which from now on belongs to the account; a new one where there was none. */
create function private.claim_member(restaurant uuid, called text default null) returns public.clientes
  language plpgsql set search_path = '' as $$
declare
  address text := access.email();
  member public.clientes;
  known_as text := nullif(private.plain_line(called, 60), '');
begin
  if address is null then
    raise insufficient_privilege using message = 'Entra en el Club con tu email.';
  end if;
  -- a lock, as two phones may sign in at once
  perform pg_advisory_xact_lock(hashtextextended('member ' || restaurant || ' ' || address, 0));
  select * into member from private.known_member(restaurant);
  if member.id is null then
    insert into public.clientes (local_id, email, auth_user_id, nombre)
    values (restaurant, address, access.account(), coalesce(known_as, split_part(address, '@', 1))) returning * into member;
    return member;
  end if;
  if coalesce(member.nombre, '') <> '' and member.nombre not like '%@%' then
    known_as := null;
  end if;
  -- at the till somebody else's address may have been put on the card
  if member.auth_user_id is null or known_as is not null or member.email is distinct from address then
    update public.clientes set auth_user_id = access.account(), email = address, nombre = coalesce(known_as, nombre)
    where id = member.id returning * into member;
  end if;
  return member;
end $$;

/** The member who is signed in at the table; all null when nobody is. */
create function private.member_at_table() returns public.clientes
  language sql stable set search_path = '' as $$
  select c from public.clientes c
  where local_id = access.table_restaurant() and auth_user_id = access.account() and access.email() is not null
$$;

/** A member's card: balance, stamp cards, and prizes with the one that was taken earlier. Null for nobody. */
create function private.club_card(member public.clientes) returns jsonb
  language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'id', member.id, 'nombre', member.nombre, 'email', member.email,
    'puntos', member.puntos, 'saldo_cashback', member.saldo_cashback,
    'tarjetas', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'menu_id', menu_id, 'menu_nombre', menu_nombre,
        'current_stamps', current_stamps, 'total_redeemed_menus', total_redeemed_menus) order by menu_nombre, id), '[]')
      from public.menu_loyalty_cards where customer_id = member.id),
    'premios', (select coalesce(jsonb_agg(jsonb_build_object('id', p.id, 'nombre', p.nombre, 'descripcion', p.descripcion,
        'imagen_url', p.imagen_url, 'puntos_coste', coalesce(p.puntos_coste, 0), 'pendiente', taken.id, 'hasta', taken.last_day)
        order by p.puntos_coste, p.nombre), '[]')
      from public.productos p left join lateral (
        select r.id, case when fecha_expiracion < '2100-01-01' then
            ((fecha_expiracion - interval '1 second') at time zone zona_horaria)::date end as last_day
        from public.recompensas_clientes r join public.locales l on l.id = r.local_id
        where cliente_id = member.id and producto_id = p.id and estado = 'Pendiente'
          and (fecha_expiracion <= now()) is not true
        order by fecha_expiracion, created_at, r.id limit 1) taken on true
      where local_id = member.local_id
        -- what was paid for stays the member's, also when it is no prize for others any more
        and (taken.id is not null or es_premio and private.prize_ends(p) > now())))
  where member.id is not null
$$;

/** The card of the member who is signed in at the table; null when nobody is. */
create function public.rpc_mi_club() returns jsonb
  language sql stable security definer set search_path = '' as $$
  select private.club_card(private.member_at_table())
$$;

/**
 * Signs the member in at the table: makes one of a new guest, who then also sits there as a diner, and links both. The till
 * shows whoever was first as the table's own member.
 */
create function public.rpc_entrar_club(p_device_id text, p_nombre text default null, p_acepta_marketing boolean default false)
  returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  at_table public.mesas := private.own_table();
  member public.clientes;
begin
  perform from public.mesas where id = at_table.id for no key update;
  member := private.claim_member(at_table.local_id, p_nombre);
  if (private.diner_with(p_device_id)).id is null then
    -- the own card can be looked at when nobody serves
    if private.is_closed(at_table.local_id) then
      return public.rpc_mi_club();
    end if;
    perform public.rpc_unirse_mesa(coalesce(nullif(member.nombre, 'Cliente'), split_part(member.email, '@', 1)), p_device_id);
  end if;
  update public.comensales set cliente_id = member.id
  where id = (private.diner_with(p_device_id)).id and cliente_id is distinct from member.id;
  update public.mesas set cliente_id = member.id where id = at_table.id and cliente_id is null;
  update public.clientes set acepta_marketing = true where id = member.id and p_acepta_marketing and not acepta_marketing;
  return public.rpc_mi_club();
end $$;

grant execute on function public.rpc_mi_club, public.rpc_entrar_club to zantivo_anon;

-- ---------------------------------------------------------------- benefits in the cart

/** Locks the balance of the member who spends something for this row; all null when that has been done already. */
create function private.member_to_spend(row_id uuid) returns public.clientes
  language plpgsql set search_path = '' as $$
declare member public.clientes;
begin
  perform from public.mesas where id = access.table_id() for no key update;
  if exists (select from private.benefit_uses where id = row_id) then
    return null;
  end if;
  select * into member from public.clientes where id = (private.member_at_table()).id for no key update;
  if not found then
    raise 'Entra antes en el Club con tu email.';
  end if;
  return member;
end $$;

/** Whether the club gives something at a table that has a discount already, is for the restaurant to say. */
create function private.must_allow_benefit(words text) returns void
  language plpgsql set search_path = '' as $$
begin
  if (select descuento_aplicado from public.mesas where id = access.table_id()) and not exists (
    select from public.config_marketing where local_id = access.table_restaurant() and permitir_acumulacion
  ) then
    raise '%', words;
  end if;
end $$;

/** Puts cashback into the cart and takes it off the balance. Never more than the table would owe. */
create function public.rpc_cashback_en_carrito(p_device_id text, p_id uuid, p_importe numeric) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  diner public.comensales := private.must_have_joined(p_device_id);
  member public.clientes := private.member_to_spend(p_id);
  restaurant public.locales;
  at_table public.mesas;
  amount numeric;
begin
  if member.id is null then
    return;
  end if;
  perform private.must_allow_benefit('Ya has aplicado un beneficio en esta mesa. No se permite acumulación.');
  select * into at_table from public.mesas where id = access.table_id();
  select * into restaurant from public.locales where id = at_table.local_id;
  amount := private.money(restaurant, p_importe);
  if (amount > 0 and amount <= member.saldo_cashback) is not true then
    raise 'Importe mayor que el saldo disponible';
  elsif amount > (private.bill_with_cart(at_table) ->> 'total')::numeric then
    raise 'La mesa debe menos que eso.';
  end if;
  insert into private.benefit_uses (id, local_id, kind, customer, cashback)
  values (p_id, member.local_id, 'cashback', member.id, amount);
  perform private.change_balance(member.id, 'club ' || p_id, 0, -amount);
  perform private.put_in_cart(p_device_id, p_id, 1,
    jsonb_build_object('id', 'cb-' || p_id, 'precio_unitario', -amount, 'precio_base', -amount, 'precio', -amount,
      'nombre', 'Descuento Saldo (-' || trim_scale(amount) || private.currency_symbol(restaurant.config_fiscal) || ')',
      'es_fidelidad', true, 'is_cashback', true),
    jsonb_build_array(private.club_line(p_id, '💰 Cashback ' || diner.nombre, amount,
      jsonb_build_object('type', 'cashback', 'amount', amount, 'client_id', member.id))));
end $$;

/** A benefit as a line of an order, which takes it off the bill. Nobody has to cook or carry it. */
create function private.club_line(key uuid, label text, amount numeric, meta jsonb) returns jsonb
  language sql immutable set search_path = '' as $$
  select jsonb_build_object('id', 'club_discount_' || key, 'nombre', label, 'cantidad', 1, 'precio_unitario', -amount,
    'precio_base', -amount, 'categoria_id', '__club_discount__', 'es_club_discount', true, 'estado_item', 'servido',
    'club_meta', meta || jsonb_build_object('clave', key))
$$;

/**
 * Puts a prize into the cart: for its points, or one that the member has taken before (`reward`). `item` and `lines` are those
 * of the product, `shown` the points that the page has named. A prize whose row leaves the cart stays the member's, to be used
 * later.
 */
create function private.put_prize_in_cart(device text, row_id uuid, product uuid, reward uuid, item jsonb, lines jsonb,
  shown numeric) returns void language plpgsql set search_path = '' as $$
declare
  diner public.comensales := private.must_have_joined(device);
  member public.clientes := private.member_to_spend(row_id);
  prize public.productos;
  free constant jsonb := '{"precio_unitario": 0, "precio_base": 0, "precio": 0}';
begin
  if member.id is null then
    return;
  end if;
  select * into prize from public.productos
  where id = product and local_id = member.local_id and (es_premio or reward is not null);
  if not found then
    raise 'Ese producto ya no es un premio.';
  elsif reward is not null then
    perform private.must_allow_benefit('Ya has aplicado un beneficio en esta mesa.');
    if exists (select from public.recompensas_clientes
      where id = reward and cliente_id = member.id and estado = 'Pendiente' and fecha_expiracion <= now()) then
      raise 'Ese premio ha caducado.';
    end if;
    update public.recompensas_clientes set estado = 'Canjeado'
    where id = reward and cliente_id = member.id and producto_id = product and estado = 'Pendiente';
    if not found then
      raise 'Ese premio ya se ha usado.';
    end if;
  elsif private.prize_ends(prize) <= now() then
    raise 'Ese premio ha caducado.';
  elsif prize.puntos_coste > shown then
    raise '«%» cuesta ahora % puntos.', prize.nombre, prize.puntos_coste;
  elsif coalesce(prize.puntos_coste, 0) > member.puntos then
    raise 'Puntos insuficientes';
  else
    perform private.change_balance(member.id, 'club ' || row_id, -coalesce(prize.puntos_coste, 0), 0);
    insert into public.recompensas_clientes (local_id, cliente_id, producto_id, producto_nombre, estado, fecha_expiracion,
      puntos)
    values (member.local_id, member.id, product, prize.nombre, 'Canjeado', private.prize_ends(prize),
      coalesce(prize.puntos_coste, 0))
    returning id into reward;
  end if;
  insert into private.benefit_uses (id, local_id, kind, customer, reward)
  values (row_id, member.local_id, 'prize', member.id, reward);
  perform private.put_in_cart(device, row_id, 1, item || free || '{"_prize": true}',
    jsonb_build_array(lines -> 0 || free || jsonb_build_object('club_meta', jsonb_build_object(
      'type', 'prize', 'product_id', product, 'client_id', member.id, 'clave', row_id))));
end $$;

/**
 * Makes a set menu free that the member has a full stamp card for, and answers its order lines with what comes off; null when
 * there is no such card.
 */
create function private.free_menu(row_id uuid, menu uuid, lines jsonb) returns jsonb
  language plpgsql set search_path = '' as $$
declare
  member public.clientes;
  card public.menu_loyalty_cards;
  price numeric;
begin
  if (private.member_at_table()).id is null then
    return null;
  end if;
  member := private.member_to_spend(row_id);
  select * into card from public.menu_loyalty_cards
  where customer_id = member.id and menu_id = menu and current_stamps >= private.full_card() for no key update;
  if not found then
    return null;
  end if;
  select private.total_of(private.with_menu_prices(lines, '{}'), private.decimals(config_fiscal)) into price
  from public.locales where id = member.local_id;
  insert into private.benefit_uses (id, local_id, kind, customer, card, stamps)
  values (row_id, member.local_id, 'free_menu', member.id, card.id, private.full_card());
  update public.menu_loyalty_cards
  set current_stamps = current_stamps - private.full_card(), total_redeemed_menus = total_redeemed_menus + 1,
    updated_at = now()
  where id = card.id;
  return lines || private.club_line(row_id, '🍱 Menú gratis: ' || card.menu_nombre, price, jsonb_build_object(
    'type', 'free_menu', 'card_id', card.id, 'menu_id', menu, 'nombre', card.menu_nombre, 'precio', price,
    'client_id', member.id));
end $$;

/**
 * Takes the table's own discount off, as its diners wish. The code that gave it is good again.
 */
create function public.rpc_quitar_beneficio(p_device_id text) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_have_joined(p_device_id);
  perform private.must_have_no_card_waiting(access.table_id());
  update public.mesas set descuento_aplicado = false, valor_descuento_actual = null, tipo_descuento = null
  where id = access.table_id() and descuento_aplicado;
end $$;

grant execute on function public.rpc_cashback_en_carrito, public.rpc_quitar_beneficio to zantivo_anon;

-- ---------------------------------------------------------------- what becomes of them

/** A row that leaves the cart without being ordered, in whatever way, gives its benefit back. */
create function private.return_unsent_benefit() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.give_benefits_back(array(select id from private.benefit_uses where id = old.id and comanda_id is null));
  return null;
end $$;
create trigger return_unsent_benefit after delete on public.carrito_compartido
  for each row when (private.is_benefit(old.item_data)) execute function private.return_unsent_benefit();

/**
 * Dishes may have left the cart since cashback was put there, which now lies on this order: what the table does not owe, the
 * member keeps.
 */
create function private.trim_cashback(at_table public.mesas, placed uuid) returns void
  language plpgsql set search_path = '' as $$
declare
  bill record := private.bill_of(at_table);
  over numeric := bill.parts - (bill.total - bill.discount);
  used private.benefit_uses;
  less numeric;
begin
  for used in select * from private.benefit_uses where comanda_id = placed and kind = 'cashback' order by id loop
    less := least(over, used.cashback);
    exit when less <= 0;
    update private.benefit_uses set cashback = cashback - less where id = used.id;
    perform private.change_balance(used.customer, 'club sobrante ' || used.id, 0, less);
    update public.comandas set items = (
      select coalesce(jsonb_agg(case when line -> 'club_meta' ->> 'clave' = used.id::text then line || jsonb_build_object(
          'precio_unitario', less - used.cashback, 'precio_base', less - used.cashback,
          'club_meta', line -> 'club_meta' || jsonb_build_object('amount', used.cashback - less)) else line end order by place), '[]')
      from jsonb_array_elements(items) with ordinality all_lines (line, place)
      where line -> 'club_meta' ->> 'clave' is distinct from used.id::text or less < used.cashback)
    where id = placed;
    over := over - less;
  end loop;
end $$;
