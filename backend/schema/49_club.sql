-- The loyalty club at the table: what its members spend there.

create table private.club_benefits (
  -- made by the page that asked for it; the line on the bill names it
  key uuid primary key,
  customer uuid not null references public.clientes on delete cascade,
  points integer not null default 0,
  cashback numeric not null default 0,
  card uuid references public.menu_loyalty_cards on delete set null,
  stamps integer not null default 0,
  -- taken before, with points
  reward uuid references public.recompensas_clientes on delete set null,
  returned_at timestamptz
);
comment on table private.club_benefits is
  'What members gave for benefits on the bills of tables. They get it back when the line leaves its bill unpaid.';
create index on private.club_benefits (customer);
create index on private.club_benefits (card);
create index on private.club_benefits (reward);

-- ---------------------------------------------------------------- benefits

/** Puts a benefit on the newest order of a table's bill, and answers what it takes off. */
create function private.put_on_bill(at_table public.mesas, price numeric, label text, meta jsonb) returns numeric
  language plpgsql set search_path = '' as $$
declare bill record := private.bill_of(at_table);
begin
  if bill.orders is null then
    raise 'No hay comanda activa para aplicar el descuento';
  elsif meta ->> 'type' <> 'cashback' then
    -- a gift that is worth more than the bill makes it free
    price := least(price, bill.total - bill.parts);
  end if;
  update public.comandas set items = items || jsonb_build_object(
    'id', 'club_discount_' || (extract(epoch from clock_timestamp()) * 1000)::bigint,
    'nombre', label, 'cantidad', 1, 'precio_unitario', -price, 'precio_base', -price,
    'categoria_id', '__club_discount__', 'es_club_discount', true, 'club_meta', meta,
    -- nobody has to cook or carry it
    'estado_item', 'servido')
  where id = bill.orders[cardinality(bill.orders)];
  bill := private.bill_of(at_table);
  if price <= 0 or bill.total - bill.discount < bill.parts then
    raise 'La mesa debe menos que eso.';
  end if;
  return price;
end $$;

/**
 * Spends what the member linked to a table has: "cashback" takes `p_importe` off the bill, "prize" the price of a product
 * for its points, "free_menu" that of a set menu for a full stamp card. `p_clave` is the benefit's own: asked for again, it
 * is given once. Answers what came off the bill.
 */
create function public.rpc_canjear_club(
  p_mesa_id uuid, p_sesion_id uuid, p_cliente_id uuid, p_clave uuid, p_tipo text,
  p_importe numeric default null, p_producto_id uuid default null, p_tarjeta_id uuid default null
) returns numeric language plpgsql security definer set search_path = '' as $$
declare
  at_table public.mesas;
  member public.clientes;
  prize public.productos;
  card record;
  benefit private.club_benefits;
  price numeric;
  label text;
  meta jsonb;
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero');
  perform from public.mesas where id = p_mesa_id for no key update;
  if exists (select from private.club_benefits where key = p_clave and customer = p_cliente_id) then
    return 0;
  end if;
  at_table := private.lock_bill(p_mesa_id, p_sesion_id);
  perform private.must_have_no_card_waiting(p_mesa_id);
  select * into member from public.clientes where id = p_cliente_id and id = at_table.cliente_id for no key update;
  if not found then
    raise 'Asocia un cliente del Club primero';
  end if;
  benefit.key := p_clave;
  benefit.customer := member.id;
  benefit.points := 0;
  benefit.cashback := 0;
  benefit.stamps := 0;

  if p_tipo = 'cashback' then
    price := (select private.money(l, p_importe) from public.locales l where id = at_table.local_id);
    if (price > 0 and price <= member.saldo_cashback) is not true then
      raise 'Importe mayor que el saldo disponible';
    end if;
    benefit.cashback := price;
    label := '💰 Cashback ' || coalesce(nullif(member.nombre, ''), 'Club');
    meta := jsonb_build_object('amount', price);
  elsif p_tipo = 'prize' then
    select * into prize from public.productos where id = p_producto_id and local_id = at_table.local_id and es_premio;
    benefit.points := coalesce(prize.puntos_coste, 0);
    if prize.id is null then
      raise 'Ese producto ya no es un premio.';
    elsif benefit.points > member.puntos then
      raise 'Puntos insuficientes';
    end if;
    price := prize.precio_base;
    label := '🎁 Premio: ' || prize.nombre;
    meta := jsonb_build_object('product_id', prize.id, 'cost', benefit.points, 'precio', price);
  elsif p_tipo = 'free_menu' then
    select c.id, c.menu_id, c.current_stamps, coalesce(nullif(c.menu_nombre, ''), m.nombre) as name,
      coalesce(nullif(m.precio_base, 0), m.precio_medio_menu, 0) as price into card
    from public.menu_loyalty_cards c left join public.menus m on m.id = c.menu_id
    where c.id = p_tarjeta_id and c.customer_id = member.id for no key update of c;
    if (card.current_stamps >= 9) is not true then
      raise 'La tarjeta no tiene 9 sellos.';
    elsif card.price <= 0 then
      raise 'No se puede aplicar: el menú no tiene precio';
    end if;
    price := card.price;
    benefit.card := card.id;
    benefit.stamps := card.current_stamps;
    label := '🍱 Menú gratis: ' || card.name;
    meta := jsonb_build_object('card_id', card.id, 'menu_id', card.menu_id, 'nombre', card.name, 'precio', price);
  else
    raise 'Beneficio desconocido: %', p_tipo;
  end if;

  insert into private.club_benefits select benefit.*;
  perform private.change_balance(member.id, 'club ' || p_clave, -benefit.points, -benefit.cashback);
  update public.menu_loyalty_cards
  set current_stamps = 0, total_redeemed_menus = total_redeemed_menus + 1, updated_at = now() where id = benefit.card;
  -- a prize without a price costs its points only
  return case when price = 0 then 0 else private.put_on_bill(at_table, price, label,
    meta || jsonb_build_object('type', p_tipo, 'client_id', member.id, 'clave', p_clave)) end;
end $$;

grant execute on function public.rpc_canjear_club to zantivo_account, zantivo_staff;

/** The calls that put benefits of the club and free dishes on an order. */
create function private.benefits_on(placed public.comandas) returns setof uuid
  language sql immutable set search_path = '' as $$
  select key::uuid from jsonb_array_elements(placed.items) line, coalesce(line -> 'club_meta' ->> 'clave', line ->> 'canje') key
  where placed.estado <> 'cancelada' and not private.is_cancelled(line)
    and key ~ '^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$'
$$;

/** Gives members back what they had given for these benefits, once. */
create function private.give_benefits_back(keys uuid[]) returns void
  language plpgsql set search_path = '' as $$
declare benefit private.club_benefits;
begin
  -- the member first, as whoever spends or loses a balance does
  perform from public.clientes where id in (select customer from private.club_benefits where key = any (keys))
  order by id for no key update;
  for benefit in
    update private.club_benefits set returned_at = now() where returned_at is null and key = any (keys) returning *
  loop
    perform private.change_balance(benefit.customer, 'club devuelto ' || benefit.key, benefit.points, benefit.cashback);
    update public.menu_loyalty_cards set current_stamps = current_stamps + benefit.stamps,
      total_redeemed_menus = greatest(0, total_redeemed_menus - 1), updated_at = now()
    where id = benefit.card;
    update public.recompensas_clientes set estado = 'Pendiente' where id = benefit.reward;
  end loop;
end $$;

/**
 * However a benefit leaves its bill (deleted, or cancelled with its order or table), the member has it again, and the code of
 * a free dish is good again.
 */
create function private.return_benefits() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare gone uuid[] := array(select private.benefits_on(old) except select private.benefits_on(new));
begin
  perform private.give_benefits_back(gone);
  update public.tarjetas_regalo set estado = 'activa', canje = null where canje = any (gone);
  return null;
end $$;
create trigger return_benefits after update on public.comandas for each row
  when (old.estado <> 'cancelada' and (new.items <> old.items or new.estado = 'cancelada')
    and old.items @? '$[*] ? (exists (@.club_meta.clave) || exists (@.canje))')
  execute function private.return_benefits();

-- Whoever copied the line of a benefit, or revived a deleted one, would have its worth once more when it goes.
create trigger refuse_invented_benefit before insert on public.comandas
  for each row when (new.items @? '$[*] ? (exists (@.club_meta.clave) || exists (@.canje))')
  execute function private.refuse_by_hand('Los beneficios del Club y los regalos se canjean en la caja.');
create trigger refuse_revived_benefit before update of items on public.comandas
  for each row when (new.items @? '$[*] ? (exists (@.club_meta.clave) || exists (@.canje))'
    and not jsonb_path_query_array(old.items, '$[*] ? (!(@.estado_item == "cancelado")).keyvalue()
      ? (@.key == "club_meta" || @.key == "canje").value')
    @> jsonb_path_query_array(new.items, '$[*] ? (!(@.estado_item == "cancelado")).keyvalue()
      ? (@.key == "club_meta" || @.key == "canje").value'))
  execute function private.refuse_by_hand('Los beneficios del Club y los regalos se canjean en la caja.');

/** The cashback on these orders. It pays for them like money: a table's discount is reckoned without it. */
create function private.cashback_on(orders uuid[]) returns numeric
  language plpgsql stable set search_path = '' as $$
begin
  return (select coalesce(sum(-private.unit_price(line)), 0)
    from public.comandas, jsonb_path_query(items, '$[*] ? (@.club_meta.type == "cashback")') line
    where id = any (orders) and private.is_owed(line));
end $$;
