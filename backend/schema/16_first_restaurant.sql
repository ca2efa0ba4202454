-- The restaurant that comes with a new account.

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
  -- a second call for the account waits here and then finds the first one's restaurant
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

  insert into public.locales (nombre, owner_email, auth_user_id, zona_horaria, telefono, ciudad, pais,
    geo_country, geo_city, geo_country_code, datos_fiscales, config_fiscal, config_servicio)
  select nombre, owner.email, owner.id, zona_horaria, telefono, ciudad, pais,
    geo_country, geo_city, geo_country_code, datos_fiscales, config_fiscal, config_servicio
  from jsonb_populate_record(null::public.locales, details)
  returning * into found;
  perform private.set_pin(found.id, null, master_pin);
  return query select found, true;
end $$;

/** Whether the signed-in account had restaurants and an operator has closed them all. */
create function public.cuenta_suspendida() returns boolean
  language sql stable security definer set search_path = '' as $$
  select coalesce(bool_and(eliminado_el is not null), false) from public.locales
  where auth_user_id = access.account() or lower(owner_email) = access.email()
$$;
grant execute on function public.cuenta_suspendida to zantivo_account;
