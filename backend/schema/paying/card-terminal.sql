-- Cards charged on a restaurant's terminal. The server asks the terminal and registers what it approves, whether or not the
-- till's page is still there.

create table public.cobros_datafono (
  -- also the payment's idempotency key
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  mesa_id uuid references public.mesas on delete set null,
  importe numeric not null check (importe > 0),
  cobro jsonb not null,
  referencia text not null unique,
  estado text not null default 'pendiente'
    check (estado in ('pendiente', 'rechazado', 'descartado', 'registrado', 'por_devolver', 'devuelto')),
  motivo text,
  autorizacion text,
  transaccion text,
  pago_id uuid references public.pagos on delete set null,
  creado_el timestamptz not null default now()
);
comment on table public.cobros_datafono is 'An amount that was put on the card terminal, and what became of it.';
comment on column public.cobros_datafono.importe is 'With the tip, which is no part of the payment''s amount.';
comment on column public.cobros_datafono.cobro is 'The payment to register, as the functions that charge tables take it.';
comment on column public.cobros_datafono.referencia is 'Its name at the terminal.';
comment on column public.cobros_datafono.estado is
  '"descartado": a cashier saw on the terminal that nothing was charged. "por_devolver": charged, but nobody owed it any more.';
create index on public.cobros_datafono (local_id) where estado = 'por_devolver';
create index on public.cobros_datafono (creado_el) where estado in ('pendiente', 'descartado');
create unique index one_card_at_a_table on public.cobros_datafono (mesa_id) where estado = 'pendiente';
create index on public.cobros_datafono (local_id);
create index on public.cobros_datafono (mesa_id);
create index on public.cobros_datafono (pago_id);

alter table public.cobros_datafono enable row level security;
grant select on public.cobros_datafono to zantivo_account, zantivo_staff;
create policy "cashiers see what the terminal charged" on public.cobros_datafono
  for select to zantivo_account, zantivo_staff using (local_id in (select access.restaurants_as('Cajero')));
call private.feed('cobros_datafono');

create table private.card_questions (
  charge uuid primary key references public.cobros_datafono on delete cascade,
  ask_at timestamptz not null default now()
);
comment on table private.card_questions is 'What the terminal has not decided yet, and when it is asked next.';

/** Takes the charges about which the terminal is to be asked. Of several processes one gets each. */
create function private.card_charges_to_ask() returns setof uuid language sql set search_path = '' as $$
  delete from private.card_questions using public.cobros_datafono c
  where c.id = charge and creado_el < now() - interval '1 day';
  update private.card_questions q set ask_at = clock_timestamp()
    + case when creado_el > now() - interval '10 minutes' then interval '1 second' else interval '30 seconds' end
  from public.cobros_datafono c where c.id = charge and ask_at <= now()
    and charge in (select charge from private.card_questions where ask_at <= now() order by ask_at limit 50 for update skip locked)
  returning charge
$$;

-- ---------------------------------------------------------------- what the server calls

/**
 * Registers a payment of a table that has been described as its functions take it. Answers the payment's id, or null where nobody owes
 * any more what was to be paid on account (`p_a_cuenta`).
 */
create function private.charge_as_wanted(wanted jsonb) returns uuid
  language plpgsql set search_path = '' as $$
declare w record;
begin
  select * into w from jsonb_to_record(wanted) as payment (p_mesa_id uuid, p_sesion_id uuid, p_importe numeric,
    p_metodo_pago text, p_idempotency_key text, p_terminal text, p_device text, p_comandas uuid[],
    p_descuento_pct numeric, p_propina numeric, p_lineas jsonb, p_descuento numeric, p_division uuid, p_parte integer,
    p_socio_id uuid, p_a_cuenta boolean);
  if w.p_a_cuenta then
    return private.pay_on_account(wanted);
  elsif w.p_lineas is not null then
    return private.charge_lines(w.p_mesa_id, w.p_sesion_id, w.p_lineas, w.p_importe, w.p_metodo_pago,
      w.p_idempotency_key, w.p_terminal, w.p_device, w.p_descuento, w.p_socio_id) -> 'pago' ->> 'id';
  elsif w.p_parte is not null then
    return private.charge_part(w.p_mesa_id, w.p_sesion_id, w.p_division, w.p_parte, w.p_importe, w.p_metodo_pago,
      w.p_idempotency_key, w.p_terminal, w.p_device, w.p_socio_id) -> 'pago' ->> 'id';
  end if;
  return (private.charge_table(w.p_mesa_id, w.p_sesion_id, w.p_comandas, w.p_importe, w.p_metodo_pago,
    w.p_idempotency_key, w.p_terminal, w.p_device, w.p_descuento_pct, w.p_propina, w.p_socio_id)).id;
end $$;

/** Refuses what could not be registered as things are now: no card is charged for it. It is registered and rolled back. */
create function private.must_be_chargeable(wanted jsonb) returns void
  language plpgsql set search_path = '' as $$
begin
  if private.charge_as_wanted(wanted) is null then
    raise 'La cuenta de la mesa ha cambiado. Revísala y vuelve a cobrar.' using detail = 'bill_changed';
  end if;
  raise sqlstate 'ZV001';
exception when sqlstate 'ZV001' then null;
end $$;

/** Notes what is about to be put on the terminal. Null when it has been noted before: it is put there once. */
create function private.note_card_charge(charge_id uuid, wanted jsonb) returns public.cobros_datafono
  language plpgsql set search_path = '' as $$
declare
  at_table public.mesas;
  charge public.cobros_datafono;
begin
  select * into at_table from public.mesas where id = (wanted ->> 'p_mesa_id')::uuid for no key update;
  if exists (select from public.cobros_datafono where id = charge_id and mesa_id = at_table.id) then
    return null;
  elsif (wanted ->> 'p_importe')::numeric + coalesce((wanted ->> 'p_propina')::numeric, 0) <= 0 then
    raise 'No hay nada que cobrar con tarjeta.';
  end if;
  wanted := wanted || jsonb_build_object('p_idempotency_key', charge_id);
  perform private.must_be_chargeable(wanted);
  insert into public.cobros_datafono (id, local_id, mesa_id, importe, cobro, referencia)
  values (charge_id, at_table.local_id, at_table.id,
    (wanted ->> 'p_importe')::numeric + coalesce((wanted ->> 'p_propina')::numeric, 0), wanted,
    concat_ws('-', 'ZV', coalesce(substring(at_table.numero_mesa from '\d+'), '0'),
      (extract(epoch from clock_timestamp()) * 1000)::bigint))
  returning * into charge;
  insert into private.card_questions (charge) values (charge_id);
  return charge;
end $$;

/** A payment for a part of a whole bill comes off it, as long as the same guests owe as much. Null when nobody does. */
create function private.pay_on_account(wanted jsonb) returns uuid
  language plpgsql set search_path = '' as $$
declare
  at_table public.mesas;
  payment public.pagos;
  bill record;
begin
  select * into at_table from public.mesas where id = (wanted ->> 'p_mesa_id')::uuid for no key update;
  bill := private.bill_of(at_table);
  if not wanted ? 'p_comandas' or bill.due < (wanted -> 'p_importe')::numeric
    or (at_table.sesion_actual_id::text = wanted ->> 'p_sesion_id') is not true
  then
    return null;
  end if;
  payment := private.table_payment('parcial_por_partes', at_table.id, at_table.sesion_actual_id,
    (wanted -> 'p_importe')::numeric, wanted ->> 'p_metodo_pago', wanted ->> 'p_idempotency_key',
    wanted ->> 'p_terminal', wanted ->> 'p_device', (wanted ->> 'p_socio_id')::uuid);
  payment.items := jsonb_build_array(
    jsonb_build_object('nombre', 'A cuenta', 'cantidad', 1, 'precio_unitario', payment.importe));
  payment := private.register_payment(payment, bill.orders);
  perform private.settle_parts(at_table, array(select jsonb_array_elements_text(wanted -> 'p_comandas')::uuid), payment);
  return payment.id;
end $$;

/** The card has been charged: registers the payment, idempotent however often the terminal says so, and however late. */
create function private.card_approved(charge_id uuid, authorisation text, transaction_id text)
  returns public.cobros_datafono language plpgsql set search_path = '' as $$
declare charge public.cobros_datafono;
begin
  select * into charge from public.cobros_datafono where id = charge_id for no key update;
  if charge.estado in ('registrado', 'por_devolver', 'devuelto') then
    return charge;
  end if;
  begin
    charge.pago_id := private.charge_as_wanted(charge.cobro);
  exception when raise_exception then
    -- the table owes something else by now
    charge.pago_id := private.pay_on_account(charge.cobro);
  end;
  update public.cobros_datafono set pago_id = charge.pago_id, autorizacion = authorisation, transaccion = transaction_id,
    estado = case when charge.pago_id is null then 'por_devolver' else 'registrado' end, motivo = null
  where id = charge_id returning * into charge;
  return charge;
end $$;
