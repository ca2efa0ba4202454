-- The set menus that diners put together, and the dessert that is left for later: its line waits among those of an order.

/** A set menu with its courses and dishes, as pages read it. */
create function private.whole_menu(menu uuid) returns jsonb
  language sql stable set search_path = '' as $$
  select to_jsonb(m) || jsonb_build_object('menu_pases', (
    select coalesce(jsonb_agg(to_jsonb(c) || jsonb_build_object('menu_items', (
        select coalesce(jsonb_agg(to_jsonb(i) order by i.posicion), '[]') from public.menu_items i where i.pase_id = c.id))
      order by c.orden), '[]')
    from public.menu_pases c where c.menu_id = m.id))
  from public.menus m where m.id = menu
$$;

/**
 * The set menu from which a dessert is to be chosen, also when it is not offered any more. `p_linea` is the id of the line
 * that waits. Null when none does.
 */
create function public.rpc_menu_del_postre(p_comanda_id uuid, p_linea text) returns jsonb
  language sql stable security definer set search_path = '' as $$
  select private.whole_menu(m.id)
  from public.mesas t
  join public.comandas o on o.sesion_id = t.sesion_actual_id
  cross join jsonb_array_elements(o.items) line
  join public.menus m on m.id::text = line ->> 'menu_id' and m.local_id = t.local_id
  where t.id = access.table_id() and o.id = p_comanda_id and line ->> 'id' = p_linea and line ->> 'nombre' = 'Para más tarde'
$$;

grant execute on function public.rpc_menu_del_postre to zantivo_anon;
