-- Fiscal tickets: numbered without gaps for each series and year, chained by fingerprints, never changed.

create table public.series_fiscales (
  local_id uuid not null references public.locales,
  codigo_serie text not null default '001',
  ejercicio integer not null,
  ultimo_numero integer not null default 0,
  activa boolean not null default true,
  primary key (local_id, codigo_serie, ejercicio)
);
comment on table public.series_fiscales is 'The last number given in each series and year.';

alter table public.series_fiscales enable row level security;
grant select on public.series_fiscales to zantivo_account, zantivo_staff;
create policy "managers see the series" on public.series_fiscales for select to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

create table public.tickets_fiscales (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales,
  codigo_serie text not null,
  ejercicio integer not null,
  numero_ticket integer not null,
  fecha_emision timestamptz not null default now(),
  fecha date not null,
  total numeric not null,
  base_imponible numeric not null,
  cuota_iva numeric not null,
  iva_desglose jsonb not null,
  items jsonb not null default '[]',
  emisor_nif text not null,
  emisor_razon_social text,
  emisor_direccion text,
  receptor_nif text,
  receptor_nombre text,
  receptor_direccion text,
  -- the table and the orders may be gone one day, the ticket still names them
  mesa_id uuid,
  comandas_ids uuid[] not null default '{}',
  tipo_venta text,
  metodo_pago text,
  usuario_id uuid,
  rectifica_id uuid unique references public.tickets_fiscales,
  motivo text,
  hash_anterior text not null,
  hash_actual text not null,
  qr_contenido text not null,
  verifactu_modo text not null default 'no_verifactu',
  verifactu_csv text,
  idempotency_key text,
  unique (local_id, codigo_serie, ejercicio, numero_ticket),
  unique (local_id, idempotency_key)
);
-- the tickets of a quarter's orders are looked up one by one: none should read through a list of the latest entries
create index on public.tickets_fiscales using gin (comandas_ids) with (fastupdate = off);
create index on public.tickets_fiscales (local_id, fecha);
comment on table public.tickets_fiscales is
  'An issued ticket. A mistake is corrected by another ticket with a negative total.';
comment on column public.tickets_fiscales.fecha is 'The day of issue at the restaurant.';
comment on column public.tickets_fiscales.iva_desglose is
  '[{tipo, base, cuota}], one entry for each tax rate.';
comment on column public.tickets_fiscales.rectifica_id is 'The ticket that this one takes back.';
comment on column public.tickets_fiscales.verifactu_modo is
  '"verifactu" once the tax agency has received it.';

alter table public.tickets_fiscales enable row level security;
grant select on public.tickets_fiscales to zantivo_account, zantivo_staff;
create policy "staff see the tickets" on public.tickets_fiscales for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero'))
    and fecha_emision >= (select access.reads_since()));

create function private.refuse_change() returns trigger language plpgsql set search_path = '' as $$
begin
  raise 'Los tickets fiscales no se pueden modificar ni borrar.';
end $$;
create trigger tickets_stay before update or delete on public.tickets_fiscales
  for each row execute function private.refuse_change();
create trigger tickets_stay_all before truncate on public.tickets_fiscales
  execute function private.refuse_change();
