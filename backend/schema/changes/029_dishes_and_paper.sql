-- Food stands in its dishes: those of cancelled orders are cancelled, and what was called ready or handed over is served.
create function pg_temp.with_open_dishes(lines jsonb, state text) returns jsonb language sql as $$
  select coalesce(jsonb_agg(case when coalesce(line ->> 'estado_item' in ('servido', 'listo', 'entregado', 'cancelado'), false)
      or state = 'servido' and line ->> 'nombre' = 'Para más tarde' then line
    else line || jsonb_build_object('estado_item', state) end order by place), '[]')
  from jsonb_array_elements(lines) with ordinality all_lines (line, place)
$$;
update public.comandas set items = pg_temp.with_open_dishes(items, 'cancelado'), version = version + 1
where estado = 'cancelada' and por_servir;
update public.comandas set items = pg_temp.with_open_dishes(items, 'servido'), version = version + 1
where por_servir and not kds_archivada
  and (estado in ('listo', 'entregado') or tipo <> 'Mesa' and (estado = 'pagada' or estado = 'en_reparto' and listo_el is not null));

-- What has been printed of an order is said by each of its dishes.
alter table public.comandas add sin_papel_desde timestamptz;
update public.comandas set version = version + 1, items = (
  select coalesce(jsonb_agg(case
      when 'true' in (line -> 'es_descuento', line -> 'es_club_discount') or line ->> 'nombre' = 'Para más tarde'
        or not impresa and coalesce((line -> 'anadido')::numeric > impresa_hasta, impresa_hasta is null) then line
      else line || jsonb_build_object('papel', jsonb_strip_nulls(jsonb_build_object('mesa', mesa_id, 'dice',
        case when line ->> 'estado_item' in ('en_espera', 'cancelado') then line ->> 'estado_item' else 'en_cocina' end))) end
    order by place), '[]')
  from jsonb_array_elements(items) with ordinality all_lines (line, place))
where por_servir and not kds_archivada and (impresa or impresa_hasta is not null);
create function pg_temp.has_printer(restaurant uuid) returns boolean language sql as $$
  select exists (select from public.locales where id = restaurant
      and (config_impresoras @> '{"kitchen_epos": true}' and config_impresoras ->> 'kitchen' ~ '\S'
        or config_impresoras @> '{"bar_epos": true}' and config_impresoras ->> 'bar' ~ '\S'))
    or exists (select from public.kds_stations where local_id = restaurant and impresora_epos and impresora_ip ~ '\S')
$$;
update public.comandas set sin_papel_desde = greatest(creado_el, en_cocina_el)
where not impresa and por_servir and not kds_archivada and (tipo = 'Mesa' or estado not in ('abierta', 'pendiente_pago'))
  and pg_temp.has_printer(local_id);
alter table public.comandas drop impresa_hasta;
drop table private.heard_by_tills;
create index orders_without_paper on public.comandas (local_id, sin_papel_desde) where not impresa;

create table private.steps_taken (
  local_id uuid not null references public.locales on delete cascade,
  clave uuid not null,
  taken_at timestamptz not null default now(),
  primary key (local_id, clave)
);
create index on private.steps_taken (local_id, taken_at);

-- Guests who have paid wait for a dish from when the kitchen has got it.
alter table public.comandas add ultimo_plato_el timestamptz;
