-- What the restaurant spends: received invoices and tickets, by category, and expenses that come back.

create table public.gastos_categorias (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null,
  orden integer not null default 0,
  -- lines of such invoices feed the catalogue of supplier prices
  usar_en_escandallos boolean not null default false,
  unique (id, local_id)
);
create index on public.gastos_categorias (local_id, orden);

alter table public.gastos_categorias enable row level security;
grant select on public.gastos_categorias to zantivo_account, zantivo_staff;
create policy "managers read them" on public.gastos_categorias for select to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

create table public.gastos_recurrentes (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  proveedor_nombre text,
  proveedor_nif text,
  categoria_id uuid,
  frecuencia text not null default 'mensual' check (frecuencia in ('mensual', 'trimestral', 'anual')),
  dia_del_mes integer check (dia_del_mes between 1 and 31),
  iva_pct integer not null default 21 check (iva_pct between 0 and 21),
  importe_base numeric not null check (importe_base <> 0),
  activo boolean not null default true,
  creado_el timestamptz not null default now(),
  ultimo_generado_en date,
  unique (id, local_id),
  foreign key (categoria_id, local_id) references public.gastos_categorias (id, local_id)
    on delete set null (categoria_id)
);
create index on public.gastos_recurrentes (local_id, creado_el desc);
create index on public.gastos_recurrentes (categoria_id);

alter table public.gastos_recurrentes enable row level security;
grant select, insert, update, delete on public.gastos_recurrentes to zantivo_account, zantivo_staff;
create policy "managers keep them" on public.gastos_recurrentes to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

create table public.facturas_gastos (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  tipo text not null default 'factura' check (tipo in ('factura', 'ticket', 'recurrente')),
  fecha_factura date,
  proveedor text,
  nif text,
  numero_factura text,
  base_4 numeric not null default 0,
  base_10 numeric not null default 0,
  base_21 numeric not null default 0,
  iva_4 numeric not null default 0,
  iva_10 numeric not null default 0,
  iva_21 numeric not null default 0,
  base_imponible numeric,
  iva_total numeric,
  total numeric,
  archivo_url text check (archivo_url ~ '^(https?://|/|$)'),
  estado text not null default 'archivado',
  categoria_id uuid,
  deducible boolean not null default true,
  gasto_recurrente_id uuid,
  foreign key (categoria_id, local_id) references public.gastos_categorias (id, local_id)
    on delete set null (categoria_id),
  foreign key (gasto_recurrente_id, local_id) references public.gastos_recurrentes (id, local_id)
    on delete set null (gasto_recurrente_id)
);
create index on public.facturas_gastos (local_id, fecha_factura desc nulls last, proveedor);
create index on public.facturas_gastos (categoria_id);
create index on public.facturas_gastos (gasto_recurrente_id);

alter table public.facturas_gastos enable row level security;
grant select, insert, update, delete on public.facturas_gastos to zantivo_account, zantivo_staff;
create policy "managers keep them" on public.facturas_gastos to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));
