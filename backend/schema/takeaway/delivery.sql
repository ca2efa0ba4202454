-- Delivery: the channels that orders come through, and zones by distance.

create table public.canales_reparto (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  color text not null default '#8b5cf6' check (color ~* '^#[0-9a-f]{6}$'),
  comision_pct numeric not null default 0 check (comision_pct between 0 and 100),
  -- fields that the order form asks for; null means each form's own, {} none
  campos_requeridos text[],
  -- 'plataforma': the platform takes the money and settles later
  tipo_cobro text not null default 'directo' check (tipo_cobro in ('directo', 'plataforma')),
  frecuencia_pago text check (frecuencia_pago in ('semanal', 'quincenal', 'mensual')),
  dia_cobro integer check (dia_cobro between 1 and 31),
  activo boolean not null default true,
  created_at timestamptz not null default now()
);
create index on public.canales_reparto (local_id, created_at);

alter table public.canales_reparto enable row level security;
grant select, insert, update, delete on public.canales_reparto to zantivo_account, zantivo_staff;
create policy "staff read them" on public.canales_reparto for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants()));
create policy "managers keep them" on public.canales_reparto to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

create table public.zonas_reparto (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  -- both ends belong to the zone; the first zone that holds the distance counts
  km_min numeric not null default 0,
  km_max numeric not null default 5,
  coste_envio numeric not null default 0,
  pedido_minimo numeric not null default 0,
  tiempo_estimado_min integer not null default 30,
  -- null: never
  envio_gratis_desde numeric,
  activo boolean not null default true
);
create index on public.zonas_reparto (local_id, km_min);

alter table public.zonas_reparto enable row level security;
grant select, insert, update, delete on public.zonas_reparto to zantivo_account, zantivo_staff;
create policy "staff read them" on public.zonas_reparto for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants()));
create policy "managers keep them" on public.zonas_reparto to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

/** From where distances are measured, and the zones around it: for the till, the back office and the page for orders. */
create function public.get_delivery_config(p_local_id uuid) returns table (
  delivery_lat double precision, delivery_lng double precision, delivery_direccion_formato text, zonas jsonb)
  language sql stable security definer set search_path = '' as $$
  select l.delivery_lat, l.delivery_lng, l.delivery_direccion_formato, (
    select coalesce(jsonb_agg(to_jsonb(z) - 'local_id' - 'activo' order by km_min, km_max, z.id), '[]')
    from public.zonas_reparto z where local_id = l.id and activo)
  from public.locales l where l.id = p_local_id and l.eliminado_el is null
$$;
grant execute on function public.get_delivery_config to zantivo_anon, zantivo_account, zantivo_staff;
