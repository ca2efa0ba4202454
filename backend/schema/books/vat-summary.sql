-- The VAT of a period: what the restaurant has charged its guests, and what its suppliers have charged it.

/** The tax rate that a line names for itself, in per cent. */
create function private.own_rate(line jsonb) returns numeric language sql immutable as $$
  select case when rate between 0 and 100 then rate end
  from (select coalesce(private.as_number(line -> 'iva_porcentaje'), private.as_number(line -> 'iva_pct')) as rate) named
$$;

/**
 * The sales without a ticket between two moments. `venta_id` is their payment, or the order that was paid without one. Orders
 * that were given a ticket later, apart from their payment, count by that.
 */
create function private.sold_without_ticket(restaurant uuid, since timestamptz, before timestamptz)
  returns table (venta_id uuid, movido_el timestamptz, importe numeric, items jsonb)
  language sql stable set search_path = '' as $$
  select coalesce(s.pago_id, s.comanda_id), s.movido_el, s.importe, coalesce(p.items, o.items)
  from private.sales s
  left join public.pagos p on p.id = s.pago_id
  left join public.comandas o on o.id = s.comanda_id
  where s.local_id = restaurant and s.movido_el >= since and s.movido_el < before and s.ticket_fiscal_id is null
    and not exists (
      select from public.tickets_fiscales t
      where comandas_ids @> array[s.comanda_id] and rectifica_id is null
        and not exists (select from public.pagos where comanda_id = any (t.comandas_ids) and ticket_fiscal_id = t.id))
$$;

/**
 * The VAT charged from one day to another, both included and by the restaurant's calendar; null leaves that end open. One row for
 * each sale and tax rate. A ticket says itself what is in it, and a corrected one comes off on the day of its correction. Sales
 * without a ticket count at the restaurant's rate, but for lines that name their own. A gift card is taxed when it pays, not when
 * it is sold.
 */
create function private.vat_charged(restaurant uuid, first_day date, last_day date)
  returns table (venta_id uuid, dia date, tipo numeric, base numeric, cuota numeric)
  language plpgsql stable set search_path = '' as $$
#variable_conflict use_column
declare
  own public.locales;
  decimals integer;
  usual numeric;
begin
  select * into own from public.locales where id = restaurant;
  decimals := private.decimals(own.config_fiscal);
  usual := private.tax_rate(own);
  first_day := coalesce(first_day, '-infinity');
  last_day := coalesce(last_day, 'infinity');
  return query
  select t.id, fecha, private.number_in(rate, 'tipo'), private.number_in(rate, 'base'), private.number_in(rate, 'cuota')
  from public.tickets_fiscales t, jsonb_array_elements(iva_desglose) rate
  where local_id = restaurant and fecha between first_day and last_day and tipo_venta is distinct from 'giftcard'
    and not exists (select from public.comandas where modo_prueba and id = any (t.comandas_ids));
  return query
  with sold as materialized (
    select * from private.sold_without_ticket(restaurant, first_day::timestamp at time zone own.zona_horaria,
      case when last_day = 'infinity' then last_day else last_day + 1 end::timestamp at time zone own.zona_horaria)
  ), named as (
    -- a discount, or what was paid before, comes off each rate in proportion
    select venta_id, movido_el, private.own_rate(line) as rate,
      round(importe * sum(private.amount(line, decimals)) / listed, decimals) as amount
    from sold, jsonb_path_query(items, '$[*] ? (exists (@.iva_porcentaje) || exists (@.iva_pct))') line, lateral (
      select sum(greatest(0, private.amount(one, decimals))) as listed
      from jsonb_array_elements(items) one where not private.is_cancelled(one)
    ) prices
    where private.own_rate(line) is not null and not private.is_cancelled(line) and private.amount(line, decimals) > 0
    group by venta_id, movido_el, importe, listed, 3
  ), shares as (
    select * from named
    union all
    select venta_id, movido_el, usual, importe - coalesce(sum(amount), 0)
    from sold left join named using (venta_id, movido_el) group by venta_id, movido_el, importe
  )
  select venta_id, (movido_el at time zone own.zona_horaria)::date, rate, untaxed, amount - untaxed
  from shares, lateral (select round(amount / (1 + rate / 100), decimals) as untaxed) net
  where amount <> 0;
end $$;

/**
 * The VAT of the days from `p_desde` to `p_hasta`, both included; null leaves that end open. `soportado` is what the documents
 * of suppliers bear, and `deducible` what of it may be set against `repercutido`, the VAT charged: `resultado` remains to be
 * paid, or below zero to be set against a later one. `ventas` are the sales with their tax, `cobros` how many they were, and
 * `tipo` is the rate at which all of it was charged, and null where there were several; before the first sale, the usual one.
 */
create function public.resumen_iva(p_local_id uuid, p_desde date default null, p_hasta date default null)
  returns table (facturas integer, gastos numeric, soportado numeric, deducible numeric, cobros integer, ventas numeric,
    repercutido numeric, resultado numeric, tipo numeric)
  language plpgsql stable security definer set search_path = '' as $$
#variable_conflict use_column
begin
  perform private.must_manage(array[p_local_id]);
  return query
  select facturas, gastos, soportado, deducible, private.count_of_sales(p_local_id,
      coalesce(p_desde, '-infinity')::timestamp at time zone zona_horaria,
      coalesce(p_hasta + 1, 'infinity')::timestamp at time zone zona_horaria), ventas, repercutido, repercutido - deducible,
    case when lowest is null then private.tax_rate(l) when lowest = highest then lowest end
  from public.locales l, (
    select count(*)::integer as facturas, coalesce(sum(total), 0) as gastos, coalesce(sum(iva_total), 0) as soportado,
      coalesce(sum(iva_total) filter (where deducible), 0) as deducible
    from public.facturas_gastos
    where local_id = p_local_id and (p_desde is null or fecha_factura >= p_desde)
      and (p_hasta is null or fecha_factura <= p_hasta)
  ) spent, (
    select coalesce(sum(base + cuota), 0) as ventas, coalesce(sum(cuota), 0) as repercutido,
      -- tips bear no tax
      min(tipo) filter (where cuota <> 0) as lowest, max(tipo) filter (where cuota <> 0) as highest
    from private.vat_charged(p_local_id, p_desde, p_hasta)
  ) charged
  where l.id = p_local_id;
end $$;

grant execute on function public.resumen_iva to zantivo_account, zantivo_staff;
