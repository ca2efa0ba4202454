-- The PINs with which staff sign in on a device of their restaurant.

-- A PIN has only four digits, so a copy of this table alone must not give them away: the key is stored apart.
insert into private.keys (name, value) values ('pins', private.new_secret());

create table private.pins (
  local_id uuid references public.locales on delete cascade,
  hash bytea,
  -- null: the restaurant's master PIN. A new employee's PIN arrives a moment before the employee
  employee_id uuid unique references public.employees on delete cascade deferrable initially deferred,
  primary key (local_id, hash)
);
create unique index on private.pins (local_id) where employee_id is null;
comment on table private.pins is 'A PIN belongs to one person of a restaurant: the hash alone finds whose it is.';

create table private.pin_devices (
  local_id uuid references public.locales on delete cascade,
  -- of a word that the device keeps
  hash text,
  primary key (local_id, hash)
);
comment on table private.pin_devices is
  'Devices on which a PIN was right. They have tries of their own: whoever guesses PINs over the same network, where a
   restaurant''s guests are too, does not lock its staff out.';

/** The same PIN has another hash in every restaurant. Many rounds make each guess take its time. */
create function private.pin_hash(restaurant uuid, pin text) returns bytea
  language plpgsql stable set search_path = '' as $$
declare
  hash bytea := convert_to(restaurant || pin || (select value from private.keys where name = 'pins'), 'UTF8');
begin
  for round in 1..50000 loop hash := sha256(hash); end loop;
  return hash;
end $$;

create function private.set_pin(restaurant uuid, employee uuid, pin text) returns void
  language plpgsql set search_path = '' as $$
begin
  if pin !~ '^[0-9]{4}$' then
    raise check_violation using message = 'El PIN debe tener cuatro cifras.', detail = 'Key (pin)';
  end if;
  delete from private.pins where local_id = restaurant and employee_id is not distinct from employee;
  insert into private.pins (local_id, hash, employee_id)
  values (restaurant, private.pin_hash(restaurant, pin), employee);
exception when unique_violation then
  raise unique_violation using
    message = 'Ese PIN ya está en uso en el restaurante. Elige otro.', detail = 'Key (pin)';
end $$;

create function private.put_pin_away() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.set_pin(new.local_id, new.id, new.pin);
  new.pin := null;
  return new;
end $$;
create trigger put_pin_away before insert or update of pin on public.employees
  for each row when (new.pin is not null) execute function private.put_pin_away();

/** Whoever leaves the team is signed out on every device, and the pages there hear of it. */
create function private.sign_leaver_out() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  delete from private.sign_ins where employee_id = old.id;
  return null;
end $$;
create trigger sign_leaver_out after update of estado on public.employees
  for each row when (new.estado <> 'activo') execute function private.sign_leaver_out();
create trigger sign_deleted_out after delete on public.employees
  for each row execute function private.sign_leaver_out();

/** Where a PIN is tried: a known device, the account of a manager, or just some address. */
create function private.pin_place(restaurant uuid, device text) returns text
  language sql stable set search_path = '' as $$
  select restaurant || ' ' || coalesce(
    (select hash from private.pin_devices where local_id = restaurant and hash = private.hash(device)),
    (select access.account()::text where restaurant in (select access.managed())),
    private.source())
$$;

/** Few a day: somebody with a PIN of their own must not get the tries of many devices to find another. */
create function private.know_device(restaurant uuid, device text) returns void
  language plpgsql set search_path = '' as $$
begin
  if device is null or exists (select from private.pin_devices where local_id = restaurant and hash = device) then
    return;
  end if;
  if private.may_try('pin device', restaurant::text, 5, interval '1 day') then
    insert into private.pin_devices (local_id, hash) values (restaurant, device) on conflict do nothing;
  end if;
end $$;

/**
 * Whose PIN it is: at most one row, and nothing for a wrong one. `renewal_token` signs the device in for that
 * person; it is null for an account that manages the restaurant and is signed in already.
 * After too many wrong PINs from one place every answer is that of a wrong PIN for a while.
 */
create function public.rpc_verificar_pin(p_local_id uuid, p_pin text, p_dispositivo text default null)
  returns table (es_master boolean, id uuid, nombre text, rol text, foto_url text, renewal_token text)
  language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  place text := private.pin_place(p_local_id, p_dispositivo);
  pin private.pins;
  person public.employees;
begin
  if p_pin !~ '^[0-9]{4}$'
    or not exists (select from public.locales where id = p_local_id and eliminado_el is null)
    or (select count(*) >= 50 from private.tries where what = 'pin' and who = place and at > now() - interval '1 day')
    or not private.may_try('pin', place, 10, interval '10 minutes')
  then
    return;
  end if;

  select * into pin from private.pins where local_id = p_local_id and hash = private.pin_hash(p_local_id, p_pin);
  select * into person from public.employees where id = pin.employee_id and estado = 'activo';
  if pin.hash is null or pin.employee_id is distinct from person.id then return; end if;

  perform private.forgive_try('pin', place);
  perform private.know_device(p_local_id, private.hash(p_dispositivo));
  if pin.employee_id is not null then
    return query select false, person.id, person.nombre, person.rol, person.foto_url,
      private.start_sign_in(null, p_local_id, person.id);
  else
    return query select true, null::uuid, 'Manager', 'Manager', null::text,
      case when access.account() is null or p_local_id not in (select access.managed())
        then private.start_sign_in(null, p_local_id) end;
  end if;
end $$;
grant execute on function public.rpc_verificar_pin to zantivo_anon, zantivo_account, zantivo_staff;

/** The owner sets another master PIN. Devices that are signed in with the old one must enter the new one. */
create function public.rpc_cambiar_pin_maestro(p_local_id uuid, p_pin text) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  if p_local_id not in (select access.owned()) then
    raise insufficient_privilege using message = 'Solo quien es dueño del restaurante puede cambiar el PIN maestro.';
  end if;
  perform private.set_pin(p_local_id, null, p_pin);
  delete from private.sign_ins where local_id = p_local_id and employee_id is null;
end $$;
grant execute on function public.rpc_cambiar_pin_maestro to zantivo_account;

-- ---------------------------------------------------------------- the first restaurant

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
