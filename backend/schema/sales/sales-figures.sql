-- Sales of the restaurant. Every figure and list of sales takes its rows from these views, so that they agree.

/**
 * The orders that were sold: paid, also when they are still to be cooked or carried, for more than nothing, and no trial.
 * `vendido_el` is when. One whose lines went over into another order is part of that one. The orders of one seating
 * (`sesion_id`) were paid together: they count as one sale.
 */
create view private.sold_orders as
  select *, coalesce(pagado_el, creado_el) as vendido_el from public.comandas
  where (pagado or estado = 'pagada') and estado <> 'cancelada' and total > 0 and not modo_prueba
    and datos_cliente ->> 'consolidada_en_master' is null;

/** Sold orders for which no payment was registered. Of a table one payment stands for all its orders. */
create view private.sold_without_payment as
  select * from private.sold_orders o
  where estado = 'pagada' and datos_cliente ->> 'pago_id' is null
    and not exists (select from public.pagos where comanda_id = o.id)
    and not exists (select from public.pagos where mesa_sesion_id = o.sesion_id);

/**
 * The money of the sales, each amount once, at the moment (`movido_el`) at which it came in or, below zero, was given back.
 * Between two moments it adds up to what a till counts that is open then: with the part of a bill whose rest is unpaid, with
 * the tip of what is taken along, without that of a table. Gift cards count when they pay, not when they are sold.
 * `comanda_id` is the first of the orders paid, null for a part of a bill that is still open; `pago_id` is null for an order
 * without a payment. All that was paid of one bill has its `cuenta_id`.
 */
create view private.sales as
  select local_id, creado_el as movido_el, importe, metodo_pago, comanda_id, mesa_sesion_id as sesion_id, id as pago_id,
    ticket_fiscal_id, coalesce(mesa_sesion_id, comanda_id, id) as cuenta_id
  from public.pagos p
  where tipo_pago <> 'giftcard' and not exists (select from public.comandas where id = p.comanda_id and modo_prueba)
  union all
  select local_id, anulado_el, -importe, metodo_pago, comanda_id, mesa_sesion_id, id, ticket_fiscal_id,
    coalesce(mesa_sesion_id, comanda_id, id)
  from public.pagos p
  where anulado_el is not null and tipo_pago <> 'giftcard'
    and not exists (select from public.comandas where id = p.comanda_id and modo_prueba)
  union all
  select local_id, vendido_el, total, coalesce(metodo_pago, datos_cliente ->> 'metodo_pago',
    datos_cliente ->> 'payment_method', ''), id, sesion_id, null, null, coalesce(sesion_id, id)
  from private.sold_without_payment;

/** How many sales there were between two moments: the bills of which more was paid then than given back. */
create function private.count_of_sales(restaurant uuid, since timestamptz, before timestamptz) returns integer
  language sql stable set search_path = '' as $$
  select count(*)::integer from (
    select from private.sales where local_id = restaurant and movido_el >= since and movido_el < before
    group by cuenta_id having sum(importe) > 0) sold
$$;

-- ---------------------------------------------------------------- the figures of a range

/**
 * When a range began by the clock of each restaurant: "today", "week" and "month" (7 and 30 days before today), or "years",
 * since January of last year. Only those of the wanted restaurants count that the caller manages.
 */
create function private.since(wanted uuid[], span text) returns table (local_id uuid, zone text, since timestamptz)
  language plpgsql stable security definer set search_path = '' as $$
begin
  return query
    select l.id, l.zona_horaria, case span
      when 'years' then date_trunc('year', today) - interval '1 year'
      when 'today' then today
      when 'week' then today - interval '7 days'
      else today - interval '30 days' end at time zone l.zona_horaria
    from public.locales l, lateral (select date_trunc('day', now() at time zone l.zona_horaria) as today) clock
    where l.id = any (wanted) and l.id in (select access.managed());
  if not found then
    raise insufficient_privilege using message = 'No tienes permiso en este restaurante.';
  end if;
end $$;

/** How many guests an order names, or null. */
create function private.diners_of(customer jsonb) returns numeric language sql immutable as $$
  select coalesce(nullif(private.as_number(customer -> 'comensales'), 0), nullif(private.as_number(customer -> 'pax'), 0),
    nullif(private.as_number(customer -> 'num_personas'), 0))
$$;

/** The currency of these restaurants. When theirs differ it has no symbol: amounts then add up to nothing. */
create function private.currency_of(restaurants uuid[], out simbolo text, out decimales integer)
  language sql stable set search_path = '' as $$
  select case when count(distinct (symbol, code)) = 1 then min(symbol) end, max(decimals)
  from (
    -- pesos of all countries have the same sign
    select private.currency_symbol(config_fiscal) as symbol, coalesce(nullif(config_fiscal ->> 'moneda', ''), 'EUR') as code,
      private.decimals(config_fiscal) as decimals
    from public.locales where id = any (restaurants)
  ) currencies
$$;

/**
 * The sales of these restaurants since a range began. `ventas` is all money taken less what was given back, and the sum of what
 * came in each way, from `efectivo` to `otros`. `comandas` counts the bills that it comes from, as `count_of_sales` does, and
 * `ticket_medio` is the one by the other. Times are means in minutes, null where nothing was measured. `productos` are the five
 * sold most.
 */
create function public.cifras_ventas(p_locales uuid[], p_rango text) returns table (
  simbolo text, decimales integer, ventas numeric, comandas integer, ticket_medio numeric, llevar integer,
  llevar_importe numeric, domicilio integer, domicilio_importe numeric, comensales integer, minutos_cocina integer,
  minutos_mesa integer, mesas_medidas integer, efectivo numeric, tarjeta numeric, bizum numeric, web numeric,
  plataforma numeric, tarjeta_regalo numeric, otros numeric, productos jsonb)
  language plpgsql stable security definer set search_path = '' as $$
#variable_conflict use_column
declare earliest timestamptz := (select min(since) from private.since(p_locales, p_rango));
begin
  return query
  with here as materialized (select * from private.since(p_locales, p_rango)),
  moved as materialized (
    select cuenta_id, comanda_id, metodo_pago, sum(importe) as importe from private.sales s join here h using (local_id)
    where s.local_id = any (p_locales) and movido_el >= earliest and movido_el >= since
    group by 1, 2, 3
  ),
  money as (
    select coalesce(sum(importe), 0) as ventas,
      coalesce(sum(importe) filter (where way = 'cash'), 0) as efectivo,
      coalesce(sum(importe) filter (where way = 'card'), 0) as tarjeta,
      coalesce(sum(importe) filter (where way = 'phone'), 0) as bizum,
      coalesce(sum(importe) filter (where way = 'web'), 0) as web,
      coalesce(sum(importe) filter (where way = 'platform'), 0) as plataforma,
      coalesce(sum(importe) filter (where way = 'gift card'), 0) as tarjeta_regalo,
      coalesce(sum(importe) filter (where way = 'other'), 0) as otros
    from (select sum(importe) as importe, private.way_of_paying(metodo_pago) as way from moved group by metodo_pago) ways
  ),
  counts as (
    select count(*) filter (where importe > 0)::integer as comandas,
      count(*) filter (where importe > 0 and tipo = 'Para Llevar')::integer as llevar,
      coalesce(sum(importe) filter (where tipo = 'Para Llevar'), 0) as llevar_importe,
      count(*) filter (where importe > 0 and tipo = 'Domicilio')::integer as domicilio,
      coalesce(sum(importe) filter (where tipo = 'Domicilio'), 0) as domicilio_importe
    from (
      select min(o.tipo) as tipo, sum(importe) as importe from moved left join public.comandas o on o.id = comanda_id
      group by cuenta_id) bills
  ),
  visits as (
    select greatest(max(private.diners_of(datos_cliente)), (min(tipo) = 'Mesa')::integer) as diners,
      avg(extract(epoch from listo_el - coalesce(en_cocina_el, creado_el)) / 60) as cooking,
      case when min(tipo) = 'Mesa' then extract(epoch from max(vendido_el) - min(creado_el)) / 60 end as minutes
    from private.sold_orders o join here h using (local_id)
    where o.local_id = any (p_locales) and vendido_el >= earliest and vendido_el >= since
    group by coalesce(sesion_id, id)
  ),
  service as (
    select coalesce(sum(diners), 0)::integer as comensales,
      round(avg(cooking))::integer as minutos_cocina,
      -- a table that somebody forgot to charge says nothing
      round(avg(minutes) filter (where minutes > 0 and minutes < 480))::integer as minutos_mesa,
      count(*) filter (where minutes > 0 and minutes < 480)::integer as mesas_medidas
    from visits
  ),
  products as (
    select nombre, sum(units) as cantidad
    from private.sold_orders o join here h using (local_id), lateral (
      -- "offset 0": the names are sorted without all that else stands in the lines
      select coalesce(line ->> 'nombre', 'Desconocido') as nombre, coalesce(private.as_number(line -> 'cantidad'), 1) as units,
        place
      from jsonb_array_elements(items) with ordinality lines (line, place)
      where not private.is_cancelled(line)
        and private.is_dish(line) offset 0
    ) lines
    where o.local_id = any (p_locales) and vendido_el >= earliest and vendido_el >= since
    group by 1 order by 2 desc, max(vendido_el) desc, min(place) limit 5
  )
  select currency.simbolo, currency.decimales, ventas, comandas, coalesce(ventas / nullif(comandas, 0), 0), llevar, llevar_importe, domicilio,
    domicilio_importe, comensales, minutos_cocina, minutos_mesa, mesas_medidas, efectivo, tarjeta, bizum, web, plataforma,
    tarjeta_regalo, otros, (select coalesce(jsonb_agg(to_jsonb(products)), '[]') from products)
  from private.currency_of(array(select local_id from here)) currency, money, counts, service;
end $$;

/** Sales by the hour of the order, by the restaurants' clocks, of all that was sold since a range began. */
create function public.ventas_por_hora(p_locales uuid[], p_rango text) returns table (hora integer, importe numeric)
  language plpgsql stable security definer set search_path = '' as $$
#variable_conflict use_column
declare earliest timestamptz := (select min(since) from private.since(p_locales, p_rango));
begin
  return query
  select extract(hour from creado_el at time zone zone)::integer, sum(total)
  from private.sold_orders o join private.since(p_locales, p_rango) using (local_id)
  where o.local_id = any (p_locales) and vendido_el >= earliest and vendido_el >= since
  group by 1;
end $$;

/**
 * Deliveries that these restaurants were asked for since a range began, in whatever state. `entregas` counts those that
 * arrived, `minutos` is how long they took on average, and `repartidores` are the five riders with most of them.
 */
create function public.cifras_reparto(p_locales uuid[], p_rango text)
  returns table (entregas integer, minutos integer, repartidores jsonb)
  language plpgsql stable security definer set search_path = '' as $$
#variable_conflict use_column
declare earliest timestamptz := (select min(since) from private.since(p_locales, p_rango));
begin
  return query
  with orders as materialized (
    select estado, total, creado_el, coalesce(datos_cliente ->> 'repartidor', datos_cliente ->> 'repartidor_nombre',
        datos_cliente ->> 'rider', 'Repartidor') as rider,
      extract(epoch from entregado_el - coalesce(en_cocina_el, creado_el)) / 60 as minutes
    from public.comandas o join private.since(p_locales, p_rango) using (local_id)
    where o.local_id = any (p_locales) and tipo = 'Domicilio' and not modo_prueba
      and creado_el >= earliest and creado_el >= since
  ),
  riders as (
    select rider as nombre, count(*) as entregas, sum(total) as importe
    from orders group by 1 order by 2 desc, rider = 'Repartidor', max(creado_el) desc limit 5
  )
  select count(*) filter (where estado in ('entregado', 'pagada'))::integer, round(avg(minutes))::integer,
    (select coalesce(jsonb_agg(to_jsonb(riders)), '[]') from riders)
  from orders;
end $$;

/** The members of these restaurants' clubs, those who have joined since a range began, and what they may still spend. */
create function public.cifras_club(p_locales uuid[], p_rango text)
  returns table (nuevos integer, miembros integer, puntos numeric, cashback numeric)
  language plpgsql stable security definer set search_path = '' as $$
begin
  return query
  select count(*) filter (where c.creado_el >= h.since)::integer, count(*)::integer, coalesce(sum(c.puntos), 0)::numeric,
    coalesce(sum(c.saldo_cashback), 0)
  from private.since(p_locales, p_rango) h join public.clientes c on c.local_id = h.local_id;
end $$;

/**
 * This month's orders of those of these restaurants that the caller owns, the oldest restaurant first: also orders that are
 * still open, but for cancelled ones. The orders of a seating are one.
 */
create function public.cifras_por_sede(p_locales uuid[]) returns table (
  local_id uuid, nombre text, simbolo text, decimales integer, ventas numeric, pedidos integer)
  language plpgsql stable security definer set search_path = '' as $$
#variable_conflict use_column
begin
  return query
  select l.id, l.nombre, c.simbolo, c.decimales, month.ventas, month.pedidos
  from public.locales l, lateral private.currency_of(array[l.id]) c, lateral (
    select coalesce(sum(total + case when pagado then 0 else private.paid_apart(items, c.decimales) end), 0) as ventas,
      count(distinct coalesce(sesion_id, id))::integer as pedidos
    from public.comandas o
    where o.local_id = l.id and estado <> 'cancelada' and (total <> 0 or items <> '[]')
      and datos_cliente ->> 'consolidada_en_master' is null
      and creado_el >= date_trunc('month', now() at time zone l.zona_horaria) at time zone l.zona_horaria
  ) month
  where l.id = any (p_locales) and l.id in (select access.owned())
  order by l.creado_el, l.id;
end $$;

grant execute on function public.cifras_ventas, public.ventas_por_hora, public.cifras_reparto, public.cifras_club,
  public.cifras_por_sede to zantivo_account, zantivo_staff;
