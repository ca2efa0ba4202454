-- The seatings at a table, and opening and freeing tables. Table, seating and orders change together, under the table's lock.

create table public.mesa_sesiones (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  mesa_id uuid not null references public.mesas on delete cascade,
  estado text not null default 'activa'
    check (estado in ('activa', 'pago_colectivo', 'cerrada', 'finalizada')),
  creado_el timestamptz not null default now(),
  num_comensales_pago integer check (num_comensales_pago > 0),
  pagada_el timestamptz,
  unique (id, local_id)
);
comment on table public.mesa_sesiones is 'One seating of a table, from its opening to its freeing.';
comment on column public.mesa_sesiones.num_comensales_pago is 'In how many parts the diners pay together.';
comment on column public.mesa_sesiones.pagada_el is
  'When the guests had paid all on their own phones, while something was still to come to them.';
create index on public.mesa_sesiones (mesa_id, creado_el desc);
create index on public.mesa_sesiones (local_id) where estado in ('activa', 'pago_colectivo');
create index on public.mesa_sesiones (local_id);
create unique index one_live_seating on public.mesa_sesiones (mesa_id) where estado in ('activa', 'pago_colectivo');
alter table public.mesas add foreign key (sesion_actual_id) references public.mesa_sesiones on delete set null;
create index on public.mesas (sesion_actual_id);

alter table public.mesa_sesiones enable row level security;
grant select on public.mesa_sesiones to zantivo_account, zantivo_staff;
create policy "staff see the seatings" on public.mesa_sesiones for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero', 'Cocina')));
call private.feed('mesa_sesiones');

/** Orders at tables that are neither paid nor cancelled. */
create view private.unpaid_orders as
  select * from public.comandas where mesa_id is not null and not pagado and estado not in ('pagada', 'cancelada');

/** Nobody sits at a free table, and the next guests inherit nothing. */
create function private.clear_table() returns trigger language plpgsql set search_path = '' as $$
begin
  update public.mesa_sesiones set estado = 'cerrada'
  where mesa_id = new.id and estado in ('activa', 'pago_colectivo');
  new.sesion_actual_id := null;
  new.pax := null;
  new.comensales := 0;
  new.llamada_camarero := false;
  new.cliente_id := null;
  new.descuento_aplicado := false;
  new.valor_descuento_actual := null;
  new.tipo_descuento := null;
  new.split_config := null;
  new.pagado_en_partes := 0;
  return new;
end $$;
create trigger clear_table before update of estado on public.mesas
  for each row when (new.estado = 'libre') execute function private.clear_table();

create function private.remember_guests() returns trigger language plpgsql as $$
begin
  new.ultima_sesion_id := new.sesion_actual_id;
  return new;
end $$;
create trigger remember_guests before update of sesion_actual_id on public.mesas
  for each row when (new.sesion_actual_id is not null) execute function private.remember_guests();

/** No table is taken from under its guests, nor with a bill that is open. Only the whole restaurant takes all along. */
create function private.keep_busy_table() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.locales where id = old.local_id) and (old.estado = 'ocupada' and not private.is_only_scanned(old) or exists (
    select from private.unpaid_orders where mesa_id = old.id and private.owed_of(items) <> '[]'
  )) then
    raise 'La mesa % tiene clientes o una cuenta sin cobrar. Libérala antes de eliminarla.', old.numero_mesa;
  end if;
  return old;
end $$;
create trigger keep_busy_table before delete on public.mesas
  for each row execute function private.keep_busy_table();

/** The till names the member who earns with a bill, like its discounts. */
create function private.keep_member() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.local_id not in (select access.restaurants_as('Cajero')) then
    raise insufficient_privilege using message = 'El cliente de una mesa se asocia en la caja.';
  end if;
  return new;
end $$;
create trigger keep_member before update of cliente_id on public.mesas for each row
  when (current_user in ('zantivo_account', 'zantivo_staff') and new.cliente_id is distinct from old.cliente_id)
  execute function private.keep_member();

/**
 * These guests owe nothing for what they have ordered: they have paid in parts, or something of it is at the pass or served, and a
 * benefit of the club has paid for the meal, or it was on the house.
 */
create function private.is_bill_settled(at_table public.mesas, bill record) returns boolean
  language plpgsql stable set search_path = '' as $$
declare awaited jsonb;
begin
  if bill.due > 0 or bill.orders is null then
    return false;
  elsif bill.parts > 0 then
    return true;
  end if;
  awaited := private.still_to_come(at_table.sesion_actual_id);
  return exists (
    select from public.comandas o, jsonb_array_elements(items) line
    where id = any (bill.orders) and private.is_dish(line) and not private.is_cancelled(line) and (not exists (
        select from jsonb_array_elements(awaited) dish
        where dish ->> 'comanda_id' = o.id::text and dish -> 'linea' = line and dish ->> 'que' <> 'en_pase')
      -- where nobody marks dishes, the first ones were eaten though the dessert has only just come to the kitchen
      or greatest(creado_el, en_cocina_el) < now() - interval '30 minutes' and not private.is_to_be_chosen(line)
        and coalesce(line ->> 'estado_item', 'en_cocina') = 'en_cocina' and not private.marks_dishes(local_id)));
end $$;

/**
 * Frees a table that is locked with its orders. Whatever is still unpaid there is cancelled; what was paid of it stays sold. A bill
 * that is settled is closed: the benefits on it are used up, and what is missing still comes.
 */
create function private.free_table(table_id uuid) returns void language plpgsql set search_path = '' as $$
declare
  at_table public.mesas;
  bill record;
  is_settled boolean;
  sold uuid[];
  payment public.pagos;
begin
  select * into at_table from public.mesas where id = table_id;
  bill := private.bill_of(at_table);
  is_settled := private.is_bill_settled(at_table, bill);
  sold := case when is_settled then bill.orders else array(select id from private.unpaid_orders where id = any (bill.orders)
    and (bill.parts > 0 and id = bill.orders[1] or items @? '$[*].pagado_el ? (@ != null)') order by creado_el, id) end;
  if sold = '{}' and bill.parts > 0 then
    -- All that these guests had ordered was deleted since. What is sold in its place is still theirs, also when they had paid the
    -- rest.
    update public.mesa_sesiones set pagada_el = null where id = at_table.sesion_actual_id;
    insert into public.comandas (local_id, mesa_id, sesion_id) values (at_table.local_id, table_id, at_table.sesion_actual_id)
    returning array[id] into sold;
  end if;
  if sold <> '{}' then
    select * into payment from public.pagos
    where mesa_sesion_id = at_table.sesion_actual_id and tipo_pago like 'parcial%' order by creado_el desc limit 1;
    -- lines that an earlier version marked as paid have none
    payment.local_id := at_table.local_id;
    if not is_settled then
      update public.comandas set items = private.with_owed_cancelled(items) where id = any (sold);
    elsif bill.discount > 0 then
      perform private.spend_discount(at_table.sesion_actual_id);
    end if;
    perform private.return_cashback(sold, bill.parts + bill.discount - bill.total);
    perform private.settle(sold, payment, bill.parts,
      case when bill.discount > 0 then 'Descuento: ' || at_table.valor_descuento_actual end);
  end if;
  update private.unpaid_orders set estado = 'cancelada' where mesa_id = table_id;
  update public.mesas set estado = 'libre' where id = table_id;
  if at_table.sesion_actual_id is not null and private.is_closed(at_table.local_id) then
    perform private.end_service(at_table.local_id, at_table.sesion_actual_id);
  end if;
end $$;

-- ---------------------------------------------------------------- what the pages call

/**
 * Opens a table, or gives the seating of one that is open: `ya_abierta` then tells so, and the number of guests stays
 * as whoever came first has set it. `p_sesion_id` are the guests for whom it is opened, if they sat there already.
 */
create function public.rpc_abrir_mesa(
  p_mesa_id uuid, p_local_id uuid, p_pax integer default null, p_sesion_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare seating uuid;
begin
  perform access.must_work_for(p_local_id, 'Cajero', 'Camarero');
  seating := private.seat(p_mesa_id, p_local_id, acting_for => p_sesion_id);
  if p_pax is not null then
    update public.mesas set pax = p_pax where id = p_mesa_id and pax is null;
  end if;
  return (
    select jsonb_build_object(
      'sesion', to_jsonb(s), 'pax', m.pax, 'ya_abierta', s.creado_el <> now(), 'mesa', to_jsonb(m) - 'qr_code_data')
    from public.mesa_sesiones s join public.mesas m on m.id = s.mesa_id where s.id = seating);
end $$;

/**
 * Frees a table. "estricto" refuses while something is unpaid, "cancelar" cancels it. With `p_comandas`, the orders
 * that the person agreed to cancel, it refuses when others have come in meanwhile.
 */
create function public.rpc_liberar_mesa(
  p_mesa_id uuid, p_modo text, p_comandas uuid[] default null, p_sesion_id uuid default null
) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero', 'Camarero');
  if p_modo not in ('estricto', 'cancelar') then
    raise 'Modo desconocido: %', p_modo;
  end if;
  perform private.must_sit_there(p_sesion_id, p_mesa_id);
  -- whoever is just adding or deleting a dish goes first: what is still owed, and what was sold, depends on it
  perform from private.unpaid_orders where mesa_id = p_mesa_id order by id for no key update;
  -- The empty order that opening a table leaves does not keep it busy, nor does one whose lines were paid on their own.
  if p_modo = 'estricto' and exists (
    select from private.unpaid_orders where mesa_id = p_mesa_id and private.owed_of(items) <> '[]'
  ) then
    raise 'La mesa tiene comandas sin cobrar.';
  elsif exists (
    select from private.unpaid_orders
    where mesa_id = p_mesa_id and (items <> '[]' or total <> 0) and id <> all (p_comandas)
  ) then
    raise 'Ha entrado una comanda nueva en la mesa. Revísala antes de liberarla.';
  end if;
  perform private.free_table(p_mesa_id);
end $$;

/**
 * Cancels all that a table has not paid, and frees it. `p_comandas` are the orders that the person saw. The oldest one
 * takes the lines and amounts of the others and is the answer, for the kitchen's screens; null when there was none.
 */
create function public.rpc_cancelar_mesa(p_mesa_id uuid, p_sesion_id uuid, p_comandas uuid[]) returns jsonb
  language plpgsql security definer set search_path = '' as $$
declare
  at_table public.mesas;
  bill record;
  lines jsonb;
  master public.comandas;
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero');
  at_table := private.lock_bill(p_mesa_id, p_sesion_id);
  bill := private.bill_of(at_table);
  -- the others tell the kitchen's paper of their dishes themselves
  lines := private.lines_of(bill.orders[:1]) || (
    select coalesce(jsonb_agg(line - '{papel,en_impresora}'::text[] order by place), '[]')
    from jsonb_array_elements(private.lines_of(bill.orders[2:])) with ordinality all_lines (line, place));
  if not bill.orders <@ p_comandas then
    raise 'Ha entrado una comanda nueva en la mesa. Revísala antes de cancelar.';
  elsif bill.parts > 0 or lines @? '$[*].pagado_el ? (@ != null)' then
    raise 'La mesa ya ha pagado una parte. Cobra el resto, o libera la mesa.';
  end if;
  -- the others first: a set menu's price would go over to them from the oldest
  update public.comandas set estado = 'cancelada', datos_cliente = datos_cliente || jsonb_build_object(
    'consolidada_en_master', bill.orders[1], 'consolidada_motivo', 'cancelacion de comanda', 'consolidada_fecha', now())
  where id = any (bill.orders[2:]);
  -- and as a whole: the kitchen is not told of dish after dish
  update public.comandas set estado = 'cancelada' where id = bill.orders[1];
  update public.comandas set items = private.with_owed_cancelled(lines), total = bill.total
  where id = bill.orders[1] returning * into master;
  perform private.free_table(p_mesa_id);
  return case when master.id is not null then to_jsonb(master) end;
end $$;

grant execute on function public.rpc_abrir_mesa, public.rpc_liberar_mesa, public.rpc_cancelar_mesa
  to zantivo_account, zantivo_staff;
