-- Charging the bill of a table. A call names the guests and the amount that its screen showed, and charges nothing when they are
-- others by now. A page makes one idempotency key for a checkout: a retry after a lost answer charges no more.

/** While a card is on the terminal its table is neither charged otherwise nor moved: the guests would pay twice. */
create function private.must_have_no_card_waiting(table_id uuid, but text default null) returns void
  language plpgsql set search_path = '' as $$
begin
  if exists (
    select from public.cobros_datafono where mesa_id = table_id and estado = 'pendiente' and id::text is distinct from but
  ) then
    raise 'El datáfono está cobrando esta mesa. Espera, o cancela ese cobro en la caja.'
      using detail = 'card_on_terminal';
  end if;
end $$;

/** The payment that this call registered before. Else a new one, still without an id, and the bill is locked. */
create function private.table_payment(kind text, table_id uuid, seating uuid, amount numeric, method text, key text,
  terminal text, device text, member uuid) returns public.pagos language plpgsql set search_path = '' as $$
declare
  restaurant public.locales;
  payment public.pagos;
begin
  select l.* into restaurant from public.locales l join public.mesas m on m.local_id = l.id where m.id = table_id;
  perform private.must_be_payable(amount);
  amount := private.money(restaurant, amount);
  payment := private.registered_payment(restaurant.id, key, amount, method, seating);
  if payment.id is null then
    perform private.lock_bill(table_id, seating);
    perform private.must_have_no_card_waiting(table_id, key);
    payment.local_id := restaurant.id;
    payment.tipo_pago := kind;
    payment.importe := amount;
    payment.metodo_pago := method;
    payment.mesa_id := table_id;
    payment.mesa_sesion_id := seating;
    payment.idempotency_key := key;
    -- nobody earns with a table where the till does not show them
    payment.socio_id := (select cliente_id from public.mesas where id = table_id and cliente_id = member);
    payment.datos_cliente := jsonb_build_object('metodo_pago', method, 'pagado_el', now(), 'pagado_en', now(),
      'cobrado_por_terminal', terminal, 'cobrado_por_device', device);
    payment := private.with_payer(payment);
    -- the gift code whose discount makes it less
    payment.datos_cliente := payment.datos_cliente || jsonb_strip_nulls(jsonb_build_object(
      'canje', (select tipo_descuento from public.mesas where id = table_id and descuento_aplicado)));
    perform private.spend_discount(payment.mesa_sesion_id);
  end if;
  return payment;
end $$;

/** A line for what is no dish, or none when it is worth nothing. */
create function private.adjustment(name text, amount numeric) returns jsonb
  language sql immutable set search_path = '' as $$
  select case when amount = 0 then '[]' else jsonb_build_array(jsonb_build_object('nombre', name, 'cantidad', 1,
    'precio_unitario', amount, 'es_descuento', true, 'estado_item', 'servido')) end
$$;

/**
 * Discounts shared out among orders, which cost so much. None bears more than it costs: one of less than nothing would be no
 * sale. What a benefit of the club takes off beyond its own order, the others bear.
 */
create function private.shares_of(orders uuid[], costs numeric[], off numeric) returns table (id uuid, share numeric)
  language sql immutable set search_path = '' as $$
  select * from (
    select id, case when cost < 0 then cost else greatest(0, least(cost, off - coalesce(sum(greatest(0, cost)) over (
      order by place rows between unbounded preceding and 1 preceding), 0))) end as share
    from unnest(orders, costs) with ordinality bill (id, cost, place)
  ) shares where share <> 0
$$;

/**
 * Marks orders as paid, the last payment for them being this one. `taken` is all that was taken for what they still
 * owed. The difference is a discount: it goes onto the orders, so that their totals say what was taken, in lines that name the
 * payment (`cobro`).
 */
create function private.settle(orders uuid[], payment public.pagos, taken numeric, discount text default null)
  returns void language plpgsql set search_path = '' as $$
declare
  off numeric := (select sum(greatest(0, total)) from public.comandas where id = any (orders)) - taken;
  decimals integer := (select private.decimals(config_fiscal) from public.locales where id = payment.local_id);
  mark constant jsonb := jsonb_build_object('cobro', payment.id);
  -- all that was taken for these orders and has earned nothing yet
  payments public.pagos[] := array(select p from public.pagos p
    where (id = payment.id and tipo_pago = 'completo' or mesa_sesion_id = payment.mesa_sesion_id
        and tipo_pago = 'parcial_por_partes' and estado = 'confirmado' and comanda_id is null)
      and private.handed_in(p) > 0
    order by creado_el desc, id);
begin
  update public.pagos set comanda_id = orders[1]
  where mesa_sesion_id = payment.mesa_sesion_id and tipo_pago = 'parcial_por_partes' and comanda_id is null;
  update public.comandas o
  set items = items || (
    private.adjustment(case when share < 0 then 'Ajuste' else coalesce(discount, 'Descuento') end, -share) -> 0 || mark)
  from private.shares_of(orders, array(select total from public.comandas where id = any (orders)
    order by array_position(orders, id)), off) shares
  where o.id = shares.id;
  if off < 0 then
    update public.comandas set items = items || (private.adjustment('Ajuste', -off) -> 0 || mark) where id = orders[1];
  end if;
  update public.comandas set estado = 'pagada', pagado = true, pagado_el = now(),
    total = total + private.paid_apart(items, decimals),
    metodo_pago = payment.metodo_pago, numero_ticket = payment.numero_ticket,
    cobrado_por_terminal = payment.datos_cliente ->> 'cobrado_por_terminal',
    cobrado_por_device = payment.datos_cliente ->> 'cobrado_por_device',
    cliente_id = coalesce(cliente_id, case when payment.importe > 0 then payment.socio_id end),
    datos_cliente = datos_cliente || private.stamp_of(payment)
  where id = any (orders);
  -- members who sit at two tables that pay at the same moment: whoever comes second waits, and no deadlock undoes a payment
  perform from public.clientes where id in (select socio_id from unnest(payments)) order by id for no key update;
  -- each of them earns for itself, as each may be given back
  perform private.credit_spending(earner, payments[place], is_first) from (
    select place, earner, row_number() over (partition by earner order by place) = 1 as is_first
    from generate_subscripts(payments, 1) place, lateral (select payments[place].socio_id as earner) paid
    order by place) earned;
  perform private.stamp_cards(case when payments = '{}' then array[payment] else payments end,
    private.owed_of(private.lines_of(orders)));
end $$;

/** The payment as its paid orders name it. */
create function private.stamp_of(payment public.pagos) returns jsonb
  language sql immutable set search_path = '' as $$
  select jsonb_build_object('numero_ticket', payment.numero_ticket, 'ticket_fiscal_id', payment.ticket_fiscal_id,
    'pago_id', payment.id) || (
      select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(payment.datos_cliente)
      where key in ('metodo_pago', 'pagado_el', 'pagado_en', 'cobrado_por_terminal', 'cobrado_por_device'))
$$;

/**
 * Charges a whole table: registers the payment, marks its orders paid and lets its guests go, all or nothing.
 * `p_comandas` and `p_importe` are what the screen showed. `p_descuento_pct` comes off what is due, on top of the
 * table's own discount. A tip (`p_propina`) is kept with the payment and is no part of its amount.
 */
create function private.charge_table(
  p_mesa_id uuid, p_sesion_id uuid, p_comandas uuid[], p_importe numeric, p_metodo_pago text,
  p_idempotency_key text, p_terminal text, p_device text, p_descuento_pct numeric, p_propina numeric,
  p_socio_id uuid default null
) returns public.pagos language plpgsql set search_path = ''
  -- whatever table it is, it is found in the same way: the plans are kept
  set plan_cache_mode = force_generic_plan as $$
declare
  at_table public.mesas;
  payment public.pagos;
  bill record;
  typed numeric;
  reason text;
begin
  payment := private.table_payment('completo', p_mesa_id, p_sesion_id, p_importe, p_metodo_pago, p_idempotency_key,
    p_terminal, p_device, p_socio_id);
  if payment.id is not null then
    return payment;
  end if;

  select * into at_table from public.mesas where id = p_mesa_id;
  bill := private.bill_of(at_table);
  typed := (select private.money(l, bill.due * coalesce(p_descuento_pct, 0) / 100)
    from public.locales l where id = at_table.local_id);
  if coalesce(p_descuento_pct, 0) not between 0 and 100 then
    raise 'El descuento no es válido.';
  elsif bill.orders is null then
    raise 'No hay comandas activas en esta mesa.';
  elsif (bill.orders <@ p_comandas and bill.due - typed = payment.importe) is not true then
    raise 'La cuenta de la mesa ha cambiado. Revísala y vuelve a cobrar.' using detail = 'bill_changed';
  elsif bill.total - bill.discount < bill.parts and private.cashback_on(bill.orders) > 0 then
    -- something was deleted since: the member would lose the rest
    raise 'El cashback es mayor que la cuenta. Quítalo y vuelve a aplicarlo.';
  end if;
  perform private.must_be_uncharged(bill.orders[1]);

  reason := 'Descuento: ' || concat_ws(' y ', case when bill.discount > 0 then at_table.valor_descuento_actual end,
    case when typed > 0 then '-' || trim_scale(p_descuento_pct) || '%' end);
  payment.comanda_id := bill.orders[1];
  payment.items := private.owed_of(private.lines_of(bill.orders))
    || private.adjustment(reason, -bill.discount - typed)
    || private.adjustment('Ya pagado en partes', -bill.parts)
    || private.adjustment(case when bill.parts > 0 then 'Pagado de más' else 'Descuento sin usar' end,
      bill.due - (bill.total - bill.discount - bill.parts));
  payment.datos_cliente := (select private.only_keys(datos_cliente, 'comensales', 'creado_por')
    from public.comandas where id = bill.orders[1]) || payment.datos_cliente
    -- should it be the wrong table
    || jsonb_build_object('descuento_pct', coalesce(p_descuento_pct, 0), 'mesa', private.only_keys(to_jsonb(at_table),
      'pax', 'comensales', 'descuento_aplicado', 'valor_descuento_actual', 'tipo_descuento'));
  if p_propina <> 0 then
    perform private.must_be_payable(p_propina);
    payment.datos_cliente := payment.datos_cliente || jsonb_build_object('propina', p_propina);
  end if;
  payment := private.register_payment(payment, bill.orders);
  perform private.settle(bill.orders, payment, bill.parts + payment.importe, reason);
  perform private.let_go(at_table, payment);
  return payment;
end $$;

/**
 * Charges a table; idempotent by its key. Waiters charge what the table owes; discounts and tips are entered at the
 * till. `p_socio_id` is the member of the club whom the screen showed, and who earns: a phone that joins the club from afar earns
 * nothing unseen.
 */
create function public.rpc_cobrar_mesa(
  p_mesa_id uuid, p_sesion_id uuid, p_comandas uuid[], p_importe numeric, p_metodo_pago text,
  p_idempotency_key text, p_terminal text default null, p_device text default null,
  p_descuento_pct numeric default null, p_propina numeric default null, p_socio_id uuid default null
) returns public.pagos language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero',
    case when coalesce(nullif(p_descuento_pct, 0), nullif(p_propina, 0)) is null then 'Camarero' else 'Cajero' end);
  perform private.must_be_taken_by_hand(p_metodo_pago, p_idempotency_key);
  return private.charge_table(p_mesa_id, p_sesion_id, p_comandas, p_importe, p_metodo_pago, p_idempotency_key,
    p_terminal, p_device, p_descuento_pct, p_propina, p_socio_id);
end $$;

grant execute on function public.rpc_cobrar_mesa to zantivo_account, zantivo_staff;
