-- Card payments from the diners' phones, as the server registers them, and how a visit ends for them.

/** The diner with this phone, the bill, and who earns with a payment. The caller's page sends the table's token. */
create function private.diner_who_pays(device text) returns jsonb
  language plpgsql set search_path = '' as $$
declare
  diner public.comensales := private.must_have_joined(device);
  at_table public.mesas := private.own_table();
begin
  return jsonb_build_object(
    'comensal', jsonb_build_object('id', diner.id, 'nombre', diner.nombre),
    -- nobody becomes a member by paying
    'cliente_id', coalesce(diner.cliente_id, (private.known_member(at_table.local_id)).id),
    'local_id', at_table.local_id,
    'mesa', at_table.numero_mesa,
    'decimales', (select private.decimals(config_fiscal) from public.locales where id = at_table.local_id),
    'cuenta', public.rpc_cuenta_mesa(at_table.id));
end $$;

/**
 * Notes a checkout before the provider hears of it, idempotent by its id. What could not be registered as things are now is
 * refused, and what costs nothing is paid at once. `seen` is the bill that the amount was worked out from.
 */
create function private.note_checkout(checkout_id uuid, diner uuid, member uuid, seen jsonb, wanted jsonb)
  returns public.pending_table_payments language plpgsql set search_path = '' as $$
declare
  checkout public.pending_table_payments;
  at_table public.mesas;
  bill record;
begin
  perform pg_advisory_xact_lock(hashtextextended('checkout ' || checkout_id, 0));
  select * into checkout from public.pending_table_payments where id = checkout_id;
  if found then
    if checkout.comensal_id is distinct from diner then
      raise 'Ese pago es de otra persona.';
    end if;
    return checkout;
  end if;
  -- one phone leaves some of its table's tries to the others
  if not (private.may_try('checkout', diner::text, 30, '10 minutes')
    and private.may_try('checkout', wanted ->> 'p_mesa_id', 100, '10 minutes')) then
    raise 'Demasiados intentos de pago seguidos. Espera un poco, o paga al camarero.';
  end if;
  -- whoever pays anew has given up what was open
  update public.pending_table_payments set sobra = true, preguntar_el = now()
  where comensal_id = diner and estado = 'pendiente' and not sobra;

  -- from here on the guests stay where they are
  select * into at_table from public.mesas where id = (wanted ->> 'p_mesa_id')::uuid for no key update;
  bill := private.bill_of(at_table);
  if (bill.total, bill.discount) is distinct from
    ((seen ->> 'total')::numeric, coalesce((seen -> 'descuento' ->> 'importe')::numeric, 0))
    or not exists (select from public.comensales where id = diner) then
    raise 'La cuenta de la mesa ha cambiado. Revísala y vuelve a cobrar.' using detail = 'bill_changed';
  end if;
  wanted := wanted || jsonb_build_object('p_idempotency_key', checkout_id, 'p_metodo_pago', 'Tarjeta (QR)');
  insert into public.pending_table_payments (id, local_id, mesa_id, comensal_id, cliente_id, importe, cobro)
  values (checkout_id, at_table.local_id, at_table.id, diner, member, (wanted ->> 'p_importe')::numeric, wanted)
  returning * into checkout;
  if checkout.importe > 0 then
    perform private.must_be_chargeable(wanted);
    return checkout;
  end if;
  update public.pending_table_payments
  set pago_id = private.charge_as_wanted(wanted), estado = 'registrado', preguntar_el = null
  where id = checkout_id returning * into checkout;
  return checkout;
end $$;

/** Takes the checkouts whose turn it is, some of each restaurant. Of several processes one gets each. */
create function private.checkouts_to_ask() returns setof uuid
  language sql set search_path = '' as $$
  update public.pending_table_payments set preguntar_el = clock_timestamp() + case
    when creado_el > now() - interval '10 minutes' then interval '3 seconds'
    when creado_el > now() - interval '1 hour' then interval '20 seconds'
    else interval '10 minutes' end
  where id in (
    select id from public.pending_table_payments
    where preguntar_el <= now() and id in (
      select id from (
        select id, row_number() over (partition by local_id order by preguntar_el) as place
        from public.pending_table_payments where preguntar_el <= now()) waiting
      where place <= 10 order by place limit 50)
    for update skip locked)
  returning id
$$;

/** Whether a checkout that is still open would be registered if it were paid now. After half an hour nobody comes back to it. */
create function private.is_still_owed(checkout_id uuid) returns boolean
  language plpgsql set search_path = '' as $$
declare
  checkout public.pending_table_payments;
  at_table public.mesas;
begin
  select * into checkout from public.pending_table_payments where id = checkout_id;
  if checkout.sobra or checkout.creado_el < now() - interval '30 minutes' then
    return false;
  elsif checkout.pedido is not null then
    return true;
  elsif checkout.cobro ? 'p_comandas' then
    -- a whole bill needs no trial: whatever it is by now, the payment comes off it
    select * into at_table from public.mesas where id = checkout.mesa_id;
    return coalesce(at_table.sesion_actual_id::text = checkout.cobro ->> 'p_sesion_id', false)
      and (private.bill_of(at_table)).due >= checkout.importe
      and not exists (select from public.cobros_datafono where mesa_id = at_table.id and estado = 'pendiente');
  end if;
  begin
    if private.register_checkout(checkout.cobro) is null then
      return false;
    end if;
    raise sqlstate 'ZV001';
  exception
    when sqlstate 'ZV001' then return true;
    when raise_exception then return false;
  end;
end $$;

/**
 * Registers what was paid. Of a bill that is another by now it is a part. Null when nobody owes it any more: who was about to pay the
 * own dishes when the others divided the bill pays a part of it instead.
 */
create function private.register_checkout(wanted jsonb) returns uuid
  language plpgsql set search_path = '' as $$
declare reason text;
begin
  return private.charge_as_wanted(wanted);
exception when raise_exception then
  get stacked diagnostics reason = pg_exception_detail;
  -- Payments that count for the whole bill: for dishes whose discount has changed, and a part that nobody has paid, of a division that
  -- was taken back. Where the bill is divided otherwise by now, its diner pays one of those parts.
  if reason = 'discount_changed' or wanted ? 'p_parte' and not exists (select from public.mesas
      where id = (wanted ->> 'p_mesa_id')::uuid and split_config is not null)
    and not exists (select from public.pagos where mesa_sesion_id = (wanted ->> 'p_sesion_id')::uuid
      and estado = 'confirmado' and datos_cliente ->> 'division' = wanted ->> 'p_division'
      and split_parte_num = (wanted ->> 'p_parte')::integer)
  then
    wanted := wanted || jsonb_build_object('p_comandas', '[]'::jsonb);
  end if;
  return private.pay_on_account(wanted);
end $$;

/** The provider has the money: registers the payment, idempotent however often it says so, and however late. */
create function private.checkout_paid(checkout_id uuid, transaction_id text) returns public.pending_table_payments
  language plpgsql set search_path = '' as $$
declare
  checkout public.pending_table_payments;
  payment uuid;
begin
  select * into checkout from public.pending_table_payments where id = checkout_id for no key update;
  if checkout.estado not in ('pendiente', 'caducado') then
    return checkout;
  end if;
  -- The guests are still there, and something keeps the bill from being charged: it will be, once that is over.
  if exists (select from public.mesas where sesion_actual_id = (checkout.cobro ->> 'p_sesion_id')::uuid) and (
    exists (select from public.cobros_datafono where mesa_id = checkout.mesa_id and estado = 'pendiente')
    or exists (select from public.apertura_caja where local_id = checkout.local_id)
      and not exists (select from public.apertura_caja where local_id = checkout.local_id and activa)
  ) then
    return checkout;
  end if;
  payment := private.register_checkout(checkout.cobro);
  update public.pending_table_payments set transaccion = transaction_id, pago_id = payment,
    estado = case when payment is null then 'por_devolver' else 'registrado' end,
    preguntar_el = case when payment is null then now() end
  where id = checkout_id returning * into checkout;
  if payment is not null and checkout.mesa_id is not null then
    perform private.tell_paid(checkout);
  end if;
  return checkout;
end $$;

/** Staff who have the table open hear that its guests have paid on their own: some of their bill, or the last of it. */
create function private.tell_paid(checkout public.pending_table_payments) returns void
  language plpgsql set search_path = '' as $$
declare
  at_table public.mesas;
  told jsonb := jsonb_build_object('mesa_id', checkout.mesa_id);
begin
  select * into at_table from public.mesas where id = checkout.mesa_id;
  if (private.bill_of(at_table)).due = 0 then
    perform private.say('mesa_eventos:' || checkout.mesa_id, 'table_settled', told);
  else
    perform private.say('mesa_eventos:' || checkout.mesa_id, 'sync_table_status',
      told || jsonb_build_object('payment_data', jsonb_build_object('amount', checkout.importe)));
  end if;
end $$;

/** The refund due for a paid checkout: all but what is still charged for the order that it paid. */
create function private.to_give_back(checkout public.pending_table_payments) returns numeric
  language sql stable set search_path = '' as $$
  select checkout.importe - coalesce(sum(kept.importe), 0)
  from public.pagos paid join public.pagos kept on kept.comanda_id = paid.comanda_id
  where checkout.pedido is not null and paid.id = checkout.pago_id
    and kept.estado = 'confirmado' and kept.metodo_pago = paid.metodo_pago
$$;

/**
 * So much of it has gone back by now. Whoever changes its order at this moment is waited for first: what has to go back is
 * worked out from the payments as they are then.
 */
create function private.checkout_given_back(checkout_id uuid, amount numeric) returns void
  language sql set search_path = '' as $$
  select from public.pending_table_payments where id = checkout_id for no key update;
  update public.pending_table_payments c set devuelto = amount, estado = 'devuelto', preguntar_el = null
  where id = checkout_id and estado = 'por_devolver' and private.to_give_back(c) = amount
$$;

/**
 * Refunds that the provider cannot make, a cashier does: every till shows them until somebody has done it. A customer of the web
 * page is told so, whatever an earlier mail has said.
 */
create function private.leave_refund_to_till(checkout_id uuid) returns void
  language sql set search_path = '' as $$
  select from public.pending_table_payments where id = checkout_id for no key update;
  with owed as (
    select id, private.to_give_back(c) as amount, devuelto as before from public.pending_table_payments c
    where id = checkout_id and estado = 'por_devolver'
  ), left_over as (
    update public.pending_table_payments c set estado = 'en_caja', preguntar_el = null, devuelto = amount,
      avisado = avisado and amount <= before
    from owed where c.id = owed.id returning c.*, amount - before as rest
  )
  insert into public.cobros_datafono (id, local_id, mesa_id, importe, cobro, referencia, estado, transaccion)
  select id, local_id, mesa_id, rest, cobro, session_id, 'por_devolver', transaccion
  from left_over where rest > 0
  -- an order may be changed, and then cancelled
  on conflict (id) do update set estado = 'por_devolver', importe = excluded.importe
    + case cobros_datafono.estado when 'por_devolver' then cobros_datafono.importe else 0 end
$$;

-- ---------------------------------------------------------------- how a visit ends

/**
 * Whether all that this diner had ordered was cancelled: what others have paid was something else. What comes although its money was
 * given back was not.
 */
create function private.lost_all_dishes(diner public.comensales) returns boolean
  language sql stable set search_path = '' as $$
  select coalesce(bool_and(o.estado = 'cancelada' and not o.por_servir or private.is_cancelled(line)), false)
  from public.comandas o, jsonb_array_elements(items) line
  where sesion_id = diner.sesion_id and line ->> 'comensal_id' = diner.id::text
$$;

/**
 * How a seating ended for a phone that sat there, for a day: "pagada" or "cancelada", null while it goes on. With what this
 * diner has paid and earned (at the till too), the tickets (the own ones with the link to their invoices, and those of the
 * till), and what was paid and is still to come. Guests who were moved ("movida") get the token of the table where they sit now.
 * Nothing at all when nothing was left to end: they had not ordered.
 */
create function public.rpc_despedida(p_sesion_id uuid, p_device_id text) returns jsonb
  language plpgsql security definer set search_path = '' as $$
declare
  diner public.comensales;
  seating public.mesa_sesiones;
  restaurant public.locales;
  moved_to text;
begin
  select * into diner from public.comensales where sesion_id = p_sesion_id and device_id = p_device_id;
  if diner.id is null then
    -- the guests have joined others, and may have paid and gone since
    select c.* into diner
    from public.mesas m
      join public.mesa_sesiones s on s.mesa_id = m.id and s.creado_el > now() - interval '1 day'
      join public.comensales c on c.sesion_id = s.id and c.device_id = p_device_id
    where m.local_id = access.table_restaurant() order by c.ultima_conexion desc limit 1;
  end if;
  select qr_code_data into moved_to from public.mesas where sesion_actual_id = diner.sesion_id and id <> access.table_id();
  if moved_to is not null then
    return jsonb_build_object('estado', 'movida', 'token', moved_to);
  end if;
  select * into seating from public.mesa_sesiones where id = diner.sesion_id and creado_el > now() - interval '1 day';
  if seating.id is null or not exists (select from public.mesas where sesion_actual_id = seating.id)
    and not exists (select from public.pagos where mesa_sesion_id = seating.id)
    and not exists (select from public.comandas where sesion_id = seating.id and items <> '[]')
  then
    return null;
  end if;
  select * into restaurant from public.locales where id = seating.local_id;
  return (
    with paid as (
      select p.*, p.datos_cliente ->> 'comensal_id' = diner.id::text as mine from public.pagos p
      where mesa_sesion_id = seating.id and estado = 'confirmado'
    )
    select jsonb_build_object(
      'estado', case when exists (select from public.mesas where sesion_actual_id = seating.id) then null
        when exists (select from paid where mine or tipo_pago = 'completo') then 'pagada'
        when exists (select from public.comandas where sesion_id = seating.id and (estado = 'pagada' or por_servir))
          and not private.lost_all_dishes(diner) then 'pagada' else 'cancelada' end,
      'yo', diner.id,
      'pagado', coalesce(sum(importe) filter (where mine), 0),
      'por_llegar', private.still_to_come(seating.id),
      'tickets', coalesce(jsonb_agg(jsonb_build_object(
        'factura', case when mine then private.invoice_link(paid.id) end,
        'numero_ticket', paid.numero_ticket, 'importe', importe, 'items', paid.items, 'metodo_pago', paid.metodo_pago,
        'creado_el', paid.creado_el, 'mio', coalesce(mine, false), 'tipo_pago', tipo_pago,
        'fiscal', case when t.id is not null then jsonb_build_object('base_imponible', t.base_imponible,
          'cuota_iva', t.cuota_iva, 'iva_desglose', t.iva_desglose, 'qr_contenido', t.qr_contenido) end)
        order by paid.creado_el)
        -- what somebody else has paid with the own phone is nobody's business
        filter (where paid.numero_ticket is not null and (mine or not paid.datos_cliente ? 'comensal_id')), '[]'),
      'vendedor', private.issuer(restaurant, private.tax_rate(restaurant)),
      -- a part earns once the whole bill is paid
      'por_ganar', coalesce(bool_or(mine and socio_id is not null and tipo_pago = 'parcial_por_partes' and comanda_id is null),
        false),
      'ganado', (select jsonb_build_object('puntos', sum(e.points), 'cashback', sum(e.cashback),
          'total_puntos', max(c.puntos), 'premio_desde', (
            select min(coalesce(puntos_coste, 0)) from public.productos p
            where local_id = restaurant.id and es_premio and activo and private.prize_ends(p) > now()))
        from private.earnings e join paid p on p.id = e.payment join public.clientes c on c.id = e.customer
        where e.customer = p.socio_id and (p.mine or p.socio_id = diner.cliente_id) having count(*) > 0))
    from paid left join public.tickets_fiscales t on t.id = paid.ticket_fiscal_id);
end $$;

grant execute on function public.rpc_despedida to zantivo_anon;
