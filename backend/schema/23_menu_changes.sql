-- What changes in the menu bring with them, and changes that pages ask for by name.

-- ---------------------------------------------------------------- translations

/** A translation belongs to the text it was made from: a new text starts without any. */
create function private.drop_translations() returns trigger language plpgsql set search_path = '' as $$
begin
  new.traducciones := '{}';
  return new;
end $$;

create trigger drop_translations before update on public.productos for each row
  when ((old.nombre, old.descripcion) is distinct from (new.nombre, new.descripcion) and old.traducciones = new.traducciones)
  execute function private.drop_translations();
create trigger drop_translations before update on public.categorias for each row
  when (old.nombre <> new.nombre and old.traducciones = new.traducciones)
  execute function private.drop_translations();
create trigger drop_translations before update on public.menus for each row
  when ((old.nombre, old.descripcion) is distinct from (new.nombre, new.descripcion) and old.traducciones = new.traducciones)
  execute function private.drop_translations();
create trigger drop_translations before update on public.menu_pases for each row
  when (old.nombre <> new.nombre and old.traducciones = new.traducciones)
  execute function private.drop_translations();
create trigger drop_translations before update on public.menu_items for each row
  when (old.nombre_libre is distinct from new.nombre_libre and old.traducciones = new.traducciones)
  execute function private.drop_translations();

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
