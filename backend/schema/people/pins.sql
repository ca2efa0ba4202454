-- The PINs with which staff sign in on a device of their restaurant.

-- A PIN has only four digits, so a copy of this table alone must not give them away: the key is stored apart.
insert into private.keys (name, value) values ('pins', private.new_secret());

create table private.pins (
  local_id uuid references public.locales on delete cascade,
  hash bytea,
  -- null: the restaurant's master PIN. A new employee's PIN arrives a moment before the employee
  employee_id uuid unique references public.employees on delete cascade deferrable initially deferred,
  -- whoever made it and, of one that manages, the accounts that have signed in where it was entered
  known_to uuid[] not null default '{}',
  primary key (local_id, hash)
);
create unique index on private.pins (local_id) where employee_id is null;
comment on table private.pins is 'A PIN belongs to one person of a restaurant: the hash alone finds whose it is.';

create table private.pin_devices (
  local_id uuid references public.locales on delete cascade,
  -- of a word that the device keeps
  hash text,
  -- whose PIN was last right there; null: the master PIN
  employee_id uuid references public.employees on delete cascade,
  source text not null,
  used_at timestamptz not null default now(),
  primary key (local_id, hash)
);
create index on private.pin_devices (employee_id);
comment on table private.pin_devices is 'Devices on which a PIN was right.';

/** The same PIN has another hash in every restaurant. Many rounds make each guess take its time. */
create function private.pin_hash(restaurant uuid, pin text) returns bytea
  language plpgsql stable set search_path = '' as $$
declare
  hash bytea := convert_to(restaurant || pin || (select value from private.keys where name = 'pins'), 'UTF8');
begin
  for round in 1..50000 loop hash := sha256(hash); end loop;
  return hash;
end $$;

/**
 * The people at work here: an account, an employee, or the restaurant for its master PIN. With them come those who know the PIN
 * with which they came in, and may be the ones who are really there.
 */
create function private.present() returns uuid[] language sql stable set search_path = '' as $$
  select coalesce(array_agg(distinct who), '{}')
  from private.sign_ins s
  left join private.pins p on p.local_id = s.local_id and p.employee_id is not distinct from s.employee_id
  cross join unnest(coalesce(s.account_id, s.employee_id, s.local_id) || p.known_to) who
  where s.id = (access.claims() ->> 'session')::uuid
$$;

/** Devices that are in with the old PIN have to enter the new one, but for the person who changes it. */
create function private.set_pin(restaurant uuid, employee uuid, pin text) returns void
  language plpgsql set search_path = '' as $$
declare makers uuid[] := private.present();
begin
  if pin !~ '^[0-9]{4}$' then
    raise check_violation using message = 'El PIN debe tener cuatro cifras.', detail = 'Key (pin)';
  end if;
  delete from private.pins where local_id = restaurant and employee_id is not distinct from employee;
  delete from private.pin_devices where local_id = restaurant and employee_id is not distinct from employee;
  delete from private.sign_ins where local_id = restaurant and employee_id is not distinct from employee
    and id is distinct from (access.claims() ->> 'session')::uuid;
  insert into private.pins (local_id, hash, employee_id, known_to)
  values (restaurant, private.pin_hash(restaurant, pin), employee, makers);
exception when unique_violation then
  raise unique_violation using
    message = 'Ese PIN ya está en uso en el restaurante. Elige otro.', detail = 'Key (pin)';
end $$;

/** Hashing takes its time, in which all others wait: nobody has hundreds done at once. */
create function private.put_pin_away() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare before integer := coalesce(nullif(current_setting('request.new_pins', true), ''), '0');
begin
  -- the rules of the table are asked later: nobody else finds out here which PINs are in use
  if access.claims() ? 'session' then perform access.must_work_for(new.local_id, 'Manager'); end if;
  if before = 3 and access.claims() ? 'session' then
    raise program_limit_exceeded using message = 'No se pueden guardar tantos PIN a la vez.';
  end if;
  perform set_config('request.new_pins', (before + 1)::text, true);
  perform private.set_pin(new.local_id, new.id, new.pin);
  new.pin := null;
  return new;
end $$;
create trigger put_pin_away before insert or update of pin on public.employees
  for each row when (new.pin is not null) execute function private.put_pin_away();

/** People who leave the team, or lose a role in it, are signed out on every device, and the pages there hear of it. */
create function private.sign_leaver_out() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  delete from private.sign_ins where employee_id = old.id;
  delete from private.pin_devices where employee_id = old.id;
  return null;
end $$;
create trigger sign_leaver_out after update of estado, rol on public.employees
  for each row when (new.estado <> 'activo'
    -- managers may do what all others do
    or new.rol !~ 'Manager'
      and not string_to_array(replace(old.rol, ' ', ''), ',') <@ string_to_array(replace(new.rol, ' ', ''), ','))
  execute function private.sign_leaver_out();
create trigger sign_deleted_out after delete on public.employees
  for each row execute function private.sign_leaver_out();

/** The rate limit: more than people mistype, too few to find a PIN in any useful time. */
create function private.may_try_pin(who text) returns boolean language sql set search_path = '' as $$
  select not exists (
      select from (values (20, interval '1 day'), (60, interval '30 days')) limits (most, span)
      where most <= (select count(*) from private.tries t
        where t.what = 'pin' and t.who = may_try_pin.who and at > now() - span))
    and private.may_try('pin', who, 10, interval '10 minutes')
$$;

/**
 * Takes a try from the first of these who has any left, and answers from whom:
 * - the manager's account that is signed in;
 * - the person who entered the device last, however many devices that person has;
 * - all other devices in the restaurant's own network, where its guests are too;
 * - all the rest of the world together.
 * So nobody guesses on with more devices or addresses, and neither guests nor strangers lock out the devices that the
 * restaurant uses. Should they use up what is left for new ones, a manager's account opens the pad there.
 */
create function private.take_pin_try(restaurant uuid, device text) returns text
  language plpgsql set search_path = '' as $$
declare who text;
begin
  foreach who in array array_remove(array[
    case when restaurant in (select access.managed()) then access.account()::text end,
    (select coalesce(employee_id::text, 'master') from private.pin_devices
      where local_id = restaurant and hash = private.hash(device)),
    case when exists (select from private.pin_devices where local_id = restaurant and source = private.source())
      then 'house' else 'world' end
  ], null) loop
    if private.may_try_pin(restaurant || ' ' || who) then return restaurant || ' ' || who; end if;
  end loop;
  return null;
end $$;

/**
 * Whose PIN it is: at most one row, and nothing for a wrong one. `renewal_token` signs the device in for that
 * person; it is null for an account that manages the restaurant and is signed in already.
 * Once the tries are used up, every answer is that of a wrong PIN for a while.
 */
create function public.rpc_verificar_pin(p_local_id uuid, p_pin text, p_dispositivo text default null)
  returns table (es_master boolean, id uuid, nombre text, rol text, foto_url text, renewal_token text)
  language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  who text;
  pin private.pins;
  person public.employees;
begin
  if p_pin !~ '^[0-9]{4}$'
    or not exists (select from public.locales where id = p_local_id and eliminado_el is null)
  then
    return;
  end if;
  who := private.take_pin_try(p_local_id, p_dispositivo);
  if who is null then return; end if;

  select * into pin from private.pins where local_id = p_local_id and hash = private.pin_hash(p_local_id, p_pin);
  select * into person from public.employees where id = pin.employee_id and estado = 'activo';
  if pin.hash is null or pin.employee_id is distinct from person.id then return; end if;

  perform private.forgive_try('pin', who);
  delete from private.pin_devices where local_id = p_local_id and used_at < now() - interval '60 days';
  if p_dispositivo is not null then
    insert into private.pin_devices (local_id, hash, employee_id, source)
    values (p_local_id, private.hash(p_dispositivo), person.id, private.source())
    on conflict (local_id, hash) do update
      set employee_id = excluded.employee_id, source = excluded.source, used_at = now();
  end if;
  if private.manages(pin.employee_id) then
    update private.pins p set known_to = array(
      select unnest(p.known_to) union select access.account() where access.account() is not null
      union select account_id from private.account_devices d where d.hash = private.hash(p_dispositivo))
    where p.local_id = p_local_id and p.hash = pin.hash;
  end if;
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

/** The owner sets another master PIN. */
create function public.rpc_cambiar_pin_maestro(p_local_id uuid, p_pin text) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  if p_local_id not in (select access.owned()) then
    raise insufficient_privilege using message = 'Solo quien es dueño del restaurante puede cambiar el PIN maestro.';
  end if;
  perform private.must_be_own_account((select auth_user_id from public.locales where id = p_local_id));
  perform private.set_pin(p_local_id, null, p_pin);
end $$;
grant execute on function public.rpc_cambiar_pin_maestro to zantivo_account;

/** Nobody manages the account's restaurants any more but the account itself, which makes another master PIN. */
create function private.shut_managers_out(account uuid) returns void
  language plpgsql set search_path = '' as $$
declare restaurant uuid;
begin
  for restaurant in select id from public.locales where auth_user_id = account loop
    delete from private.pins where local_id = restaurant and private.manages(employee_id);
    delete from private.pin_devices where local_id = restaurant and private.manages(employee_id);
    delete from private.sign_ins where local_id = restaurant and private.manages(employee_id);
    delete from public.locales_accesos where local_id = restaurant;
  end loop;
end $$;

/** Whether a PIN is the master PIN, or that of an employee with the same rights. */
create function private.manages(employee uuid) returns boolean language sql stable set search_path = '' as $$
  select employee is null or exists (select from public.employees where id = employee and rol ~ 'Manager')
$$;

-- ---------------------------------------------------------------- people who leave

/**
 * The PINs with which a manager who leaves could come back: those that manage, and all others that this person has made, or
 * entered last on a device of the own account. `p_persona` is an employee, or the right of an account. `id` is an employee's, or
 * the restaurant's for its master PIN; `conocido` says that the person knows it.
 */
create function public.rpc_pines_de_vuelta(p_local_id uuid, p_persona uuid)
  returns table (id uuid, nombre text, rol text, conocido boolean)
  language plpgsql stable security definer set search_path = '' as $$
#variable_conflict use_column
declare
  people uuid[] := array(
    select p_persona
    union select cuenta_id from public.locales_accesos where id = p_persona
    union select c.id from public.locales_accesos a join private.accounts c on c.email = a.email_usuario
    where a.id = p_persona);
begin
  if p_local_id not in (select access.owned()) then return; end if;
  return query
    select coalesce(e.id, p.local_id), coalesce(e.nombre, 'PIN maestro'), coalesce(e.rol, 'Manager'), is_known
    from private.pins p left join public.employees e on e.id = p.employee_id
    cross join lateral (select p.known_to && people or exists (
      select from private.pin_devices d join private.account_devices a on a.hash = d.hash and a.account_id = any (people)
      where d.local_id = p.local_id and d.employee_id is not distinct from p.employee_id) as is_known) known
    where p.local_id = p_local_id and p.employee_id is distinct from p_persona
      and (is_known or private.manages(p.employee_id))
    order by private.manages(p.employee_id) desc, is_known desc, e.nombre nulls first;
end $$;
grant execute on function public.rpc_pines_de_vuelta to zantivo_account;

/**
 * The sales reps who no longer take care of the restaurant, and have made PINs with which its staff still come in. `id` is that
 * of their account, for `rpc_pines_de_vuelta`.
 */
create function public.rpc_antiguos_comerciales(p_local_id uuid) returns table (id uuid, nombre text)
  language sql stable security definer set search_path = '' as $$
  select a.id, c.nombre
  from public.locales l
  join private.accounts a on a.id in (select unnest(p.known_to) from private.pins p where p.local_id = l.id)
    and a.id is distinct from l.auth_user_id and a.email is distinct from l.owner_email
  join public.comerciales c on c.email = a.email and not (c.activo and l.id in (select private.restaurants_of_rep(c.id)))
  where l.id = p_local_id and l.id in (select access.owned()) and not exists (
    select from public.locales_accesos r where r.local_id = l.id and (r.email_usuario = a.email or r.cuenta_id = a.id))
  order by c.nombre
$$;
grant execute on function public.rpc_antiguos_comerciales to zantivo_account;

/**
 * The owner shuts a manager out, an employee or an account, and with that person the PINs that could let them in again, on every
 * device. The employees stay, and need new ones; `p_pin_maestro` takes the place of the master PIN, if that is among them.
 */
create function public.rpc_retirar_acceso(
  p_local_id uuid, p_persona uuid, p_pines uuid[], p_pin_maestro text default null) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  if p_local_id not in (select access.owned()) then
    raise insufficient_privilege using message = 'Solo quien es dueño del restaurante puede retirar accesos.';
  elsif p_local_id = any (p_pines) then
    perform private.must_be_own_account((select auth_user_id from public.locales where id = p_local_id));
  end if;
  delete from public.locales_accesos where local_id = p_local_id and id = p_persona;
  delete from public.employees where local_id = p_local_id and id = p_persona;
  delete from private.pins where local_id = p_local_id and employee_id = any (p_pines);
  delete from private.pin_devices where local_id = p_local_id and employee_id = any (p_pines);
  delete from private.sign_ins where local_id = p_local_id and employee_id = any (p_pines);
  if p_local_id = any (p_pines) then perform private.set_pin(p_local_id, null, p_pin_maestro); end if;
end $$;
grant execute on function public.rpc_retirar_acceso to zantivo_account;
