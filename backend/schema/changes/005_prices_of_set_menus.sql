-- The dishes of a set menu say what the menu costs, and one of them carries it: when that one goes, another takes the
-- price over. So far nothing but the written prices told, all in the menu's first dish. Menus at a table may still
-- change; dishes sent course by course belonged to no menu of their own, and count as one.
with dishes as (
  select o.id, o.sesion_id, o.creado_el, place,
    coalesce(line ->> 'parent_menu_id', concat_ws('_', 'menu', line ->> 'menu_id', o.sesion_id)) as menu,
    coalesce(case jsonb_typeof(line -> 'precio_unitario') when 'number' then line -> 'precio_unitario' end, '0')::numeric as price
  from public.mesas m join public.comandas o on o.sesion_id = m.sesion_actual_id,
    jsonb_array_elements(o.items) with ordinality lines (line, place)
  where o.estado <> 'cancelada' and line ->> 'es_menu' = 'true' and line ? 'menu_pase_id'
    and line ->> 'estado_item' is distinct from 'cancelado'
), carriers as (
  select distinct on (sesion_id, menu) sesion_id, menu, id, place, price
  from dishes where price > 0 order by sesion_id, menu, creado_el, id, place
), told as (
  select d.id, jsonb_object_agg(d.place, jsonb_build_object('parent_menu_id', menu, 'precio_menu', coalesce(c.price, 0),
    'suplemento', case when carries then 0 else d.price end, '_menu_base_charged', carries)) as dishes
  from dishes d left join carriers c using (sesion_id, menu),
    lateral (select (d.id, d.place) is not distinct from (c.id, c.place) as carries) one
  group by d.id
)
update public.comandas o set version = version + 1, items = (
  select jsonb_agg(line || coalesce(told.dishes -> place::text, '{}') order by place)
  from jsonb_array_elements(items) with ordinality lines (line, place))
from told where told.id = o.id;
