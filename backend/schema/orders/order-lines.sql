-- The lines of an order (`comandas.items`): what they may hold and what they cost.

/** A number out of a settings object, or null when it holds none. */
create function private.number_in(settings jsonb, key text) returns numeric
  language sql immutable as $$
  select jsonb_path_query_first(settings -> key, '$.double()', silent => true)::numeric
$$;

/** The decimals of a restaurant's currency, out of its `config_fiscal`. None has more than four. */
create function private.decimals(settings jsonb) returns integer
  language sql immutable as $$
  select greatest(0, least(4, coalesce(private.number_in(settings, 'moneda_decimales'), 2)))::integer
$$;

/** The sign that follows amounts. */
create function private.currency_symbol(settings jsonb) returns text language sql immutable as $$
  select coalesce(nullif(settings ->> 'moneda_simbolo', ''), '€')
$$;

/** The code of the restaurant's country, by which `domain/countries.ts` knows what is usual there. */
create function private.country_of(settings jsonb) returns text language sql immutable as $$
  select coalesce(nullif(settings ->> 'pais', ''), 'ES')
$$;

/** Whether tickets go by the rules of the Spanish tax agency. */
create function private.is_in_spain(settings jsonb) returns boolean language sql immutable as $$
  select private.country_of(settings) in ('ES', 'IC')
$$;

/** The name of a taxpayer's number there; outside of Spain a word that all of them know. */
create function private.tax_id_name(settings jsonb) returns text language sql immutable as $$
  select case when private.is_in_spain(settings) then 'NIF' else 'número fiscal' end
$$;

create function private.tax_name(settings jsonb) returns text language sql immutable as $$
  select coalesce(nullif(settings ->> 'impuesto_nombre', ''), 'IVA')
$$;

/** An amount rounded to the decimals of the restaurant's currency. */
create function private.money(restaurant public.locales, amount numeric) returns numeric
  language sql immutable as $$
  select round(amount, private.decimals(restaurant.config_fiscal))
$$;

-- The rules for one line are asked for every line of every order. Each is a single expression without settings of its
-- own: so it becomes part of the query that asks.

create function private.as_number(value jsonb) returns numeric language sql immutable as $$
  select case when jsonb_typeof(value) = 'number' then value::numeric end
$$;

create function private.is_cancelled(line jsonb) returns boolean language sql immutable as $$
  select line ->> 'estado_item' is not distinct from 'cancelado' or line -> '_cancelled' is not distinct from 'true'
$$;

/** Still to be paid: neither cancelled nor paid on its own. */
create function private.is_owed(line jsonb) returns boolean language sql immutable as $$
  select line ->> 'pagado_el' is null and not private.is_cancelled(line)
$$;

/** The price of one unit, under whichever name the line has it. */
create function private.unit_price(line jsonb) returns numeric language sql immutable as $$
  select coalesce(private.as_number(line -> 'precio_unitario'), private.as_number(line -> 'precio'),
    private.as_number(line -> 'precio_base'), 0)
$$;

create function private.amount(line jsonb, decimals integer) returns numeric language sql immutable as $$
  select round(private.unit_price(line) * coalesce(nullif(private.as_number(line -> 'cantidad'), 0), 1), decimals)
$$;

/** The unpaid total of these lines. */
create function private.total_of(lines jsonb, decimals integer) returns numeric
  -- plpgsql keeps its plans
  language plpgsql immutable set search_path = '' as $$
begin
  return (select coalesce(sum(private.amount(line, decimals)), 0)
    from jsonb_array_elements(lines) line where private.is_owed(line));
end $$;

/** The money taken for lines that guests have paid on their own. */
create function private.paid_apart(lines jsonb, decimals integer) returns numeric
  language plpgsql immutable set search_path = '' as $$
begin
  return (select coalesce(sum(private.amount(line, decimals)), 0)
    from jsonb_array_elements(lines) line where line ->> 'pagado_el' is not null and not private.is_cancelled(line));
end $$;

/** The lines that are still to be paid. */
create function private.owed_of(lines jsonb) returns jsonb
  language plpgsql immutable set search_path = '' as $$
begin
  return (select coalesce(jsonb_agg(line order by place), '[]')
    from jsonb_array_elements(lines) with ordinality all_lines (line, place) where private.is_owed(line));
end $$;

/** Served, or cancelled: nothing is left to do for it. */
create function private.is_done(line jsonb) returns boolean language sql immutable as $$
  select coalesce(line ->> 'estado_item' in ('servido', 'listo', 'entregado', 'cancelado'), false)
$$;

/** Somebody cooks it: discounts and club benefits stand among the lines, too. */
create function private.is_dish(line jsonb) returns boolean language sql immutable as $$
  select 'true' not in (coalesce(line -> 'es_descuento', 'null'), coalesce(line -> 'es_club_discount', 'null'))
$$;

/** The dessert of a set menu that its guests have left for later: no dish yet. */
create function private.is_to_be_chosen(line jsonb) returns boolean language sql immutable as $$
  select line ->> 'nombre' is not distinct from 'Para más tarde'
$$;

/** Off the bill: `cancelled` of `domain/orders/paper.ts`. */
create function private.cancelled(line jsonb) returns jsonb language sql immutable as $$
  select line || '{"estado_item": "cancelado"}' || case
    when coalesce(line ->> 'estado_item', 'en_cocina') not in ('en_espera', 'en_cocina') and line ? 'papel'
      then jsonb_build_object('papel', (line -> 'papel') - '{solo_en,antes}'::text[] || '{"dice": "cancelado"}') else '{}' end
$$;

/** The lines with all that is still to be paid cancelled. */
create function private.with_owed_cancelled(lines jsonb) returns jsonb
  language plpgsql immutable set search_path = '' as $$
begin
  return (select coalesce(jsonb_agg(
    case when private.is_owed(line) then private.cancelled(line) else line end order by place), '[]')
    from jsonb_array_elements(lines) with ordinality all_lines (line, place));
end $$;

/** The lines with all that is still to be cooked or served cancelled. */
create function private.with_open_cancelled(lines jsonb) returns jsonb
  language plpgsql immutable set search_path = '' as $$
begin
  return (select coalesce(jsonb_agg(
    case when private.is_done(line) then line else private.cancelled(line) end order by place), '[]')
    from jsonb_array_elements(lines) with ordinality all_lines (line, place));
end $$;

/** Somebody calls an order ready: its dishes are served, and remember where they were. A dessert to be chosen waits on. */
create function private.called_ready(lines jsonb) returns jsonb
  language plpgsql immutable set search_path = '' as $$
begin
  return (select coalesce(jsonb_agg(
    case when private.is_done(line) or private.is_to_be_chosen(line) then line
      else line || jsonb_build_object('estado_item', 'servido',
        'antes_de_listo', coalesce(line ->> 'estado_item', 'en_cocina')) end order by place), '[]')
    from jsonb_array_elements(lines) with ordinality all_lines (line, place));
end $$;

/**
 * An order was not ready after all: what was called so is where it was. When the kitchen has served all by
 * itself, that comes back to it, but for what was done before more was ordered ("entregado").
 */
create function private.called_back(lines jsonb) returns jsonb
  language plpgsql immutable set search_path = '' as $$
declare was_called boolean := lines @? '$[*] ? (@.estado_item != "cancelado").antes_de_listo';
begin
  return (select coalesce(jsonb_agg(case
      when private.is_cancelled(line) then line
      when line ? 'antes_de_listo' then line - 'antes_de_listo' || jsonb_build_object('estado_item', line -> 'antes_de_listo')
      when line ->> 'estado_item' = 'servido' and not was_called then line || '{"estado_item": "en_cocina"}'
      else line end order by place), '[]')
    from jsonb_array_elements(lines) with ordinality all_lines (line, place));
end $$;

-- ---------------------------------------------------------------- what they may hold

/** Discounts, gifts and club benefits: they may take something off the bill. */
create function private.takes_off(line jsonb) returns boolean language sql immutable as $$
  select 'true' in (line -> 'es_descuento', line -> 'es_club_discount', line -> 'es_regalo', line -> 'es_canje',
    line -> 'es_fidelidad', line -> 'is_cashback')
$$;

create function private.is_price(value jsonb, may_be_negative boolean) returns boolean
  language sql immutable as $$
  select coalesce(jsonb_typeof(value), 'null') = 'null' or coalesce(abs(private.as_number(value)) < 1e8
    and (private.as_number(value) >= 0 or may_be_negative), false)
$$;

create function private.is_type(value jsonb, type text) returns boolean language sql immutable as $$
  select coalesce(jsonb_typeof(value), 'null') in (type, 'null')
$$;

/** The fault of a line, or null: its validation. Every screen and printer relies on it; other keys are the writers' own. */
create function private.fault_of(line jsonb) returns text language sql immutable as $$
  select case
    when jsonb_typeof(line) <> 'object' then 'no es un producto'
    when jsonb_typeof(line -> 'nombre') is distinct from 'string' or line ->> 'nombre' !~ '\S' then 'falta el nombre'
    when not private.is_type(line -> 'cantidad', 'number') or private.as_number(line -> 'cantidad') <= 0
      or private.as_number(line -> 'cantidad') > 100000 then 'la cantidad no es válida'
    when not (private.is_price(line -> 'precio_unitario', private.takes_off(line))
      and private.is_price(line -> 'precio', private.takes_off(line))
      and private.is_price(line -> 'precio_base', private.takes_off(line))
      and private.is_price(line -> 'precio_menu', false)
      and private.is_price(line -> 'suplemento', false)
      and private.is_price(line -> 'recargo', false)) then 'el precio no es válido'
    when line ->> 'estado_item' not in
      ('en_espera', 'en_cocina', 'en_pase', 'servido', 'cancelado', 'listo', 'entregado') then 'su estado no existe'
    when not (private.is_type(line -> 'id', 'string')
      and private.is_type(line -> 'notas', 'string') and private.is_type(line -> 'nota', 'string')
      and private.is_type(line -> 'menu_nombre', 'string') and private.is_type(line -> 'parent_menu_id', 'string')
      and private.is_type(line -> 'pase_nombre', 'string') and private.is_type(line -> 'nombre_pase', 'string')
      and private.is_type(line -> 'estaciones_ids', 'array') and private.is_type(line -> 'modifiers', 'array')
      and private.is_type(line -> 'modificaciones', 'array') and private.is_type(line -> '_modifiers_flat', 'array')
      and private.is_type(line -> 'subItems', 'array') and private.is_type(line -> 'sub_items', 'array')
    ) or line @? '$ ? (@.modifiers.type() == "array" && @.modifiers[*] == null
      || @.modificaciones.type() == "array" && @.modificaciones[*] == null
      || @._modifiers_flat.type() == "array" && @._modifiers_flat[*] == null
      || @.opciones.type() != "array" || @.opciones.size() > 100 || @.opciones[*].type() != "object" || exists (@.opciones[*]
        ? (!(@.nombre.type() == "string" && @.precio.type() == "number") || @.grupo.type() != "string")))' then 'tiene datos que no se entienden'
  end
$$;

/**
 * Refuses what is longer than anybody orders at once: 60 set menus of five dishes have 255 kB. Bills and tickets gather several
 * orders.
 */
create function private.must_fit_an_order(sent public.comandas) returns void
  language plpgsql stable set search_path = '' as $$
begin
  if pg_column_size(sent.items) + pg_column_size(sent.datos_cliente) + coalesce(pg_column_size(sent.notas_pedido), 0) > 300000 then
    raise 'La comanda es demasiado larga. Envíala en varias partes.';
  end if;
end $$;

/** Refuses lines that no screen could show. The dishes that a set menu carries are lines as well. */
create function private.check_lines(lines jsonb) returns void
  language plpgsql immutable set search_path = '' as $$
declare faulty record;
begin
  if jsonb_typeof(lines) <> 'array' then
    raise 'La comanda no es una lista de productos.';
  elsif jsonb_array_length(lines) > 800 or pg_column_size(lines) > 1000000 then
    raise 'La comanda es demasiado larga. Envíala en varias partes.';
  end if;
  select coalesce(nullif(line ->> 'nombre', ''), 'Un producto') as name, private.fault_of(line) as fault into faulty
  from (
    select jsonb_array_elements(lines) as line
    union all select jsonb_path_query(lines, '$[*] ? (@.subItems.type() == "array").subItems[*]')
    union all select jsonb_path_query(lines, '$[*] ? (@.sub_items.type() == "array").sub_items[*]')
  ) all_lines
  where private.fault_of(line) is not null limit 1;
  if found then
    raise 'La comanda no se puede guardar. %: %.', left(faulty.name, 60), faulty.fault;
  end if;
end $$;
