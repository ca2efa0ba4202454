-- Changes of an order that is picked up or delivered, and what becomes of its dishes. A page says what the customer wants by now:
-- what the kitchen has of it goes on as it stands, what is new is cooked, and what is gone stays as cancelled, so that everybody
-- hears of it.

/**
 * The customer's wish in a line, whatever the kitchen has done about it. In a set menu the menu's price counts: its dishes pass
 * it on to each other.
 */
create function private.as_ordered(line jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_array(line -> 'nombre',
    case when private.is_menu_dish(line)
      then jsonb_build_array(line -> 'parent_menu_id', line -> 'precio_menu', line -> 'suplemento')
      else to_jsonb(private.unit_price(line)) end,
    trim(E' \n\r\t' from coalesce(nullif(line ->> 'notas', ''), line ->> 'nota', '')))
$$;

create function private.units_of(line jsonb) returns numeric language sql immutable as $$
  select coalesce(private.as_number(line -> 'cantidad'), 1)
$$;

/** `up_to` counts the units of one dish as far as this line, those with which the kitchen is furthest first. */
create function private.ordered_in(lines jsonb) returns table (place bigint, line jsonb, ordered jsonb, up_to numeric)
  language sql immutable set search_path = '' as $$
  select place, line, ordered, sum(private.units_of(line)) over (partition by ordered
    order by private.is_done(line) desc, line ->> 'estado_item' is not distinct from 'en_pase' desc, place)
  from jsonb_array_elements(lines) with ordinality all_lines (line, place),
    lateral (select private.as_ordered(line)) said (ordered)
  where not private.is_cancelled(line)
$$;

/** The units that these lines have beyond the others. */
create function private.beyond(lines jsonb, others jsonb) returns table (place bigint, line jsonb, units numeric)
  language sql immutable set search_path = '' as $$
  select place, line, least(private.units_of(line), up_to - coalesce(there, 0))
  from private.ordered_in(lines)
    left join (select ordered, max(up_to) as there from private.ordered_in(others) group by 1) same using (ordered)
  where up_to > coalesce(there, 0)
$$;

/** Whether the customer gets something else by now. */
create function private.are_other_lines(lines jsonb, earlier jsonb) returns boolean
  language sql immutable set search_path = '' as $$
  select exists (select from private.beyond(lines, earlier)) or exists (select from private.beyond(earlier, lines))
$$;

/** The new dishes. What kitchen, printers and tills note on a line is no page's to say. */
create function private.added_lines(wanted jsonb, earlier jsonb) returns jsonb
  language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(line - '{papel,en_impresora,antes_de_listo,anadido,club_meta,canje,pagado_el}'::text[]
    || jsonb_build_object('cantidad', units, 'estado_item', 'en_cocina')
    || case earlier when '[]' then '{}' else jsonb_build_object('anadido', private.last_added(earlier) + 1) end
    order by place), '[]')
  from private.beyond(wanted, earlier)
$$;

/** The dishes there were, with those cancelled that nobody wants any more. What stays keeps its place. */
create function private.without_unwanted(earlier jsonb, wanted jsonb) returns jsonb
  language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(part order by is_behind, place), '[]')
  from jsonb_array_elements(earlier) with ordinality all_lines (line, place)
    left join (select place, units as gone from private.beyond(earlier, wanted)) unwanted using (place),
    lateral (
      select false as is_behind, case when gone is null then line
        else line || jsonb_build_object('cantidad', private.units_of(line) - gone) end as part
      where gone is null or gone < private.units_of(line)
      union all
      select gone < private.units_of(line), private.cancelled(line) || jsonb_build_object('cantidad', gone) where gone > 0) parts
$$;

/**
 * The units that these lines have beyond the others, told by all but their notes: they are the ones after `before`, up to `up_to`, of
 * that dish.
 */
create function private.beyond_but_for_notes(lines jsonb, others jsonb, only_open boolean)
  returns table (place bigint, line jsonb, dish jsonb, before numeric, up_to numeric)
  language sql immutable set search_path = '' as $$
  select place, line, dish, sum(units) over same - units, sum(units) over same
  from private.beyond(lines, others), lateral (select private.as_ordered(line) - 2) said (dish)
  where not only_open or coalesce(line ->> 'estado_item', 'en_cocina') in ('en_espera', 'en_cocina')
  window same as (partition by dish order by place)
$$;

/**
 * Dishes that are only wanted otherwise, as when somebody tells of an allergy late: nobody has to throw them away. What the kitchen
 * has finished it makes anew.
 */
create function private.with_new_wishes(earlier jsonb, wanted jsonb) returns jsonb
  language plpgsql immutable set search_path = '' as $$
declare
  wishes constant text[] := '{notas,nota,opciones,modifiers,modificaciones,_modifiers_flat}';
  lines jsonb := earlier;
  change record;
  line jsonb;
  dish jsonb;
begin
  for change in
    select now.place::integer - 1 as place, asked.line as asked,
      least(now.up_to, asked.up_to) - greatest(now.before, asked.before) as units
    from private.beyond_but_for_notes(earlier, wanted, true) now
      join private.beyond_but_for_notes(wanted, earlier, false) asked using (dish)
    where now.before < asked.up_to and asked.before < now.up_to
    order by now.place, asked.place
  loop
    line := lines -> change.place;
    dish := private.with_other_notes(jsonb_build_array(line - wishes || private.only_keys(change.asked, variadic wishes)
      || jsonb_build_object('cantidad', change.units))) -> 0;
    lines := case when change.units = private.units_of(line) then jsonb_set(lines, array[change.place::text], dish)
      else jsonb_set(lines, array[change.place::text, 'cantidad'], to_jsonb(private.units_of(line) - change.units)) || dish end;
  end loop;
  return lines;
end $$;

/** Dishes that were ready before more was ordered are done: no step brings them back to the kitchen. */
create function private.done_for_good(lines jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(case when private.is_done(line) and not private.is_cancelled(line)
    then line - 'antes_de_listo' || '{"estado_item": "entregado"}' else line end order by place), '[]')
  from jsonb_array_elements(lines) with ordinality all_lines (line, place)
$$;

create function private.lines_as_wanted(wanted jsonb, stored public.comandas) returns jsonb
  language plpgsql immutable set search_path = '' as $$
declare
  earlier constant jsonb := private.with_new_wishes(coalesce(stored.items, '[]'), wanted);
  added constant jsonb := private.added_lines(wanted, earlier);
  kept constant jsonb := private.without_unwanted(earlier, wanted);
begin
  return case when added <> '[]' and stored.estado in ('listo', 'en_reparto', 'entregado')
    then private.done_for_good(kept) else kept end || added;
end $$;
