-- Guests order from their phones: each is one diner of a seating.
update public.comensales c set device_id = null where exists (
  select from public.comensales o where o.sesion_id = c.sesion_id and o.device_id = c.device_id and o.id < c.id);
drop index public.comensales_sesion_id_idx;
create unique index one_diner_a_phone on public.comensales (sesion_id, device_id);

-- The backend works out what a line of the diners' cart becomes in the order.
delete from public.carrito_compartido;
alter table public.carrito_compartido add lineas jsonb not null default '[]';
create table private.cart_lines (
  id uuid primary key,
  sesion_id uuid not null references public.mesa_sesiones on delete cascade,
  removed boolean not null default false
);
create index on private.cart_lines (sesion_id);

-- Diners pay from their phones. Nobody could so far.
delete from public.pending_table_payments;
alter table public.pending_table_payments
  add mesa_id uuid references public.mesas on delete set null,
  add comensal_id uuid references public.comensales on delete set null,
  add cliente_id uuid references public.clientes on delete set null,
  add importe numeric not null check (importe >= 0),
  add cobro jsonb not null,
  add session_id text unique,
  add url text,
  add sobra boolean not null default false,
  add transaccion text,
  add pago_id uuid references public.pagos on delete set null,
  add preguntar_el timestamptz default now(),
  add pedido jsonb,
  add motivo text,
  add avisado boolean not null default false,
  add devuelto numeric not null default 0,
  add check (estado in ('pendiente', 'registrado', 'caducado', 'por_devolver', 'devuelto', 'en_caja'));
create index on public.pending_table_payments (mesa_id) where estado = 'pendiente';
create index on public.pending_table_payments (preguntar_el) where preguntar_el is not null;
create index on public.pending_table_payments (pago_id);

-- A prize that leaves its bill is its member's again.
alter table private.club_benefits add reward uuid references public.recompensas_clientes on delete set null;
create index on private.club_benefits (reward);

-- The key with which such a payment was opened.
create table private.checkout_keys (
  checkout uuid primary key references public.pending_table_payments on delete cascade,
  value text not null
);

-- The members of the club fall into segments.
create table public.config_segmentos (
  local_id uuid primary key references public.locales on delete cascade,
  vip_top_pct integer check (vip_top_pct between 0 and 100),
  vip_min_puntos integer check (vip_min_puntos >= 0),
  frecuente_min_visitas integer check (frecuente_min_visitas >= 0),
  frecuente_min_puntos integer check (frecuente_min_puntos >= 0),
  ocasional_max_dias integer check (ocasional_max_dias between 0 and 36500),
  inactivo_min_dias integer check (inactivo_min_dias between 0 and 36500)
);
