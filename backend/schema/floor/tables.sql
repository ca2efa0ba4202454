-- The dining room: rooms and tables.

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
  ultima_sesion_id uuid,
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
  'A bill divided among the guests: {"id", "partes": how many, "total": of all parts, "comandas": the orders divided, '
  '"comensales": the diners for whom it is}.';
comment on column public.mesas.pagado_en_partes is
  'What the present guests have paid in parts, and comes off their unpaid orders.';
comment on column public.mesas.barra_ofrecida_el is
  'When a bar table was last handed to a waiter, who may not have opened it yet.';
comment on column public.mesas.ultima_sesion_id is 'The guests who sit there, or sat there last.';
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

/** A table that comes without a number gets the next one. A lock holds the second of two that are added at once. */
create function private.number_table() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform from public.locales where id = new.local_id for no key update;
  select coalesce(max(substring(numero_mesa from '^\s*(\d+)')::numeric), 0) + 1 into new.numero_mesa
  from public.mesas where local_id = new.local_id;
  return new;
end $$;
create trigger number_table before insert on public.mesas for each row
  when (new.numero_mesa is null) execute function private.number_table();

/** Gives a free table at the bar, for guests who stand. Number and room are made when needed. */
create function public.rpc_crear_mesa_virtual(p_local_id uuid) returns public.mesas
  language plpgsql security definer set search_path = '' as $$
declare
  bar uuid;
  bar_table public.mesas;
begin
  perform access.must_work_for(p_local_id, 'Cajero', 'Camarero');
  insert into public.salones (local_id, nombre, orden, es_virtual)
  select p_local_id, 'Barra', count(*), true from public.salones where local_id = p_local_id
  on conflict (local_id) where es_virtual do nothing;
  select id into bar from public.salones where local_id = p_local_id and es_virtual for no key update;

  -- Tables are used again, but not one that another waiter was just given and has not opened yet.
  update public.mesas set barra_ofrecida_el = now()
  where id = (
    select id from public.mesas
    where salon_id = bar and estado = 'libre' and barra_ofrecida_el < now() - interval '10 minutes'
    order by barra_ofrecida_el limit 1 for no key update skip locked)
  returning * into bar_table;
  if not found then
    insert into public.mesas (local_id, salon_id, numero_mesa, capacidad, barra_ofrecida_el)
    select p_local_id, bar, 'B' || coalesce(max(substring(numero_mesa from '\d{1,6}')::integer), 0) + 1, 1, now()
    from public.mesas where salon_id = bar
    returning * into bar_table;
  end if;
  return bar_table;
end $$;

grant execute on function public.rpc_crear_mesa_virtual to zantivo_account, zantivo_staff;
