-- Tills: devices that run the cashier, each with its receipt printer.

create table public.terminales (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  -- the browser that registered last
  device_id text,
  impresora_ip text,
  impresora_epos boolean not null default true,
  doble_copia boolean not null default false,
  abrir_cajon boolean not null default true,
  activo boolean not null default true,
  ultimo_acceso timestamptz,
  unique (local_id, nombre)
);

alter table public.terminales enable row level security;
grant select, insert, update, delete on public.terminales to zantivo_account, zantivo_staff;
create policy "cashiers read them" on public.terminales for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));
create policy "cashiers register theirs" on public.terminales for insert to zantivo_account, zantivo_staff
  with check (local_id in (select access.restaurants_as('Cajero')));
create policy "cashiers set theirs up" on public.terminales for update to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));
create policy "managers remove them" on public.terminales for delete to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));
call private.feed('terminales');
