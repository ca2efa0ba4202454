-- The books of a quarter for the tax agency: what was issued and what was received, with the tax of each line.

/**
 * The gift cards sold from one day to another, both included, and those taken back. They are no sales and bear no tax, but their
 * tickets have numbers like all others.
 */
create function private.gift_cards_issued(restaurant uuid, first_day date, last_day date)
  returns table (venta_id uuid, dia date, total numeric) language sql stable set search_path = '' as $$
  select id, fecha, total from public.tickets_fiscales
  where local_id = restaurant and fecha between first_day and last_day and tipo_venta = 'giftcard'
  union all
  select p.id, day, amount
  from public.pagos p join public.locales l on l.id = p.local_id,
    lateral (values (p.creado_el, importe), (anulado_el, -importe)) moved (moment, amount),
    lateral (select (moment at time zone zona_horaria)::date as day) at_the_restaurant
  where p.local_id = restaurant and tipo_pago = 'giftcard' and ticket_fiscal_id is null and day between first_day and last_day
$$;

/**
 * The book of sales from one day to another, both included: a row for each ticket and tax rate, and for each sale without a
 * ticket. That of a gift card has no rate: tax stands on what the card pays. `rectifica` is the ticket that this one takes back,
 * `factura` the invoice that a guest was given for it.
 */
create function private.issued_book(restaurant uuid, first_day date, last_day date) returns table (
  venta_id uuid, fecha date, numero text, clase text, rectifica text, factura text, nif text, nombre text, tipo_iva numeric,
  base numeric, cuota numeric, total numeric) language sql stable set search_path = '' as $$
  with sold as materialized (
    select *, base + cuota as total from private.vat_charged(restaurant, first_day, last_day)
    union all
    select venta_id, dia, null, 0, 0, total from private.gift_cards_issued(restaurant, first_day, last_day)
  ), tickets as materialized (
    select id, receptor_nif, receptor_nombre, rectifica_id,
      private.ticket_number(codigo_serie, ejercicio, numero_ticket) as numero
    from public.tickets_fiscales where local_id = restaurant and fecha between first_day and last_day
  ), invoices as materialized (
    select numero_ticket, left(serie, 1) as kind, string_agg(numero_factura, ', ' order by numero) as factura,
      max(cliente_nif) as nif, max(cliente_nombre) as nombre
    from public.facturas_clientes where local_id = restaurant group by numero_ticket, kind
  ), numbered as (
    select s.*, coalesce(t.numero, p.numero_ticket, o.numero_ticket) as numero, receptor_nif, receptor_nombre,
      case when rectifica_id is not null then 'R5' when t.id is not null then 'F2' end as clase,
      (select private.ticket_number(codigo_serie, ejercicio, numero_ticket) from public.tickets_fiscales original
        where original.id = t.rectifica_id) as rectifica
    from sold s
    left join tickets t on t.id = venta_id
    left join public.pagos p on p.id = venta_id
    left join public.comandas o on o.id = venta_id
  )
  select venta_id, dia, n.numero, clase, rectifica, factura, coalesce(receptor_nif, nif), coalesce(receptor_nombre, nombre),
    tipo, base, cuota, total
  from numbered n left join invoices i
    on i.numero_ticket = coalesce(rectifica, n.numero) and kind = case when base < 0 then 'R' else 'F' end
  order by dia, length(n.numero), n.numero, total < 0, tipo
$$;

/**
 * The documents of what was bought, a row for each tax rate. What no rate explains, such as a part free of tax or a tax that
 * was withheld, has a row without one: so the rows of a document add up to it.
 */
create function private.received_book(restaurant uuid, first_day date, last_day date) returns table (
  fecha date, numero text, clase text, nif text, nombre text, categoria text, tipo_iva numeric, base numeric, cuota numeric,
  deducible numeric, total numeric) language sql stable set search_path = '' as $$
  select fecha_factura, numero_factura, case tipo when 'ticket' then 'F2' else 'F1' end, nif, proveedor, c.nombre, rate, base,
    tax, case when f.deducible then tax else 0 end, amount
  from public.facturas_gastos f left join public.gastos_categorias c on c.id = f.categoria_id,
    lateral (
      -- other rates than these three were entered with the nearest one
      select case when abs(tax - base * rate / 100) < 0.05 then rate else round(tax * 100 / nullif(base, 0)) end as rate,
        base, tax, base + tax as amount
      from (values (4, base_4, iva_4), (10, base_10, iva_10), (21, base_21, iva_21)) rates (rate, base, tax)
      union all
      select null, coalesce(base_imponible, 0) - base_4 - base_10 - base_21, coalesce(iva_total, 0) - iva_4 - iva_10 - iva_21,
        coalesce(total, 0) - base_4 - base_10 - base_21 - iva_4 - iva_10 - iva_21
    ) lines
  where f.local_id = restaurant and fecha_factura between first_day and last_day
    and ((base, tax, amount) <> (0, 0, 0) or rate is null and coalesce(total, 0) = 0)
  order by fecha_factura, proveedor, f.id, rate
$$;

/**
 * The books that the accountant gets of the days from `p_desde` to `p_hasta`: what they add up to, both books, and the documents
 * that have a file, whose `bytes` are null where it is not here to be read. `sin_fecha` are the documents that count in no
 * quarter until somebody gives them a date.
 */
create function public.libros_iva(p_local_id uuid, p_desde date, p_hasta date) returns jsonb
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_manage(array[p_local_id]);
  return jsonb_build_object(
    'dinero', (select jsonb_build_object('simbolo', private.currency_symbol(config_fiscal), 'decimales', private.decimals(config_fiscal),
      'impuesto', private.tax_name(config_fiscal), 'pais', private.country_of(config_fiscal)) from public.locales where id = p_local_id),
    'sumas', (select to_jsonb(s) from public.resumen_iva(p_local_id, p_desde, p_hasta) s),
    'emitidas', (select coalesce(jsonb_agg(to_jsonb(line)), '[]') from private.issued_book(p_local_id, p_desde, p_hasta) line),
    'recibidas', (select coalesce(jsonb_agg(to_jsonb(line)), '[]') from private.received_book(p_local_id, p_desde, p_hasta) line),
    'sin_fecha', (select coalesce(jsonb_agg(jsonb_build_object('proveedor', proveedor, 'numero', numero_factura, 'total', total)
        order by proveedor, id), '[]')
      from public.facturas_gastos where local_id = p_local_id and fecha_factura is null),
    'soportes', (select coalesce(jsonb_agg(jsonb_build_object(
        'archivo_url', archivo_url, 'proveedor', proveedor, 'fecha', fecha_factura, 'total', total,
        'bytes', octet_length(content)) order by fecha_factura, proveedor, id), '[]')
      from public.facturas_gastos
      left join private.files on bucket = 'facturas' and path = split_part(archivo_url, '/facturas/', 2)
        and belongs_to in (select access.managed())
      where local_id = p_local_id and fecha_factura between p_desde and p_hasta and archivo_url <> ''));
end $$;
grant execute on function public.libros_iva to zantivo_account, zantivo_staff;
