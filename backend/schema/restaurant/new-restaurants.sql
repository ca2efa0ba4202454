-- The restaurants that an account makes: the first one comes with it, an owner adds further ones.

/**
 * The restaurant of the signed-in account: the one it has, or a new one with its master PIN. Answers whether it
 * is new. An account whose restaurants were all closed by an operator gets no other.
 */
create function private.first_restaurant(sign_in uuid, details jsonb, master_pin text)
  returns table (restaurant public.locales, is_new boolean)
  language plpgsql set search_path = '' as $$
declare
  owner private.accounts;
  found public.locales;
begin
  -- a second call for the account waits for this lock and then finds the first one's restaurant
  select a.* into owner from private.accounts a join private.sign_ins s on s.account_id = a.id
  where s.id = sign_in for update of a;
  if owner.id is null then
    raise insufficient_privilege using message = 'Inicia sesión con tu correo para crear tu restaurante.';
  end if;
  select l.* into found from public.locales l
  where l.auth_user_id = owner.id or (owner.confirmed_at is not null and lower(l.owner_email) = owner.email)
  order by l.eliminado_el is not null, l.creado_el limit 1;
  if found.eliminado_el is not null then
    raise insufficient_privilege using
      message = 'Tu cuenta ha sido suspendida por el administrador. Contacta con soporte si crees que es un error.';
  end if;
  if found.id is not null then return query select found, false; return; end if;
  if owner.created_at > now() - interval '7 days' then perform private.must_have_disk(); end if;

  insert into public.locales (nombre, owner_email, auth_user_id, zona_horaria, telefono, ciudad, pais,
    geo_country, geo_city, geo_country_code, datos_fiscales, config_fiscal, config_servicio)
  select nombre, owner.email, owner.id, zona_horaria, telefono, ciudad, pais,
    geo_country, geo_city, geo_country_code, datos_fiscales, config_fiscal, config_servicio
  from jsonb_populate_record(null::public.locales, details)
  returning * into found;
  insert into public.config_marketing (local_id, puntos_por_euro, porcentaje_cashback, puntos_meta)
  select found.id, puntos_por_euro, porcentaje_cashback, puntos_meta
  from jsonb_populate_record(null::public.config_marketing, details -> 'club') where details ? 'club';
  perform private.set_pin(found.id, null, master_pin);
  return query select found, true;
end $$;

/**
 * Makes the signed-in owner a further restaurant with its master PIN, and answers whose it is. Idempotent by the id that the page
 * gives. It has the money and the taxes of the owner's first one in the same country, else those in `details`.
 */
create function private.further_restaurant(
  sign_in uuid, new_id uuid, name text, zone text, details jsonb, master_pin text
) returns private.accounts language plpgsql set search_path = '' as $$
declare
  owner private.accounts;
  sister public.locales;
begin
  select a.* into owner from private.accounts a join private.sign_ins s on s.account_id = a.id
  where s.id = sign_in for update of a;
  if not exists (
    select from public.locales l where l.eliminado_el is null
      and (l.auth_user_id = owner.id or (owner.confirmed_at is not null and l.owner_email = owner.email))
  ) then
    raise insufficient_privilege using message = 'Solo quien es dueño de un restaurante puede añadir otro.';
  end if;
  if not private.may_try('restaurant', owner.id::text, 20, interval '1 day') then
    raise program_limit_exceeded using message = 'No se pueden crear más restaurantes hoy.';
  end if;
  update public.locales set nombre = name where id = new_id and auth_user_id = owner.id;
  if not found then
    if owner.created_at > now() - interval '7 days' then perform private.must_have_disk(); end if;
    select l.* into sister from public.locales l
    where l.eliminado_el is null and l.config_fiscal ->> 'pais' = details -> 'config_fiscal' ->> 'pais'
      and (l.auth_user_id = owner.id or (owner.confirmed_at is not null and l.owner_email = owner.email))
    order by l.creado_el limit 1;
    insert into public.locales (id, nombre, owner_email, auth_user_id, zona_horaria, es_demo, config_fiscal)
    values (new_id, name, owner.email, owner.id, zone,
      -- whoever tries the demo out adds more to try
      exists (select from public.locales where auth_user_id = owner.id and es_demo),
      (details -> 'config_fiscal') || coalesce(private.only_keys(
        sister.config_fiscal, 'iva', 'moneda', 'moneda_simbolo', 'impuesto_nombre', 'moneda_decimales'), '{}'));
    insert into public.config_marketing (local_id, puntos_por_euro, porcentaje_cashback, puntos_meta)
    select new_id, puntos_por_euro, porcentaje_cashback, puntos_meta from (
      select * from public.config_marketing where local_id = sister.id
      union all select * from jsonb_populate_record(null::public.config_marketing, details -> 'club') where sister.id is null
    ) rules where details ? 'club';
    perform private.set_pin(new_id, null, master_pin);
  end if;
  return owner;
end $$;

/** Whether the signed-in account had restaurants and an operator has closed them all. */
create function public.cuenta_suspendida() returns boolean
  language sql stable security definer set search_path = '' as $$
  select coalesce(bool_and(eliminado_el is not null), false) from public.locales
  where auth_user_id = access.account() or lower(owner_email) = access.email()
$$;
grant execute on function public.cuenta_suspendida to zantivo_account;
