-- The bill of a table, and its parts for several guests. Charging works with the same figures as every screen.

/** What the table's own discount ("-10%", "-5€") takes off an amount. Other texts are gifts, and take nothing off. */
create function private.table_discount(at_table public.mesas, amount numeric) returns numeric
  language plpgsql stable set search_path = '' as $$
declare
  restaurant public.locales;
  discount text := at_table.valor_descuento_actual;
  symbol text;
  percent text := substring(discount from '-\s*(\d+(?:[.,]\d+)?)\s*%');
begin
  if at_table.descuento_aplicado is not true or discount is null then
    return 0;
  end if;
  select * into restaurant from public.locales where id = at_table.local_id;
  symbol := private.currency_symbol(restaurant.config_fiscal);
  return greatest(0, least(amount, private.money(restaurant, case
    when percent is not null then amount * replace(percent, ',', '.')::numeric / 100
    when strpos(discount, symbol) > 0 then
      coalesce(replace(substring(split_part(discount, symbol, 1) from '(\d+(?:[.,]\d+)?)$'), ',', '.')::numeric, 0)
    else 0
  end)));
end $$;

/** The sum that these guests have paid in parts, and that comes off their unpaid orders. */
create function private.parts_paid(seating uuid) returns numeric language plpgsql stable set search_path = '' as $$
begin
  return (select coalesce(sum(importe), 0) from public.pagos
    where mesa_sesion_id = seating and tipo_pago = 'parcial_por_partes' and estado = 'confirmado' and comanda_id is null);
end $$;

/** The same by the diners who have paid them with their phones: {id: sum}. */
create function private.parts_of_diners(seating uuid) returns jsonb language plpgsql stable set search_path = '' as $$
begin
  return (select coalesce(jsonb_object_agg(diner, paid), '{}') from (
    select datos_cliente ->> 'comensal_id' as diner, sum(importe) as paid from public.pagos
    where mesa_sesion_id = seating and tipo_pago = 'parcial_por_partes' and estado = 'confirmado' and comanda_id is null
      and datos_cliente ? 'comensal_id' group by 1) parts);
end $$;

-- Every map of the tables shows what is still due, and hears of it with the table.
create function private.tell_parts_paid() returns trigger language plpgsql set search_path = '' as $$
begin
  update public.mesas set pagado_en_partes = private.parts_paid(sesion_actual_id)
  where sesion_actual_id = new.mesa_sesion_id and pagado_en_partes <> private.parts_paid(sesion_actual_id);
  return null;
end $$;
create trigger tell_parts_paid after insert or update of estado, comanda_id, mesa_sesion_id on public.pagos
  for each row when (new.tipo_pago = 'parcial_por_partes') execute function private.tell_parts_paid();

create function private.count_parts_paid() returns trigger language plpgsql set search_path = '' as $$
begin
  new.pagado_en_partes := private.parts_paid(new.sesion_actual_id);
  return new;
end $$;
create trigger count_parts_paid before update of sesion_actual_id on public.mesas
  for each row when (new.sesion_actual_id is distinct from old.sesion_actual_id) execute function private.count_parts_paid();

/**
 * The bill of a table: its unpaid orders, oldest first, what they cost, what its discount takes off, what its guests
 * have paid in parts, and what is due now. With `among`, only these of its orders count.
 */
create function private.bill_of(at_table public.mesas, among uuid[] default null,
  out orders uuid[], out total numeric, out discount numeric, out parts numeric, out due numeric)
  language plpgsql stable set search_path = '' as $$
begin
  -- the empty order of a table just opened is no bill
  select array_agg(o.id order by creado_el, o.id), coalesce(sum(o.total), 0) into orders, total
  from private.unpaid_orders o
  where mesa_id = at_table.id and (items <> '[]' or o.total <> 0) and (among is null or id = any (among));
  parts := private.parts_paid(at_table.sesion_actual_id);
  if at_table.descuento_aplicado then
    discount := private.table_discount(at_table, total + private.cashback_on(orders));
  else
    discount := 0;
  end if;
  -- orders of before the restaurant changed its currency may have cents that nobody can pay any more
  due := greatest(0, (select private.money(l, total - discount - parts) from public.locales l where id = at_table.local_id));
end $$;

/** Locks the bill of these guests: from here on nobody adds, changes or pays an order of their table. */
create function private.lock_bill(table_id uuid, seating uuid) returns public.mesas
  language plpgsql set search_path = '' as $$
declare at_table public.mesas;
begin
  select * into at_table from public.mesas where id = table_id for no key update;
  if (at_table.sesion_actual_id = seating) is not true then
    raise 'Los clientes de esta cuenta ya no están en la mesa. Revísala.';
  end if;
  perform from private.unpaid_orders where mesa_id = table_id order by id for no key update;
  return at_table;
end $$;

/** All lines of these orders, oldest first. */
create function private.lines_of(orders uuid[]) returns jsonb
  language plpgsql stable set search_path = '' as $$
begin
  return (select coalesce(jsonb_agg(line order by creado_el, id, place), '[]')
    from public.comandas, jsonb_array_elements(items) with ordinality all_lines (line, place) where id = any (orders));
end $$;

-- ---------------------------------------------------------------- a bill in parts

/** One of `parts` equal shares of an amount. The first ones are a cent more where it does not come out even. */
create function private.share_of(amount numeric, parts integer, part integer, decimals integer) returns numeric
  language sql immutable set search_path = '' as $$
  select round(div(amount * 10.0 ^ decimals + parts - part, parts) / 10.0 ^ decimals, decimals)
$$;

create function private.orders_divided(division jsonb) returns uuid[]
  language sql immutable set search_path = '' as $$
  select array_agg(id::uuid) from jsonb_array_elements_text(division -> 'comandas') id
$$;

/**
 * The parts of a table's divided bill. Each guest pays what was announced; only when the divided orders cost less by
 * now, the parts that are still to be paid become smaller, all alike.
 */
create function private.parts_of(at_table public.mesas)
  returns table (part integer, amount numeric, paid boolean, diner text) language plpgsql stable set search_path = '' as $$
declare
  division jsonb := at_table.split_config;
  total numeric := division -> 'total';
  parts integer := division -> 'partes';
  decimals integer := (select private.decimals(config_fiscal) from public.locales where id = at_table.local_id);
  -- cashback that came later lies in an order of its own
  due numeric := least((private.bill_of(at_table, private.orders_divided(division))).due, (private.bill_of(at_table)).due);
begin
  return query
  with announced as (
    select n, private.share_of(total, parts, n, decimals) as share, p.importe, p.datos_cliente ->> 'comensal_id' as payer
    from generate_series(1, parts) n left join public.pagos p on p.mesa_sesion_id = at_table.sesion_actual_id
      and p.datos_cliente ->> 'division' = division ->> 'id' and p.split_parte_num = n and p.estado = 'confirmado'
  ), pending as (
    select n, row_number() over (order by n)::integer as place, count(*) over ()::integer as others,
      sum(share) over () as announced_due
    from announced where importe is null
  )
  select n, coalesce(importe, case when due < announced_due then private.share_of(due, others, place, decimals)
    else share end), importe is not null, payer
  from announced left join pending using (n) order by n;
end $$;

-- ---------------------------------------------------------------- what the pages call

/** The bill of the guests at a table: what they owe, of what it consists, and what they have paid already. Locks nothing. */
create function public.rpc_cuenta_mesa(p_mesa_id uuid) returns jsonb
  language plpgsql stable security definer set search_path = '' as $$
declare
  at_table public.mesas;
  bill record;
  orders jsonb;
  paid numeric;
  decimals integer;
begin
  select * into at_table from public.mesas where id = p_mesa_id;
  if (at_table.id = access.table_id()) is not true then
    perform access.must_work_for(at_table.local_id, 'Cajero', 'Camarero');
  end if;
  select private.decimals(config_fiscal) into decimals from public.locales where id = at_table.local_id;
  bill := private.bill_of(at_table);
  select coalesce(jsonb_agg(jsonb_build_object('id', id, 'estado', estado, 'creado_el', creado_el, 'version', version,
    'items', items) order by creado_el, id), '[]'), coalesce(sum(private.paid_apart(items, decimals)), 0) into orders, paid
  from public.comandas where id = any (bill.orders);
  return jsonb_build_object(
    'mesa_id', at_table.id,
    'sesion_id', at_table.sesion_actual_id,
    'comandas', orders,
    'total', bill.total,
    'descuento', case when bill.discount > 0
      then jsonb_build_object('texto', at_table.valor_descuento_actual, 'importe', bill.discount) end,
    'pagado', paid + bill.parts + (select coalesce(sum(total), 0) from public.comandas
      where sesion_id = at_table.sesion_actual_id and pagado and estado <> 'cancelada'),
    'pagado_en_partes', bill.parts,
    'partes_de', case when bill.parts > 0 then private.parts_of_diners(at_table.sesion_actual_id) else '{}' end,
    'pendiente', bill.due,
    'division', case when private.orders_divided(at_table.split_config) && bill.orders then jsonb_build_object(
      'id', at_table.split_config -> 'id',
      'comandas', at_table.split_config -> 'comandas',
      'comensales', at_table.split_config -> 'comensales',
      'partes', (select jsonb_agg(jsonb_build_object(
        'importe', amount, 'estado', case when p.paid then 'pagada' else 'pendiente' end, 'comensal_id', diner) order by part)
        from private.parts_of(at_table) p)) end,
    'por_llegar', private.still_to_come(at_table.sesion_actual_id),
    'esperan', private.has_paid(at_table),
    'saldada', private.is_bill_settled(at_table, bill),
    'comensales', (select count(*) from public.comensales where sesion_id = at_table.sesion_actual_id),
    'socio', case when access.table_id() is null then (
      select jsonb_build_object('id', id, 'nombre', coalesce(nullif(nombre, ''), 'Cliente'), 'desde_movil', exists (
        select from public.comensales where sesion_id = at_table.sesion_actual_id and cliente_id = member.id))
      from public.clientes member where id = at_table.cliente_id) end);
end $$;

/**
 * The diners with phones for whom a bill is divided into so many parts: those who still owe something of it come first, and last who
 * has paid a part of it already.
 */
create function private.diners_of_parts(seating uuid, orders uuid[], parts integer) returns uuid[]
  language sql stable set search_path = '' as $$
  select array(
    select id from public.comensales c where sesion_id = seating
    order by private.parts_of_diners(seating) ? c.id::text,
      exists (select from public.comandas o, jsonb_array_elements(items) line
        where o.id = any (orders) and line ->> 'comensal_id' = c.id::text and private.is_owed(line)) desc, es_anfitrion desc, id
    limit parts)
$$;

/**
 * Divides what a table owes into equal parts for its guests, or ends the division (null). Dishes that are ordered later
 * are no part of it, and are paid apart. Parts that have been paid stay paid and come off the bill.
 */
create function private.divide_bill(at_table public.mesas, parts integer) returns void
  language plpgsql set search_path = '' as $$
declare bill record := private.bill_of(at_table);
begin
  if parts not between 2 and 99 then
    raise 'Una cuenta se divide entre 2 y 99 personas.';
  elsif parts is not null and bill.due = 0 then
    raise 'No hay nada que dividir: la mesa no debe nada.';
  end if;
  update public.mesas set split_config = case when parts is not null then jsonb_build_object(
    'id', gen_random_uuid(), 'partes', parts, 'total', bill.due, 'comandas', bill.orders,
    'comensales', private.diners_of_parts(at_table.sesion_actual_id, bill.orders, parts)) end
  where id = at_table.id;
end $$;

/** The till divides a bill, or ends its division. Answers with the bill. */
create function public.rpc_dividir_cuenta(p_mesa_id uuid, p_sesion_id uuid, p_partes integer) returns jsonb
  language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero');
  perform private.divide_bill(private.lock_bill(p_mesa_id, p_sesion_id), p_partes);
  return public.rpc_cuenta_mesa(p_mesa_id);
end $$;

grant execute on function public.rpc_dividir_cuenta to zantivo_account, zantivo_staff;
grant execute on function public.rpc_cuenta_mesa to zantivo_anon, zantivo_account, zantivo_staff;
