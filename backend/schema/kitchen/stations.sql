-- The kitchen's stations and its jobs that are no orders.

create table public.kds_stations (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null,
  icono text not null default 'local_fire_department' check (icono ~ '^[a-z0-9_]*$'),
  color text not null default '#f97316' check (color ~* '^#[0-9a-f]{6}$'),
  orden integer not null default 0,
  -- 'one_tap' serves a dish at once, 'two_tap' brings it to the pass first
  modo_flujo text not null default 'two_tap',
  -- none: a general station
  categorias_asignadas uuid[] not null default '{}',
  impresora_activa boolean not null default false,
  impresora_ip text default '',
  impresora_epos boolean not null default false,
  imprimir_ticket_plato boolean not null default true
);
create index on public.kds_stations (local_id, orden);

alter table public.kds_stations enable row level security;
grant select, insert, update, delete on public.kds_stations to zantivo_account, zantivo_staff;
create policy "staff read them" on public.kds_stations for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants()));
create policy "managers keep them" on public.kds_stations to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));
call private.feed('kds_stations');

create table public.tareas_cocina (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  descripcion text not null check (trim(descripcion) <> ''),
  turno text not null default 'todos' check (turno in ('todos', 'mañana', 'tarde', 'noche')),
  prioridad text not null default 'normal' check (prioridad in ('normal', 'urgente')),
  estado text not null default 'pendiente' check (estado in ('pendiente', 'hecha')),
  creado_por text,
  creado_el timestamptz not null default now()
);
create index on public.tareas_cocina (local_id, creado_el desc);

alter table public.tareas_cocina enable row level security;
grant select, insert, update, delete on public.tareas_cocina to zantivo_account, zantivo_staff;
create policy "the kitchen keeps them" on public.tareas_cocina to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cocina')));
call private.feed('tareas_cocina');
