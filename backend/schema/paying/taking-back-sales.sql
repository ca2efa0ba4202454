-- Taking back what was sold: the ticket is corrected by another one, and the money goes back. It is missing in the till that
-- is open then, as with orders that are cancelled.

/**
 * The lines of an order that were paid apart at this moment are owed again. Their share of a percentage goes: it counts for them
 * like for the others. An amount comes off the bill again, and `code` is the gift code's use that gave it.
 */
create function private.with_owed_again(lines jsonb, paid_at text, code text) returns jsonb
  language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(case when line ->> 'pagado_el' = paid_at then line - 'pagado_el' - 'metodo_pago_item'
      || case when code is not null and line @> '{"es_descuento": true}' and not line ? 'canje'
        then jsonb_build_object('canje', code) else '{}' end
    else line end order by place), '[]')
  from jsonb_array_elements(lines) with ordinality all_lines (line, place)
  where not (line ->> 'pagado_el' = paid_at and line ? 'parte_de_porcentaje') or line ->> 'pagado_el' is null
$$;

/**
 * Takes an amount off these paid orders of a table: their totals say what the restaurant has kept. One of which nothing is
 * left is cancelled. An order that was free of charge goes with the last of the others.
 */
create function private.take_off_orders(orders uuid[], amount numeric, reason text) returns void
  language plpgsql set search_path = '' as $$
declare
  placed public.comandas;
  kept numeric := (select sum(total) from public.comandas where id = any (orders) and estado = 'pagada') - amount;
begin
  for placed in select * from public.comandas where id = any (orders) and estado = 'pagada'
    -- what guests have paid on their own stays sold the longest
    order by items @? '$[*].pagado_el ? (@ != null)', creado_el, id
  loop
    if placed.total <= amount and (placed.total > 0 or kept <= 0) then
      update public.comandas set estado = 'cancelada', pagado = false,
        datos_cliente = datos_cliente || jsonb_build_object('cancelada_motivo', reason)
      where id = placed.id;
    elsif placed.total > amount and amount > 0 then
      update public.comandas set total = total - amount where id = placed.id;
    end if;
    amount := greatest(0, amount - placed.total);
  end loop;
end $$;

/**
 * Takes what was given back off the orders of its ticket, and what these do not bear off the others that its guests have paid:
 * several tickets may name one order.
 */
create function private.take_off_sold(payment public.pagos, ticket public.tickets_fiscales, reason text) returns void
  language plpgsql set search_path = '' as $$
declare
  amount numeric := payment.importe;
  own numeric := (select coalesce(sum(total), 0) from public.comandas where id = any (ticket.comandas_ids) and estado = 'pagada');
  -- guests who were moved have left behind what had been cancelled
  others uuid[] := array(select id from public.comandas where id <> all (ticket.comandas_ids)
    and (sesion_id = payment.mesa_sesion_id
      or sesion_id in (select sesion_id from public.comandas where id = any (ticket.comandas_ids))));
begin
  perform private.take_off_orders(ticket.comandas_ids, amount, reason);
  -- once nothing is kept, what was free goes too, whichever ticket named it: the member has the benefit again
  if amount > own or not exists (
    select from public.comandas where id = any (ticket.comandas_ids || others) and estado = 'pagada' and total > 0
  ) then
    perform private.take_off_orders(others, greatest(0, amount - own), reason);
  end if;
end $$;

/**
 * Benefits that members and gift codes have given for the dishes of this payment. Those of a bill in parts belong to all parts:
 * they come back with the last of them, when its orders are cancelled.
 */
create function private.benefits_in(payment public.pagos) returns uuid[]
  language sql stable set search_path = '' as $$
  select array(
    select u.id from jsonb_array_elements(payment.items) line
      join private.benefit_uses u on u.id::text in (line -> 'club_meta' ->> 'clave', line ->> 'canje')
    -- the lines of other payments are as a page has sent them
    where payment.tipo_pago in ('completo', 'parcial_por_items') and u.local_id = payment.local_id
      and u.kind in ('cashback', 'prize', 'free_menu', 'dish') and not exists (
      select from public.pagos part where part.comanda_id = payment.comanda_id and part.tipo_pago = 'parcial_por_partes'
        and part.estado = 'confirmado'))
$$;

-- ---------------------------------------------------------------- the wrong table was charged

/** Guests whose bill was charged have opened their table again with one of their phones: to order a coffee. */
create function private.are_back(at_table public.mesas, of_guests uuid) returns boolean
  language plpgsql stable set search_path = '' as $$
begin
  return exists (select from public.comensales now_there join public.comensales c using (device_id)
    where now_there.sesion_id = at_table.sesion_actual_id and c.sesion_id = of_guests);
end $$;

/**
 * Whether the guests of a whole bill may still sit there, though the staff have charged it: their table is free or theirs again, and
 * nobody else has ordered or paid there since. The next day they have gone, and so they have when something of the bill was given
 * back before.
 */
create function private.may_still_sit(payment public.pagos) returns boolean
  language plpgsql stable set search_path = '' as $$
declare at_table public.mesas;
begin
  select * into at_table from public.mesas where id = payment.mesa_id;
  return payment.tipo_pago = 'completo' and payment.estado = 'confirmado' and not private.is_from_phone(payment)
    and (at_table.estado = 'libre' or private.are_back(at_table, payment.mesa_sesion_id))
    and exists (select from public.locales
      where id = payment.local_id and date_trunc('day', now() at time zone zona_horaria - interval '5 hours')
        = date_trunc('day', payment.creado_el at time zone zona_horaria - interval '5 hours'))
    and not exists (select from public.comandas where mesa_id = payment.mesa_id and creado_el > payment.creado_el
      and sesion_id <> payment.mesa_sesion_id and sesion_id is distinct from at_table.sesion_actual_id)
    and not exists (select from public.pagos where mesa_id = payment.mesa_id and creado_el > payment.creado_el)
    and not exists (select from public.pagos where mesa_sesion_id = payment.mesa_sesion_id and anulado_el > payment.creado_el);
end $$;

/**
 * Opens the table again for the guests of a whole bill, who owe it as before: with their dishes as they stand in the kitchen, the
 * benefits on them and the table's discount. What had been paid of it in parts comes off again.
 */
create function private.open_bill_again(payment public.pagos) returns void
  language plpgsql set search_path = '' as $$
declare
  decimals integer := (select private.decimals(config_fiscal) from public.locales where id = payment.local_id);
  part public.pagos;
  since uuid;
begin
  update public.mesa_sesiones set estado = 'cerrada'
  where mesa_id = payment.mesa_id and estado in ('activa', 'pago_colectivo') returning id into since;
  update public.mesa_sesiones set estado = 'activa', pagada_el = null where id = payment.mesa_sesion_id;
  if since is not null then
    -- what they have begun since belongs to their bill
    update public.mesas set sesion_actual_id = payment.mesa_sesion_id where id = payment.mesa_id;
    perform private.merge_seatings(since, payment.mesa_sesion_id);
  end if;
  perform private.seat(payment.mesa_id, payment.local_id, acting_for => payment.mesa_sesion_id);
  update public.mesas m set (pax, comensales, descuento_aplicado, valor_descuento_actual, tipo_descuento, cliente_id) = (
    select pax, comensales, descuento_aplicado, valor_descuento_actual, tipo_descuento, payment.socio_id
    from jsonb_populate_record(m, payment.datos_cliente -> 'mesa'))
  where id = payment.mesa_id;
  for part in
    update public.pagos set comanda_id = null
    where comanda_id = payment.comanda_id and tipo_pago = 'parcial_por_partes' returning *
  loop
    -- it earns once the whole bill is paid
    perform private.take_earnings_back(part);
  end loop;
  update public.comandas o
  set estado = case when por_servir then 'en_cocina' else 'listo' end, pagado = false, pagado_el = null, metodo_pago = null,
    numero_ticket = null, cobrado_por_terminal = null, cobrado_por_device = null, cliente_id = null,
    datos_cliente = datos_cliente - array(select jsonb_object_keys(private.stamp_of(payment))),
    items = owed.lines, total = private.total_of(owed.lines, decimals)
  from (
    select id, jsonb_path_query_array(items, '$[*] ? (!(@.cobro == $pago))', jsonb_build_object('pago', payment.id)) as lines
    from public.comandas where sesion_id = payment.mesa_sesion_id and datos_cliente ->> 'pago_id' = payment.id::text
  ) owed
  where o.id = owed.id;
end $$;

-- ---------------------------------------------------------------- any payment

/**
 * Whether the bill is open of which this has paid a part. A part that has settled nothing yet is in no sale. Of several orders on a
 * ticket some may be settled, and the others not.
 */
create function private.is_bill_open(payment public.pagos, ticket public.tickets_fiscales) returns boolean
  language plpgsql stable set search_path = '' as $$
begin
  return payment.comanda_id is null or payment.tipo_pago = 'parcial_por_items'
    and exists (select from private.unpaid_orders where id = any (ticket.comandas_ids));
end $$;

/**
 * Gives back what was paid at a table, and corrects the ticket. While the guests are still there their bill is open for it
 * again; once all is paid, it comes off what was sold. `are_there` says that the guests of a whole bill have not left.
 */
create function private.give_back_at_table(
  payment public.pagos, ticket public.tickets_fiscales, reason text, are_there boolean
) returns void language plpgsql set search_path = '' as $$
declare is_open boolean := are_there or private.is_bill_open(payment, ticket);
begin
  perform private.correct_ticket(ticket, reason);
  if are_there then
    perform private.open_bill_again(payment);
  elsif is_open then
    update private.unpaid_orders set items = private.with_owed_again(items, payment.datos_cliente ->> 'pagado_el',
      payment.datos_cliente ->> 'canje')
    where id = any (ticket.comandas_ids);
    -- every till that shows this bill has to hear of it
    update public.mesas set split_config = split_config where id = payment.mesa_id;
  else
    perform private.take_off_sold(payment, ticket, reason);
  end if;
  perform private.take_earnings_back(payment);
  perform private.give_benefits_back(array(select u.id from private.benefit_uses u where u.payment = payment.id));
  if not is_open then
    perform private.give_benefits_back(private.benefits_in(payment));
  end if;
  perform private.return_unspent_discount(payment.mesa_sesion_id);
end $$;

/** A gift card that was sold can be taken back as long as nobody has paid with it. */
create function private.void_card(payment public.pagos) returns void language plpgsql set search_path = '' as $$
begin
  update public.tarjetas_regalo set estado = 'agotada', saldo_actual = 0
  where pago_id = payment.id and saldo_actual = importe_inicial;
  if not found and exists (select from public.tarjetas_regalo where pago_id = payment.id) then
    raise 'De esta tarjeta regalo ya se ha gastado algo.';
  end if;
end $$;

-- ---------------------------------------------------------------- what the pages call

/**
 * What becomes of a table's bill when the sale of this ticket is taken back: it is open, and owes the amount again ("abierta"), it
 * stays closed ("cerrada"), or somebody has to say whether its guests are still there ("preguntar").
 */
create function public.rpc_cuenta_tras_rectificar(p_ticket_original_id uuid) returns text
  language plpgsql stable security definer set search_path = '' as $$
declare
  ticket public.tickets_fiscales;
  payment public.pagos;
begin
  select * into ticket from public.tickets_fiscales where id = p_ticket_original_id;
  perform access.must_work_for(ticket.local_id, 'Cajero');
  select * into payment from public.pagos where ticket_fiscal_id = ticket.id and estado = 'confirmado';
  return case
    when private.is_bill_open(payment, ticket) and exists (select from private.unpaid_orders where id = any (ticket.comandas_ids))
      then 'abierta'
    when private.may_still_sit(payment) then 'preguntar'
    else 'cerrada' end;
end $$;

/**
 * Takes back the sale of a ticket, once: another ticket with the negative amounts names it, its payment goes back, and the
 * member loses what it had earned. An order that was taken along is cancelled, with all that was paid for it. `p_siguen_en_mesa`
 * says that the wrong table was charged: its guests are still there, and owe their bill again.
 */
create function public.rpc_emitir_rectificativa(
  p_ticket_original_id uuid, p_motivo text default 'Rectificación', p_usuario_id uuid default null,
  p_siguen_en_mesa boolean default false
) returns public.tickets_fiscales language plpgsql security definer set search_path = '' as $$
declare
  original public.tickets_fiscales;
  correction public.tickets_fiscales;
  payment public.pagos;
  placed public.comandas;
  seatings uuid[];
  reason text := coalesce(nullif(trim(p_motivo), ''), 'Rectificación');
begin
  select * into original from public.tickets_fiscales where id = p_ticket_original_id;
  perform access.must_work_for(original.local_id, 'Cajero');
  perform private.pay_into_till(original.local_id);
  perform private.hold_moves(original.local_id);
  -- in the order of all who charge, against deadlocks: the table, its orders, tickets, members, gift cards
  seatings := array(
    select sesion_id from public.comandas where id = any (original.comandas_ids) and sesion_id is not null
    union select mesa_sesion_id from public.pagos where local_id = original.local_id and mesa_sesion_id is not null
      and private.end_of_number(numero_ticket) = original.numero_ticket::text and ticket_fiscal_id = original.id);
  perform from public.mesas where sesion_actual_id = any (seatings) or id in (
    select mesa_id from public.comandas where id = any (original.comandas_ids)) order by id for no key update;
  perform from public.comandas where id = any (original.comandas_ids) or sesion_id = any (seatings)
    order by id for no key update;
  perform from public.tickets_fiscales where id = original.id for update;
  if exists (select from public.tickets_fiscales where rectifica_id = original.id) then
    raise 'El ticket ya está rectificado.';
  elsif original.rectifica_id is not null then
    raise 'Una rectificativa no se rectifica.';
  elsif p_siguen_en_mesa and not exists (
    select from public.pagos p where ticket_fiscal_id = original.id and private.may_still_sit(p)) then
    raise 'En la mesa hay ya otros clientes. Su cuenta anterior no se puede abrir otra vez.' using detail = 'table_taken';
  end if;

  select * into placed from public.comandas where id = original.comandas_ids[1];
  if placed.tipo <> 'Mesa' and placed.mesa_id is null and placed.estado <> 'cancelada' then
    perform private.cancel_outside_order(placed, reason);
  else
    perform private.must_have_open_till(original.local_id);
    -- found by the number, which has an index
    update public.pagos set estado = 'anulado', anulado_el = clock_timestamp()
    where local_id = original.local_id and private.end_of_number(numero_ticket) = original.numero_ticket::text
      and ticket_fiscal_id = original.id and estado = 'confirmado'
    returning * into payment;
    if payment.tipo_pago = 'giftcard' then
      perform private.correct_ticket(original, reason);
      perform private.void_card(payment);
    elsif placed.id is not null and payment.id is not null then
      perform private.give_back_at_table(payment, original, reason, coalesce(p_siguen_en_mesa, false));
    end if;
  end if;
  select * into correction from public.tickets_fiscales where rectifica_id = original.id;
  -- one that was issued apart from a payment: the orders stay paid, and can have another
  return case when correction.id is null then private.correct_ticket(original, reason) else correction end;
end $$;

grant execute on function public.rpc_cuenta_tras_rectificar, public.rpc_emitir_rectificativa to zantivo_account, zantivo_staff;
