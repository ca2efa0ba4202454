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
create index on public.pending_table_payments (creado_el) where pedido is not null and pago_id is null;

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

-- Restaurants write to their customers.
create table public.campanas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  tipo text not null default 'automatica' check (tipo in ('automatica', 'manual')),
  estado text not null default 'borrador' check (estado in ('borrador', 'activa', 'pausada', 'enviada')),
  email_asunto text not null default '' check (length(email_asunto) <= 300),
  email_html text not null default '' check (length(email_html) <= 200000),
  trigger_tipo text default 'inactividad_general'
    check (trigger_tipo in ('inactividad_general', 'sin_delivery', 'sin_takeaway')),
  trigger_dias integer not null default 30 check (trigger_dias between 1 and 3650),
  cooldown_dias integer not null default 60 check (cooldown_dias between 1 and 3650),
  audiencia_segmentos text[] not null default '{}'
    check (audiencia_segmentos <@ '{vip,frecuente,ocasional,inactivo}'),
  discount_enabled boolean not null default false,
  discount_type text check (discount_type in ('percent', 'fixed')),
  discount_value numeric check (discount_value > 0 and (discount_type <> 'percent' or discount_value <= 100)),
  discount_days integer check (discount_days between 1 and 3650),
  reward_enabled boolean not null default false,
  reward_producto_id uuid,
  reward_producto_nombre text,
  reward_days integer check (reward_days between 1 and 3650),
  creado_el timestamptz not null default now(),
  actualizado_el timestamptz,
  foreign key (reward_producto_id, local_id) references public.productos (id, local_id)
    on delete set null (reward_producto_id)
);
create index on public.campanas (local_id, creado_el desc);
create index on public.campanas (reward_producto_id);
create table public.envios_campana (
  id uuid primary key default gen_random_uuid(),
  campana_id uuid not null references public.campanas on delete cascade,
  cliente_id uuid references public.clientes on delete set null,
  lanzamiento uuid not null default gen_random_uuid(),
  estado text not null default 'pendiente'
    check (estado in ('pendiente', 'enviando', 'enviado', 'rechazado', 'interrumpido', 'anulado')),
  creado_el timestamptz not null default now(),
  desde timestamptz not null default now(),
  intentos integer not null default 0,
  codigos text[] not null default '{}',
  enviado_el timestamptz,
  abierto_el timestamptz,
  unique (lanzamiento, cliente_id)
);
create index on public.envios_campana (campana_id, cliente_id, creado_el);
create index on public.envios_campana (cliente_id);
create index on public.envios_campana (desde) where estado = 'pendiente';
create index on public.envios_campana (enviado_el) where estado = 'enviando';
create table private.ways_out (
  token uuid primary key default gen_random_uuid(),
  cliente_id uuid not null unique references public.clientes on delete cascade
);
create table private.mails_of_day (
  local_id uuid not null references public.locales on delete cascade,
  day date not null,
  mails integer not null,
  primary key (local_id, day)
);
insert into private.bucket_paths (bucket, path, roles) values ('regalos', 'campanas/campana_<local>_%', '{}');

-- Who gave what to a member.
alter table private.balance_changes add points integer, add cashback numeric, add menu text, add made_by uuid;
