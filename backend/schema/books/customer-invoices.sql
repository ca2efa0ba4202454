-- Invoices that guests ask for with the code on their receipt. Each covers one ticket as it was paid.

create table public.facturas_clientes (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales,
  numero_factura text not null,
  serie text not null,
  ejercicio integer not null,
  numero integer not null,
  creado_el timestamptz not null default now(),
  fecha date not null,
  venta_id uuid not null,
  numero_ticket text,
  rectifica_id uuid unique references public.facturas_clientes,
  cliente_nif text not null,
  cliente_nombre text not null,
  cliente_direccion text not null default '',
  cliente_email text not null default '',
  items jsonb not null,
  total_bruto numeric not null,
  iva_pct numeric not null,
  iva_importe numeric not null,
  total_con_iva numeric not null,
  emisor jsonb not null,
  unique (local_id, serie, ejercicio, numero)
);
comment on table public.facturas_clientes is
  'An issued invoice, never changed. When the money goes back, another one with the negative amounts names it.';
comment on column public.facturas_clientes.serie is
  'F, or R for those that take another one back; then the series of the restaurant''s tickets, unless that is 001.';
comment on column public.facturas_clientes.fecha is 'The day of issue at the restaurant.';
comment on column public.facturas_clientes.venta_id is
  'What it bills: a payment at a table, or an order that was taken along.';
comment on column public.facturas_clientes.emisor is 'The restaurant as it was on that day.';
create index on public.facturas_clientes (local_id, creado_el desc);
create index on public.facturas_clientes (venta_id);

alter table public.facturas_clientes enable row level security;
grant select on public.facturas_clientes to zantivo_account, zantivo_staff;
create policy "managers see them" on public.facturas_clientes for select to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

-- ---------------------------------------------------------------- who may ask for one

create table private.invoice_links (
  link uuid primary key default gen_random_uuid(),
  sale uuid not null unique
);
comment on table private.invoice_links is
  'What the code on a receipt says: it is known to who has the receipt, or has paid with the own phone, and to nobody else.';
comment on column private.invoice_links.sale is
  'A payment, or an order that is taken along. Receipts of earlier versions say the id of a sale itself, or of an order at its table.';

/** Null as long as the restaurant has no tax id: it can issue no invoice. */
create function private.invoice_link(sale uuid) returns uuid language sql set search_path = '' as $$
  insert into private.invoice_links as known (sale)
  select invoice_link.sale from public.locales l
  where private.issuing_id(l) <> '' and id = coalesce(
    (select local_id from public.pagos p where p.id = invoice_link.sale),
    (select local_id from public.comandas o where o.id = invoice_link.sale))
  on conflict (sale) do update set sale = known.sale returning link
$$;

/** The invoice's link for the receipt of a payment, or of an order that is taken along. Null for what has no invoice. */
create function public.rpc_enlace_factura(p_venta_id uuid) returns uuid
  language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for((
    select local_id from public.pagos where id = p_venta_id
    union all select local_id from public.comandas where id = p_venta_id), 'Cajero');
  if exists (select from public.pagos where id = p_venta_id and tipo_pago = 'giftcard') then
    return null;
  end if;
  return private.invoice_link(p_venta_id);
end $$;

grant execute on function public.rpc_enlace_factura to zantivo_account, zantivo_staff;

-- ---------------------------------------------------------------- what is billed

/** The restaurant's data on an invoice. */
create function private.issuer(restaurant public.locales, rate numeric) returns jsonb
  language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'nombre', restaurant.nombre,
    'razon_social', restaurant.razon_social,
    'pais', private.country_of(restaurant.config_fiscal),
    'impuesto', private.tax_name(restaurant.config_fiscal),
    'decimales', private.decimals(restaurant.config_fiscal),
    'nota_legal', nullif(trim(restaurant.config_fiscal ->> 'nota_legal'), ''),
    'datos_fiscales', jsonb_build_object(
      'nif', coalesce(nullif(restaurant.nif_fiscal, ''), restaurant.cif_nif),
      'address', coalesce(nullif(restaurant.direccion_fiscal, ''), nullif(restaurant.datos_fiscales ->> 'address', '')),
      -- the second was given at sign-up, and counts until the profile is saved
      'phone', coalesce(nullif(restaurant.datos_fiscales ->> 'phone', ''), restaurant.datos_fiscales ->> 'telefono'),
      'iva', rate,
      'currency_code', coalesce(nullif(restaurant.datos_fiscales ->> 'currency_code', ''),
        nullif(restaurant.config_fiscal ->> 'moneda', ''), 'EUR')))
$$;

/** Of a line only what stands on an invoice. Of its note that is the options: what else it says to the kitchen is nobody's business. */
create function private.lines_billed(lines jsonb, sign integer default 1) returns jsonb
  language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(
    private.only_keys(line, 'nombre', 'cantidad', 'es_descuento', 'es_menu', 'menu_nombre', 'parent_menu_id')
      || jsonb_build_object('precio_unitario', sign * private.unit_price(line)) || coalesce((
        select jsonb_build_object('opciones', jsonb_agg(option), 'notas', string_agg(option ->> 'nombre', ' | '))
        from jsonb_array_elements(line -> 'opciones') option
        where option ->> 'nombre' = any (string_to_array(line ->> 'notas', ' | ')) having count(*) > 0), '{}') order by place), '[]')
  from jsonb_array_elements(lines) with ordinality all_lines (line, place)
$$;

/** The invoice of a sale that still holds, the latest. */
create function private.standing_invoice(sale uuid) returns public.facturas_clientes
  language sql stable set search_path = '' as $$
  select * from public.facturas_clientes f
  where venta_id = sale and rectifica_id is null
    and not exists (select from public.facturas_clientes where rectifica_id = f.id)
  order by creado_el desc limit 1
$$;

/** The payment for which a receipt's link stands. Of an order it is the one that settled it. */
create function private.payment_behind(link uuid) returns public.pagos
  language sql stable set search_path = '' as $$
  select p.* from private.invoice_links l join public.pagos p on p.id = coalesce((
    select (settled.datos_cliente ->> 'pago_id')::uuid from public.comandas named join public.comandas settled
      on settled.id = coalesce((named.datos_cliente ->> 'consolidada_en_master')::uuid, named.id)
    where named.id = l.sale), l.sale)
  where l.link = payment_behind.link and tipo_pago <> 'giftcard'
$$;

/**
 * The invoice that a receipt's link may ask for, without a number and a customer: of one payment at a table, or all that was paid
 * for an order that was taken along. What was given back or has an invoice is left out: the total is 0 when nothing remains.
 * Without a sale the answer is empty.
 */
create function private.invoice_draft(link uuid) returns public.facturas_clientes
  language plpgsql stable set search_path = '' as $$
declare
  payment public.pagos := private.payment_behind(link);
  placed public.comandas;
  restaurant public.locales;
  draft public.facturas_clientes;
  decimals integer;
  sold record;
  invoiced record;
  billed jsonb;
begin
  if payment.id is null then
    return null;
  end if;
  select * into restaurant from public.locales where id = payment.local_id;
  decimals := private.decimals(restaurant.config_fiscal);
  draft.iva_pct := coalesce(
    (select private.as_number(iva_desglose -> 0 -> 'tipo') from public.tickets_fiscales where id = payment.ticket_fiscal_id),
    private.tax_rate(restaurant));

  -- also when the link names a payment: an order that was taken along is one sale, however it was paid
  select * into placed from public.comandas where id = payment.comanda_id;
  draft.venta_id := case when placed.tipo <> 'Mesa' and placed.mesa_id is null then placed.id else payment.id end;
  select coalesce(sum(importe - tip), 0) as total,
    coalesce(sum(coalesce(base_imponible - tip, round((importe - tip) / (1 + draft.iva_pct / 100), decimals))), 0) as base into sold
  from public.pagos p left join public.tickets_fiscales t on t.id = ticket_fiscal_id, private.tip_within(p) tip
  where (p.id = draft.venta_id or comanda_id = draft.venta_id) and estado = 'confirmado';
  select coalesce(sum(total_con_iva), 0) as total, coalesce(sum(total_bruto), 0) as base into invoiced
  from public.facturas_clientes where venta_id = draft.venta_id;
  draft.total_con_iva := sold.total - invoiced.total;
  -- to the cent what the tickets say
  draft.total_bruto := sold.base - invoiced.base;
  draft.iva_importe := draft.total_con_iva - draft.total_bruto;
  -- a tip is no sale
  billed := case when draft.venta_id = payment.id then payment.items
    else jsonb_path_query_array(private.owed_of(private.lines_charged(placed, decimals)), '$[*] ? (!(@.es_propina == true))') end;
  draft.items := private.lines_billed(billed
    || private.adjustment('Por cobrar', case when draft.venta_id <> payment.id then sold.total - private.total_of(billed, decimals) else 0 end)
    || private.adjustment('Ya facturado', -invoiced.total));

  draft.local_id := restaurant.id;
  draft.numero_ticket := payment.numero_ticket;
  draft.emisor := private.issuer(restaurant, draft.iva_pct);
  return draft;
end $$;

/**
 * Numbers an invoice of the kind F or R and stores it. Its series follows that of the tickets, which no other restaurant has
 * under this tax id, and stays locked until the transaction ends: so it has no gaps.
 */
create function private.issue_invoice(invoice public.facturas_clientes) returns public.facturas_clientes
  language plpgsql set search_path = '' as $$
begin
  invoice.serie := invoice.serie
    || (select coalesce(nullif(private.usual_series(l), '001'), '') from public.locales l where id = invoice.local_id);
  perform pg_advisory_xact_lock(hashtextextended(invoice.local_id || ':factura:' || invoice.serie, 0));
  invoice.id := gen_random_uuid();
  invoice.creado_el := clock_timestamp();
  invoice.fecha := invoice.creado_el at time zone (select zona_horaria from public.locales where id = invoice.local_id);
  invoice.ejercicio := extract(year from invoice.fecha);
  invoice.numero := 1 + coalesce((select max(numero) from public.facturas_clientes
    where (local_id, serie, ejercicio) = (invoice.local_id, invoice.serie, invoice.ejercicio)), 0);
  -- its file is called after it: no slash
  invoice.numero_factura := replace(private.ticket_number(invoice.serie, invoice.ejercicio, invoice.numero), '/', '-');
  insert into public.facturas_clientes select invoice.*;
  return invoice;
end $$;

/** Money that goes back takes the invoices of its sale back. What remains sold can have another. */
create function private.take_invoices_back() returns trigger language plpgsql set search_path = '' as $$
declare invoice public.facturas_clientes;
begin
  for invoice in select * from public.facturas_clientes f
    where venta_id in (new.id, new.comanda_id) and rectifica_id is null
      and not exists (select from public.facturas_clientes where rectifica_id = f.id)
    order by numero
  loop
    invoice.serie := 'R';
    invoice.rectifica_id := invoice.id;
    invoice.items := private.lines_billed(invoice.items, -1);
    invoice.total_bruto := -invoice.total_bruto;
    invoice.iva_importe := -invoice.iva_importe;
    invoice.total_con_iva := -invoice.total_con_iva;
    perform private.issue_invoice(invoice);
  end loop;
  return null;
end $$;
create trigger take_invoices_back after update of estado on public.pagos
  for each row when (new.estado = 'anulado' and old.estado <> 'anulado') execute function private.take_invoices_back();

-- ---------------------------------------------------------------- what the pages call

/** The restaurant's look on the guests' page, and how it writes their money. */
create function private.face_of(restaurant uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object('nombre', nombre, 'logo_url', logo_url, 'color_primario', color_primario,
    'config_fiscal', private.only_keys(config_fiscal, 'pais', 'moneda', 'moneda_simbolo', 'moneda_decimales'))
  from public.locales where id = restaurant
$$;

/**
 * The sale that the holder of a receipt may have invoiced: {comanda}; {factura_existente} with the number when that has been
 * done; null when the link leads nowhere. Whoever has the receipt has the link, and nobody guesses one. The link that is mailed
 * to the customer names the invoice itself: {factura}. Each comes with its restaurant: {local}.
 */
create function public.get_comanda_para_factura(p_comanda_id uuid) returns jsonb
  language plpgsql stable security definer set search_path = '' as $$
declare
  draft public.facturas_clientes := private.invoice_draft(p_comanda_id);
  number text := (private.standing_invoice(draft.venta_id)).numero_factura;
begin
  if draft.venta_id is null then
    return (select jsonb_build_object('factura', to_jsonb(f), 'local', private.face_of(local_id)) from public.facturas_clientes f
      where id = p_comanda_id and rectifica_id is null);
  elsif draft.total_con_iva > 0 then
    return jsonb_build_object(
      'comanda', jsonb_build_object('id', p_comanda_id, 'local_id', draft.local_id, 'items', draft.items,
        'total', draft.total_con_iva, 'datos_cliente', jsonb_build_object('numero_ticket', draft.numero_ticket)),
      'local', draft.emisor || private.face_of(draft.local_id));
  elsif number is null then
    raise 'Este ticket está anulado o no tiene importe: no hay nada que facturar.';
  end if;
  return jsonb_build_object('factura_existente', number, 'local', private.face_of(draft.local_id));
end $$;

/** A stranger's text, without signs that turn a line around or break it. */
create function private.one_line(typed text) returns text language sql immutable set search_path = '' as $$
  select trim(regexp_replace(coalesce(typed, ''),
    '[\s\u0001-\u001f\u007f-\u009f\u200b\u2028-\u202e\u2060-\u2069\ufeff]+', ' ', 'g'))
$$;

/** Whether a tax id has the form of a Spanish one, and a last sign that cannot be its. Those of other countries go unchecked. */
create function private.is_impossible_nif(typed text) returns boolean language sql immutable set search_path = '' as $$
  with id as (select regexp_replace(upper(typed), '^ES(?=.{9}$)|[^0-9A-Z]', '', 'g') as id),
  parts as (select id, right(id, 1) as last, case when id ~ '^[0-9XYZ][0-9]{7}[A-Z]$' then 'person'
    when id ~ '^[ABCDEFGHJNPQRSUVW][0-9]{7}[0-9A-J]$' then 'company' end as kind from id)
  select case kind
    when 'person' then last <> substr('TRWAGMYFPDXBNJZSQVHLCKE', translate(left(id, 8), 'XYZ', '012')::int % 23 + 1, 1)
    when 'company' then (
      -- every other figure counts twice, by the sum of its figures
      select last not in (control::text, substr('JABCDEFGHI', control + 1, 1)) from (
        select (10 - sum(case when place % 2 = 0 then figure else figure * 2 / 10 + figure * 2 % 10 end)::int % 10) % 10 as control
        from (select place, substr(id, place + 1, 1)::int as figure from generate_series(1, 7) place) figures) sum)
    else false end
  from parts
$$;

/**
 * Issues the invoice of a receipt: lines and amounts are those of the sale. Idempotent: whoever asks again with the same data
 * gets the same invoice; with others only its number.
 */
create function public.crear_factura_cliente(
  p_comanda_id uuid, p_cliente_nif text, p_cliente_nombre text, p_cliente_direccion text default '',
  p_cliente_email text default ''
) returns public.facturas_clientes language plpgsql security definer set search_path = '' as $$
declare
  customer text[] := array[private.one_line(p_cliente_nif), private.one_line(p_cliente_nombre),
    private.one_line(p_cliente_direccion), private.one_line(p_cliente_email)];
  draft public.facturas_clientes := private.invoice_draft(p_comanda_id);
  standing public.facturas_clientes;
begin
  if '' in (customer[1], customer[2]) then
    raise 'CIF/NIF y Razon Social son obligatorios';
  elsif private.is_impossible_nif(customer[1]) and private.is_in_spain(draft.emisor) then
    raise 'Ese CIF / NIF no existe. Revisa sus números y su letra.';
  elsif customer[4] !~ '^([^\s@,;:<>"()\[\]\\]+@[^\s@,;:<>"()\[\]\\]+\.[^\s@,;:<>"()\[\]\\]+)?$' then
    raise 'El email no es correcto. Revísalo o déjalo vacío.';
  elsif (select max(length(typed)) from unnest(customer) typed) > 300 then
    raise 'Los datos son demasiado largos.';
  end if;
  -- this lock holds a second tab back, and so does whoever gives the money back: the till locks an order before its payments
  perform from public.comandas where id = draft.venta_id for no key update;
  perform from public.pagos where id = draft.venta_id for no key update;
  draft := private.invoice_draft(p_comanda_id);
  if draft.venta_id is null then
    raise 'Pedido no encontrado. El enlace puede haber caducado.';
  elsif draft.total_con_iva <= 0 then
    standing := private.standing_invoice(draft.venta_id);
    if standing.id is null then
      raise 'Este ticket está anulado o no tiene importe: no hay nada que facturar.';
    elsif customer <> array[standing.cliente_nif, standing.cliente_nombre, standing.cliente_direccion, standing.cliente_email]
    then
      raise 'Este pedido ya tiene la factura %', standing.numero_factura;
    end if;
    return standing;
  elsif draft.emisor -> 'datos_fiscales' ->> 'nif' is null then
    raise 'El restaurante todavía no puede emitir facturas: le falta su %. Pídesela al personal.',
      (select private.tax_id_name(config_fiscal) from public.locales where id = draft.local_id);
  end if;
  draft.serie := 'F';
  draft.cliente_nif := customer[1];
  draft.cliente_nombre := customer[2];
  draft.cliente_direccion := customer[3];
  draft.cliente_email := customer[4];
  return private.issue_invoice(draft);
end $$;

grant execute on function public.get_comanda_para_factura, public.crear_factura_cliente
  to zantivo_anon, zantivo_account, zantivo_staff;
