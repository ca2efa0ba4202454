-- Bills of tables are divided and charged by functions; the data stay as they are. Orders know more of their tickets.

alter table public.comandas
  add impresion_dudosa boolean not null default false,
  add impresa_en text[] not null default '{}';

-- Cards are charged on the restaurant's terminal.
create table public.cobros_datafono (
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
create index on public.cobros_datafono (local_id) where estado = 'por_devolver';
create index on public.cobros_datafono (creado_el) where estado in ('pendiente', 'descartado');
create unique index one_card_at_a_table on public.cobros_datafono (mesa_id) where estado = 'pendiente';

create table private.heard_by_tills (
  local_id uuid not null references public.locales on delete cascade,
  id text not null,
  heard_at timestamptz not null default now(),
  primary key (local_id, id)
);

-- The club's benefits and gift cards are spent at tables.
create table private.club_benefits (
  key uuid primary key,
  customer uuid not null references public.clientes on delete cascade,
  points integer not null default 0,
  cashback numeric not null default 0,
  card uuid references public.menu_loyalty_cards on delete set null,
  stamps integer not null default 0,
  returned_at timestamptz
);
create index on private.club_benefits (customer);
create index on private.club_benefits (card);
alter table public.tarjetas_regalo add canje uuid unique;

-- What is picked up or delivered has functions of its own, and money given back counts when it is.
alter table public.comandas add en_cocina_el timestamptz;
create index waiting_orders on public.comandas (creado_el)
  where tipo <> 'Mesa' and estado in ('abierta', 'pendiente_pago');
alter table public.pagos add anulado_el timestamptz;
update public.pagos set anulado_el = creado_el where estado = 'anulado';
alter table public.pagos add check ((anulado_el is not null) = (estado = 'anulado'));
create index on public.pagos (local_id, anulado_el) where anulado_el is not null;

create table private.saved_orders (
  local_id uuid not null references public.locales on delete cascade,
  key text not null,
  comanda_id uuid not null references public.comandas on delete cascade,
  difference numeric not null,
  primary key (local_id, key)
);
create index on private.saved_orders (comanda_id);

create table public.liquidaciones_plataforma (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  canal_id uuid references public.canales_reparto on delete set null,
  periodo_desde date not null,
  periodo_hasta date not null,
  num_pedidos integer not null,
  total_bruto numeric not null,
  comision numeric not null,
  total_neto numeric not null,
  estado text not null default 'pendiente' check (estado in ('pendiente', 'cobrada')),
  cobrada_el timestamptz,
  created_at timestamptz not null default now(),
  unique (canal_id, periodo_desde)
);
create index on public.liquidaciones_plataforma (local_id, periodo_hasta desc);
