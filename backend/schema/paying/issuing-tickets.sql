-- Issuing fiscal tickets, taking them back, and checking that none is missing.

/** The tax in per cent that prices contain. */
create function private.tax_rate(restaurant public.locales) returns numeric
  language sql immutable set search_path = '' as $$
  select coalesce(
    private.number_in(restaurant.config_fiscal, 'iva'), private.number_in(restaurant.datos_fiscales, 'iva'), 10)
$$;

/** Stops whatever is no amount of money that somebody can pay. */
create function private.must_be_payable(amount numeric) returns void
  language plpgsql immutable set search_path = '' as $$
begin
  -- what is not a number counts as greater than all numbers
  if (amount >= 0 and amount < 1e9) is not true then
    raise 'El importe % no es válido.', coalesce(amount::text, '(vacío)');
  end if;
end $$;

/** Stops a payment or a ticket whose lines cost something else. A third of a bill has no exact cents. */
create function private.must_add_up(lines jsonb, amount numeric, restaurant public.locales) returns void
  language plpgsql immutable set search_path = '' as $$
declare
  decimals integer := private.decimals(restaurant.config_fiscal);
  sum numeric := private.total_of(lines, decimals);
begin
  if abs(sum - amount) > 10 ^ -decimals then
    raise 'Los productos suman % y el importe es %.', sum, amount;
  end if;
end $$;

/**
 * Issues a ticket from a draft that says what was sold. The series stays locked until the caller's transaction ends:
 * that keeps its numbers without gaps, and its fingerprints in their order.
 */
create function private.issue_ticket(ticket public.tickets_fiscales) returns public.tickets_fiscales
  language plpgsql set search_path = '' as $$
declare restaurant public.locales;
begin
  select * into restaurant from public.locales where id = ticket.local_id;
  perform private.must_issue_tickets(restaurant);
  ticket.id := gen_random_uuid();
  ticket.codigo_serie := coalesce(ticket.codigo_serie, private.usual_series(restaurant));
  ticket.ejercicio := extract(year from now() at time zone restaurant.zona_horaria);
  insert into public.series_fiscales as series (local_id, codigo_serie, ejercicio, ultimo_numero)
  values (ticket.local_id, ticket.codigo_serie, ticket.ejercicio, 1)
  on conflict (local_id, codigo_serie, ejercicio) do update set ultimo_numero = series.ultimo_numero + 1
  returning ultimo_numero into ticket.numero_ticket;

  ticket.fecha_emision := clock_timestamp();
  ticket.fecha := now() at time zone restaurant.zona_horaria;
  ticket.items := coalesce(ticket.items, '[]');
  ticket.comandas_ids := coalesce(ticket.comandas_ids, '{}');
  ticket.usuario_id := coalesce(access.employee(), access.account());
  ticket.emisor_nif := restaurant.nif_fiscal;
  ticket.emisor_razon_social := restaurant.razon_social;
  ticket.emisor_direccion := restaurant.direccion_fiscal;
  ticket.verifactu_modo := 'no_verifactu';
  ticket.hash_anterior := coalesce((
    select hash_actual from public.tickets_fiscales t
    where (t.local_id, t.codigo_serie, t.ejercicio, t.numero_ticket)
      = (ticket.local_id, ticket.codigo_serie, ticket.ejercicio, ticket.numero_ticket - 1)), '');
  ticket.hash_actual := private.fingerprint(ticket);
  ticket.qr_contenido := case when private.is_in_spain(restaurant.config_fiscal) then private.qr_of(ticket) else '' end;
  insert into public.tickets_fiscales select ticket.*;
  return ticket;
end $$;

-- ---------------------------------------------------------------- what the pages call

/** Whether an order has been on a ticket that still holds, alone or with others. */
create function private.has_ticket(sold public.comandas) returns boolean
  language sql stable set search_path = '' as $$
  select exists (
    select from (
      select id from public.tickets_fiscales where comandas_ids @> array[sold.id]
      union select ticket_fiscal_id from public.pagos where comanda_id = sold.id
    ) named join public.tickets_fiscales t using (id)
    where rectifica_id is null and not exists (select from public.tickets_fiscales where rectifica_id = t.id))
$$;

/**
 * Issues a ticket for orders that were paid without one. Its year is the restaurant's, whatever the device's clock says.
 */
create function public.rpc_emitir_ticket_fiscal(
  p_local_id uuid, p_codigo_serie text, p_ejercicio integer, p_total numeric, p_base_imponible numeric,
  p_cuota_iva numeric, p_iva_desglose jsonb, p_items jsonb, p_comandas_ids uuid[] default '{}',
  p_mesa_id uuid default null, p_tipo_venta text default 'Mesa', p_metodo_pago text default null,
  p_receptor_nif text default null, p_receptor_nombre text default null, p_receptor_direccion text default null,
  p_usuario_id uuid default null, p_idempotency_key text default null
) returns public.tickets_fiscales language plpgsql security definer set search_path = '' as $$
declare
  restaurant public.locales;
  ticket public.tickets_fiscales;
  sold record;
  taxes record;
begin
  perform access.must_work_for(p_local_id, 'Cajero');
  -- A retry with the same key waits for this lock, then finds the ticket of the first.
  perform pg_advisory_xact_lock(hashtextextended(p_local_id || ':ticket:' || p_idempotency_key, 0));
  select * into ticket from public.tickets_fiscales
  where local_id = p_local_id and idempotency_key = p_idempotency_key;
  if found then
    return ticket;
  end if;

  select * into restaurant from public.locales where id = p_local_id;
  perform private.must_issue_tickets(restaurant);
  perform private.must_be_payable(p_total);
  perform private.check_lines(p_items);
  perform private.must_add_up(p_items, p_total, restaurant);
  select sum(private.as_number(rate -> 'base')) as base, sum(private.as_number(rate -> 'cuota')) as tax into taxes
  from jsonb_array_elements(p_iva_desglose) rate;
  if (p_base_imponible + p_cuota_iva, taxes.base, taxes.tax) is distinct from (p_total, p_base_imponible, p_cuota_iva)
    or least(p_base_imponible, p_cuota_iva) < 0 then
    raise 'La base y la cuota no suman el total.';
  elsif nullif(trim(p_codigo_serie), '') <> private.usual_series(restaurant) and not exists (
    select from public.series_fiscales where local_id = p_local_id and codigo_serie = trim(p_codigo_serie) and activa
  ) then
    raise 'La serie % no es de este restaurante.', p_codigo_serie;
  end if;

  -- Of two calls at once the second finds the first one's ticket.
  perform from public.comandas where id = any (p_comandas_ids) order by id for no key update;
  select count(*) as orders, sum(total) as total, bool_or(private.has_ticket(o)) as has_ticket into sold
  from public.comandas o where id = any (p_comandas_ids) and local_id = p_local_id and pagado;
  if sold.orders = 0 or sold.orders <> cardinality(p_comandas_ids) then
    raise 'Un ticket es de comandas cobradas de este restaurante.';
  elsif sold.has_ticket then
    raise 'Estas comandas ya tienen ticket.';
  elsif sold.total <> p_total then
    raise 'Las comandas suman % y el ticket %.', sold.total, p_total;
  end if;

  ticket.local_id := p_local_id;
  ticket.codigo_serie := nullif(trim(p_codigo_serie), '');
  ticket.total := p_total;
  ticket.base_imponible := p_base_imponible;
  ticket.cuota_iva := p_cuota_iva;
  ticket.iva_desglose := p_iva_desglose;
  ticket.items := private.owed_of(p_items);
  ticket.comandas_ids := p_comandas_ids;
  ticket.mesa_id := p_mesa_id;
  ticket.tipo_venta := p_tipo_venta;
  ticket.metodo_pago := p_metodo_pago;
  ticket.receptor_nif := p_receptor_nif;
  ticket.receptor_nombre := p_receptor_nombre;
  ticket.receptor_direccion := p_receptor_direccion;
  ticket.idempotency_key := p_idempotency_key;
  return private.issue_ticket(ticket);
end $$;

/** Takes a ticket back: another one with the negative amounts names it. */
create function private.correct_ticket(original public.tickets_fiscales, reason text)
  returns public.tickets_fiscales language plpgsql set search_path = '' as $$
declare correction public.tickets_fiscales := original;
begin
  correction.rectifica_id := original.id;
  correction.motivo := coalesce(nullif(trim(reason), ''), 'Rectificación');
  correction.idempotency_key := null;
  correction.total := -original.total;
  correction.base_imponible := -original.base_imponible;
  correction.cuota_iva := -original.cuota_iva;
  correction.iva_desglose := (
    select jsonb_agg(rate || jsonb_build_object(
      'base', -(rate ->> 'base')::numeric, 'cuota', -(rate ->> 'cuota')::numeric))
    from jsonb_array_elements(original.iva_desglose) rate);
  correction.items := (
    select coalesce(jsonb_agg(line || jsonb_build_object('precio_unitario', -private.unit_price(line)) order by place), '[]')
    from jsonb_array_elements(original.items) with ordinality lines (line, place));
  return private.issue_ticket(correction);
end $$;

/**
 * Works out the fingerprints of a series and year anew, and says of each ticket whether it is as it was issued. Where the
 * last ones are gone, a row of its own says so.
 */
create function public.rpc_verificar_cadena_fiscal(p_local_id uuid, p_codigo_serie text, p_ejercicio integer)
  returns table (numero integer, ok boolean, motivo text)
  language plpgsql stable security definer set search_path = '' as $$
#variable_conflict use_column
begin
  perform access.must_work_for(p_local_id, 'Manager');
  return query
  with chain as (
    select numero_ticket as number, hash_actual, hash_anterior, private.fingerprint(t) as worked_out,
      coalesce(lag(numero_ticket) over numbers, 0) as number_before,
      coalesce(lag(hash_actual) over numbers, '') as hash_before
    from public.tickets_fiscales t
    where (local_id, codigo_serie, ejercicio) = (p_local_id, p_codigo_serie, p_ejercicio)
    window numbers as (order by numero_ticket)
  ), checked as (
    select number, concat_ws(' ',
      case when worked_out <> hash_actual then 'La huella no corresponde a los datos del ticket.' end,
      case when number_before < number - 1 then private.missing_tickets(number_before + 1, number - 1)
        when hash_anterior <> hash_before then 'No enlaza con la huella del ticket anterior.' end) as reason
    from chain
    union all
    select ultimo_numero, private.missing_tickets(last + 1, ultimo_numero)
    from public.series_fiscales, (select coalesce(max(number), 0) as last from chain) issued
    where (local_id, codigo_serie, ejercicio) = (p_local_id, p_codigo_serie, p_ejercicio) and last < ultimo_numero
  )
  select number, reason = '', reason from checked order by number;
end $$;

create function private.missing_tickets(first integer, last integer) returns text
  language sql immutable set search_path = '' as $$
  select case when first = last then format('Falta el ticket nº %s.', first)
    else format('Faltan los tickets nº %s a %s.', first, last) end
$$;

grant execute on function public.rpc_emitir_ticket_fiscal, public.rpc_verificar_cadena_fiscal
  to zantivo_account, zantivo_staff;
