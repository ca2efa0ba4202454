-- Suppliers, and what the kitchen orders from them. A restaurant has one draft, whoever adds to it; what was sent waits beside it.

create table public.proveedores (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  contacto_nombre text,
  telefono text,
  email text,
  dias_reparto text[] not null default '{}' check (dias_reparto <@ '{L,M,X,J,V,S,D}'),
  notas text,
  unique (id, local_id)
);
create index on public.proveedores (local_id, nombre);

alter table public.proveedores enable row level security;
grant select, insert, update, delete on public.proveedores to zantivo_account, zantivo_staff;
create policy "the kitchen keeps them" on public.proveedores to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cocina')));

create table public.pedidos_cocina (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  estado text not null default 'borrador' check (estado in ('borrador', 'enviado', 'recibido')),
  creado_el timestamptz not null default now(),
  enviado_el timestamptz,
  recibido_el timestamptz,
  creado_por text,
  unique (id, local_id)
);
create index on public.pedidos_cocina (local_id, creado_el desc);
create unique index one_draft on public.pedidos_cocina (local_id) where estado = 'borrador';

alter table public.pedidos_cocina enable row level security;
grant select on public.pedidos_cocina to zantivo_account, zantivo_staff;
create policy "the kitchen sees them" on public.pedidos_cocina for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cocina')));

create table public.pedidos_lineas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  pedido_id uuid not null,
  -- an ingredient, or whatever else by its name
  ingrediente_id uuid,
  producto_manual text,
  -- the same in all lines for one thing
  producto text generated always as (coalesce(ingrediente_id::text, lower(trim(producto_manual)))) stored,
  proveedor_id uuid,
  cantidad numeric not null check (cantidad > 0),
  unidad text,
  -- of the whole line
  precio_estimado numeric,
  notas text,
  es_recurrente boolean not null default false,
  creado_el timestamptz not null default clock_timestamp(),
  foreign key (pedido_id, local_id) references public.pedidos_cocina (id, local_id) on delete cascade,
  foreign key (ingrediente_id, local_id) references public.ingredientes (id, local_id) on delete cascade,
  foreign key (proveedor_id, local_id) references public.proveedores (id, local_id) on delete set null (proveedor_id)
);
create index on public.pedidos_lineas (pedido_id, creado_el);
create index on public.pedidos_lineas (local_id) where es_recurrente;
create index on public.pedidos_lineas (local_id);
create index on public.pedidos_lineas (ingrediente_id);
create index on public.pedidos_lineas (proveedor_id);

alter table public.pedidos_lineas enable row level security;
grant select on public.pedidos_lineas to zantivo_account, zantivo_staff;
create policy "the kitchen sees them" on public.pedidos_lineas for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cocina')));

-- ---------------------------------------------------------------- what the pages call

/**
 * Adds lines to the restaurant's draft, which is made when there is none, and answers those that are in an order now. `p_lineas`
 * have the columns of `pedidos_lineas`; their ids are made by the page, which makes it idempotent. With `p_solo_si_falta` a
 * product that is in the draft already is left out, whoever has added it.
 */
create function public.rpc_anadir_al_pedido_cocina(
  p_local_id uuid, p_lineas jsonb, p_solo_si_falta boolean default false
) returns setof public.pedidos_lineas language plpgsql security definer set search_path = '' as $$
declare draft uuid;
begin
  perform access.must_work_for(p_local_id, 'Cocina');
  if jsonb_array_length(p_lineas) not between 1 and 500 then
    raise 'Un pedido lleva entre 1 y 500 líneas a la vez.';
  end if;
  -- a race: two who begin it at once make one; it may also be sent at this very moment
  while draft is null loop
    insert into public.pedidos_cocina (local_id) values (p_local_id) on conflict do nothing;
    select id into draft from public.pedidos_cocina where local_id = p_local_id and estado = 'borrador' for no key update;
  end loop;
  insert into public.pedidos_lineas as stored (id, local_id, pedido_id, ingrediente_id, producto_manual, proveedor_id, cantidad,
    unidad, precio_estimado, notas, es_recurrente)
  select coalesce(line.id, gen_random_uuid()), p_local_id, draft, line.ingrediente_id,
    case when line.ingrediente_id is null then nullif(trim(line.producto_manual), '') end, line.proveedor_id, line.cantidad,
    nullif(trim(line.unidad), ''), nullif(line.precio_estimado, 0), nullif(trim(line.notas), ''), coalesce(line.es_recurrente, false)
  from jsonb_array_elements(p_lineas) with ordinality all_lines (given, place),
    jsonb_populate_record(null::public.pedidos_lineas, given) line
  where not (p_solo_si_falta and exists (
    select from public.pedidos_lineas there
    where pedido_id = draft and there.id is distinct from line.id
      and there.producto = coalesce(line.ingrediente_id::text, lower(trim(line.producto_manual)))
  ))
  order by place
  -- its first answer was lost; what has been typed since counts
  on conflict (id) do update set ingrediente_id = excluded.ingrediente_id, producto_manual = excluded.producto_manual,
    proveedor_id = excluded.proveedor_id, cantidad = excluded.cantidad, unidad = excluded.unidad,
    precio_estimado = excluded.precio_estimado, notas = excluded.notas, es_recurrente = excluded.es_recurrente
  where stored.pedido_id = draft;
  return query select * from public.pedidos_lineas where local_id = p_local_id
    and id in (select (given ->> 'id')::uuid from jsonb_array_elements(p_lineas) given);
end $$;

/** Takes a line out of an order. `p_estado` is where the person saw it stand: what has gone to a supplier since stays on the list. */
create function public.rpc_quitar_linea_pedido_cocina(p_linea_id uuid, p_estado text) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  line public.pedidos_lineas;
  stands text;
begin
  select * into line from public.pedidos_lineas where id = p_linea_id;
  if not found then
    return;
  end if;
  perform access.must_work_for(line.local_id, 'Cocina');
  select estado into stands from public.pedidos_cocina where id = line.pedido_id for no key update;
  if stands is distinct from p_estado then
    raise 'El pedido está ya %. Míralo otra vez.', stands using detail = 'changed_meanwhile';
  end if;
  delete from public.pedidos_lineas where id = line.id;
end $$;

/** Recurring purchases: the newest line of each product. */
create function public.compras_recurrentes(p_local_id uuid) returns setof public.pedidos_lineas
  language sql stable set search_path = '' as $$
  select distinct on (producto) * from public.pedidos_lineas
  where local_id = p_local_id and es_recurrente order by producto, creado_el desc
$$;

/**
 * Moves an order one step forward or back ("borrador", "enviado", "recibido"), from what the person saw: of two who do it at once
 * one has done it, and the other one hears so. Nor is a line sent that somebody has added since: `p_vistas` are those that were
 * seen. An empty draft makes room for an order that comes back.
 */
create function public.rpc_pasar_pedido_cocina(
  p_pedido_id uuid, p_desde text, p_hasta text, p_vistas uuid[] default null
) returns public.pedidos_cocina language plpgsql security definer set search_path = '' as $$
declare
  steps constant text[] := '{borrador,enviado,recibido}';
  placed public.pedidos_cocina;
begin
  perform access.must_work_for((select local_id from public.pedidos_cocina where id = p_pedido_id), 'Cocina');
  select * into placed from public.pedidos_cocina where id = p_pedido_id for no key update;
  if placed.estado is distinct from p_desde then
    raise 'El pedido está ya %. Míralo otra vez.', placed.estado using detail = 'changed_meanwhile';
  elsif (abs(array_position(steps, p_hasta) - array_position(steps, p_desde)) = 1) is not true then
    raise 'Un pedido no pasa de % a %.', p_desde, p_hasta;
  elsif exists (select from public.pedidos_lineas where pedido_id = placed.id and id <> all (p_vistas)) then
    raise 'Alguien ha añadido productos al pedido. Míralo otra vez.' using detail = 'changed_meanwhile';
  end if;
  if array_position(steps, p_hasta) < array_position(steps, p_desde) then
    perform from public.pedidos_cocina where local_id = placed.local_id and estado = 'borrador' for update;
    delete from public.pedidos_cocina o where local_id = placed.local_id and estado = 'borrador'
      and not exists (select from public.pedidos_lineas where pedido_id = o.id);
    if p_hasta = 'borrador' and exists (
      select from public.pedidos_cocina where local_id = placed.local_id and estado = 'borrador'
    ) then
      raise 'Ya hay otro pedido empezado. Envíalo antes.' using detail = 'draft_has_lines';
    end if;
  end if;
  update public.pedidos_cocina set estado = p_hasta,
    enviado_el = case p_hasta when 'borrador' then null when 'enviado' then coalesce(enviado_el, now()) else enviado_el end,
    recibido_el = case p_hasta when 'recibido' then now() end
  where id = placed.id returning * into placed;
  return placed;
end $$;

grant execute on function public.rpc_anadir_al_pedido_cocina, public.rpc_quitar_linea_pedido_cocina,
  public.rpc_pasar_pedido_cocina, public.compras_recurrentes to zantivo_account, zantivo_staff;
