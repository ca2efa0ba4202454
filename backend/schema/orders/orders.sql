-- Orders: one row for each send of a table, a pick-up or a delivery.

create table public.comandas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  -- the order outlives its table and its seating
  mesa_id uuid,
  sesion_id uuid,
  tipo text not null default 'Mesa' check (tipo in ('Mesa', 'Para Llevar', 'Domicilio')),
  estado text not null default 'en_cocina' check (estado in ('abierta', 'pendiente_pago', 'en_cocina', 'listo',
    'en_reparto', 'entregado', 'parcial', 'pagada', 'cancelada')),
  pagado boolean not null default false,
  total numeric not null default 0,
  items jsonb not null default '[]' check (jsonb_typeof(items) = 'array'),
  datos_cliente jsonb not null default '{}' check (jsonb_typeof(datos_cliente) = 'object')
    constraint "tiempo_preparacion_min is possible"
      check (not datos_cliente @? '$.tiempo_preparacion_min.double() ? (@ < 0 || @ > 1440)'),
  cliente_id uuid,
  urgente boolean not null default false,
  modo_prueba boolean not null default false,
  notas_pedido text,
  nombre_cliente text,
  creado_el timestamptz not null default now(),
  idempotency_key text,

  ultimo_pase_marchado integer,
  ultimo_pase_marchado_el timestamptz,
  kds_archivada boolean not null default false,
  -- a set menu's dishes count in its place
  por_servir boolean generated always as (
    items @? '$[*] ? (!(@.es_menu == true && exists(@.sub_items[*])) && !(@.estado_item == "servido"
      || @.estado_item == "listo" || @.estado_item == "entregado" || @.estado_item == "cancelado"))'
    or items @? '$[*].sub_items[*] ? (!(@.estado_item == "servido"
      || @.estado_item == "listo" || @.estado_item == "entregado" || @.estado_item == "cancelado"))'
  ) stored,
  entregado_el timestamptz,

  impresa boolean not null default false,
  impresa_el timestamptz,
  impresa_por_device text,
  device_imprimiendo text,
  lock_expires_at timestamptz,
  intentos_impresion integer not null default 0,
  ultimo_error_impresion text,

  pagado_el timestamptz,
  metodo_pago text,
  numero_ticket text,
  cobrado_por_terminal text,
  cobrado_por_device text,

  version integer not null default 0,
  impresion_dudosa boolean not null default false,
  impresa_en text[] not null default '{}',
  en_cocina_el timestamptz,
  listo_el timestamptz,
  sin_papel_desde timestamptz,
  ultimo_plato_el timestamptz,
  en_espera boolean generated always as (
    items @? '$[*] ? (@.estado_item == "en_espera" || @.nombre == "Para más tarde" && !(@.estado_item == "servido"
      || @.estado_item == "listo" || @.estado_item == "entregado" || @.estado_item == "cancelado"))'
  ) stored,
  unique (local_id, idempotency_key),
  foreign key (mesa_id, local_id) references public.mesas (id, local_id) on delete set null (mesa_id),
  foreign key (sesion_id, local_id) references public.mesa_sesiones (id, local_id) on delete set null (sesion_id),
  foreign key (cliente_id, local_id) references public.clientes (id, local_id) on delete set null (cliente_id)
);
comment on table public.comandas is
  'One order. Its lines are in `items`, what belongs to the customer or the payment in `datos_cliente`.';
comment on column public.comandas.idempotency_key is
  'Made by the sender: an order that is delivered twice is stored once.';
comment on column public.comandas.ultimo_pase_marchado is 'The course that the waiter released last.';
comment on column public.comandas.kds_archivada is 'Off the kitchen display since the till was closed.';
comment on column public.comandas.en_cocina_el is
  'When the kitchen got an order that had waited for its hour. The others it has since they were made.';
comment on column public.comandas.listo_el is 'When the kitchen had cooked the last dish that it had of it.';
comment on column public.comandas.ultimo_plato_el is
  'When the kitchen last got a dish of it that had been held, or came to it. The others it has since it got the order.';
comment on column public.comandas.por_servir is
  'Something is neither served nor cancelled, so the kitchen still follows the order; guests may pay before that.';
comment on column public.comandas.en_espera is
  'Something of it is held, or a dessert is still to be chosen: that cannot have been served.';
comment on column public.comandas.device_imprimiendo is
  'The page of a till that is printing the kitchen ticket, until `lock_expires_at`. Without it nobody tries before then.';
comment on column public.comandas.impresion_dudosa is
  'A ticket may be on paper though nobody knows: the next one says so.';
comment on column public.comandas.impresa_en is
  'Of several tickets those that are out while nobody knows it of another: "cocina", and the ids of stations.';

comment on column public.comandas.impresa is
  'The kitchen''s paper says of each dish (`papel`) how it stands: nothing is owed.';
comment on column public.comandas.sin_papel_desde is 'Since when something is owed on paper that was not before.';

create index on public.comandas (local_id, creado_el desc);
-- The index for floor, kitchen and boards: a handful of rows beside a year of closed ones.
create index live_orders on public.comandas (local_id, creado_el desc) where estado not in ('pagada', 'cancelada');
create index unpaid_orders_of_a_table on public.comandas (mesa_id) where not pagado and estado <> 'cancelada';
create index on public.comandas (mesa_id, creado_el desc);
create index on public.comandas (sesion_id);
create index on public.comandas (cliente_id, creado_el desc) where cliente_id is not null;
create index unarchived_orders on public.comandas (local_id) where not kds_archivada;
create index waiting_orders on public.comandas (creado_el)
  where tipo <> 'Mesa' and estado in ('abierta', 'pendiente_pago');
create index unserved_orders on public.comandas (local_id, creado_el) where por_servir and not kds_archivada;
-- The index for sales. A year of them is added up without a look at the orders themselves.
create index sold_orders on public.comandas (local_id, coalesce(pagado_el, creado_el))
  include (pagado_el, creado_el, total) where (pagado or estado = 'pagada') and estado <> 'cancelada' and total > 0
    and not modo_prueba and datos_cliente ->> 'consolidada_en_master' is null;
-- Hardly any: every figure of sales looks for them.
create index sold_without_payment on public.comandas (local_id, coalesce(pagado_el, creado_el))
  where (pagado or estado = 'pagada') and estado <> 'cancelada' and total > 0 and not modo_prueba
    and datos_cliente ->> 'consolidada_en_master' is null and estado = 'pagada' and datos_cliente ->> 'pago_id' is null;
create index orders_without_paper on public.comandas (local_id, sin_papel_desde) where not impresa;
create index trial_orders on public.comandas (id) where modo_prueba;
create index cancelled_orders on public.comandas (local_id, creado_el) where estado = 'cancelada';
create index deliveries on public.comandas (local_id, creado_el) where tipo = 'Domicilio';

alter table public.comandas enable row level security;
grant select on public.comandas to zantivo_account, zantivo_staff;
-- Pages send orders, and say what somebody does to them (`take-step`). Its seating is the table's, and it costs what its lines
-- say: pages may send both, as those of earlier versions do, and they are set again when the order is stored.
grant insert (id, local_id, mesa_id, sesion_id, tipo, estado, total, items, datos_cliente, urgente, idempotency_key, impresa)
  on public.comandas to zantivo_account, zantivo_staff;
grant select (id, mesa_id) on public.comandas to zantivo_anon;
create policy "staff see the orders" on public.comandas for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero', 'Cocina'))
    and (estado not in ('pagada', 'cancelada')
      or greatest(creado_el, en_cocina_el, pagado_el) >= (select access.reads_since())
      -- guests who sat down yesterday may take back their last dish today
      or sesion_id in (select access.live_seatings())));
-- Their customers' addresses are nobody else's business.
create policy "riders see their deliveries, and those that nobody has taken" on public.comandas
  for select to zantivo_staff
  using (tipo = 'Domicilio' and local_id in (select access.restaurants_as('Repartidor'))
    and (datos_cliente ->> 'repartidor_nombre' is null and estado not in ('pagada', 'cancelada')
      or datos_cliente ->> 'repartidor_id' = (select access.rider())::text));
create policy "staff send orders" on public.comandas for insert to zantivo_account, zantivo_staff
  with check (local_id in (select access.restaurants_as('Cajero', 'Camarero')));
-- Also what was paid a moment ago: the guests' phones then thank them, though the table is free again.
create policy "diners see their own orders" on public.comandas for select to zantivo_anon
  using (mesa_id = (select access.table_id()) and (
    sesion_id = (select sesion_actual_id from public.mesas where id = access.table_id())
    or pagado_el > now() - interval '15 minutes'));

call private.versioned('comandas');
call private.feed('comandas');
