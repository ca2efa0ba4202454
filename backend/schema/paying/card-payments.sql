-- Card payments on the guests' own phones: they pay on the card provider's page, and the server hears of it from the provider,
-- whether or not the phone comes back.

create table public.pending_table_payments (
  -- made by the phone for one checkout; also the payment's idempotency key
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  estado text not null default 'pendiente'
    check (estado in ('pendiente', 'registrado', 'caducado', 'por_devolver', 'devuelto', 'en_caja')),
  creado_el timestamptz not null default now(),
  mesa_id uuid references public.mesas on delete set null,
  comensal_id uuid references public.comensales on delete set null,
  cliente_id uuid references public.clientes on delete set null,
  importe numeric not null check (importe >= 0),
  cobro jsonb not null,
  session_id text unique,
  url text,
  sobra boolean not null default false,
  transaccion text,
  pago_id uuid references public.pagos on delete set null,
  preguntar_el timestamptz default now(),
  pedido jsonb,
  visitante text,
  motivo text,
  avisado boolean not null default false,
  devuelto numeric not null default 0
);
comment on table public.pending_table_payments is 'A guest''s checkout at the card provider, and what became of it.';
comment on column public.pending_table_payments.estado is
  '"por_devolver": paid, but nobody owed it any more, or the sale was taken back. "en_caja": the provider cannot give it back, so a cashier does.';
comment on column public.pending_table_payments.cliente_id is 'The member of the club who pays, and earns with it.';
comment on column public.pending_table_payments.cobro is 'The payment to register, as the functions that charge tables take it.';
comment on column public.pending_table_payments.pedido is
  'The order from the web page that is made once it is paid, in the columns of `comandas`. It has no table to charge.';
comment on column public.pending_table_payments.visitante is 'From where that order came.';
comment on column public.pending_table_payments.motivo is 'Why that order was not made, in words for its customer.';
comment on column public.pending_table_payments.avisado is 'That customer has had the mail about it.';
comment on column public.pending_table_payments.devuelto is 'What has gone back of it: an order may be changed before it is cancelled.';
comment on column public.pending_table_payments.session_id is 'Its name at the provider.';
comment on column public.pending_table_payments.sobra is 'The diner went back or began another one: it is closed at the provider.';
comment on column public.pending_table_payments.preguntar_el is 'When the provider is asked next; null once all is settled.';
create index on public.pending_table_payments (local_id) where estado = 'pendiente';
create index on public.pending_table_payments (mesa_id) where estado = 'pendiente';
create index on public.pending_table_payments (preguntar_el) where preguntar_el is not null;
create index on public.pending_table_payments (pago_id);
create index on public.pending_table_payments (local_id);
create index on public.pending_table_payments (mesa_id);
create index on public.pending_table_payments (comensal_id);
create index on public.pending_table_payments (cliente_id) where cliente_id is not null;
create index on public.pending_table_payments (creado_el) where pedido is not null and pago_id is null;
create index customers_to_tell on public.pending_table_payments (creado_el)
  where not avisado and pedido is not null and estado not in ('pendiente', 'caducado');

alter table public.pending_table_payments enable row level security;
grant select (id, local_id, estado, creado_el, mesa_id, importe) on public.pending_table_payments to zantivo_account, zantivo_staff;
create policy "cashiers see that one waits" on public.pending_table_payments
  for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));

/**
 * Notes in its restaurant's settings why the card provider has refused a checkout, until one opens again (`reason` is null). Answers
 * whom to write of it: the owner, once a day.
 */
create function private.note_card_refusal(checkout uuid, reason text) returns table (address text, restaurant text)
  language plpgsql set search_path = '' as $$
declare place public.locales;
begin
  select l.* into place from public.pending_table_payments c join public.locales l on l.id = c.local_id where c.id = checkout;
  if place.config_impresoras #>> '{integraciones,stripe_fallo}' is distinct from reason then
    update public.locales set config_impresoras = config_impresoras || jsonb_build_object('integraciones', jsonb_strip_nulls(
      coalesce(config_impresoras -> 'integraciones', '{}') || jsonb_build_object('stripe_fallo', reason)))
    where id = place.id;
  end if;
  if reason is not null and private.may_try('aviso de tarjetas', place.id::text, 1, interval '1 day') then
    return query select private.owners_address(place), place.nombre;
  end if;
end $$;

/** Whose order was made, or whose money comes back, since their last mail. */
create function private.web_customers_to_tell() returns setof uuid language sql stable set search_path = '' as $$
  select id from public.pending_table_payments
  where not avisado and pedido is not null and estado not in ('pendiente', 'caducado')
    -- they get no mails, and must not stand in the way of those who do
    and not private.is_visitors_demo(local_id)
  order by creado_el limit 50
$$;

create table private.checkout_keys (
  checkout uuid primary key references public.pending_table_payments on delete cascade,
  value text not null
);
comment on table private.checkout_keys is
  'The key with which a checkout was opened, until it is settled: the restaurant may change its account meanwhile.';

create function private.forget_checkout_key() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  delete from private.checkout_keys where checkout = new.id;
  return null;
end $$;
create trigger forget_checkout_key after update on public.pending_table_payments
  for each row when (new.preguntar_el is null) execute function private.forget_checkout_key();

/** A sale that is taken back: its money returns to the card by itself. */
create function private.give_back_to_card() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  update public.pending_table_payments set estado = 'por_devolver', preguntar_el = now()
  where pago_id = new.id and estado = 'registrado' and session_id is not null;
  -- what is left of an order that was changed is a payment of its own, from the same card
  update public.pending_table_payments set estado = 'por_devolver', preguntar_el = now(), avisado = false
  where pedido is not null and estado <> 'pendiente'
    and pago_id in (select id from public.pagos where comanda_id = new.comanda_id);
  return null;
end $$;
create trigger give_back_to_card after update of estado on public.pagos
  for each row when (new.estado = 'anulado' and old.estado <> 'anulado'
    and private.way_of_paying(new.metodo_pago) = 'web')
  execute function private.give_back_to_card();

/** The payment with what is known of the phone that paid it at a table, if one did. */
create function private.with_payer(payment public.pagos) returns public.pagos
  language plpgsql stable set search_path = '' as $$
declare checkout public.pending_table_payments;
begin
  if payment.metodo_pago = 'Tarjeta (QR)' then
    select * into checkout from public.pending_table_payments where id = payment.idempotency_key::uuid;
    payment.socio_id := checkout.cliente_id;
    payment.datos_cliente := payment.datos_cliente || jsonb_strip_nulls(jsonb_build_object(
      'stripe_session_id', checkout.session_id, 'comensal_id', checkout.comensal_id,
      'nombre_comensal', (select nombre from public.comensales where id = checkout.comensal_id)));
  end if;
  return payment;
end $$;
