-- The sales one by one, newest first, and the closings of the tills. Owners and managers look things up here; nothing is
-- written.

/**
 * Movements of money, one row each: it came in ("venta"), it was given back ("devolucion", below zero), or the order was
 * cancelled unpaid ("cancelada", with what it would have brought). The sale of a gift card is a row too, though the figures count
 * the card when it pays.
 */
create view private.sales_events as
  select local_id, movido_el, importe, metodo_pago, comanda_id, pago_id, coalesce(pago_id, comanda_id) as id, false as cancelada
  from private.sales
  union all
  select local_id, creado_el, importe, metodo_pago, comanda_id, id, id, false from public.pagos where tipo_pago = 'giftcard'
  union all
  select local_id, anulado_el, -importe, metodo_pago, comanda_id, id, id, false from public.pagos
  where anulado_el is not null and tipo_pago = 'giftcard'
  union all
  select local_id, creado_el, total, '', id, null, id, true from public.comandas o
  where estado = 'cancelada' and total > 0 and not modo_prueba and datos_cliente ->> 'consolidada_en_master' is null
    -- what was paid and given back says so itself; of a table's orders the payment names one
    and datos_cliente ->> 'pago_id' is null and not exists (select from public.pagos where comanda_id = o.id);

/**
 * The same as people read it. `corregido_por` is the ticket that takes this one back; what is given back stands under the
 * number of that ticket, with whoever did it and why. `base_imponible` is what the ticket says, null without one. `dia` is the
 * day at the restaurant. `cajero` is who has taken the money or given it back; of an order without a payment, who has entered it.
 */
create view private.sales_told as
  select s.local_id, s.id, s.movido_el, s.importe,
    case when told.clase = 'devolucion' then correction.base_imponible else t.base_imponible end as base_imponible,
    s.metodo_pago, s.comanda_id, s.pago_id, told.clase,
    case when p.tipo_pago = 'giftcard' then 'Tarjeta Regalo'
      else coalesce(o.tipo, case p.tipo_pago when 'takeaway' then 'Para Llevar' when 'domicilio' then 'Domicilio' else 'Mesa' end)
    end as tipo,
    case when told.clase = 'devolucion' and correction.numero is not null then correction.numero
      else coalesce(p.numero_ticket, o.numero_ticket, o.datos_cliente ->> 'numero_ticket') end as numero_ticket,
    case when told.clase = 'venta' then correction.numero end as corregido_por,
    case when told.clase = 'venta' then p.anulado_el end as devuelto_el,
    m.numero_mesa,
    coalesce(nullif(customer ->> 'nombre_cliente', ''), nullif(o.nombre_cliente, ''), nullif(customer ->> 'nombre', ''),
      nullif(customer ->> 'nombre_comensal', '')) as cliente,
    coalesce(case when told.clase <> 'devolucion' then nullif(customer ->> 'cajero', '') end, e.nombre,
      case when told.clase <> 'devolucion' then nullif(customer ->> 'camarero', '') end,
      customer ->> 'cobrado_por_terminal') as cajero,
    coalesce(case when told.clase <> 'cancelada' then correction.motivo end, customer ->> 'cancelada_motivo') as motivo,
    coalesce(p.items, o.items) as items,
    l.zona_horaria, private.currency_symbol(l.config_fiscal) as simbolo,
    private.decimals(l.config_fiscal) as decimales, (s.movido_el at time zone l.zona_horaria)::date as dia
  from private.sales_events s
  join public.locales l on l.id = s.local_id
  left join public.pagos p on p.id = s.pago_id
  left join public.comandas o on o.id = s.comanda_id
  left join public.mesas m on m.id = coalesce(p.mesa_id, o.mesa_id)
  left join public.tickets_fiscales t on t.id = p.ticket_fiscal_id
  left join lateral (
    select private.ticket_number(codigo_serie, ejercicio, numero_ticket) as numero, base_imponible, motivo, usuario_id
    from public.tickets_fiscales where rectifica_id = t.id) correction on true
  cross join lateral (select coalesce(p.datos_cliente, o.datos_cliente, '{}') as customer, case when s.cancelada
    then 'cancelada' when s.movido_el = p.anulado_el then 'devolucion' else 'venta' end as clase) told
  left join public.employees e on e.id = case told.clase when 'devolucion' then correction.usuario_id else t.usuario_id end;

/** Closings with the time that each has counted. */
create view private.counted_spans as
  select c.local_id, c.cerrado_el, total_ventas,
    tstzrange(least(coalesce(private.counts_web_from(a), c.cerrado_el - interval '1 day'), c.cerrado_el), c.cerrado_el) as span
  from public.cierre_caja c left join public.apertura_caja a on a.id = c.apertura_id;

/** "%caña%" finds what contains it: typed signs stand for themselves. */
create function private.containing(words text) returns text language sql immutable as $$
  select '%' || regexp_replace(nullif(trim(words), ''), '([\\%_])', '\\\1', 'g') || '%'
$$;

/** "41,98 €" as 41.98 and "1.250" as 1250; null for words that are no amount. */
create function private.amount_in(words text) returns numeric language sql immutable set search_path = '' as $$
  select (translate(parts[1], '.,', '') || coalesce('.' || parts[2], ''))::numeric
  from regexp_match(words, '^\s*(\d{1,9}(?:[.,]\d{3})*)(?:[.,](\d{1,2}))?\s*\D{0,4}$') parts
$$;

/**
 * The sales of a period that are of a kind and have a folded `pattern` or an `amount` in them; null stands for all. `end_day` is no
 * longer part of it. It is put into the question that names it, so that this reads no more than it needs.
 */
create function private.sales_found(restaurants uuid[], since timestamptz, until timestamptz, first_day date, end_day date, kind text,
  pattern text, amount numeric) returns setof private.sales_told language sql stable as $$
  select * from private.sales_told s
  where local_id = any (restaurants) and movido_el >= since and movido_el <= until
    and (first_day is null or dia >= first_day) and (end_day is null or dia < end_day)
    and (kind is null or tipo = kind)
    and (pattern is null or trunc(abs(importe), scale(amount)) = amount
      or private.folded(concat_ws(' ', numero_ticket, corregido_por, metodo_pago, cliente, cajero, tipo, 'mesa ' || numero_mesa,
        jsonb_path_query_array(items, '$[*].nombre'))) like pattern)
$$;

/**
 * A page of the sales before a moment, newest first: `ventas`, and in `sigue` from where the next page goes on, or null at
 * the end. It looks back step by step, so that a page costs the same after years. What is rare is looked for through one
 * month at a time: then `ventas` may hold less than a page, or nothing, though there is more.
 */
create function private.sales_before(restaurants uuid[], earliest timestamptz, before timestamptz, before_id uuid,
  most integer, kind text default null, words text default null, first_day date default null, end_day date default null)
  returns jsonb language plpgsql stable set search_path = '' as $$
declare
  nobody constant uuid := '00000000-0000-0000-0000-000000000000';
  pattern text := private.containing(private.folded(words));
  amount numeric := private.amount_in(words);
  farthest timestamptz := case when coalesce(kind, pattern) is null then earliest
    else greatest(earliest, before - interval '1 month') end;
  step interval := '2 days';
  since timestamptz := before;
  found private.sales_told[] := '{}';
  sale private.sales_told;
begin
  before_id := coalesce(before_id, nobody);
  while cardinality(found) <= most and before > farthest loop
    since := greatest(before - step, farthest);
    for sale in select * from private.sales_found(restaurants, since, before, first_day, end_day, kind, pattern, amount)
      where (movido_el, id) < (before, before_id)
      order by movido_el desc, id desc limit most + 1 - cardinality(found)
    loop
      found := found || sale;
    end loop;
    before := since;
    before_id := nobody;
    step := step * 4;
  end loop;
  return jsonb_build_object(
    'ventas', (select coalesce(jsonb_agg(to_jsonb(s) - '{items,dia}'::text[] order by movido_el desc, id desc), '[]') from unnest(found[:most]) s),
    'sigue', case when cardinality(found) > most then jsonb_build_object('antes_de', found[most].movido_el, 'id', found[most].id)
      when before > earliest then jsonb_build_object('antes_de', before, 'id', nobody) end);
end $$;

/** Stops whoever does not manage all of these restaurants. */
create function private.must_manage(restaurants uuid[]) returns void language plpgsql stable set search_path = '' as $$
begin
  if restaurants = '{}' or exists (select unnest(restaurants) except select access.managed()) then
    raise insufficient_privilege using message = 'No tienes permiso en este restaurante.';
  end if;
end $$;

/** When a day begins at the first of these restaurants where it does. */
create function private.begin_of(day date, restaurants uuid[]) returns timestamptz
  language sql stable set search_path = '' as $$
  select min(day::timestamp at time zone zona_horaria) from public.locales where id = any (restaurants)
$$;

-- ---------------------------------------------------------------- what the pages call

/** Between which moments the sales from one day to another lie; null stands for all of them. */
create function private.span_of_sales(restaurants uuid[], first_day date, end_day date, out since timestamptz, out until timestamptz)
  language sql stable set search_path = '' as $$
  select greatest(min(least(
      (select creado_el from public.comandas where local_id = l order by creado_el limit 1),
      (select creado_el from public.pagos where local_id = l order by creado_el limit 1))), private.begin_of(first_day, restaurants)),
    least(now() + interval '1 minute', private.begin_of(end_day, restaurants) + interval '1 day')
  from unnest(restaurants) l
$$;

/**
 * The sales from one day to another, which is no longer part of them; null stands for all. `p_antes_de` and `p_id` are the
 * `sigue` of the page before.
 */
create function public.historial_ventas(p_locales uuid[], p_desde date default null, p_hasta date default null,
  p_tipo text default null, p_texto text default null, p_antes_de timestamptz default null, p_id uuid default null,
  p_filas integer default 20) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare span record;
begin
  perform private.must_manage(p_locales);
  select * into span from private.span_of_sales(p_locales, p_desde, p_hasta);
  return private.sales_before(p_locales, span.since, least(p_antes_de, span.until), p_id,
    least(greatest(p_filas, 1), 1000), p_tipo, p_texto, p_desde, p_hasta);
end $$;

/**
 * How many there are of them. Years are counted a part at a time: `sigue` is the `p_antes_de` with which the next question goes on,
 * or null when all were counted.
 */
create function public.contar_ventas(p_locales uuid[], p_desde date default null, p_hasta date default null,
  p_tipo text default null, p_texto text default null, p_antes_de timestamptz default null,
  out ventas integer, out sigue timestamptz) language plpgsql stable security definer set search_path = '' as $$
declare
  pattern text := private.containing(private.folded(p_texto));
  amount numeric := private.amount_in(p_texto);
  span record;
  since timestamptz;
begin
  perform private.must_manage(p_locales);
  select * into span from private.span_of_sales(p_locales, p_desde, p_hasta);
  ventas := 0;
  sigue := least(p_antes_de, span.until);
  while sigue > span.since and clock_timestamp() < statement_timestamp() + interval '0.2 seconds' loop
    since := greatest(sigue - interval '1 month', span.since);
    ventas := ventas + case when coalesce(p_tipo, pattern) is null then (
        -- nothing has to be known of them but their day
        select count(*) from private.sales_events s join public.locales l on l.id = s.local_id,
          lateral (select (movido_el at time zone zona_horaria)::date as day) at_the_restaurant
        where s.local_id = any (p_locales) and movido_el >= since and movido_el < sigue
          and (p_desde is null or day >= p_desde) and (p_hasta is null or day < p_hasta))
      else (
        select count(*) from private.sales_found(p_locales, since, sigue, p_desde, p_hasta, p_tipo, pattern, amount)
        where movido_el < sigue) end;
    sigue := since;
  end loop;
  if (sigue > span.since) is not true then sigue := null; end if;
end $$;

/** The sales that a till has counted from its opening to its closing: the tickets of the whole restaurant. */
create function public.ventas_de_cierre(p_cierre_id uuid, p_antes_de timestamptz default null, p_id uuid default null)
  returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare closing public.cierre_caja;
begin
  select * into closing from public.cierre_caja where id = p_cierre_id;
  perform private.must_manage(array[closing.local_id]);
  return private.sales_before(array[closing.local_id],
    coalesce((select private.counts_web_from(a) from public.apertura_caja a where id = closing.apertura_id),
      closing.cerrado_el - interval '1 day'),
    coalesce(p_antes_de, closing.cerrado_el), p_id, 100);
end $$;

/**
 * The last sales whose ticket's number contains what is typed. One that has just this number is always among them: "107",
 * "2026/0107" and "001-2026/0107" all find it, also when it is the number of a correction.
 */
create function public.buscar_ticket(p_locales uuid[], p_numero text) returns jsonb
  language plpgsql stable security definer set search_path = '' as $$
declare digits text := private.end_of_number(p_numero);
begin
  perform private.must_manage(p_locales);
  return (
    with corrected as (
      select t.id, t.numero_ticket::text as digits from public.series_fiscales s
      join public.tickets_fiscales c on (c.local_id, c.codigo_serie, c.ejercicio) = (s.local_id, s.codigo_serie, s.ejercicio)
        and c.numero_ticket = case when length(digits) < 10 then digits::integer end
      join public.tickets_fiscales t on t.id = c.rectifica_id
      where s.local_id = any (p_locales)
    ), whole as (
      select id, local_id, creado_el, anulado_el, 1 as rank from public.pagos
      where local_id = any (p_locales) and private.end_of_number(numero_ticket) = any (array(select digits) || array(
          select c.digits from corrected c))
        and (private.end_of_number(numero_ticket) = digits or ticket_fiscal_id in (select id from corrected))
      order by creado_el desc limit 20
    ), parts as (
      select id, local_id, creado_el, anulado_el, 2 from public.pagos
      where local_id = any (p_locales) and numero_ticket ilike private.containing(p_numero)
      order by creado_el desc limit 20
    ), named as materialized (
      select * from whole union all select * from parts where id not in (select id from whole)
      order by rank, creado_el desc limit 20
    )
    select coalesce(jsonb_agg(sale order by sale ->> 'movido_el' desc), '[]')
    -- worked out for each payment: joined with all of them, every sale ever made would be read
    from named p, jsonb_array_elements((
      select jsonb_agg(to_jsonb(s) - '{items,dia}'::text[]) from private.sales_told s
      where s.local_id = p.local_id and movido_el = any (array[p.creado_el, p.anulado_el]) and pago_id = p.id
        and (concat_ws(' ', s.numero_ticket, corregido_por) ilike private.containing(p_numero) or p_numero ~ '^\s*\d+\s*$')
    )) sale);
end $$;

/** Ten closings of the tills, newest first, from one day to another, which is no longer part of them; null stands for all. */
create function public.cierres_caja(p_locales uuid[], p_desde date default null, p_hasta date default null,
  p_pagina integer default 0) returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_manage(p_locales);
  return (
    with closings as materialized (
      select c.id, cerrado_el from public.cierre_caja c join public.locales l on l.id = c.local_id
      where c.local_id = any (p_locales) and (p_desde is null or cerrado_el >= p_desde::timestamp at time zone zona_horaria)
        and (p_hasta is null or cerrado_el < p_hasta::timestamp at time zone zona_horaria)
    ), shown as (
      select id from closings order by cerrado_el desc, id offset greatest(p_pagina, 0) * 10 limit 10
    )
    select jsonb_build_object('total', (select count(*) from closings), 'cierres', coalesce(
      jsonb_agg(to_jsonb(c) || jsonb_build_object('zona_horaria', zona_horaria, 'simbolo', currency.simbolo,
        'decimales', currency.decimales, 'moneda', coalesce(nullif(l.config_fiscal ->> 'moneda', ''), 'EUR'),
        'impuesto', private.tax_name(l.config_fiscal)) order by cerrado_el desc, c.id), '[]'))
    from public.cierre_caja c join public.locales l on l.id = c.local_id, lateral private.currency_of(array[l.id]) currency
    where c.id in (select id from shown));
end $$;

/**
 * The sales in the closings of each day or month (`p_por`: "day", "month"). Each counts the whole restaurant since its till was
 * opened: of two tills that were open together, the later one adds only what the other had not counted.
 */
create function public.ventas_cerradas(p_locales uuid[], p_desde date, p_hasta date, p_por text)
  returns table (dia date, importe numeric) language plpgsql stable security definer set search_path = '' as $$
#variable_conflict use_column
begin
  perform private.must_manage(p_locales);
  return query
  select date_trunc(p_por, c.cerrado_el at time zone zona_horaria)::date, sum(case when earlier is null then total_ventas
    else (
      -- only what is left is read: a second till is often open for a few minutes more than the first
      select coalesce(sum((
        select sum(s.importe) from private.sales s
        where s.local_id = c.local_id and movido_el >= lower(rest) and movido_el < upper(rest))), 0)
      from unnest(tstzmultirange(c.span) - earlier) rest)
    end)
  from private.counted_spans c join public.locales l on l.id = c.local_id, lateral (
    select range_agg(e.span) as earlier from private.counted_spans e
    where e.local_id = c.local_id and e.cerrado_el > lower(c.span) and e.cerrado_el < c.cerrado_el
  ) counted
  where c.local_id = any (p_locales) and c.cerrado_el >= p_desde::timestamp at time zone zona_horaria
    and c.cerrado_el < p_hasta::timestamp at time zone zona_horaria
  group by 1 order by 1;
end $$;

grant execute on function public.historial_ventas, public.contar_ventas, public.ventas_de_cierre, public.buscar_ticket,
  public.cierres_caja, public.ventas_cerradas to zantivo_account, zantivo_staff;
