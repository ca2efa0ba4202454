-- The people who work in a restaurant.

create table public.employees (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  -- roles joined by commas: Camarero, Cajero, Cocina, Manager, Repartidor
  rol text not null,
  estado text not null default 'activo' check (estado in ('activo', 'inactivo', 'baja')),
  telefono text,
  pin text,
  turno text default 'Manana',
  notas text,
  foto_url text check (foto_url ~ '^(https?://|/|data:image/|$)'),
  created_at timestamptz not null default now(),

  -- riders
  vehiculo text,
  matricula text,
  zona_reparto text,
  estado_rider text
);
comment on column public.employees.pin is 'Write only: a new PIN is stored hashed elsewhere and never stays here.';
create index on public.employees (local_id, created_at desc);

alter table public.employees enable row level security;
grant delete,
  select (id, local_id, nombre, rol, estado, telefono, turno, notas, foto_url, created_at,
    vehiculo, matricula, zona_reparto, estado_rider),
  insert (id, local_id, nombre, rol, estado, telefono, pin, turno, notas, foto_url,
    vehiculo, matricula, zona_reparto, estado_rider),
  update (nombre, rol, estado, telefono, pin, turno, notas, foto_url,
    vehiculo, matricula, zona_reparto, estado_rider)
  on public.employees to zantivo_account, zantivo_staff;
create policy "managers keep the staff" on public.employees to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

create trigger remove_old_picture after update of foto_url or delete on public.employees
  for each row execute function private.remove_old_picture('foto_url', 'empleados');
