-- Recipes, costs and purchasing.
alter table public.productos_catalogo add unique (id, local_id);
create table public.proveedores (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  contacto_nombre text,
  telefono text,
  email text,
  dias_reparto text[] not null default '{}' check (dias_reparto <@ '{L,M,X,J,V,S,D}'),
  notas text,
  unique (id, local_id)
);
create index on public.proveedores (local_id, nombre);
create table public.ingredientes (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  categoria text,
  coste_unidad numeric not null default 0 check (coste_unidad >= 0),
  precio_referencia numeric not null default 0,
  unidad_medida text,
  unidad_compra text,
  unidad_receta text,
  factor_conversion numeric not null default 1 check (factor_conversion > 0),
  merma_pct numeric,
  producto_catalogo_id uuid,
  proveedor_id uuid,
  es_recurrente boolean not null default false,
  cantidad_habitual numeric,
  stock_actual numeric,
  stock_minimo numeric,
  unique (id, local_id),
  foreign key (producto_catalogo_id, local_id) references public.productos_catalogo (id, local_id)
    on delete set null (producto_catalogo_id),
  foreign key (proveedor_id, local_id) references public.proveedores (id, local_id) on delete set null (proveedor_id)
);
create index on public.ingredientes (local_id, nombre);
create index on public.ingredientes (producto_catalogo_id);
create index on public.ingredientes (proveedor_id);
create table public.recetas_componente (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null,
  categoria text,
  rendimiento_cantidad numeric,
  rendimiento_unidad text,
  tiempo_prep_min integer,
  pasos text,
  notas text,
  coste_total_calculado numeric not null default 0,
  updated_at timestamptz not null default now(),
  imagen_url text check (imagen_url ~ '^(https?://|/|data:image/|$)'),
  unique (id, local_id)
);
create index on public.recetas_componente (local_id, nombre);
create table public.recetas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  categoria text,
  raciones_receta integer not null default 1 check (raciones_receta >= 1),
  dificultad text,
  tiempo_prep integer,
  pasos text,
  imagen_url text check (imagen_url ~ '^(https?://|/|data:image/|$)'),
  descripcion text,
  unique (id, local_id)
);
create index on public.recetas (local_id, nombre);
create table public.receta_ingredientes (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  receta_id uuid not null,
  ingrediente_id uuid not null,
  cantidad_necesaria numeric check (cantidad_necesaria > 0),
  cantidad_receta numeric check (cantidad_receta >= 0),
  check ((cantidad_necesaria is null) <> (cantidad_receta is null)),
  foreign key (ingrediente_id, local_id) references public.ingredientes (id, local_id)
);
create index on public.receta_ingredientes (local_id);
create index on public.receta_ingredientes (receta_id);
create index on public.receta_ingredientes (ingrediente_id);
create table public.escandallos (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  producto_id uuid not null,
  ingrediente_id uuid,
  receta_id uuid,
  cantidad_necesaria numeric not null check (cantidad_necesaria > 0),
  check ((ingrediente_id is null) <> (receta_id is null)),
  foreign key (producto_id, local_id) references public.productos (id, local_id) on delete cascade,
  foreign key (ingrediente_id, local_id) references public.ingredientes (id, local_id),
  foreign key (receta_id, local_id) references public.recetas_componente (id, local_id)
);
create index on public.escandallos (local_id);
create index on public.escandallos (producto_id);
create index on public.escandallos (ingrediente_id);
create index on public.escandallos (receta_id);
create table public.pedidos_cocina (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  estado text not null default 'borrador' check (estado in ('borrador', 'enviado', 'recibido')),
  creado_el timestamptz not null default now(),
  enviado_el timestamptz,
  recibido_el timestamptz,
  creado_por text,
  unique (id, local_id)
);
create index on public.pedidos_cocina (local_id, creado_el desc);
create unique index one_draft on public.pedidos_cocina (local_id) where estado = 'borrador';
create table public.pedidos_lineas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  pedido_id uuid not null,
  ingrediente_id uuid,
  producto_manual text,
  producto text generated always as (coalesce(ingrediente_id::text, lower(trim(producto_manual)))) stored,
  proveedor_id uuid,
  cantidad numeric not null check (cantidad > 0),
  unidad text,
  precio_estimado numeric,
  notas text,
  es_recurrente boolean not null default false,
  creado_el timestamptz not null default clock_timestamp(),
  foreign key (pedido_id, local_id) references public.pedidos_cocina (id, local_id) on delete cascade,
  foreign key (ingrediente_id, local_id) references public.ingredientes (id, local_id) on delete cascade,
  foreign key (proveedor_id, local_id) references public.proveedores (id, local_id) on delete set null (proveedor_id)
);
create index on public.pedidos_lineas (pedido_id, creado_el);
create index on public.pedidos_lineas (local_id) where es_recurrente;
create index on public.pedidos_lineas (ingrediente_id);
create index on public.pedidos_lineas (proveedor_id);
insert into private.bucket_paths (bucket, path, roles) values ('productos', '<local>/recetas/%', '{Cocina}');
