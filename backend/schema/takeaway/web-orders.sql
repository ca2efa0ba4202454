-- Orders from the restaurant's web page. They wait under their checkout until the card has paid them, and are orders that are
-- taken along from then on.

/**
 * Whether a visitor may place another order. Those that wait for their payment count for some minutes and against nobody else: a
 * whole town may reach us through one address of its network, and nobody closes a restaurant's shop.
 */
create function private.may_order(restaurant uuid, visitor text) returns boolean
  language plpgsql set search_path = '' as $$
begin
  -- without a lock all orders at the same moment would pass
  perform pg_advisory_xact_lock(hashtext('web order ' || restaurant || ' ' || visitor));
  return (select count(*) < 20 from public.pending_table_payments
    where pedido is not null and pago_id is null and creado_el > now() - interval '10 minutes'
      and estado in ('pendiente', 'caducado') and local_id = restaurant and visitante = visitor);
end $$;

/** Notes an order before the card provider hears of it, idempotent by its id. It costs what its lines and its data say. */
create function private.note_web_order(checkout_id uuid, restaurant uuid, visitor text, wanted jsonb)
  returns public.pending_table_payments language plpgsql set search_path = '' as $$
declare
  placed public.comandas := jsonb_populate_record(null::public.comandas, wanted || jsonb_build_object('local_id', restaurant));
  checkout public.pending_table_payments;
begin
  perform private.check_lines(placed.items);
  insert into public.pending_table_payments (id, local_id, cliente_id, importe, cobro, pedido, visitante)
  values (checkout_id, restaurant, placed.cliente_id, private.total_of_order(placed), '{}', wanted, visitor)
  on conflict (id) do nothing;
  select * into checkout from public.pending_table_payments where id = checkout_id and pedido is not null;
  return checkout;
end $$;

/** Takes what an order spends of its member's balances. They have it again when the order is cancelled. */
create function private.spend_on_web_order(key uuid, placed public.comandas) returns void
  language plpgsql set search_path = '' as $$
declare
  points integer := private.extra(placed, 'puntos_consumidos');
  cashback numeric := private.extra(placed, 'cashback_consumido');
begin
  if points = 0 and cashback = 0 then
    return;
  end if;
  perform from public.clientes where id = placed.cliente_id and puntos >= points and saldo_cashback >= cashback
  for no key update;
  if not found then
    raise sqlstate 'ZV002';
  end if;
  insert into private.benefit_uses (id, local_id, kind, customer, points, cashback, comanda_id)
  values (key, placed.local_id, 'web', placed.cliente_id, points, cashback, placed.id);
  perform private.change_balance(placed.cliente_id, 'web ' || key, -points, -cashback);
end $$;

/**
 * An order that the till has changed, with what it still spends of its member's balances: prizes may have gone, and cashback pays
 * for no more than the products.
 */
create function private.with_benefits_left(placed public.comandas, stored public.comandas) returns public.comandas
  language plpgsql stable set search_path = '' as $$
declare
  decimals integer := (select private.decimals(config_fiscal) from public.locales where id = placed.local_id);
  points numeric;
begin
  placed.items := (
    select jsonb_agg(case when prize.points is null then line
      else line || jsonb_build_object('puntos_canjeados', round(prize.points * coalesce(private.as_number(line -> 'cantidad'), 1))) end order by place)
    from jsonb_array_elements(placed.items) with ordinality all_lines (line, place) left join lateral (
      select private.as_number(before -> 'puntos_canjeados') / private.as_number(before -> 'cantidad') as points
      from jsonb_array_elements(stored.items) before
      where line -> 'es_canje' = 'true' and before -> 'es_canje' = 'true' and before -> 'producto_id' = line -> 'producto_id'
      limit 1) prize on true);
  select coalesce(sum(private.as_number(line -> 'puntos_canjeados')), 0) into points
  from jsonb_array_elements(placed.items) line where line -> 'es_canje' = 'true' and not private.is_cancelled(line);
  placed.datos_cliente := placed.datos_cliente || jsonb_build_object(
    'puntos_consumidos', least(private.extra(stored, 'puntos_consumidos'), points),
    'cashback_consumido', least(private.extra(stored, 'cashback_consumido'), round(
      private.total_of(placed.items, decimals) * (1 - private.extra(placed, 'descuento_pct') / 100), decimals)));
  return placed;
end $$;

/** Gives the member back what a changed order does not spend any more. */
create function private.return_unspent(placed public.comandas) returns void
  language plpgsql set search_path = '' as $$
declare
  left_points integer := private.extra(placed, 'puntos_consumidos');
  left_cashback numeric := private.extra(placed, 'cashback_consumido');
  used private.benefit_uses;
begin
  -- the member first, as whoever spends or loses a balance does
  perform from public.clientes where id in (select customer from private.benefit_uses where comanda_id = placed.id)
  for no key update;
  select * into used from private.benefit_uses where comanda_id = placed.id and kind = 'web' and returned_at is null
    and (points > left_points or cashback > left_cashback);
  if not found then
    return;
  end if;
  update private.benefit_uses set points = left_points, cashback = left_cashback where id = used.id;
  perform private.change_balance(used.customer, format('web %s queda en %s y %s', used.id, left_points, left_cashback),
    used.points - left_points, used.cashback - left_cashback);
end $$;

/** Makes the order that a checkout has paid, with its payment. */
create function private.place_web_order(checkout public.pending_table_payments) returns public.pagos
  language plpgsql set search_path = '' as $$
declare
  placed public.comandas := jsonb_populate_record(null::public.comandas, checkout.pedido);
  payment public.pagos;
  -- the id itself is the customer's: whoever says it gets the receipt, and all who cook read the order
  key constant text := private.hash(checkout.id::text);
begin
  insert into public.comandas (local_id, tipo, estado, items, datos_cliente, cliente_id, nombre_cliente, idempotency_key)
  values (checkout.local_id, placed.tipo, 'pendiente_pago', placed.items, placed.datos_cliente, checkout.cliente_id,
    placed.datos_cliente ->> 'nombre', key)
  returning * into placed;
  placed.datos_cliente := placed.datos_cliente
    || jsonb_build_object('display_at', coalesce(private.kitchen_time(placed), now()));
  payment := private.pay_for(placed, checkout.importe, 'Tarjeta (Web)', key,
    more => jsonb_strip_nulls(jsonb_build_object('stripe_session_id', checkout.session_id)));
  perform private.spend_on_web_order(checkout.id, placed);
  perform private.credit_spending(placed.cliente_id, payment, true);
  update public.clientes set
    ultima_delivery = case when placed.tipo = 'Domicilio' then now() else ultima_delivery end,
    ultima_takeaway = case when placed.tipo = 'Domicilio' then ultima_takeaway else now() end
  where id = placed.cliente_id;
  placed.estado := private.state_once_paid(placed);
  perform private.mark_paid(placed, payment);
  return payment;
end $$;

/**
 * An order is paid: makes it, idempotent however often somebody says so, and however late. What cannot be made any more
 * (`obstacle` says why) is given back. Nobody has to stand at a till for it.
 */
create function private.web_order_paid(checkout_id uuid, transaction_id text, obstacle text)
  returns public.pending_table_payments language plpgsql set search_path = '' as $$
declare
  checkout public.pending_table_payments;
  payment public.pagos;
begin
  select * into checkout from public.pending_table_payments where id = checkout_id for no key update;
  if checkout.estado not in ('pendiente', 'caducado') then
    return checkout;
  end if;
  -- a till that is just being closed is waited for
  perform private.pay_into_till(checkout.local_id);
  if obstacle is null then
    begin
      payment := private.place_web_order(checkout);
    exception
      when sqlstate 'ZV002' then obstacle := 'Tu saldo del Club ha cambiado mientras pagabas.';
      when raise_exception then obstacle := 'El restaurante no ha podido apuntarlo.';
    end;
  end if;
  update public.pending_table_payments set transaccion = transaction_id, pago_id = payment.id, motivo = obstacle,
    estado = case when obstacle is null then 'registrado' when importe > 0 then 'por_devolver' else 'caducado' end,
    -- its customer is told first
    preguntar_el = now()
  where id = checkout_id returning * into checkout;
  return checkout;
end $$;

/** The order that a checkout has paid, as it stands by now: the till may have changed it. Null once it is cancelled. */
create function private.web_order_of(checkout_id uuid) returns public.comandas
  language sql stable set search_path = '' as $$
  select o.* from public.pending_table_payments c join public.pagos p on p.id = c.pago_id join public.comandas o on o.id = p.comanda_id
  where c.id = checkout_id and c.pedido is not null and o.estado <> 'cancelada'
$$;

create function private.restaurants_with_unmade_orders() returns setof uuid language sql stable set search_path = '' as $$
  select distinct local_id from public.pending_table_payments
  where pedido is not null and pago_id is null and preguntar_el is null and creado_el < now() - interval '1 day'
$$;

/**
 * Guests' data in an order that was never made are deleted after a day. What became of its money stays. True while there may be
 * more.
 */
create function private.forget_unmade_orders(restaurant uuid) returns boolean language plpgsql set search_path = '' as $$
begin
  update public.pending_table_payments set pedido = null, cliente_id = null, visitante = null
  where id in (
    select id from public.pending_table_payments
    where pedido is not null and pago_id is null and preguntar_el is null and creado_el < now() - interval '1 day'
      and local_id = restaurant limit 500 for no key update skip locked);
  return found;
end $$;
