-- Payments, and how they are taken. Only functions write them, together with their fiscal tickets.

/** "107" of "001-2026/0107": what people say when they ask for a ticket. */
create function private.end_of_number(ticket text) returns text language sql immutable as $$
  select substring(ticket from '0*(\d+)\s*$')
$$;

create function private.is_id(key text) returns boolean language sql immutable as $$
  select key ~ '^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$'
$$;

/**
 * Of which kind a way of paying is: "cash", "card", "phone", "gift card", "platform", "web" or "other". Pages judge it alike, in
 * `domain/ways-of-paying.ts`, which says more.
 */
create function private.way_of_paying(method text) returns text language plpgsql immutable set search_path = '' as $$
begin
  return (select case
      when name = 'tarjeta regalo' then 'gift card'
      when name = 'plataforma' then 'platform'
      when name in ('tarjeta (qr)', 'tarjeta (web)') then 'web'
      when words && '{regalo,vale}' then 'other'
      when words && '{efectivo,metalico}' then 'cash'
      when words && '{tarjeta,tarjetas,card,tpv,datafono,mypos,stripe,nfc,visa,mastercard}' then 'card'
      when words && '{bizum,movil}' then 'phone'
      else 'other' end
    from (select private.folded(trim(method)) as name) given,
      lateral (select regexp_split_to_array(name, '[^a-z]+') as words) said);
end $$;

create table public.pagos (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  tipo_pago text not null check (tipo_pago in ('completo', 'parcial_por_partes', 'parcial_por_items', 'takeaway',
    'domicilio', 'giftcard', 'otro')),
  metodo_pago text not null,
  importe numeric not null check (importe >= 0),
  items jsonb not null default '[]',
  datos_cliente jsonb not null default '{}',
  comanda_id uuid references public.comandas on delete set null,
  mesa_id uuid references public.mesas on delete set null,
  mesa_sesion_id uuid references public.mesa_sesiones on delete set null,
  caja_sesion_id uuid,
  split_total_partes integer,
  split_parte_num integer,
  numero_ticket text,
  ticket_fiscal_id uuid references public.tickets_fiscales,
  estado text not null default 'confirmado' check (estado in ('confirmado', 'anulado')),
  creado_el timestamptz not null default now(),
  idempotency_key text,
  socio_id uuid,
  anulado_el timestamptz check ((anulado_el is not null) = (estado = 'anulado')),
  apertura_id uuid,
  devuelto_apertura_id uuid,
  unique (local_id, idempotency_key),
  foreign key (socio_id, local_id) references public.clientes (id, local_id) on delete set null (socio_id)
);
comment on table public.pagos is 'A payment that the restaurant has taken.';
comment on column public.pagos.comanda_id is
  'The order it settled, the first of several. A part of a divided bill has none until the whole bill is settled.';
comment on column public.pagos.metodo_pago is
  'As the device names it: "Efectivo", "Tarjeta (Datáfono Banco)", …';
comment on column public.pagos.socio_id is
  'The member of the club who earns with it at a table: who paid with the own phone, or whom the till showed.';
comment on column public.pagos.anulado_el is
  'When the money was given back: the till that was open then has it less.';
comment on column public.pagos.apertura_id is 'The open till in whose drawer its cash lies.';
comment on column public.pagos.devuelto_apertura_id is 'The one out of whose drawer it was given back.';
create index on public.pagos (local_id, creado_el desc);
create index on public.pagos (local_id, anulado_el) where anulado_el is not null;
create index on public.pagos (comanda_id);
create index on public.pagos (apertura_id);
create index on public.pagos (devuelto_apertura_id);
create index on public.pagos (mesa_id, creado_el desc);
create index on public.pagos (mesa_sesion_id);
create index on public.pagos (socio_id) where socio_id is not null;
create index on public.pagos (ticket_fiscal_id) where ticket_fiscal_id is not null;
create index ticket_numbers on public.pagos (local_id, private.end_of_number(numero_ticket));
create unique index one_whole_payment on public.pagos (comanda_id)
  where tipo_pago = 'completo' and estado = 'confirmado';

alter table public.pagos enable row level security;
grant select on public.pagos to zantivo_account, zantivo_staff;
create policy "staff see the payments" on public.pagos for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero')) and creado_el >= (select access.reads_since()));

-- ---------------------------------------------------------------- taking them

create table private.receipt_numbers (
  local_id uuid not null references public.locales on delete cascade,
  year integer not null,
  last integer not null,
  primary key (local_id, year)
);
comment on table private.receipt_numbers is
  'Numbers of the payments of restaurants that issue no fiscal tickets.';

/** "RECIBO-2026/0007": a restaurant without a tax id can take money too, and sees that this is no fiscal ticket. */
create function private.next_receipt(restaurant public.locales) returns text
  language sql set search_path = '' as $$
  insert into private.receipt_numbers as numbers (local_id, year, last)
  values (restaurant.id, extract(year from now() at time zone restaurant.zona_horaria), 1)
  on conflict (local_id, year) do update set last = numbers.last + 1
  returning private.ticket_number('RECIBO', year, last)
$$;

/** Locks the numbers of the next tickets. They come before members: two tables at which one sits deadlock else. */
create function private.hold_ticket_numbers(restaurant uuid) returns void language sql set search_path = '' as $$
  select from public.series_fiscales where local_id = restaurant order by codigo_serie, ejercicio for no key update;
  select from private.receipt_numbers where local_id = restaurant order by year for no key update
$$;

/**
 * The lock between the closing of a till and the payments under way. A payment that comes too late for the closing would be in none,
 * unless another till is open.
 */
create function private.pay_into_till(restaurant uuid) returns void language plpgsql set search_path = '' as $$
begin
  perform from public.apertura_caja where local_id = restaurant and activa order by id for key share;
  if not found and exists (select from public.apertura_caja where local_id = restaurant and cerrado_el > now()) then
    raise 'La caja se ha cerrado mientras se cobraba. Ábrela y vuelve a cobrar.' using detail = 'till_closed';
  end if;
end $$;

/** A restaurant without tills is never closed. */
create function private.is_closed(restaurant uuid) returns boolean language plpgsql stable set search_path = '' as $$
begin
  return exists (select from public.apertura_caja where local_id = restaurant)
    and not exists (select from public.apertura_caja where local_id = restaurant and activa);
end $$;

/** Money that is taken or given back while every till is closed would be in no closing. */
create function private.must_have_open_till(restaurant uuid) returns void language plpgsql set search_path = '' as $$
begin
  if private.is_closed(restaurant) then
    raise 'La caja está cerrada. Ábrela y vuelve a intentarlo.' using detail = 'till_closed';
  end if;
end $$;

/**
 * The payment registered with this idempotency key, if any. A call that comes at the same time waits for the other one. A key
 * stands for one payment: another amount or method under it, or other guests, were not charged yet and must not pass for it.
 */
create function private.registered_payment(restaurant uuid, key text, amount numeric, method text, seating uuid)
  returns public.pagos language plpgsql set search_path = '' as $$
declare payment public.pagos;
begin
  perform pg_advisory_xact_lock(hashtextextended(restaurant || ':pago:' || key, 0));
  select * into payment from public.pagos where local_id = restaurant and idempotency_key = key;
  if payment.importe <> amount or payment.metodo_pago <> method or payment.mesa_sesion_id <> seating then
    raise 'Este cobro ya se registró: % en %.', payment.importe, payment.metodo_pago;
  elsif payment.id is null then
    -- before anything else is locked: a closing changes the orders too
    perform private.pay_into_till(restaurant);
    perform private.must_have_open_till(restaurant);
  end if;
  return payment;
end $$;

/**
 * A payment by gift card, a guest's phone or a platform is registered by the function that takes it: nobody closes a bill with
 * the name alone, nor under the key of a guest's checkout.
 */
create function private.must_be_taken_by_hand(method text, key text) returns void
  language plpgsql stable set search_path = '' as $$
begin
  if private.way_of_paying(method) in ('gift card', 'web', 'platform') or exists (
    select from public.pending_table_payments where id = case when private.is_id(key) then key::uuid end) then
    raise 'Un pago con «%» no se apunta a mano.', method;
  end if;
end $$;

/** Stops whoever charges a cancelled order, or one that has been charged as a whole. */
create function private.must_be_uncharged(order_id uuid) returns void
  language plpgsql set search_path = '' as $$
begin
  if exists (
    -- what is taken along may be marked as paid before its payment is registered
    select from public.comandas
    where id = order_id and (estado = 'cancelada' or tipo = 'Mesa' and (pagado or estado = 'pagada'))
  ) or exists (
    select from public.pagos
    where comanda_id = order_id and tipo_pago in ('completo', 'takeaway', 'domicilio') and estado = 'confirmado'
  ) then
    raise 'Esta cuenta ya está cobrada o cancelada.';
  end if;
end $$;

/** The tip within the payment of an order that is taken along. It is no sale, and bears no tax. */
create function private.tip_within(payment public.pagos) returns numeric
  language sql immutable set search_path = '' as $$
  select least(payment.importe, coalesce(sum(private.unit_price(line)), 0))
  from jsonb_path_query(payment.items, '$[*] ? (@.es_propina == true)') line
$$;

/** Stores a payment with its ticket, which names these orders. It marks none of them as paid. */
create function private.register_payment(payment public.pagos, orders uuid[], with_ticket boolean default true)
  returns public.pagos language plpgsql set search_path = '' as $$
declare
  restaurant public.locales;
  ticket public.tickets_fiscales;
  rate numeric;
  tip numeric;
begin
  -- most have done so before they locked an order; one that is just being stored is locked by nobody
  perform private.pay_into_till(payment.local_id);
  select * into restaurant from public.locales where id = payment.local_id;
  perform private.must_add_up(payment.items, payment.importe, restaurant);
  payment.id := gen_random_uuid();
  payment.estado := 'confirmado';
  -- when it was let into the till, not when it began
  payment.creado_el := clock_timestamp();
  payment.datos_cliente := coalesce(payment.datos_cliente, '{}')
    || jsonb_strip_nulls(jsonb_build_object('cajero', private.colleague_at(payment.local_id)));
  payment.apertura_id := private.drawer_of(payment.local_id, payment.datos_cliente ->> 'cobrado_por_terminal');
  if with_ticket and private.issues_tickets(restaurant) then
    -- a gift card may pay for anything: the tax stands on the tickets of what it pays
    rate := case payment.tipo_pago when 'giftcard' then 0 else private.tax_rate(restaurant) end;
    ticket.local_id := payment.local_id;
    ticket.total := payment.importe;
    tip := case when rate > 0 then private.tip_within(payment) else 0 end;
    ticket.cuota_iva := payment.importe - tip - private.money(restaurant, (payment.importe - tip) / (1 + rate / 100));
    ticket.base_imponible := ticket.total - ticket.cuota_iva;
    ticket.iva_desglose := jsonb_build_array(
        jsonb_build_object('tipo', rate, 'base', ticket.base_imponible - tip, 'cuota', ticket.cuota_iva))
      || case when tip = 0 then '[]' else jsonb_build_array(jsonb_build_object('tipo', 0, 'base', tip, 'cuota', 0)) end;
    ticket.items := payment.items;
    ticket.comandas_ids := orders;
    ticket.mesa_id := payment.mesa_id;
    ticket.tipo_venta := payment.tipo_pago;
    ticket.metodo_pago := payment.metodo_pago;
    ticket := private.issue_ticket(ticket);
    payment.ticket_fiscal_id := ticket.id;
    payment.numero_ticket := private.ticket_number(ticket.codigo_serie, ticket.ejercicio, ticket.numero_ticket);
  elsif with_ticket then
    payment.numero_ticket := private.next_receipt(restaurant);
  end if;
  insert into public.pagos select payment.*;
  return payment;
end $$;

-- ---------------------------------------------------------------- what the pages call

/**
 * Registers a payment and issues its ticket. The lines (`p_items`) must cost the amount. For an order that is taken
 * along, its own lines count, with the discount, tip and delivery that its customer's data and `p_datos_cliente` say.
 * The bills of tables have functions of their own, which also mark what has been paid.
 */
create function public.rpc_registrar_pago(
  p_local_id uuid, p_tipo_pago text, p_importe numeric, p_metodo_pago text, p_items jsonb default '[]',
  p_mesa_id uuid default null, p_mesa_sesion_id uuid default null, p_comanda_id uuid default null,
  p_caja_sesion_id uuid default null, p_split_total_partes integer default null,
  p_split_parte_num integer default null, p_emitir_ticket boolean default true,
  p_datos_cliente jsonb default '{}', p_idempotency_key text default null
) returns public.pagos language plpgsql security definer set search_path = '' as $$
declare
  restaurant public.locales;
  decimals integer;
  payment public.pagos;
  settled public.comandas;
begin
  perform access.must_work_for(p_local_id, 'Cajero');
  if p_tipo_pago in ('completo', 'parcial_por_partes', 'parcial_por_items') then
    raise 'La cuenta de una mesa se cobra en la propia mesa.';
  elsif exists (select from public.mesas where id = p_mesa_id and local_id <> p_local_id)
    or exists (select from public.mesa_sesiones where id = p_mesa_sesion_id and local_id <> p_local_id)
    or exists (select from public.comandas where id = p_comanda_id and local_id <> p_local_id) then
    raise 'El cobro no es de este restaurante.';
  end if;
  perform private.must_be_payable(p_importe);
  perform private.must_be_taken_by_hand(p_metodo_pago, p_idempotency_key);
  select * into restaurant from public.locales where id = p_local_id;
  decimals := private.decimals(restaurant.config_fiscal);
  p_importe := round(p_importe, decimals);
  payment := private.registered_payment(p_local_id, p_idempotency_key, p_importe, p_metodo_pago, p_mesa_sesion_id);
  if payment.id is not null then
    return payment;
  end if;

  p_datos_cliente := private.as_entered(p_datos_cliente);
  perform private.check_lines(p_items);
  payment.items := private.owed_of(p_items);
  select * into settled from public.comandas where id = p_comanda_id;
  if p_tipo_pago in ('takeaway', 'domicilio') and settled.id is not null then
    perform from public.comandas where id = p_comanda_id for no key update;
    perform private.must_be_uncharged(p_comanda_id);
    settled.datos_cliente := settled.datos_cliente || p_datos_cliente;
    payment.items := private.owed_of(private.lines_charged(settled, decimals));
  end if;

  payment.local_id := p_local_id;
  payment.tipo_pago := p_tipo_pago;
  payment.importe := p_importe;
  payment.metodo_pago := p_metodo_pago;
  payment.mesa_id := p_mesa_id;
  payment.mesa_sesion_id := p_mesa_sesion_id;
  payment.comanda_id := p_comanda_id;
  payment.caja_sesion_id := p_caja_sesion_id;
  payment.split_total_partes := p_split_total_partes;
  payment.split_parte_num := p_split_parte_num;
  payment.datos_cliente := p_datos_cliente;
  payment.idempotency_key := p_idempotency_key;
  return private.register_payment(
    payment, array_remove(array[p_comanda_id], null), coalesce(p_emitir_ticket, true));
end $$;

grant execute on function public.rpc_registrar_pago to zantivo_account, zantivo_staff;
