-- Recipes and food cost of the dishes: ingredients, the lines of each dish, what is made in advance, and the recipe book.

create table public.ingredientes (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  categoria text,
  -- Price and unit have two names each: the kitchen writes the first ones, who purchases the others.
  coste_unidad numeric not null default 0 check (coste_unidad >= 0),
  precio_referencia numeric not null default 0,
  unidad_medida text,
  unidad_compra text,
  -- in recipes of the book it is measured by this one, of which so many are in one that is bought
  unidad_receta text,
  factor_conversion numeric not null default 1 check (factor_conversion > 0),
  -- lost when it is cleaned and cut
  merma_pct numeric,
  -- what the documents of suppliers call it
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

alter table public.ingredientes enable row level security;
grant select, insert, update, delete on public.ingredientes to zantivo_account, zantivo_staff;
create policy "the kitchen keeps them" on public.ingredientes to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cocina')));

/** Whichever page writes a price or a unit, the other ones read the same. */
create function private.one_price() returns trigger language plpgsql set search_path = '' as $$
declare is_new constant boolean := tg_op = 'INSERT';
begin
  new.coste_unidad := coalesce(new.coste_unidad, 0);
  new.precio_referencia := coalesce(new.precio_referencia, 0);
  if (case when is_new then new.coste_unidad <> 0 else new.coste_unidad <> old.coste_unidad end) then
    new.precio_referencia := new.coste_unidad;
  else
    new.coste_unidad := new.precio_referencia;
  end if;
  if (case when is_new then new.unidad_medida is not null else new.unidad_medida is distinct from old.unidad_medida end) then
    new.unidad_compra := new.unidad_medida;
  else
    new.unidad_medida := new.unidad_compra;
  end if;
  if is_new and new.unidad_receta is null then
    select u.measure, u.factor into new.unidad_receta, new.factor_conversion
    from (values ('kgs?|kilos?|kilogramos?', 'g', 1000), ('l|lts?|litros?', 'ml', 1000), ('g|gr|gramos?', 'g', 1), ('ml', 'ml', 1))
      u (spelled, measure, factor)
    where lower(trim(new.unidad_compra)) ~ format('^(%s)\.?$', spelled);
    new.unidad_receta := coalesce(new.unidad_receta, 'Ud');
    new.factor_conversion := coalesce(new.factor_conversion, 1);
  end if;
  return new;
end $$;
create trigger one_price before insert or update on public.ingredientes
  for each row execute function private.one_price();

-- ---------------------------------------------------------------- made in advance

create table public.recetas_componente (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null,
  categoria text,
  -- of one batch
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
comment on table public.recetas_componente is 'Sauces, stocks and doughs that are made in advance and used in dishes.';
create index on public.recetas_componente (local_id, nombre);

alter table public.recetas_componente enable row level security;
grant select, insert, delete on public.recetas_componente to zantivo_account, zantivo_staff;
create policy "the kitchen keeps them" on public.recetas_componente to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cocina')));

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
comment on table public.recetas is 'The recipe book of who purchases. Its recipes are no dishes of the menu.';
create index on public.recetas (local_id, nombre);

alter table public.recetas enable row level security;
grant select, delete on public.recetas to zantivo_account, zantivo_staff;
create policy "the kitchen keeps them" on public.recetas to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cocina')));

create table public.receta_ingredientes (
  id uuid primary key default gen_random_uuid(),
  -- its recipe's, filled in when it is stored
  local_id uuid not null references public.locales on delete cascade,
  -- something made in advance, or a recipe of the book
  receta_id uuid not null,
  ingrediente_id uuid not null,
  -- in the ingredient's own unit for what is made in advance, in its `unidad_receta` for the book
  cantidad_necesaria numeric check (cantidad_necesaria > 0),
  cantidad_receta numeric check (cantidad_receta >= 0),
  check ((cantidad_necesaria is null) <> (cantidad_receta is null)),
  foreign key (ingrediente_id, local_id) references public.ingredientes (id, local_id)
);
create index on public.receta_ingredientes (local_id);
create index on public.receta_ingredientes (receta_id);
create index on public.receta_ingredientes (ingrediente_id);

alter table public.receta_ingredientes enable row level security;
grant select, delete, insert (id, receta_id, ingrediente_id, cantidad_necesaria), update (cantidad_necesaria)
  on public.receta_ingredientes to zantivo_account, zantivo_staff;
create policy "the kitchen keeps them" on public.receta_ingredientes to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cocina')));

create function private.place_recipe_line() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  select r.local_id into new.local_id from (
    select local_id from public.recetas_componente where id = new.receta_id
    union all select local_id from public.recetas where id = new.receta_id) r
  -- pages make the ids: what another restaurant calls alike is not meant
  order by r.local_id is not distinct from (select local_id from public.ingredientes where id = new.ingrediente_id) desc limit 1;
  if new.local_id is null then
    raise 'Esta receta ya no existe.';
  end if;
  return new;
end $$;
create trigger place_recipe_line before insert or update of receta_id on public.receta_ingredientes
  for each row execute function private.place_recipe_line();

create function private.remove_recipe_lines() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  delete from public.receta_ingredientes where receta_id = old.id and local_id = old.local_id;
  return null;
end $$;
create trigger remove_recipe_lines after delete on public.recetas_componente
  for each row execute function private.remove_recipe_lines();
create trigger remove_recipe_lines after delete on public.recetas
  for each row execute function private.remove_recipe_lines();

/** The cost of a quantity of an ingredient, with what is lost of it. `domain/costing.ts` reckons alike. */
create function private.cost_of(used public.ingredientes, quantity numeric) returns numeric
  language sql immutable set search_path = '' as $$
  select used.coste_unidad * coalesce(quantity, 0) / (1 - least(99, greatest(0, coalesce(used.merma_pct, 0))) / 100)
$$;

/**
 * The dishes with a sauce cost what the sauce cost when it was stored last: its total is reckoned then, and whenever its lines
 * change.
 */
create function private.count_component() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  new.updated_at := now();
  new.coste_total_calculado := (
    select coalesce(sum(private.cost_of(i, l.cantidad_necesaria)), 0)
    from public.receta_ingredientes l join public.ingredientes i on i.id = l.ingrediente_id
    where l.receta_id = new.id and l.local_id = new.local_id);
  return new;
end $$;
create trigger count_component before update on public.recetas_componente
  for each row execute function private.count_component();

create function private.change_component() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare line constant public.receta_ingredientes := coalesce(new, old);
begin
  update public.recetas_componente set updated_at = now() where id = line.receta_id and local_id = line.local_id;
  return null;
end $$;
create trigger change_component after insert or update or delete on public.receta_ingredientes
  for each row execute function private.change_component();

-- ---------------------------------------------------------------- dishes

create table public.escandallos (
  id uuid primary key default gen_random_uuid(),
  -- its dish's, filled in when it is stored
  local_id uuid not null references public.locales on delete cascade,
  producto_id uuid not null,
  ingrediente_id uuid,
  receta_id uuid,
  -- in the unit of the ingredient, or of what a batch yields; for all servings of the dish's recipe
  cantidad_necesaria numeric not null check (cantidad_necesaria > 0),
  check ((ingrediente_id is null) <> (receta_id is null)),
  foreign key (producto_id, local_id) references public.productos (id, local_id) on delete cascade,
  foreign key (ingrediente_id, local_id) references public.ingredientes (id, local_id),
  foreign key (receta_id, local_id) references public.recetas_componente (id, local_id)
);
comment on table public.escandallos is 'Of what a dish is made, line by line.';
create index on public.escandallos (local_id);
create index on public.escandallos (producto_id);
create index on public.escandallos (ingrediente_id);
create index on public.escandallos (receta_id);

alter table public.escandallos enable row level security;
grant select, delete, insert (id, producto_id, ingrediente_id, receta_id, cantidad_necesaria)
  on public.escandallos to zantivo_account, zantivo_staff;
create policy "the kitchen keeps them" on public.escandallos to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cocina')));

create function private.place_dish_line() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  new.local_id := (select local_id from public.productos where id = new.producto_id);
  if new.local_id is null then
    raise 'Este plato ya no existe.';
  end if;
  return new;
end $$;
create trigger place_dish_line before insert on public.escandallos
  for each row execute function private.place_dish_line();

create policy "the kitchen reads it" on public.productos_catalogo for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cocina')));

-- ---------------------------------------------------------------- what the pages call

/**
 * Optimistic locking of a card for several people. `written` are the columns that somebody has changed, `seen` what stood in them
 * before: newer words of a colleague, which that person has not read, stay.
 */
create function private.must_be_as_seen(stored jsonb, seen jsonb, written jsonb) returns void
  language plpgsql immutable set search_path = '' as $$
begin
  if exists (
    select from jsonb_each(seen) one,
      -- a field that is empty may be stored in three ways
      coalesce(nullif(nullif(stored -> key, '""'), '0'), 'null') now
    where now <> all (array[value, coalesce(written -> key, 'null')])
  ) then
    raise 'Alguien ha escrito en la receta mientras tanto.' using detail = 'changed_meanwhile';
  end if;
end $$;

/**
 * Writes on a dish's recipe card: the other columns stay as colleagues have left them. The menu is for managers to change; this
 * much of it is the kitchen's.
 */
create function public.rpc_guardar_ficha_receta(p_producto_id uuid, p_ficha jsonb, p_vista jsonb default '{}') returns void
  language plpgsql security definer set search_path = '' as $$
declare card public.productos;
begin
  perform access.must_work_for((select local_id from public.productos where id = p_producto_id), 'Cocina');
  select * into card from public.productos where id = p_producto_id for no key update;
  card.receta_raciones := greatest(1, coalesce(card.receta_raciones, 1));
  perform private.must_be_as_seen(to_jsonb(card), p_vista, p_ficha);
  card := jsonb_populate_record(card, p_ficha);
  update public.productos set receta_raciones = greatest(1, coalesce(card.receta_raciones, 1)),
    receta_tiempo_prep = nullif(card.receta_tiempo_prep, 0), receta_pasos = nullif(card.receta_pasos, ''),
    receta_notas = nullif(card.receta_notas, '')
  where id = p_producto_id;
end $$;

/** The same for what is made in advance. Its cost is reckoned again, also when nothing else is new. */
create function public.rpc_guardar_componente(p_receta_id uuid, p_ficha jsonb, p_vista jsonb default '{}') returns void
  language plpgsql security definer set search_path = '' as $$
declare card public.recetas_componente;
begin
  perform access.must_work_for((select local_id from public.recetas_componente where id = p_receta_id), 'Cocina');
  select * into card from public.recetas_componente where id = p_receta_id for no key update;
  perform private.must_be_as_seen(to_jsonb(card), p_vista, p_ficha);
  card := jsonb_populate_record(card, p_ficha);
  update public.recetas_componente set nombre = coalesce(nullif(trim(card.nombre), ''), 'Sin nombre'), categoria = card.categoria,
    rendimiento_cantidad = nullif(card.rendimiento_cantidad, 0), rendimiento_unidad = card.rendimiento_unidad,
    tiempo_prep_min = nullif(card.tiempo_prep_min, 0), pasos = card.pasos, notas = card.notas
  where id = p_receta_id;
end $$;

/**
 * Sets the price that was suggested for a dish. `p_visto` is the one that the person saw: one that a manager has set since
 * stays.
 */
create function public.rpc_aplicar_precio_sugerido(p_producto_id uuid, p_precio numeric, p_visto numeric) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for((select local_id from public.productos where id = p_producto_id), 'Cocina');
  perform private.must_be_payable(p_precio);
  update public.productos p set precio_base = (select private.money(l, p_precio) from public.locales l where id = p.local_id)
  where id = p_producto_id and precio_base = coalesce(p_visto, 0);
  if not found then
    raise 'El precio del plato ha cambiado mientras tanto. Míralo otra vez.' using detail = 'changed_meanwhile';
  end if;
end $$;

/**
 * Makes a dish's recipe one for other servings: all quantities and the servings, or nothing. Idempotent by `p_desde`, the
 * servings that the person saw.
 */
create function public.rpc_escalar_receta(p_producto_id uuid, p_desde integer, p_hasta integer) returns void
  language plpgsql security definer set search_path = '' as $$
declare dish public.productos;
begin
  perform access.must_work_for((select local_id from public.productos where id = p_producto_id), 'Cocina');
  select * into dish from public.productos where id = p_producto_id for no key update;
  if greatest(1, coalesce(dish.receta_raciones, 1)) <> p_desde then
    raise 'La receta ya es para % raciones. Mírala otra vez.', dish.receta_raciones using detail = 'changed_meanwhile';
  elsif (p_hasta between 1 and 10000) is not true then
    raise 'Número inválido';
  end if;
  update public.escandallos set cantidad_necesaria = greatest(0.0001, round(cantidad_necesaria * p_hasta / p_desde, 4))
  where producto_id = dish.id;
  update public.productos set receta_raciones = p_hasta where id = dish.id;
end $$;

/**
 * Stores a recipe of the book with its lines, or nothing of it: `p_receta` has its columns, `p_lineas`
 * [{"ingrediente_id", "cantidad_receta"}]. Idempotent by its `id`, which the page makes: it stays as it was sent last.
 */
create function public.rpc_guardar_receta(p_receta jsonb, p_lineas jsonb) returns uuid
  language plpgsql security definer set search_path = '' as $$
declare recipe public.recetas := jsonb_populate_record(null::public.recetas, p_receta);
begin
  perform access.must_work_for(recipe.local_id, 'Cocina');
  if jsonb_array_length(p_lineas) > 300 then
    raise 'Son demasiados ingredientes para una receta.';
  end if;
  insert into public.recetas (id, local_id, nombre, categoria, raciones_receta, dificultad, tiempo_prep, pasos, imagen_url)
  values (recipe.id, recipe.local_id, recipe.nombre, recipe.categoria, greatest(1, coalesce(recipe.raciones_receta, 1)),
    recipe.dificultad, recipe.tiempo_prep, recipe.pasos, recipe.imagen_url)
  on conflict (id) do update set nombre = excluded.nombre, categoria = excluded.categoria,
    raciones_receta = excluded.raciones_receta, dificultad = excluded.dificultad, tiempo_prep = excluded.tiempo_prep,
    pasos = excluded.pasos, imagen_url = excluded.imagen_url
  where recetas.local_id = excluded.local_id;
  if not found then
    raise 'Esta receta es de otro restaurante.';
  end if;
  delete from public.receta_ingredientes where receta_id = recipe.id and local_id = recipe.local_id;
  insert into public.receta_ingredientes (receta_id, ingrediente_id, cantidad_receta)
  select recipe.id, line.ingrediente_id, greatest(0, coalesce(line.cantidad_receta, 0))
  from jsonb_to_recordset(p_lineas) line (ingrediente_id uuid, cantidad_receta numeric);
  return recipe.id;
end $$;

grant execute on function public.rpc_guardar_ficha_receta, public.rpc_guardar_componente, public.rpc_aplicar_precio_sugerido,
  public.rpc_escalar_receta, public.rpc_guardar_receta to zantivo_account, zantivo_staff;
