-- The menu: categories, products with their options, and price zones.

create table public.categorias (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null,
  -- null for a root; there are two levels
  parent_id uuid,
  orden integer not null default 99,
  -- on kitchen tickets the lower prints first
  orden_impresion integer not null default 99 check (orden_impresion between 1 and 99),
  color text check (color ~* '^#[0-9a-f]{6}$'),
  icono text check (icono ~ '^[a-z0-9_]*$'),
  -- the kitchen treats its dishes as urgent
  prioridad boolean not null default false,
  traducciones jsonb not null default '{}',
  unique (id, local_id),
  foreign key (parent_id, local_id) references public.categorias (id, local_id) on delete set null (parent_id)
);
create index on public.categorias (local_id, orden);
create index on public.categorias (parent_id);

alter table public.categorias enable row level security;
grant select, insert, update, delete on public.categorias to zantivo_account, zantivo_staff;
grant select on public.categorias to zantivo_anon;
create policy "staff read them" on public.categorias for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants()));
create policy "managers keep them" on public.categorias to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));
create policy "diners read them at their table" on public.categorias for select to zantivo_anon
  using (local_id = (select access.table_restaurant()));
call private.feed('categorias');

create table public.modificadores (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  version integer not null default 1,
  nombre text not null check (trim(nombre) <> ''),
  -- 'radio' asks for exactly one option, 'checkbox' for any number
  tipo text not null default 'radio',
  -- [{nombre, precio}] in the order shown
  opciones jsonb not null default '[]'
);
create index on public.modificadores (local_id, nombre);

alter table public.modificadores enable row level security;
grant select, insert, update, delete on public.modificadores to zantivo_account, zantivo_staff;
grant select on public.modificadores to zantivo_anon;
create policy "staff read them" on public.modificadores for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants()));
create policy "managers keep them" on public.modificadores to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));
create policy "diners read them at their table" on public.modificadores for select to zantivo_anon
  using (local_id = (select access.table_restaurant()));
call private.versioned('modificadores');
call private.feed('modificadores');

create table public.productos (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  version integer not null default 1,
  nombre text not null check (trim(nombre) <> ''),
  descripcion text not null default '',
  imagen_url text not null default '' check (imagen_url ~ '^(https?://|/|data:image/|$)'),
  categoria_id uuid,
  orden integer,
  activo boolean not null default true,
  destacado boolean not null default false,
  solo_menus boolean not null default false,
  alergenos text[] not null default '{}',
  es_vegano boolean not null default false,
  es_vegetariano boolean not null default false,
  modificadores_ids uuid[] not null default '{}',
  productos_relacionados uuid[] not null default '{}',
  traducciones jsonb not null default '{}',

  -- the price, tax included: of one piece, or by weight
  precio_base numeric not null default 0,
  precio_tipo text not null default 'fijo' check (precio_tipo in ('fijo', 'peso')),
  precio_por_kg numeric,
  unidad_peso text default 'kg' check (unidad_peso in ('kg', '100g', 'g')),

  -- Stations that cook it, the main one first. A deleted station stays named here and counts for nothing.
  estacion_id uuid,
  estaciones_ids uuid[] not null default '{}',

  -- a prize of the club
  es_premio boolean not null default false,
  puntos_coste integer,
  tipo_caducidad text not null default 'relativa' check (tipo_caducidad in ('relativa', 'fija')),
  dias_validez integer,
  fecha_fija_caducidad date,

  -- the kitchen's recipe card
  receta_raciones integer,
  receta_tiempo_prep integer,
  receta_pasos text,
  receta_notas text,
  coste_estimado numeric,
  unique (id, local_id),
  foreign key (categoria_id, local_id) references public.categorias (id, local_id) on delete set null (categoria_id)
);
create index on public.productos (local_id, nombre);
create index on public.productos (categoria_id);
create index on public.productos (local_id, puntos_coste) where es_premio;

alter table public.productos enable row level security;
grant select, insert, update, delete on public.productos to zantivo_account, zantivo_staff;
-- diners do not see recipes and costs
grant select (id, local_id, nombre, descripcion, imagen_url, categoria_id, orden, activo, destacado, solo_menus,
  alergenos, es_vegano, es_vegetariano, modificadores_ids, productos_relacionados, traducciones, precio_base,
  precio_tipo, precio_por_kg, unidad_peso, estacion_id, estaciones_ids, es_premio, puntos_coste)
  on public.productos to zantivo_anon;
create policy "staff read them" on public.productos for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants()));
create policy "managers keep them" on public.productos to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));
create policy "diners read them at their table" on public.productos for select to zantivo_anon
  using (local_id = (select access.table_restaurant()) and (activo or es_premio));
call private.versioned('productos');
call private.feed('productos');
create trigger remove_old_picture after update of imagen_url or delete on public.productos
  for each row execute function private.remove_old_picture('imagen_url', 'productos');

create table public.zonas_precio (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  descripcion text,
  recargo_pct numeric not null default 0,
  activa boolean not null default true
);
create index on public.zonas_precio (local_id, nombre);

alter table public.zonas_precio enable row level security;
grant select, insert, update, delete on public.zonas_precio to zantivo_account, zantivo_staff;
create policy "managers keep them" on public.zonas_precio to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));
