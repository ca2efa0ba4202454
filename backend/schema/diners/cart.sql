-- The cart that the diners of a seating fill together. Each changes only the own lines, and whoever changes one is not ready
-- any more for the order to be sent.

create table public.carrito_compartido (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  mesa_id uuid not null references public.mesas on delete cascade,
  sesion_id uuid not null references public.mesa_sesiones on delete cascade,
  comensal_id uuid not null references public.comensales on delete cascade,
  cantidad integer not null default 1 check (cantidad >= 1),
  -- what the phones show
  item_data jsonb not null,
  created_at timestamptz not null default now(),
  -- the order lines that it becomes, worked out by the backend
  lineas jsonb not null default '[]'
);
comment on table public.carrito_compartido is
  'One line of the cart that the diners of a seating fill together before they order.';
create index on public.carrito_compartido (sesion_id, created_at);
create index on public.carrito_compartido (mesa_id);
create index on public.carrito_compartido (comensal_id);
create index on public.carrito_compartido (local_id);

alter table public.carrito_compartido enable row level security;
grant select (id, local_id, mesa_id, sesion_id, comensal_id, cantidad, item_data, created_at) on public.carrito_compartido
  to zantivo_account, zantivo_staff;
grant select (id, mesa_id) on public.carrito_compartido to zantivo_anon;
create policy "staff see the carts" on public.carrito_compartido for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero')));
create policy "diners see their own seating" on public.carrito_compartido
  for select to zantivo_anon
  using (sesion_id = (select sesion_actual_id from public.mesas where id = access.table_id()));
call private.feed('carrito_compartido');

-- Every line that has been in a seating's cart: a phone that heard no answer retries, perhaps when the kitchen has it.
create table private.cart_lines (
  id uuid primary key,
  sesion_id uuid not null references public.mesa_sesiones on delete cascade,
  removed boolean not null default false
);
create index on private.cart_lines (sesion_id);

/** Given by the club: there is one of it, and the member has it back when it leaves the cart. */
create function private.is_benefit(item jsonb) returns boolean language sql immutable as $$
  select 'true' in (item -> '_prize', item -> 'is_cashback', item -> '_loyalty_free')
$$;

/** The diner has changed something, or has to: the order waits until the diner is ready again. */
create function private.take_back_ready(diner uuid) returns void language sql set search_path = '' as $$
  update public.comensales set listo = false where id = diner and listo
$$;

/**
 * Puts a line into the cart for the diner with this phone: `item` is what the phones show, `lines` the order lines that it
 * becomes. Idempotent by the id that the page makes: sent again, it is the same line, wherever that has gone since.
 */
create function private.put_in_cart(device text, row_id uuid, quantity integer, item jsonb, lines jsonb) returns void
  language plpgsql set search_path = '' as $$
declare diner public.comensales := private.must_have_joined(device);
begin
  perform private.check_lines(lines);
  if (quantity between 1 and 99) is not true then
    raise 'Tantas unidades, mejor pídelas al camarero.';
  end if;
  -- the guests may be let go at this very moment, and their cart goes with them
  perform from public.mesa_sesiones where id = diner.sesion_id and estado in ('activa', 'pago_colectivo') for share;
  if not found then
    raise 'La cuenta de esta mesa ya se ha cerrado.';
  end if;
  insert into private.cart_lines (id, sesion_id) values (row_id, diner.sesion_id) on conflict do nothing;
  if not found then
    return;
  elsif (select count(*) from public.carrito_compartido where comensal_id = diner.id) >= 60 then
    raise 'Tienes demasiados platos sin enviar. Envía antes los que ya están.';
  end if;
  insert into public.carrito_compartido (id, local_id, mesa_id, sesion_id, comensal_id, cantidad, item_data, lineas)
  values (row_id, diner.local_id, access.table_id(), diner.sesion_id, diner.id, quantity,
    item || jsonb_build_object('comensal_id', diner.id, 'comensal_nombre', diner.nombre), lines);
  perform private.take_back_ready(diner.id);
end $$;

/** The same order lines for so many units. Another set menu has dishes of its own. */
create function private.lines_for(lines jsonb, units integer) returns jsonb
  language sql immutable set search_path = '' as $$
  select case when lines -> 0 ->> 'parent_menu_id' is null
    then (select jsonb_agg(line || jsonb_build_object('cantidad', units) order by place)
      from jsonb_array_elements(lines) with ordinality all_lines (line, place))
    else (select jsonb_agg(case unit when 1 then line else line || jsonb_build_object('id', (line ->> 'id') || '_' || unit,
        'parent_menu_id', (line ->> 'parent_menu_id') || '_' || unit) end order by unit, place)
      from generate_series(1, units) unit, jsonb_array_elements(lines) with ordinality all_lines (line, place)
      where line -> 'parent_menu_id' = lines -> 0 -> 'parent_menu_id')
  end
$$;

/** The diner's own line, locked; all null when the diner has removed it already. */
create function private.own_cart_line(diner public.comensales, line_id uuid) returns public.carrito_compartido
  language plpgsql set search_path = '' as $$
declare line public.carrito_compartido;
begin
  select * into line from public.carrito_compartido where id = line_id and sesion_id = diner.sesion_id for update;
  if line.comensal_id <> diner.id then
    raise insufficient_privilege using message = 'Solo puedes editar tus platos.';
  elsif line.id is null and not exists (select from private.cart_lines where id = line_id and removed) then
    raise 'Ese plato ya se ha enviado a cocina.';
  end if;
  return line;
end $$;

/** Changes how many of a line the diner wants; none removes it. */
create function public.rpc_cantidad_en_carrito(p_device_id text, p_id uuid, p_cantidad integer) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  diner public.comensales := private.must_have_joined(p_device_id);
  line public.carrito_compartido := private.own_cart_line(diner, p_id);
begin
  if line.id is null or line.cantidad = p_cantidad then
    return;
  elsif p_cantidad = 0 then
    update private.cart_lines set removed = true where id = p_id;
    delete from public.carrito_compartido where id = p_id;
  elsif private.is_benefit(line.item_data) then
    raise 'De un premio o descuento solo hay uno.';
  elsif (p_cantidad between 1 and 99) is not true then
    raise 'Tantas unidades, mejor pídelas al camarero.';
  elsif p_cantidad > line.cantidad and (line.item_data ->> 'producto_id' is not null and not exists (
    select from public.productos p where p.id = (line.item_data ->> 'producto_id')::uuid
      and p.activo and (p.precio_base <> (line.item_data -> 'precio_base')::numeric) is not true
      and not exists (
        select from jsonb_array_elements(line.item_data -> 'modificaciones') chosen where not exists (
          select from private.options_of(p) m, jsonb_array_elements(m.opciones) offered
          where m.id::text = chosen ->> 'grupo' and offered -> 'nombre' = chosen -> 'nombre'
            and coalesce(private.number_in(offered, 'precio'), 0) = (chosen -> 'precio')::numeric)))
    or line.item_data -> 'isMenuHeader' = 'true' and not exists (
    select from public.menus m where m.id = (line.item_data ->> 'menu_id')::uuid and m.activo and not m.solo_camarero
      and (line.lineas -> 0 -> 'precio_menu')::numeric
        = case when line.item_data -> 'isHalfMenu' = 'true' then m.precio_medio_menu else m.precio_base end)) then
    raise '«%» se ha agotado o ha cambiado de precio. Búscalo en la carta.', line.item_data ->> 'nombre';
  else
    update public.carrito_compartido set cantidad = p_cantidad, lineas = private.lines_for(lineas, p_cantidad) where id = p_id;
  end if;
  perform private.take_back_ready(diner.id);
end $$;

/**
 * Writes the diner's note on a line. In the order's lines, on every dish of a set menu, it stands before the options; on a prize
 * after the words that call it so.
 */
create function public.rpc_anotar_en_carrito(p_device_id text, p_id uuid, p_nota text) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  diner public.comensales := private.must_have_joined(p_device_id);
  line public.carrito_compartido := private.own_cart_line(diner, p_id);
  before text := coalesce(line.item_data ->> 'nota', '');
  note text := coalesce(private.plain_line(p_nota, 240), '');
begin
  if line.item_data -> '_prize' = 'true' then
    note := concat_ws(' · ', 'Premio Club', nullif(note, ''));
  end if;
  if line.id is null or before = note then
    return;
  end if;
  update public.carrito_compartido set
    item_data = item_data || jsonb_build_object('nota', note),
    lineas = (
      select jsonb_agg(case when dish ? 'es_club_discount' then dish else dish || jsonb_build_object('notas',
          concat_ws(' | ', nullif(note, ''), nullif(case
            when before = '' then dish ->> 'notas' else substr(dish ->> 'notas', length(before) + 4) end, ''))) end order by place)
      from jsonb_array_elements(lineas) with ordinality all_lines (dish, place))
  where id = p_id;
  perform private.take_back_ready(diner.id);
end $$;

grant execute on function public.rpc_cantidad_en_carrito, public.rpc_anotar_en_carrito to zantivo_anon;

/** The table's bill once its cart has been ordered, by the usual rules. */
create function private.bill_with_cart(at_table public.mesas) returns jsonb
  language plpgsql stable set search_path = '' as $$
declare
  restaurant public.locales;
  bill record := private.bill_of(at_table);
  lines jsonb;
  total numeric;
  discount numeric;
begin
  select * into restaurant from public.locales where id = at_table.local_id;
  select coalesce(jsonb_agg(line), '[]') into lines
  from public.carrito_compartido, jsonb_array_elements(lineas) line where sesion_id = at_table.sesion_actual_id;
  total := bill.total + private.total_of(private.with_menu_prices(lines, '{}'), private.decimals(restaurant.config_fiscal));
  discount := private.table_discount(at_table, total + private.cashback_on(bill.orders) + (
    select coalesce(sum(-private.unit_price(line)), 0)
    from jsonb_array_elements(lines) line where line -> 'club_meta' ->> 'type' = 'cashback'));
  return jsonb_build_object('subtotal', total, 'descuento', discount, 'pagado_en_partes', bill.parts,
    'total', greatest(0, private.money(restaurant, total - discount - bill.parts)));
end $$;
