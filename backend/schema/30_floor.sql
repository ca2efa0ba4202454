-- The dining room: rooms, tables and the seatings at them.

create table public.salones (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null,
  orden integer default 0,
  es_virtual boolean not null default false,
  unique (id, local_id)
);
comment on table public.salones is 'A room of the floor plan.';
comment on column public.salones.es_virtual is
  'The one room that holds the tables opened on the fly for guests standing at the bar.';
create index on public.salones (local_id, orden);
create unique index one_virtual_room on public.salones (local_id) where es_virtual;

alter table public.salones enable row level security;
grant select, delete on public.salones to zantivo_account, zantivo_staff;
grant insert (id, local_id, nombre, orden), update (nombre, orden)
  on public.salones to zantivo_account, zantivo_staff;
create policy "staff see the rooms" on public.salones for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero', 'Cocina')));
create policy "managers plan the rooms" on public.salones to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));
call private.feed('salones');

-- ---------------------------------------------------------------- tables

create table public.mesas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  -- a room that is removed takes its tables along
  salon_id uuid,
  numero_mesa text,
  capacidad integer check (capacidad >= 0),
  pos_x integer,
  pos_y integer,
  forma text default 'cuadrada:80:80:0',
  escala numeric,
  qr_code_data text unique default replace(gen_random_uuid()::text, '-', ''),
  estado text not null default 'libre' check (estado in ('libre', 'ocupada')),
  sesion_actual_id uuid,
  pax integer check (pax >= 0),
  comensales integer default 0,
  llamada_camarero boolean default false,
  cliente_id uuid,
  descuento_aplicado boolean default false,
  valor_descuento_actual text,
  tipo_descuento text,
  split_config jsonb,
  pagado_en_partes numeric not null default 0,
  barra_ofrecida_el timestamptz,
  version integer not null default 0,
  unique (id, local_id),
  foreign key (salon_id, local_id) references public.salones (id, local_id) on delete cascade,
  foreign key (cliente_id, local_id) references public.clientes (id, local_id) on delete set null (cliente_id)
);
comment on table public.mesas is
  'A table, or a piece of wall, with what its present guests have: seating, diners, call, discount.';
comment on column public.mesas.forma is
  '"shape:width:height:rotation"; shapes that begin with "wall" are walls.';
comment on column public.mesas.qr_code_data is
  'The token in the table''s QR code. Whoever sends it sits at the table. Walls have none.';
comment on column public.mesas.valor_descuento_actual is '"-10%" or "-5€".';
comment on column public.mesas.tipo_descuento is 'Of a gift code''s discount: the use of the code.';
comment on column public.mesas.split_config is
  'A bill divided among the guests: {"id", "partes": how many, "total": of all parts, "comandas": the orders divided}.';
comment on column public.mesas.pagado_en_partes is
  'What the present guests have paid in parts, and comes off their unpaid orders.';
comment on column public.mesas.barra_ofrecida_el is
  'When a bar table was last handed to a waiter, who may not have opened it yet.';
create index on public.mesas (local_id);
create index on public.mesas (salon_id);
create index on public.mesas (cliente_id) where cliente_id is not null;
create index tables_without_pax on public.mesas (local_id) where estado = 'ocupada' and pax is null;

alter table public.mesas enable row level security;
grant select, delete on public.mesas to zantivo_account, zantivo_staff;
grant insert (id, local_id, salon_id, numero_mesa, capacidad, pos_x, pos_y, forma, escala, qr_code_data, estado)
  on public.mesas to zantivo_account, zantivo_staff;
-- Opening, freeing and charging a table are functions: they keep table, seating and orders together.
grant update (salon_id, numero_mesa, capacidad, pos_x, pos_y, forma, escala, pax, comensales, llamada_camarero,
  cliente_id)
  on public.mesas to zantivo_account, zantivo_staff;
-- Phones hear by these columns that something has changed at their table; what it is, rpc_mi_mesa tells those who sit there.
grant select (id, sesion_actual_id) on public.mesas to zantivo_anon;
create policy "staff see the tables" on public.mesas for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero', 'Cocina')));
create policy "staff serve the tables" on public.mesas for update to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero')));
create policy "managers plan the tables" on public.mesas to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));
create policy "diners see their own table" on public.mesas for select to zantivo_anon
  using (id = (select access.table_id()));
call private.versioned('mesas');
call private.feed('mesas');

/** A table that comes without a number gets the next one. Two that are added at once wait for each other here. */
create function private.number_table() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform from public.locales where id = new.local_id for no key update;
  select coalesce(max(substring(numero_mesa from '^\s*(\d+)')::numeric), 0) + 1 into new.numero_mesa
  from public.mesas where local_id = new.local_id;
  return new;
end $$;
create trigger number_table before insert on public.mesas for each row
  when (new.numero_mesa is null) execute function private.number_table();

-- ---------------------------------------------------------------- seatings

create table public.mesa_sesiones (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  mesa_id uuid not null references public.mesas on delete cascade,
  estado text not null default 'activa'
    check (estado in ('activa', 'pago_colectivo', 'cerrada', 'finalizada')),
  creado_el timestamptz not null default now(),
  num_comensales_pago integer check (num_comensales_pago > 0),
  pagada_el timestamptz,
  unique (id, local_id)
);
comment on table public.mesa_sesiones is 'One seating of a table, from its opening to its freeing.';
comment on column public.mesa_sesiones.num_comensales_pago is 'In how many parts the diners pay together.';
comment on column public.mesa_sesiones.pagada_el is
  'When the guests had paid all on their own phones, while something was still to come to them.';
create index on public.mesa_sesiones (mesa_id, creado_el desc);
create index on public.mesa_sesiones (local_id) where estado in ('activa', 'pago_colectivo');
create unique index one_live_seating on public.mesa_sesiones (mesa_id) where estado in ('activa', 'pago_colectivo');
alter table public.mesas add foreign key (sesion_actual_id) references public.mesa_sesiones on delete set null;
create index on public.mesas (sesion_actual_id);

alter table public.mesa_sesiones enable row level security;
grant select on public.mesa_sesiones to zantivo_account, zantivo_staff;
create policy "staff see the seatings" on public.mesa_sesiones for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero', 'Cocina')));
call private.feed('mesa_sesiones');
