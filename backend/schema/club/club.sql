-- The loyalty club: its rules, stamp cards and prizes, and what its members spend at a table.

create table public.config_marketing (
  local_id uuid primary key references public.locales on delete cascade,
  puntos_por_euro numeric,
  porcentaje_cashback numeric,
  -- several club benefits on one table
  permitir_acumulacion boolean not null default false,
  puntos_meta integer,
  dias_inactividad integer,
  premio_inactividad text,
  -- what was paid for a prize is lost when it ends unused; without this the member gets it back
  devolver_puntos_al_caducar boolean not null default false
);
comment on table public.config_marketing is
  'The club''s rules. Null means the default that its readers know, and so does 0, but for the cashback: 0 gives none.';

alter table public.config_marketing enable row level security;
grant select, insert, update on public.config_marketing to zantivo_account, zantivo_staff;
create policy "staff read them" on public.config_marketing for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants()));
create policy "managers set them" on public.config_marketing to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

/** So many stamps make a card full: the next menu is free. */
create function private.full_card() returns integer language sql immutable as $$ select 9 $$;

create table public.menu_loyalty_cards (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  restaurant_id uuid not null references public.locales on delete cascade,
  -- null for a menu known by its name only, as one that is no longer offered
  menu_id uuid,
  menu_nombre text not null default 'Menu Regalo',
  -- from `private.full_card()` on the next menu is free, and takes so many off
  current_stamps integer not null default 0 check (current_stamps >= 0),
  total_redeemed_menus integer not null default 0,
  updated_at timestamptz not null default now(),
  unique (customer_id, restaurant_id, menu_id),
  foreign key (customer_id, restaurant_id) references public.clientes (id, local_id) on delete cascade,
  foreign key (menu_id, restaurant_id) references public.menus (id, local_id) on delete set null (menu_id)
);
create index on public.menu_loyalty_cards (restaurant_id);
create index on public.menu_loyalty_cards (menu_id);

alter table public.menu_loyalty_cards enable row level security;
grant select, insert, update on public.menu_loyalty_cards to zantivo_account, zantivo_staff;
create policy "cashiers read them" on public.menu_loyalty_cards for select to zantivo_account, zantivo_staff
  using (restaurant_id in (select access.restaurants_as('Cajero')));
create policy "managers give them" on public.menu_loyalty_cards to zantivo_account, zantivo_staff
  using (restaurant_id in (select access.managed()));

create table public.recompensas_clientes (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  cliente_id uuid not null,
  -- null once the product is deleted: an unused prize ends then, and what it has cost comes back
  producto_id uuid references public.productos on delete set null,
  -- as it was called when the member took it
  producto_nombre text not null,
  estado text not null default 'Pendiente' check (estado in ('Pendiente', 'Canjeado', 'Caducado')),
  fecha_expiracion timestamptz,
  -- what it has cost
  puntos integer not null default 0 check (puntos >= 0),
  created_at timestamptz not null default now(),
  foreign key (cliente_id, local_id) references public.clientes (id, local_id) on delete cascade
);
comment on table public.recompensas_clientes is 'Prizes that members took for their points, used or not.';
create index on public.recompensas_clientes (cliente_id, created_at desc);
create index on public.recompensas_clientes (local_id);
create index on public.recompensas_clientes (producto_id);
create index on public.recompensas_clientes (fecha_expiracion) where estado = 'Pendiente';

alter table public.recompensas_clientes enable row level security;
grant select on public.recompensas_clientes to zantivo_account, zantivo_staff;
create policy "cashiers read them" on public.recompensas_clientes for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));

create function private.name_prize() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.producto_nombre := (select nombre from public.productos where id = new.producto_id);
  return new;
end $$;
create trigger name_prize before insert on public.recompensas_clientes for each row
  when (new.producto_nombre is null) execute function private.name_prize();

/** Nobody can use a prize any more whose product is deleted. */
create function private.end_without_product() returns trigger language plpgsql as $$
begin
  new.fecha_expiracion := now();
  return new;
end $$;
create trigger end_without_product before insert or update on public.recompensas_clientes for each row
  when (new.producto_id is null and new.estado = 'Pendiente') execute function private.end_without_product();

/** Until when a prize that is taken now can be used. One without an end lasts as long as dates do. */
create function private.prize_ends(prize public.productos) returns timestamptz
  language sql stable set search_path = '' as $$
  select least('2100-01-01', case
    when prize.tipo_caducidad = 'fija' then (
      select (prize.fecha_fija_caducidad + 1)::timestamp at time zone zona_horaria from public.locales where id = prize.local_id)
    when prize.dias_validez is distinct from 0 then now() + coalesce(prize.dias_validez, 30) * interval '1 day' end)
$$;

/** A prize that nobody has used in time is gone. Answers whether it was: many end on the same day, and more may be due. */
create function private.end_prize(reward uuid) returns boolean
  language plpgsql set search_path = '' as $$
declare ended public.recompensas_clientes;
begin
  -- the member first, as whoever uses a prize does
  perform from public.clientes where id = (select cliente_id from public.recompensas_clientes where id = reward)
  for no key update;
  update public.recompensas_clientes set estado = 'Caducado'
  where id = reward and estado = 'Pendiente' and fecha_expiracion <= now() returning * into ended;
  -- that the product is gone is not the member's fault
  if found and (ended.producto_id is null or not exists (
    select from public.config_marketing where local_id = ended.local_id and devolver_puntos_al_caducar
  )) then
    perform private.change_balance(ended.cliente_id, 'premio caducado ' || reward, ended.puntos, 0);
  end if;
  return ended.id is not null;
end $$;

-- ---------------------------------------------------------------- at the table

/** Puts a benefit on the newest order of a table's bill, and answers what it takes off. */
create function private.put_on_bill(at_table public.mesas, used private.benefit_uses, price numeric, label text, meta jsonb)
  returns numeric
  language plpgsql set search_path = '' as $$
declare bill record := private.bill_of(at_table);
begin
  if bill.orders is null then
    raise 'No hay comanda activa para aplicar el descuento';
  elsif used.kind <> 'cashback' then
    -- a gift that is worth more than the bill makes it free
    price := least(price, bill.total - bill.parts);
  end if;
  update private.benefit_uses set comanda_id = bill.orders[cardinality(bill.orders)] where id = used.id;
  update public.comandas set items = items || (jsonb_build_object(
    'id', 'club_discount_' || (extract(epoch from clock_timestamp()) * 1000)::bigint,
    'nombre', label, 'cantidad', 1, 'precio_unitario', -price, 'precio_base', -price,
    'categoria_id', '__club_discount__', 'es_club_discount', true,
    'club_meta', meta || jsonb_build_object('type', used.kind, 'client_id', used.customer, 'clave', used.id),
    -- nobody has to cook or carry it
    'estado_item', 'servido') || coalesce((
      -- whoever pays the dishes of its owner has it
      select jsonb_build_object('comensal_id', id, 'comensal_nombre', nombre) from public.comensales
      where sesion_id = at_table.sesion_actual_id and cliente_id = used.customer order by id limit 1), '{}'))
  where id = bill.orders[cardinality(bill.orders)];
  bill := private.bill_of(at_table);
  if price <= 0 or bill.total - bill.discount < bill.parts then
    raise 'La mesa debe menos que eso.';
  end if;
  return price;
end $$;

/** Whether these lines hold a free menu for each one of its kind. The first may be given before its menu is ordered. */
create function private.is_free_already(lines jsonb, gift jsonb) returns boolean
  language plpgsql stable set search_path = '' as $$
declare
  owed jsonb := private.owed_of(lines);
  given integer := (select count(*) from jsonb_array_elements(owed) line
    where line -> 'club_meta' ->> 'type' = 'free_menu'
      and coalesce(line -> 'club_meta' ->> 'menu_id', line -> 'club_meta' ->> 'nombre') = coalesce(gift ->> 'menu_id', gift ->> 'nombre'));
begin
  return given > 0 and given >= private.gift_is_for(gift, false, owed);
end $$;

/**
 * Spends what the member linked to a table has: "cashback" takes `p_importe` off the bill, "prize" the price of a product for its
 * points (`p_importe` as the till has shown them), "free_menu" that of a set menu for a full stamp card. `p_clave` is the
 * benefit's idempotency key. Answers what came off the bill.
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
  used private.benefit_uses;
  price numeric;
  label text;
  meta jsonb;
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero');
  perform from public.mesas where id = p_mesa_id for no key update;
  if exists (select from private.benefit_uses where id = p_clave and customer = p_cliente_id) then
    return 0;
  end if;
  at_table := private.lock_bill(p_mesa_id, p_sesion_id);
  perform private.must_have_no_card_waiting(p_mesa_id);
  select * into member from public.clientes where id = p_cliente_id and id = at_table.cliente_id for no key update;
  if not found then
    raise 'Asocia un cliente del Club primero';
  end if;

  if p_tipo = 'cashback' then
    price := (select private.money(l, p_importe) from public.locales l where id = at_table.local_id);
    if (price > 0 and price <= member.saldo_cashback) is not true then
      raise 'Importe mayor que el saldo disponible';
    end if;
    used.cashback := price;
    label := '💰 Cashback ' || coalesce(nullif(member.nombre, ''), 'Club');
    meta := jsonb_build_object('amount', price);
  elsif p_tipo = 'prize' then
    select * into prize from public.productos where id = p_producto_id and local_id = at_table.local_id and es_premio;
    used.points := coalesce(prize.puntos_coste, 0);
    if prize.id is null then
      raise 'Ese producto ya no es un premio.';
    elsif used.points > p_importe then
      raise '«%» cuesta ahora % puntos.', prize.nombre, used.points;
    elsif used.points > member.puntos then
      raise 'Puntos insuficientes';
    end if;
    price := (select p.price from private.as_it_comes(prize) p);
    label := '🎁 Premio: ' || prize.nombre;
    meta := jsonb_build_object('product_id', prize.id, 'cost', used.points, 'precio', price);
  elsif p_tipo = 'free_menu' then
    select c.id, c.menu_id, c.current_stamps, coalesce(nullif(c.menu_nombre, ''), m.nombre) as name,
      coalesce(nullif(m.precio_base, 0), m.precio_medio_menu, 0) as price into card
    from public.menu_loyalty_cards c left join public.menus m on m.id = c.menu_id
    where c.id = p_tarjeta_id and c.customer_id = member.id for no key update of c;
    if (card.current_stamps >= private.full_card()) is not true then
      raise 'La tarjeta no tiene % sellos.', private.full_card();
    elsif card.price <= 0 then
      raise 'No se puede aplicar: el menú no tiene precio';
    end if;
    price := card.price;
    used.card := card.id;
    used.stamps := private.full_card();
    label := '🍱 Menú gratis: ' || card.name;
    meta := jsonb_build_object('type', p_tipo, 'card_id', card.id, 'menu_id', card.menu_id, 'nombre', card.name, 'precio', price);
    if private.is_free_already(private.lines_of((private.bill_of(at_table)).orders), meta) then
      raise 'Ese menú ya es gratis.';
    end if;
  else
    raise 'Beneficio desconocido: %', p_tipo;
  end if;

  insert into private.benefit_uses (id, local_id, kind, customer, points, cashback, card, stamps)
  values (p_clave, at_table.local_id, p_tipo, member.id, coalesce(used.points, 0), coalesce(used.cashback, 0), used.card,
    coalesce(used.stamps, 0))
  returning * into used;
  perform private.change_balance(member.id, 'club ' || p_clave, -used.points, -used.cashback);
  update public.menu_loyalty_cards set current_stamps = current_stamps - used.stamps,
    total_redeemed_menus = total_redeemed_menus + 1, updated_at = now()
  where id = used.card;
  -- a prize without a price costs its points only
  return case when price = 0 then 0 else private.put_on_bill(at_table, used, price, label, meta) end;
end $$;

grant execute on function public.rpc_canjear_club to zantivo_account, zantivo_staff;

/** The cashback on these orders. It pays for them like money: a table's discount is reckoned without it. */
create function private.cashback_on(orders uuid[]) returns numeric
  language plpgsql stable set search_path = '' as $$
begin
  return (select coalesce(sum(-private.unit_price(line)), 0)
    from public.comandas, jsonb_path_query(items, '$[*] ? (@.club_meta.type == "cashback")') line
    where id = any (orders) and private.is_owed(line));
end $$;
