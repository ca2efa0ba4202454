-- The menu: categories, products with their options, and price zones; and what changes of them bring with them.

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
  -- where nobody chooses, each group adds an option to each dish that is ordered
  modificadores_ids uuid[] not null default '{}' check (cardinality(modificadores_ids) <= 100),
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

-- ---------------------------------------------------------------- categories

/** Categories have two levels. The lock makes two moves at once look at each other's outcome. */
create function private.two_levels() returns trigger language plpgsql set search_path = '' as $$
declare root public.categorias;
begin
  select * into root from public.categorias where id = new.parent_id and local_id = new.local_id for share;
  if root is null then
    raise foreign_key_violation using message = 'Esa categoría ya no existe.';
  end if;
  if root.parent_id is not null or root.id = new.id then
    raise check_violation using message = format('"%s" ya es una subcategoría y no puede tener otras dentro.', root.nombre);
  end if;
  if exists (select from public.categorias where parent_id = new.id) then
    raise check_violation using message = format('"%s" tiene subcategorías y no puede estar dentro de otra.', new.nombre);
  end if;
  return new;
end $$;
create trigger two_levels before insert or update of parent_id on public.categorias for each row
  when (new.parent_id is not null) execute function private.two_levels();

/** The dishes of a category that goes are still cooked where it was: without a category and a station of their own
    they would reach no kitchen, not even those that are on the stove. */
create function private.keep_stations() returns trigger language plpgsql set search_path = '' as $$
declare
  stations uuid[] := array(
    select id from public.kds_stations
    where local_id = old.local_id and old.id = any (categorias_asignadas) order by orden, nombre);
begin
  if stations <> '{}' then
    update public.productos set estacion_id = stations[1], estaciones_ids = stations
    where categoria_id = old.id and estacion_id is null and estaciones_ids = '{}';
  end if;
  return old;
end $$;
create trigger keep_stations before delete on public.categorias for each row
  execute function private.keep_stations();

/** A new sub-category is cooked where its root is, until the office says otherwise. */
create function private.cook_with_root() returns trigger language plpgsql set search_path = '' as $$
begin
  update public.kds_stations set categorias_asignadas = categorias_asignadas || new.id
  where local_id = new.local_id and new.parent_id = any (categorias_asignadas);
  return null;
end $$;
create trigger cook_with_root after insert on public.categorias for each row
  when (new.parent_id is not null) execute function private.cook_with_root();

-- ---------------------------------------------------------------- options

/**
 * The groups of options that a product has, in its own order. A deleted group is still named there. This and the next one have no
 * `set`, so that a whole menu asks for them in one plan.
 */
create function private.options_of(product public.productos) returns setof public.modificadores
  language sql stable as $$
  select m.* from public.modificadores m
  where m.local_id = product.local_id and m.id = any (product.modificadores_ids)
  order by array_position(product.modificadores_ids, m.id)
$$;

/**
 * A product where nobody chooses its options: its price, and those that it has, as order lines keep them. `firstOptions` and
 * `priceWith` say the same.
 */
create function private.as_it_comes(product public.productos) returns table (price numeric, options jsonb, names text[])
  language sql stable as $$
  select product.precio_base + coalesce(sum(surcharge), 0),
    coalesce(jsonb_agg(jsonb_build_object('grupo', id, 'nombre', name, 'precio', surcharge) order by place), '[]'),
    coalesce(array_agg(name order by place), '{}')
  from private.options_of(product), lateral (select array_position(product.modificadores_ids, id), opciones -> 0 ->> 'nombre',
    coalesce(private.number_in(opciones -> 0, 'precio'), 0)) first_one (place, name, surcharge)
  where tipo = 'radio' and opciones <> '[]'
$$;

-- ---------------------------------------------------------------- changes by name

/** Stores the order in which categories, products or menus were dragged, all of it or nothing. */
create function public.guardar_orden(p_tabla text, p_ids uuid[]) returns void
  language plpgsql set search_path = '' as $$
declare changed integer;
begin
  if p_tabla not in ('categorias', 'productos', 'menus') then
    raise invalid_parameter_value using message = format('"%s" no tiene orden.', p_tabla);
  end if;
  -- categories count from 1, the others from 0
  execute format('update public.%I t set orden = place - $2
      from unnest($1) with ordinality dragged (id, place) where t.id = dragged.id', p_tabla)
    using p_ids, case p_tabla when 'categorias' then 0 else 1 end;
  get diagnostics changed = row_count;
  if changed = 0 then
    raise insufficient_privilege using message = 'No puedes cambiar la carta de este restaurante.';
  end if;
end $$;

/** New categories come after the others, in the order in which they are made. */
create function private.follow_others() returns trigger language plpgsql set search_path = '' as $$
begin
  new.orden := greatest(new.orden, (select max(orden) + 1 from public.categorias where local_id = new.local_id));
  return new;
end $$;
create trigger follow_others before insert on public.categorias for each row when (new.orden = 99)
  execute function private.follow_others();

/** Marks or unmarks one allergen of a product; the others stay as other people set them. */
create function public.set_producto_alergeno(p_id uuid, p_alergeno text, p_value boolean) returns text[]
  language plpgsql set search_path = '' as $$
declare stored text[];
begin
  update public.productos
  set alergenos = array_remove(alergenos, p_alergeno) || case when p_value then array[p_alergeno] else '{}' end
  where id = p_id returning alergenos into stored;
  if not found then
    raise insufficient_privilege using message = 'No puedes cambiar este producto.';
  end if;
  return stored;
end $$;

/** Whether a product is offered only inside set menus. */
create function public.set_producto_solo_menus(p_id uuid, p_value boolean) returns void
  language plpgsql set search_path = '' as $$
begin
  update public.productos set solo_menus = p_value where id = p_id;
  if not found then
    raise insufficient_privilege using message = 'No puedes cambiar este producto.';
  end if;
end $$;

grant execute on function public.guardar_orden, public.set_producto_alergeno, public.set_producto_solo_menus
  to zantivo_account, zantivo_staff;
