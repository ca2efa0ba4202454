-- Payments. Only functions write them, together with their fiscal tickets.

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
create function private.way_of_paying(method text) returns text language sql immutable set search_path = '' as $$
  select case
    when name = 'tarjeta regalo' then 'gift card'
    when name = 'plataforma' then 'platform'
    when name in ('tarjeta (qr)', 'tarjeta (web)') then 'web'
    when words && '{regalo,vale}' then 'other'
    when words && '{efectivo,metalico}' then 'cash'
    when words && '{tarjeta,tarjetas,card,tpv,datafono,mypos,stripe,nfc,visa,mastercard}' then 'card'
    when words && '{bizum,movil}' then 'phone'
    else 'other' end
  from (select private.folded(trim(method)) as name) given,
    lateral (select regexp_split_to_array(name, '[^a-z]+') as words) said
$$;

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
alter table public.tarjetas_regalo add foreign key (pago_id) references public.pagos on delete set null;
create index on public.tarjetas_regalo (pago_id);
create index on public.pagos (local_id, creado_el desc);
create index on public.pagos (local_id, anulado_el) where anulado_el is not null;
create index on public.pagos (comanda_id);
create index on public.pagos (apertura_id);
create index on public.pagos (devuelto_apertura_id);
create index on public.pagos (mesa_id, creado_el desc);
create index on public.pagos (mesa_sesion_id);
create index on public.pagos (socio_id) where socio_id is not null;
create index ticket_numbers on public.pagos (local_id, private.end_of_number(numero_ticket));
create unique index one_whole_payment on public.pagos (comanda_id)
  where tipo_pago = 'completo' and estado = 'confirmado';

alter table public.pagos enable row level security;
grant select on public.pagos to zantivo_account, zantivo_staff;
create policy "staff see the payments" on public.pagos for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero')) and creado_el >= (select access.reads_since()));
