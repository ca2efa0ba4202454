-- The kitchen's paper. Each dish keeps what it was told last (`papel`), and what differs from it is owed.

-- ---------------------------------------------------------------- its printers

/** Only a printer that speaks ePOS-Print gets tickets. The bar's stands in where the kitchen has none. */
create function private.general_printers(settings jsonb) returns integer language sql immutable as $$
  select count(*)::integer from (values ('kitchen'), ('bar')) place (name)
  where settings -> (name || '_epos') = 'true' and settings ->> name ~ '\S'
$$;

create function private.has_printer(station public.kds_stations) returns boolean language sql immutable as $$
  select coalesce(station.impresora_epos and station.impresora_ip ~ '\S', false)
$$;

/** `printsForKitchen` of the pages: in how many places tickets for the kitchen can come out. Some kitchens read their screens. */
create function private.kitchen_printers(restaurant uuid) returns integer
  language plpgsql stable set search_path = '' as $$
begin
  return (select private.general_printers(config_impresoras) from public.locales where id = restaurant)
    + (select count(*)::integer from public.kds_stations s where local_id = restaurant and private.has_printer(s));
end $$;

-- ---------------------------------------------------------------- what is owed

/**
 * How many dishes of an order stand otherwise than the kitchen's paper says: `owedOnPaper` of `domain/orders/paper.ts`. What is
 * taken along and planned for later waits for its hour, and what was left over at the last closing is nobody's work any more.
 */
create function private.owed_on_paper(placed public.comandas) returns integer
  language plpgsql immutable set search_path = '' as $$
begin
  return case when placed.kds_archivada or placed.tipo <> 'Mesa' and placed.estado in ('abierta', 'pendiente_pago') then 0 else
    jsonb_array_length(jsonb_path_query_array(placed.items, '$[*] ? (
      !(@.es_descuento == true || @.es_club_discount == true || @.nombre == "Para más tarde")
      && (@.estado_item == "cancelado" && (@.papel.dice != "cancelado" || exists(@.papel.solo_en)
          || !exists(@.papel) && @.en_impresora.dice != "cancelado")
        || (!exists(@.estado_item) || @.estado_item == "en_cocina" || @.estado_item == "en_espera")
          && (!exists(@.papel) || @.papel.dice == "cancelado" || $mesa != null && !(@.papel.mesa == $mesa)
            || @.papel.dice == "en_espera" && !(@.estado_item == "en_espera")
            || @.papel.otras_notas == true || exists(@.papel.solo_en))))',
      jsonb_build_object('mesa', placed.mesa_id))) end;
end $$;

/** Its lines for a kitchen that knows of all of them. */
create function private.told_to_kitchen(placed public.comandas) returns jsonb
  language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(case
      when not private.is_dish(line) or private.is_to_be_chosen(line)
        or line ->> 'estado_item' not in ('en_espera', 'en_cocina', 'cancelado') then line
      else line - 'en_impresora' || jsonb_build_object('papel', jsonb_strip_nulls(jsonb_build_object(
        'dice', coalesce(line ->> 'estado_item', 'en_cocina'), 'mesa', placed.mesa_id))) end order by place), '[]')
  from jsonb_array_elements(placed.items) with ordinality all_lines (line, place)
$$;

/** What kitchen tickets say of a whole order: `notesOfOrder`. */
create function private.notes_of_order(placed public.comandas) returns text
  language sql immutable set search_path = '' as $$
  select concat_ws(' · ',
    nullif(trim(E' \n\r\t' from coalesce(nullif(placed.notas_pedido, ''), placed.datos_cliente ->> 'notas_pedido')), ''),
    nullif(trim(E' \n\r\t' from placed.datos_cliente ->> 'notas_reparto'), ''))
$$;

/** The notes of these dishes or of their order have changed: the paper of each lacks them, also that of a ticket on its way. */
create function private.with_other_notes(lines jsonb) returns jsonb
  language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(line || coalesce((select jsonb_object_agg(key, value || '{"otras_notas": true}')
    from jsonb_each(line) where key in ('papel', 'en_impresora')), '{}') order by place), '[]')
  from jsonb_array_elements(lines) with ordinality all_lines (line, place)
$$;

create function private.count_owed_paper() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare owed integer := private.owed_on_paper(new);
begin
  if owed > 0 and new.impresa and (tg_op = 'INSERT' or not old.impresa) then
    -- somebody has seen to it that the kitchen knows
    new.items := private.told_to_kitchen(new);
    owed := 0;
  elsif owed > 0 and private.kitchen_printers(new.local_id) = 0 then
    owed := 0;
  end if;
  new.impresa := owed = 0;
  if new.impresa then
    new.sin_papel_desde := null;
  elsif tg_op = 'INSERT' or old.impresa or owed > private.owed_on_paper(old) then
    new.sin_papel_desde := now();
  end if;
  if tg_op = 'UPDATE' and owed > 0 and new.device_imprimiendo is null
      and jsonb_path_query_array(new.items, '$[*].estado_item') <> jsonb_path_query_array(old.items, '$[*].estado_item') then
    -- one printer may have no paper, and the others have something new to say
    new.intentos_impresion := 0;
    new.lock_expires_at := now();
  end if;
  return new;
end $$;
-- by their name after all that changes its dishes
create trigger paper_owed before insert or update on public.comandas
  for each row execute function private.count_owed_paper();

-- ---------------------------------------------------------------- the first printer

/**
 * A kitchen without printers gets its first one. It has long heard otherwise of what was ordered before; the latest orders come
 * out, as they do for a till that was away.
 */
create function private.begin_printing(restaurant uuid) returns void language sql set search_path = '' as $$
  update public.comandas o
  set items = case when greatest(creado_el, en_cocina_el) < now() - interval '30 minutes' then private.told_to_kitchen(o) else items end
  where local_id = restaurant and por_servir and not kds_archivada
$$;

create function private.general_printer_set_up() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare added integer := private.general_printers(new.config_impresoras) - private.general_printers(old.config_impresoras);
begin
  if added > 0 and private.kitchen_printers(new.id) = added then
    perform private.begin_printing(new.id);
  end if;
  return null;
end $$;
create trigger general_printer_set_up after update of config_impresoras on public.locales
  for each row execute function private.general_printer_set_up();

create function private.station_printer_set_up() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if private.has_printer(new) and not private.has_printer(old) and private.kitchen_printers(new.local_id) = 1 then
    perform private.begin_printing(new.local_id);
  end if;
  return null;
end $$;
create trigger station_printer_set_up after insert or update on public.kds_stations
  for each row execute function private.station_printer_set_up();
