-- Charging what is picked up or delivered, and giving the money back. A payment given back counts in the till that is open
-- then: what was closed before stays as it was counted.

/** The money taken for an order and not given back. */
create function private.taken_for(order_id uuid) returns numeric language sql stable set search_path = '' as $$
  select coalesce(sum(importe), 0) from public.pagos where comanda_id = order_id and estado = 'confirmado'
$$;

/** The money still to be collected for an order. A paid one may have been changed since. */
create function private.owed_for(placed public.comandas) returns numeric language sql stable set search_path = '' as $$
  select case when placed.pagado then private.extra(placed, 'por_cobrar')
    else placed.total - private.taken_for(placed.id) end
$$;

/** Registers a payment for an order. Its ticket shows the whole order, less what was paid before. */
create function private.pay_for(placed public.comandas, amount numeric, method text, key text,
  terminal text default null, device text default null, more jsonb default '{}') returns public.pagos
  language plpgsql set search_path = '' as $$
declare
  payment public.pagos;
  decimals integer := (select private.decimals(config_fiscal) from public.locales where id = placed.local_id);
  unpaid public.comandas := placed;
begin
  -- a tip stands on the ticket of the payment with which it was given
  unpaid.datos_cliente := placed.datos_cliente || jsonb_build_object('propina', private.extra(placed, 'propina') - (
    select coalesce(sum(private.tip_within(p)), 0) from public.pagos p where comanda_id = placed.id and estado = 'confirmado'));
  payment.local_id := placed.local_id;
  payment.comanda_id := placed.id;
  -- says that the rider has brought it back
  payment.tipo_pago := case when placed.datos_cliente -> 'cobrado_por_rider' = 'true' then 'domicilio' else 'takeaway' end;
  payment.importe := amount;
  payment.metodo_pago := method;
  payment.idempotency_key := key;
  payment.items := private.owed_of(private.lines_charged(unpaid, decimals));
  payment.items := payment.items || private.adjustment('Ya cobrado', amount - private.total_of(payment.items, decimals));
  payment.datos_cliente := placed.datos_cliente || jsonb_build_object('metodo_pago', method,
    'pagado_el', now(), 'pagado_en', now(), 'cobrado_por_terminal', terminal, 'cobrado_por_device', device) || more;
  return private.register_payment(payment, array[placed.id]);
end $$;

/** Stores an order as paid, this being its last payment. */
create function private.mark_paid(placed public.comandas, payment public.pagos) returns public.comandas
  language plpgsql set search_path = '' as $$
begin
  update public.comandas set pagado = true, estado = placed.estado, total = placed.total,
    entregado_el = case when placed.estado = 'pagada' then coalesce(entregado_el, now()) else entregado_el end,
    en_cocina_el = case when estado = 'pendiente_pago' and placed.estado = 'en_cocina' then now() else en_cocina_el end,
    pagado_el = coalesce(pagado_el, now()), metodo_pago = payment.metodo_pago, numero_ticket = payment.numero_ticket,
    cobrado_por_terminal = payment.datos_cliente ->> 'cobrado_por_terminal',
    cobrado_por_device = payment.datos_cliente ->> 'cobrado_por_device',
    datos_cliente = placed.datos_cliente - '{por_cobrar,sin_cobrar_al_cerrar,cobrado_en_puerta,cobrado_por}'::text[] || private.stamp_of(payment)
  where id = placed.id returning * into placed;
  return placed;
end $$;

/** Books what a platform collects for an order. No till has to be open for that: the money is in no drawer. */
create function private.pay_by_platform(placed public.comandas) returns public.comandas
  language plpgsql set search_path = '' as $$
declare payment constant public.pagos := private.pay_for(placed, private.owed_for(placed), 'Plataforma', null);
begin
  perform private.credit_spending(placed.cliente_id, payment, not placed.pagado);
  return private.mark_paid(placed, payment);
end $$;

/** What has come off an order at its checkouts once this comes off too, and which share of it that is. */
create function private.with_discount(placed public.comandas, off numeric) returns jsonb
  language plpgsql stable set search_path = '' as $$
declare
  in_full public.comandas := placed;
  discount numeric;
begin
  in_full.datos_cliente := placed.datos_cliente - 'descuento_cobro';
  in_full.total := private.total_of_order(in_full);
  discount := in_full.total - placed.total + off;
  return jsonb_build_object('descuento_cobro', discount, 'descuento_cobro_parte',
    greatest(private.number_in(placed.datos_cliente, 'descuento_cobro_parte'), discount / in_full.total));
end $$;

/** Where an order goes with its payment. */
create function private.state_once_paid(placed public.comandas) returns text
  language plpgsql stable set search_path = '' as $$
begin
  return case
    when placed.estado = 'entregado' or placed.estado = 'en_reparto' and not placed.datos_cliente ? 'recogido_el'
      or placed.estado = 'listo' and placed.tipo = 'Para Llevar' then 'pagada'
    -- it waited for its payment alone
    when placed.estado = 'pendiente_pago' and (private.kitchen_time(placed) > now()) is not true then 'en_cocina'
    else placed.estado end;
end $$;

/**
 * Charges an order. `p_importe` is what the screen showed: the order's total, or the rest after a paid one was changed.
 * `p_descuento_pct` comes off that and `p_propina` is added to it; both go into the order, whose total is what was taken.
 * `p_clave` is the idempotency key of one checkout. With `p_tarjeta`, the code of a gift card, its balance pays. An order that is
 * still to be cooked or carried stays where it is, also with a rider who tells of its delivery; one that is handed over or on its
 * way without such a rider is closed, and one that waited for nothing but its payment goes to the kitchen.
 */
create function public.rpc_cobrar_pedido(
  p_comanda_id uuid, p_importe numeric, p_metodo_pago text, p_clave text, p_terminal text default null,
  p_device text default null, p_descuento_pct numeric default null, p_propina numeric default null,
  p_tarjeta text default null
) returns public.comandas language plpgsql security definer set search_path = '' as $$
declare
  restaurant public.locales;
  placed public.comandas;
  payment public.pagos;
  due numeric;
  off numeric := 0;
  tip numeric := coalesce(p_propina, 0);
begin
  perform access.must_work_for((select local_id from public.comandas where id = p_comanda_id), 'Cajero');
  select l.* into restaurant from public.locales l join public.comandas o on o.local_id = l.id where o.id = p_comanda_id;
  perform private.must_be_payable(p_importe);
  perform private.must_be_payable(tip);
  if p_tarjeta is not null then
    p_metodo_pago := 'Tarjeta Regalo';
  else
    perform private.must_be_taken_by_hand(p_metodo_pago, p_clave);
  end if;
  p_importe := private.money(restaurant, p_importe);
  tip := private.money(restaurant, tip);
  payment := private.registered_payment(restaurant.id, p_clave, p_importe, p_metodo_pago, null);
  placed := private.lock_outside_order(p_comanda_id);
  if payment.comanda_id = placed.id then
    return placed;
  elsif payment.id is not null then
    raise 'Este cobro ya se registró en otro pedido.';
  end if;

  due := private.owed_for(placed);
  if placed.estado = 'cancelada' then
    raise 'El pedido está cancelado.';
  elsif placed.pagado and due = 0 then
    raise 'El pedido ya está cobrado.';
  elsif coalesce(p_descuento_pct, 0) not between 0 and 100 then
    raise 'El descuento no es válido.';
  elsif p_descuento_pct > 0 then
    off := due - private.money(restaurant, due * (1 - p_descuento_pct / 100));
    -- half a cent may have been rounded the other way on the screen, and that is what the customer gives
    if abs(due - off + tip - p_importe) <= 10.0 ^ -private.decimals(restaurant.config_fiscal) then
      off := due + tip - p_importe;
    end if;
  end if;
  if due - off + tip <> p_importe then
    raise 'El pedido cuesta ahora %. Revísalo y vuelve a cobrar.', due - off + tip;
  end if;
  placed.datos_cliente := placed.datos_cliente
    || case when off = 0 then '{}' else private.with_discount(placed, off) end
    || case when tip = 0 then '{}' else jsonb_build_object('propina', private.extra(placed, 'propina') + tip) end
    || case when placed.estado = 'entregado' and not placed.pagado
      then jsonb_build_object('efectivo_recibido_el', now()) else '{}' end;
  placed.total := placed.total - off + tip;

  payment := private.pay_for(placed, p_importe, p_metodo_pago, p_clave, p_terminal, p_device);
  perform private.credit_spending(placed.cliente_id, payment, not placed.pagado);
  update public.clientes set
    ultima_delivery = case when placed.tipo = 'Domicilio' then now() else ultima_delivery end,
    ultima_takeaway = case when placed.tipo = 'Domicilio' then ultima_takeaway else now() end
  where id = placed.cliente_id;
  if p_tarjeta is not null then
    perform private.spend_card(private.card_to_spend(restaurant.id, p_tarjeta), payment);
  end if;
  placed.estado := private.state_once_paid(placed);
  return private.mark_paid(placed, payment);
end $$;

-- ---------------------------------------------------------------- giving it back

/**
 * Gives back what was taken for an order beyond `keep` (null: everything), the last payment first, each with a ticket that
 * corrects its own. The member loses what it had earned. Of a payment that is given back in part the rest is registered
 * anew: the answer is that one, if any.
 */
create function private.give_back(placed public.comandas, keep numeric, reason text) returns public.pagos
  language plpgsql set search_path = '' as $$
declare
  began timestamptz := clock_timestamp();
  payment public.pagos;
  rest public.pagos;
  earner uuid;
  gift_card uuid;
begin
  for payment in select * from public.pagos where comanda_id = placed.id and estado = 'confirmado'
    order by creado_el desc, id
  loop
    exit when private.taken_for(placed.id) <= keep;
    if private.way_of_paying(payment.metodo_pago) <> 'platform' then
      perform private.must_have_open_till(placed.local_id);
    end if;
    update public.pagos set estado = 'anulado', anulado_el = clock_timestamp() where id = payment.id;
    -- one that was taken back before may have been followed by another, which no payment names
    perform private.correct_ticket(t, reason) from public.tickets_fiscales t
    where (id = payment.ticket_fiscal_id or comandas_ids @> array[placed.id] and rectifica_id is null
        and not exists (select from public.pagos where comanda_id = placed.id and ticket_fiscal_id = t.id))
      and not exists (select from public.tickets_fiscales where rectifica_id = t.id);
    if private.taken_for(placed.id) < keep then
      earner := (select customer from private.earnings e where e.payment = payment.id limit 1);
      rest := private.pay_for(placed, keep - private.taken_for(placed.id), payment.metodo_pago, null,
        payment.datos_cliente ->> 'cobrado_por_terminal', payment.datos_cliente ->> 'cobrado_por_device');
      gift_card := (select u.gift_card from private.benefit_uses u where u.payment = payment.id);
    end if;
  end loop;
  -- as everywhere: tickets first, then members, then gift cards. Otherwise two tills could deadlock. What the member keeps is
  -- earned first: a prize that it has paid for stays.
  perform private.credit_spending(earner, rest, false);
  perform private.take_earnings_back(p) from public.pagos p where comanda_id = placed.id and anulado_el >= began;
  perform private.give_benefits_back(array(select u.id from private.benefit_uses u join public.pagos p on p.id = u.payment
    where p.comanda_id = placed.id and p.anulado_el >= began));
  perform private.spend_card(c, rest) from public.tarjetas_regalo c where id = gift_card;
  return rest;
end $$;

/** Refunds for an order since then, by way of paying: nobody hands out cash for what a card has paid. */
create function private.given_back(order_id uuid, since timestamptz) returns jsonb
  language sql stable set search_path = '' as $$
  select jsonb_build_object('devuelto', coalesce(jsonb_agg(jsonb_build_object('metodo', method, 'importe', amount) order by method), '[]'))
  from (
    select metodo_pago as method, sum(case estado when 'anulado' then importe else -importe end) as amount
    from public.pagos where comanda_id = order_id and (anulado_el >= since or creado_el >= since) group by 1
  ) back where amount > 0
$$;

/**
 * A paid order is changed: what it costs less goes back, and what it costs more is still to be collected. When somebody else pays
 * for it by now, a platform or the customer after all, all of it goes back.
 */
create function private.with_payment_mended(placed public.comandas, stored public.comandas) returns public.comandas
  language plpgsql set search_path = '' as $$
declare
  has_other_payer constant boolean := private.is_of_platform(placed) <> private.is_of_platform(stored);
  more constant numeric := placed.total - stored.total + private.owed_for(stored);
  began constant timestamptz := clock_timestamp();
  payment constant public.pagos :=
    private.give_back(placed, case when not has_other_payer then placed.total end, 'Cambio del pedido');
begin
  placed.datos_cliente := placed.datos_cliente || private.given_back(placed.id, began);
  if has_other_payer then
    placed.pagado := false;
    placed.pagado_el := null;
    placed.metodo_pago := null;
    placed.numero_ticket := null;
    placed.datos_cliente := placed.datos_cliente - '{numero_ticket,ticket_fiscal_id,pago_id,metodo_pago,pagado_el,pagado_en,
      cobrado_por_terminal,cobrado_por_device}'::text[];
  elsif payment.id is not null then
    placed.numero_ticket := payment.numero_ticket;
    placed.datos_cliente := placed.datos_cliente || private.stamp_of(payment);
  elsif more > 0 then
    placed.datos_cliente := placed.datos_cliente || jsonb_build_object('por_cobrar', more);
  end if;
  return placed;
end $$;

/** The money still to be collected for an order that was just changed; below 0, what has gone back. */
create function private.difference_of(placed public.comandas) returns numeric language sql immutable set search_path = '' as $$
  select private.extra(placed, 'por_cobrar') - coalesce(sum(private.number_in(back, 'importe')), 0)
  from jsonb_array_elements(placed.datos_cliente -> 'devuelto') back
$$;

/** Cancels an order that is locked. What was taken for it goes back. */
create function private.cancel_outside_order(placed public.comandas, reason text) returns public.comandas
  language plpgsql set search_path = '' as $$
declare began timestamptz := clock_timestamp();
begin
  perform private.give_back(placed, null, reason);
  update public.comandas set estado = 'cancelada', pagado = false,
    datos_cliente = datos_cliente || private.given_back(id, began)
  where id = placed.id returning * into placed;
  return placed;
end $$;

/**
 * Cancels an order. `p_pagado` says whether the person was told that it is paid: then the money goes back, with correcting
 * tickets, and the member loses what the order had earned. All of it happens or nothing.
 */
create function public.rpc_cancelar_pedido(p_comanda_id uuid, p_pagado boolean) returns public.comandas
  language plpgsql security definer set search_path = '' as $$
declare
  restaurant uuid := (select local_id from public.comandas where id = p_comanda_id);
  placed public.comandas;
begin
  perform access.must_work_for(restaurant, 'Cajero');
  perform private.pay_into_till(restaurant);
  placed := private.lock_outside_order(p_comanda_id);
  if placed.estado = 'cancelada' then
    return placed;
  elsif placed.pagado and p_pagado is not true then
    raise 'El pedido se ha cobrado mientras tanto. Vuelve a mirarlo.';
  elsif not placed.pagado and p_pagado then
    raise 'El pedido ya no está cobrado. Vuelve a mirarlo.';
  end if;
  return private.cancel_outside_order(placed, 'Pedido cancelado');
end $$;

grant execute on function public.rpc_cobrar_pedido, public.rpc_cancelar_pedido to zantivo_account, zantivo_staff;
