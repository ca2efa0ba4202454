-- Restaurants with their settings, and the managers whom their owners let in.

create table public.locales (
  id uuid primary key default gen_random_uuid(),
  nombre text not null default 'Mi Restaurante',
  version integer not null default 1,
  creado_el timestamptz not null default now(),
  -- the restaurant's day begins and ends by this clock; an unknown zone is refused
  zona_horaria text not null default 'Europe/Madrid'
    check (timestamptz '2000-01-01 00:00Z' at time zone zona_horaria is not null),

  -- whose it is
  owner_email text check (owner_email = lower(trim(owner_email))),
  auth_user_id uuid references private.accounts on delete set null,
  eliminado_el timestamptz,
  suspendido boolean not null default false,
  es_demo boolean not null default false,
  plan_suscripcion text,
  subscription_status text,

  -- how it looks and where it is
  logo_url text check (logo_url ~ '^(https?://|/|data:image/|$)'),
  color_primario text check (color_primario ~* '^(#[0-9a-f]{6})?$'),
  telefono text,
  ciudad text,
  pais text,
  geo_country text,
  geo_city text,
  geo_country_code text,

  -- tax and fiscal tickets
  datos_fiscales jsonb not null default '{}',
  config_fiscal jsonb not null default '{}',
  cif_nif text generated always as
    (coalesce(nullif(datos_fiscales ->> 'nif', ''), nullif(datos_fiscales ->> 'cif', ''))) stored,
  nif_fiscal text,
  razon_social text,
  direccion_fiscal text,
  modo_verifactu text,
  declaracion_responsable_firmada_el timestamptz,

  -- hours and services; a missing day or key means the default that its readers know
  horarios jsonb not null default '{}',
  horarios_servicios jsonb not null default '{}',
  dias_cerrados jsonb not null default '[]',
  pausa_servicios jsonb not null default '{}',
  config_servicio jsonb not null default '{}',
  tiempo_preparacion_min integer not null default 15 check (tiempo_preparacion_min between 0 and 240),

  -- own delivery: null means never set, then `config_servicio` and `horarios_servicios` decide
  reparto_activo boolean,
  horario_reparto jsonb,
  delivery_lat double precision,
  delivery_lng double precision,
  delivery_direccion_formato text,

  -- devices and pages
  config_impresoras jsonb not null default '{}',
  config_kds jsonb not null default '{}',
  config_alertas jsonb not null default '{}',
  config_web_buttons jsonb not null default '{}',
  modo_comandero text not null default 'visual' check (modo_comandero in ('visual', 'compacto')),
  idiomas_carta text[] not null default '{es}' check ('es' = any (idiomas_carta)),
  bot_active boolean not null default true,
  waiter_call_active boolean not null default true
);
comment on column public.locales.es_demo is
  'It is there to be tried out: trial cards pay in it, and nobody gets mails of its own words. Only the service says so.';
comment on table public.locales is
  'One row a restaurant. It holds no secret: whoever works there reads it whole, and its feed carries whole rows.';
create index on public.locales (owner_email);
create index on public.locales (auth_user_id);

create table public.locales_accesos (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  email_usuario text not null check (email_usuario = lower(trim(email_usuario)) and email_usuario <> ''),
  creado_el timestamptz not null default now(),
  cuenta_id uuid references private.accounts on delete set null,
  unique (local_id, email_usuario)
);
comment on table public.locales_accesos is
  'Managers by e-mail. The right counts once that address is confirmed, or its account has come by the link that the owner passed on.';
create index on public.locales_accesos (email_usuario);
create index on public.locales_accesos (cuenta_id);

-- ---------------------------------------------------------------- who may do what

alter table public.locales enable row level security;
grant select on public.locales to zantivo_account, zantivo_staff;
grant update (
  nombre, zona_horaria, logo_url, color_primario, telefono, ciudad, pais,
  datos_fiscales, config_fiscal, nif_fiscal, razon_social, direccion_fiscal, modo_verifactu,
  declaracion_responsable_firmada_el, horarios, horarios_servicios, dias_cerrados, pausa_servicios,
  config_servicio, tiempo_preparacion_min, reparto_activo, horario_reparto, delivery_lat, delivery_lng,
  delivery_direccion_formato, config_impresoras, config_kds, config_alertas, config_web_buttons,
  modo_comandero, idiomas_carta, bot_active, waiter_call_active
) on public.locales to zantivo_account, zantivo_staff;

create policy "those who work there read it" on public.locales for select to zantivo_account, zantivo_staff
  using (id in (select access.restaurants()));
create policy "managers change it" on public.locales for update to zantivo_account, zantivo_staff
  using (id in (select access.managed()));
create policy "cashiers pause its services" on public.locales for update to zantivo_staff
  using (id in (select access.restaurants_as('Cajero')));

alter table public.locales_accesos enable row level security;
grant select, insert (local_id, email_usuario) on public.locales_accesos to zantivo_account;
create policy "owners let managers in and out" on public.locales_accesos to zantivo_account
  using (local_id in (select access.owned()));
create policy "managers see their own rights" on public.locales_accesos for select to zantivo_account
  using (email_usuario = (select access.email()) or cuenta_id = (select access.account()));

/**
 * For managers whom no mail reaches. Only the owner knows the id of their right, and passes it on in a link: whoever registers
 * with it and the address that was let in is the one who was meant. It opens that restaurant and confirms no address.
 */
create function public.aceptar_acceso(p_acceso uuid) returns boolean
  language sql security definer set search_path = '' as $$
  with taken as (
    update public.locales_accesos a set cuenta_id = c.id from private.accounts c
    where a.id = p_acceso and a.cuenta_id is null and c.id = access.account() and c.email = a.email_usuario
    returning a.id
  ) select exists (select from taken)
$$;
grant execute on function public.aceptar_acceso to zantivo_account;

-- ---------------------------------------------------------------- changes

create trigger remove_old_picture after update of logo_url on public.locales
  for each row execute function private.remove_old_picture('logo_url', 'regalos');

/** Rights are given by column to all staff alike; a cashier's reach only as far as the pauses. */
create function private.only_pauses() returns trigger
  language plpgsql set search_path = '' as $$
begin
  if current_user = 'zantivo_staff'
    and to_jsonb(new) - '{pausa_servicios,version}'::text[] <> to_jsonb(old) - '{pausa_servicios,version}'::text[]
    and new.id not in (select access.managed())
  then
    raise insufficient_privilege using message = 'Solo un encargado puede cambiar los ajustes del restaurante.';
  end if;
  return null;
end $$;
create trigger only_pauses after update on public.locales
  for each row execute function private.only_pauses();

/**
 * Settings that only "Configuración" changes are the owner's, and of whoever holds the master PIN. Other managers reach the rest,
 * in views of their own.
 */
create function private.keep_owners_settings() returns trigger
  language plpgsql set search_path = '' as $$
declare
  shared constant text[] := '{version,cif_nif,nombre,datos_fiscales,config_servicio,pausa_servicios,
    tiempo_preparacion_min,reparto_activo,horario_reparto,delivery_lat,delivery_lng,delivery_direccion_formato,
    config_impresoras,config_kds,config_web_buttons,modo_comandero,bot_active,waiter_call_active}';
  -- for tickets and for the assistant
  shared_business constant text[] := '{nif,address,phone,average_spend_target,mano_obra_salario_mes,mano_obra_horas_mes}';
  own_services constant text[] := '{salon,takeaway,delivery,reservas,max_pax_reserva,duracion_reserva,telefono}';
begin
  if current_user in ('zantivo_account', 'zantivo_staff') and new.id not in (select access.in_charge()) and (
    to_jsonb(new) - shared <> to_jsonb(old) - shared
    or new.datos_fiscales - shared_business <> old.datos_fiscales - shared_business
    or exists (select from unnest(own_services) key
      where new.config_servicio -> key is distinct from old.config_servicio -> key)
  ) then
    raise insufficient_privilege using message = 'Solo quien es dueño del restaurante puede cambiar estos ajustes.';
  end if;
  return null;
end $$;
create trigger keep_owners_settings after update on public.locales
  for each row execute function private.keep_owners_settings();

/** Where a restaurant has its tax id: for fiscal tickets, in its profile, and at the head of the bills. */
create function private.tax_ids(restaurant public.locales) returns text[]
  language sql immutable set search_path = '' as $$
  select array_agg(upper(trim(coalesce(id, ''))) order by place) from unnest(array[
    restaurant.nif_fiscal, restaurant.datos_fiscales ->> 'nif', restaurant.datos_fiscales ->> 'cif',
    restaurant.config_impresoras #>> '{ticket_design,cif}']) with ordinality ids (id, place)
$$;

/** The accounts at the terminal's service to which card payments go. Those with a key are kept by what puts keys away. */
create function private.card_accounts(restaurant public.locales) returns text[]
  language sql immutable set search_path = '' as $$
  select array_agg(coalesce(restaurant.config_impresoras #>> array['integraciones', key], '') order by key)
  from unnest(array['mypos_tid', 'mypos_wallet', 'mypos_api_user']) key
$$;

/**
 * In whose name a restaurant sells, and where its money goes, is for nobody but its owner to change. Others' forms may copy the
 * tax id that it has to where it is missing.
 */
create function private.keep_owners_accounts() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare before text[] := private.tax_ids(old);
begin
  if private.card_accounts(new) <> private.card_accounts(old) or exists (
    select from unnest(private.tax_ids(new), before) ids (id, was)
    where id <> was and (id = '' or id <> all (before)))
  then
    perform access.must_own(new.id);
  end if;
  return null;
end $$;
create trigger keep_owners_accounts after update of nif_fiscal, datos_fiscales, config_impresoras on public.locales
  for each row execute function private.keep_owners_accounts();

call private.versioned('locales');
call private.feed('locales');

-- ---------------------------------------------------------------- what anybody may know

/** The public data of a restaurant, for anybody who knows its id: its name and look, its hours, what it sells outside. */
create function public.get_public_local(p_local_id uuid) returns table (
  id uuid, nombre text, logo_url text, color_primario text, zona_horaria text, config_fiscal jsonb,
  idiomas_carta text[], bot_active boolean, waiter_call_active boolean,
  config_servicio jsonb, horarios jsonb, horarios_servicios jsonb, dias_cerrados jsonb, pausa_servicios jsonb,
  tiempo_preparacion_min integer, reparto_activo boolean, horario_reparto jsonb, config_impresoras jsonb,
  es_demo boolean, caja_cerrada text)
  language sql stable security definer set search_path = '' as $$
  select l.id, l.nombre, l.logo_url, l.color_primario, l.zona_horaria, l.config_fiscal,
    l.idiomas_carta, l.bot_active, l.waiter_call_active,
    private.only_keys(l.config_servicio, 'salon', 'takeaway', 'delivery', 'reservas', 'max_pax_reserva',
      'duracion_reserva', 'metodos_pago_web', 'tarifa_envio', 'minimo_delivery', 'codigos_postales_permitidos'),
    l.horarios, l.horarios_servicios, l.dias_cerrados, l.pausa_servicios,
    l.tiempo_preparacion_min, l.reparto_activo, l.horario_reparto,
    -- whether cards are taken; of the key there are only dots
    jsonb_build_object('integraciones',
      private.only_keys(l.config_impresoras -> 'integraciones', 'stripe_enabled', 'stripe_key')),
    l.es_demo,
    -- when the last till was closed, "2027-01-31T23:15" by the restaurant's clock; null while one is open
    (select to_char(max(t.cerrado_el) at time zone l.zona_horaria, 'YYYY-MM-DD"T"HH24:MI') from public.apertura_caja t
      where t.local_id = l.id and t.abierto_el > now() - interval '3 days'
        and not exists (select from public.apertura_caja open where open.local_id = l.id and open.activa))
  from public.locales l where l.id = p_local_id and l.eliminado_el is null
$$;
grant execute on function public.get_public_local to zantivo_anon, zantivo_account, zantivo_staff;
