-- The seating of a table. `private.seat` is the only door to it, for guests' phones, waiters and tills: there it is decided whose
-- party somebody belongs to, and that the next one inherits nothing.

/** Guests have scanned the code and given a name, and that is all: none of the staff has seated them, and they have no order. */
create function private.is_only_scanned(at_table public.mesas) returns boolean
  language plpgsql stable set search_path = '' as $$
begin
  return at_table.estado = 'ocupada' and at_table.pax is null
    and exists (select from public.comensales where sesion_id = at_table.sesion_actual_id)
    and not exists (select from public.comandas where sesion_id = at_table.sesion_actual_id and estado <> 'cancelada');
end $$;

/** Guests who only looked at the menu leave without a word: for half an hour none of their phones was heard of. */
create function private.is_forgotten(at_table public.mesas) returns boolean
  language sql stable set search_path = '' as $$
  select private.is_only_scanned(at_table) and not exists (select from public.comensales
    where sesion_id = at_table.sesion_actual_id and ultima_conexion > now() - interval '30 minutes')
$$;

/** This diner holds the phone in hand, or has had something on the table's bill with it. */
create function private.is_there(diner public.comensales) returns boolean language sql stable set search_path = '' as $$
  select private.is_awake(diner) or private.has_paid_something(diner) or exists (
    select from public.comandas, jsonb_array_elements(items) line
    where sesion_id = diner.sesion_id and line ->> 'comensal_id' = diner.id::text and not private.is_cancelled(line))
$$;

/**
 * Whether the guests with their phones have left, as far as another phone can tell: they have paid, or only looked at the menu and
 * put the phones away. Nobody has who is choosing dishes. Null when nobody can tell: dishes lie in their cart, or one of them is a
 * member of the club.
 */
create function private.have_left(at_table public.mesas) returns boolean
  language plpgsql stable set search_path = '' as $$
declare
  seating constant uuid := at_table.sesion_actual_id;
  have_chosen constant boolean := exists (select from public.carrito_compartido where sesion_id = seating);
begin
  return case
    when have_chosen and exists (select from public.carrito_compartido chosen join public.comensales c on c.id = comensal_id
      where chosen.sesion_id = seating and private.is_awake(c)) then false
    when private.has_paid(at_table) then case when not have_chosen then true end
    when at_table.pax is not null
      or exists (select from public.comensales c where sesion_id = seating and private.is_there(c)) then false
    when private.is_forgotten(at_table) then true
    when have_chosen or exists (select from public.comensales where sesion_id = seating and cliente_id is not null) then null
    else private.is_only_scanned(at_table)
  end;
end $$;

/**
 * The party before has left: its names, cart, member, discount and call end with them. Where the staff have taken an order since,
 * it is for those who sit there now, and only the phones before are forgotten with what they had begun.
 */
create function private.end_party(at_table public.mesas) returns void language plpgsql set search_path = '' as $$
begin
  if private.has_paid(at_table) or private.is_only_scanned(at_table) then
    perform from private.unpaid_orders where mesa_id = at_table.id order by id for no key update;
    perform private.free_table(at_table.id);
    return;
  end if;
  update public.mesas set cliente_id = null
  where id = at_table.id and cliente_id in (select cliente_id from public.comensales where sesion_id = at_table.sesion_actual_id);
  delete from public.comensales where sesion_id = at_table.sesion_actual_id;
end $$;

/**
 * Whether somebody begins a party of their own at this table: guests with their phone, or staff who act for a seating. Where
 * nobody can tell, it is as the guests say.
 */
create function private.are_new_guests(at_table public.mesas, phone text, acting_for uuid, they_say_so boolean) returns boolean
  language plpgsql stable set search_path = '' as $$
begin
  return case
    when exists (select from public.comensales where sesion_id = at_table.sesion_actual_id and device_id = phone) then false
    -- whoever has paid and waits for a dish may order another one with it; without a word from their phones others sit there
    when acting_for = at_table.sesion_actual_id
      then private.has_paid(at_table) and (private.still_to_come(acting_for) = '[]' or not (
        exists (select from public.comensales c where sesion_id = acting_for and private.is_awake(c))
        or exists (select from public.carrito_compartido where sesion_id = acting_for)))
    else coalesce(private.have_left(at_table), they_say_so)
  end;
end $$;

/** Locks the table and gives the seating of whoever comes. A free table is opened, and so is one that those before have left. */
create function private.seat(
  table_id uuid, restaurant uuid, phone text default null, acting_for uuid default null, are_others boolean default false
) returns uuid language plpgsql set search_path = '' as $$
declare
  at_table public.mesas;
  seating uuid;
begin
  select * into at_table from public.mesas where id = table_id and local_id = restaurant for no key update;
  if not found then
    raise 'Mesa no encontrada.';
  elsif private.are_new_guests(at_table, phone, acting_for, are_others) then
    perform private.end_party(at_table);
  end if;
  select id into seating from public.mesa_sesiones
  where mesa_id = table_id and estado in ('activa', 'pago_colectivo');
  if not found then
    insert into public.mesa_sesiones (mesa_id, local_id) values (table_id, restaurant) returning id into seating;
  end if;
  update public.mesas set estado = 'ocupada', sesion_actual_id = seating
  where id = table_id and (estado <> 'ocupada' or sesion_actual_id is distinct from seating);
  return seating;
end $$;

/** Locks the table. What somebody began for one party is not done to the next one, who may sit there by now. */
create function private.must_sit_there(seating uuid, table_id uuid) returns void
  language plpgsql set search_path = '' as $$
declare now_there uuid;
begin
  select sesion_actual_id into now_there from public.mesas where id = table_id for no key update;
  if now_there <> seating then
    raise 'En la mesa hay ya otros clientes. Vuelve a mirarla.';
  end if;
end $$;

-- ---------------------------------------------------------------- what frees forgotten tables by itself

create function private.restaurants_with_forgotten_tables() returns setof uuid
  language sql stable set search_path = '' as $$
  select distinct local_id from (
    select * from public.mesas t
    -- few tables, which have an index; and one restaurant may have thousands at which nobody ever sat
    where estado = 'ocupada' and pax is null and exists (select from public.comensales where sesion_id = t.sesion_actual_id)
    offset 0) m
  where private.is_forgotten(m)
$$;

create function private.free_forgotten_tables(restaurant uuid) returns void language plpgsql set search_path = '' as $$
declare at_table public.mesas;
begin
  for at_table in select * from public.mesas m where local_id = restaurant and private.is_forgotten(m) order by id
    for no key update loop
    -- they may have ordered something while this waited
    if private.is_forgotten(at_table) then
      perform private.free_table(at_table.id);
    end if;
  end loop;
end $$;
