-- When the guests of a table are let go: whoever is sent away before the last course has paid for food that nobody brings.

/** The kitchen says on its displays how far it is: what it has not marked yet is still cooking. */
create function private.marks_dishes(restaurant uuid) returns boolean language sql stable set search_path = '' as $$
  select exists (select from public.comandas where local_id = restaurant and creado_el > now() - interval '6 hours'
    and tipo = 'Mesa' and estado <> 'cancelada' and listo_el is not null)
$$;

/** An hour after its guests have paid, or got their last course, nobody brings any more what was cooked for them. */
create function private.is_served_now(placed public.comandas) returns boolean language sql stable as $$
  select placed.pagado_el is null or greatest(placed.pagado_el, placed.ultimo_plato_el) > now() - interval '1 hour'
$$;

/**
 * Somebody still works on it, also when its money was given back. What is held, and a dessert to be chosen, waits for its guests
 * until others sit down there.
 */
create function private.is_still_served(placed public.comandas) returns boolean
  language plpgsql stable set search_path = '' as $$
begin
  return placed.por_servir and not placed.kds_archivada and (private.is_served_now(placed) or placed.en_espera
    and exists (select from public.mesas where id = placed.mesa_id and ultima_sesion_id = placed.sesion_id));
end $$;

/**
 * The dishes still to come to these guests, paid or not: [{"que", "comanda_id", "linea"}]. Held courses ("en_espera"), desserts
 * to be chosen ("postre"), what a guest has not sent yet ("sin_enviar"), what is cooking ("en_cocina") and what stands at the
 * pass ("en_pase"). Where nobody marks dishes, they count as served half an hour after the kitchen has got the last of them.
 */
create function private.still_to_come(of_guests uuid) returns jsonb
  language plpgsql stable set search_path = '' as $$
begin
  return (
    with ordered as (
      select o.id, o.creado_el, place, line,
        case when private.is_to_be_chosen(line) then 'postre' else coalesce(line ->> 'estado_item', 'en_cocina') end as what,
        greatest(o.creado_el, en_cocina_el, ultimo_plato_el, listo_el) > now() - interval '30 minutes' as is_new,
        private.is_served_now(o) as is_served_now
      from public.comandas o, jsonb_array_elements(items) with ordinality all_lines (line, place)
      where sesion_id = of_guests and private.is_still_served(o) and not private.is_cancelled(line) and not private.is_done(line)
        and private.is_dish(line)
    ), open as (
      select what, id, line, creado_el, place from ordered
      where case when what in ('en_espera', 'postre') then true when not is_served_now then false when is_new then true
        when what = 'en_cocina' then (select private.marks_dishes(local_id) from public.mesa_sesiones where id = of_guests) end
      union all
      select 'sin_enviar', null, jsonb_build_object('nombre', item_data -> 'nombre', 'cantidad', cantidad,
        'modificaciones', item_data -> 'modificaciones', 'nota', item_data -> 'nota', 'comensal_id', comensal_id,
        'comensal_nombre', item_data -> 'comensal_nombre'), created_at, 0
      from public.carrito_compartido where sesion_id = of_guests
    )
    select coalesce(jsonb_agg(jsonb_build_object('que', what, 'comanda_id', id, 'linea', line) order by creado_el, id, place), '[]')
    from open);
end $$;

/** An amount is taken off once, a percentage also of what comes later. */
create function private.end_discount(table_id uuid) returns void language sql set search_path = '' as $$
  update public.mesas set descuento_aplicado = false, valor_descuento_actual = null, tipo_descuento = null
  where id = table_id and valor_descuento_actual not like '%\%%'
$$;

/**
 * A payment leaves nothing to pay. Who charges for the restaurant lets the guests go. Those who have paid on their own phones
 * stay at the table while something is still to come to it.
 */
create function private.let_go(at_table public.mesas, payment public.pagos) returns void
  language plpgsql set search_path = '' as $$
begin
  if payment.metodo_pago <> 'Tarjeta (QR)' or private.still_to_come(at_table.sesion_actual_id) = '[]' then
    perform private.free_table(at_table.id);
    return;
  end if;
  update public.mesa_sesiones set pagada_el = now() where id = at_table.sesion_actual_id;
  update public.mesas set split_config = null where id = at_table.id;
  perform private.end_discount(at_table.id);
end $$;

/** Its guests have paid on their own phones, and have ordered nothing since. */
create function private.has_paid(at_table public.mesas) returns boolean language plpgsql stable set search_path = '' as $$
begin
  return exists (select from public.mesa_sesiones where id = at_table.sesion_actual_id and pagada_el is not null)
    and not exists (select from private.unpaid_orders where mesa_id = at_table.id and private.owed_of(items) <> '[]');
end $$;

/** Guests may go with all that was to come, or an hour after paying. */
create function private.may_go(at_table public.mesas) returns boolean language sql stable set search_path = '' as $$
  select private.has_paid(at_table) and (private.still_to_come(at_table.sesion_actual_id) = '[]'
    or exists (select from public.mesa_sesiones where id = at_table.sesion_actual_id and pagada_el < now() - interval '1 hour'))
$$;

create function private.restaurants_with_paid_tables() returns setof uuid language sql stable set search_path = '' as $$
  select distinct local_id from public.mesa_sesiones where estado in ('activa', 'pago_colectivo') and pagada_el is not null
$$;

/** Frees one table of guests who have paid and may go. Answers whether there was one. */
create function private.free_paid_table(restaurant uuid) returns boolean
  language plpgsql set search_path = '' as $$
declare
  paid uuid := (select m.id from public.mesa_sesiones s join public.mesas m on m.sesion_actual_id = s.id
    where s.local_id = restaurant and s.estado in ('activa', 'pago_colectivo') and s.pagada_el is not null and private.may_go(m)
    limit 1);
  at_table public.mesas;
begin
  select * into at_table from public.mesas where id = paid for no key update;
  perform from private.unpaid_orders where mesa_id = paid order by id for no key update;
  -- they may have ordered something while this waited
  if paid is not null and private.may_go(at_table) then
    perform private.free_table(paid);
  end if;
  return paid is not null;
end $$;
