-- Prices of the dishes of set menus. Every dish says what its whole menu costs (`precio_menu`) and its own surcharges:
-- `suplemento`, and `recargo` for a second dish of one course. Of each menu one dish carries the menu's price, in whichever order
-- of the seating it is; when that one is deleted or cancelled, the next takes the price over. Lines without `precio_menu` keep
-- the price that was written.

/** A dish whose price is worked out here. */
create function private.is_menu_dish(line jsonb) returns boolean language sql immutable as $$
  select private.as_number(line -> 'precio_menu') is not null and line ->> 'parent_menu_id' is not null
$$;

/** The menus whose price a dish of these lines carries. */
create function private.menus_charged_in(lines jsonb) returns setof text
  language sql immutable set search_path = '' as $$
  select line ->> 'parent_menu_id' from jsonb_array_elements(lines) line
  where private.is_menu_dish(line) and line -> '_menu_base_charged' = 'true' and not private.is_cancelled(line)
$$;

/** The facts on which the prices of the set menus among these lines depend. The kitchen's steps are no part of them. */
create function private.menu_facts(lines jsonb) returns jsonb
  language plpgsql immutable set search_path = '' as $$
begin
  return (
    select jsonb_agg(jsonb_build_array(line -> 'parent_menu_id', line -> 'menu_pase_id', line -> 'nombre',
      line -> 'precio_menu', line -> 'suplemento', line -> 'recargo', line -> 'precio_unitario',
      line -> '_menu_base_charged', line -> 'pagado_el', private.is_cancelled(line)))
    from jsonb_array_elements(lines) line where private.is_menu_dish(line));
end $$;

/** The lines with the prices of their menus' dishes. `elsewhere`: menus whose price is carried in another order. */
create function private.with_menu_prices(lines jsonb, elsewhere text[]) returns jsonb
  language plpgsql immutable set search_path = '' as $$
begin
  return (
    with dishes as (
      select place, line ->> 'parent_menu_id' as menu, line ->> 'menu_pase_id' as course,
        private.as_number(line -> 'precio_menu') as whole,
        coalesce(private.as_number(line -> 'suplemento'), 0) as own,
        coalesce(private.as_number(line -> 'recargo'), 0) as repeated,
        private.unit_price(line) as written,
        line ->> 'pagado_el' is not null as paid,
        line -> '_menu_base_charged' is not distinct from 'true' as carried
      from jsonb_array_elements(lines) with ordinality all_lines (line, place)
      -- a dessert still to be chosen is no dish yet
      where private.is_menu_dish(line) and not private.is_cancelled(line) and not private.is_to_be_chosen(line)
    ), placed as (
      select *,
        menu <> all (elsewhere) and not bool_or(paid and carried) over of_menu
          and place = min(place) filter (where not paid) over of_menu as carries,
        -- one dish of the course comes without the surcharge: the one that was paid without it, else the first
        row_number() over (partition by menu, course order by case when not paid then 1
          when written > own + case when carried then whole else 0 end then 2 else 0 end, place) > 1 as again
      from dishes window of_menu as (partition by menu)
    )
    select coalesce(jsonb_agg(line || case
        when not private.is_menu_dish(line) or private.is_cancelled(line) or line ->> 'pagado_el' is not null then '{}'
        else jsonb_build_object('_menu_base_charged', coalesce(carries, false), 'precio_unitario',
          coalesce(own + case when carries then whole else 0 end + case when again then repeated else 0 end, 0))
      end order by place), '[]')
    from jsonb_array_elements(lines) with ordinality all_lines (line, place) left join placed using (place));
end $$;
