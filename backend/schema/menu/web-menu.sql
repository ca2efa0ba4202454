-- The menu of the restaurant's web page. It sells single products at their one price, with the options that they have where
-- nobody chooses: nothing by weight, nothing that is only part of a set menu.

create function public.get_public_products(p_local_id uuid) returns table (
  id uuid, nombre text, descripcion text, precio_base numeric, categoria_id uuid, imagen_url text,
  activo boolean, es_premio boolean, puntos_coste integer, opciones text[])
  language sql stable security definer set search_path = '' as $$
  select p.id, p.nombre, p.descripcion, price, p.categoria_id, p.imagen_url,
    p.activo, p.es_premio, p.puntos_coste, names
  from public.productos p join public.locales l on l.id = p.local_id and l.eliminado_el is null, private.as_it_comes(p)
  where p.local_id = p_local_id and p.activo and not p.solo_menus and p.precio_tipo = 'fijo'
    -- the club's prizes need no price
    and (price > 0 or p.es_premio)
  order by p.orden nulls last, private.folded(p.nombre), p.id
$$;
comment on function public.get_public_products is
  'What is sold on the restaurant''s web page, and the prizes that the club''s members can have there.';
grant execute on function public.get_public_products to zantivo_anon, zantivo_account, zantivo_staff;

create function public.get_public_categories(p_local_id uuid) returns table (id uuid, nombre text)
  language sql stable security definer set search_path = '' as $$
  select c.id, c.nombre
  from public.categorias c left join public.categorias parent on parent.id = c.parent_id
  where c.id in (select p.categoria_id from public.get_public_products(p_local_id) p where p.precio_base > 0)
  -- each root is followed by its own
  order by coalesce(parent.orden, c.orden), coalesce(parent.nombre, c.nombre), coalesce(parent.id, c.id), parent.id nulls first, c.orden, c.nombre
$$;
comment on function public.get_public_categories is
  'The categories of the restaurant''s web page, without those that have nothing for sale there.';
grant execute on function public.get_public_categories to zantivo_anon, zantivo_account, zantivo_staff;
