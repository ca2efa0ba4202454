-- What the access rules ask: which restaurants a caller may work for, and as what.
-- A rule compares with a set that is worked out once for the whole query:
--   using (local_id in (select access.restaurants()))
-- They are asked all day. So they are written in plpgsql, which keeps its plans; SQL would make them anew for each call. Most
-- people work in one restaurant: whoever expects a thousand, as the database does by itself, goes through all that there are.

-- this one becomes part of whatever asks for it, as long as it has no search path of its own
create function access.claims() returns jsonb language sql stable as $$
  select coalesce(nullif(current_setting('request.claims', true), '')::jsonb, '{}')
$$;

/** The signed-in account, or null. */
create function access.account() returns uuid
  language plpgsql stable security definer set search_path = '' as $$
begin
  return (select s.account_id from private.sign_ins s where s.id = (access.claims() ->> 'session')::uuid);
end $$;

/** The e-mail of the signed-in account once the address is confirmed, or null. */
create function access.email() returns text
  language plpgsql stable security definer set search_path = '' as $$
begin
  return (select email from private.accounts where id = access.account() and confirmed_at is not null);
end $$;

/** The employee signed in on this device, or null. */
create function access.employee() returns uuid
  language plpgsql stable security definer set search_path = '' as $$
begin
  return (select s.employee_id from private.sign_ins s where s.id = (access.claims() ->> 'session')::uuid);
end $$;

/** Every restaurant the caller may work for, with the roles held there. Owners and managers hold "Manager". */
create function private.posts() returns table (local_id uuid, roles text[], owns boolean)
  language plpgsql stable rows 3 security definer set search_path = '' as $$
#variable_conflict use_column
declare
  here private.sign_ins;
  address text;
begin
  select * into here from private.sign_ins where id = (access.claims() ->> 'session')::uuid;

  -- staff on a device: the master PIN, or an employee who still works there
  if here.local_id is not null then
    return query
      select l.id,
        regexp_split_to_array(case when here.employee_id is null then 'Manager' else trim(e.rol) end, '\s*,\s*'),
        false
      from public.locales l left join public.employees e on e.id = here.employee_id and e.local_id = l.id
      where l.id = here.local_id and l.eliminado_el is null and (here.employee_id is null or e.estado = 'activo');
    return;
  end if;

  -- an account: what it made or was handed, and what belongs or is open to its confirmed address
  select email into address from private.accounts where id = here.account_id and confirmed_at is not null;
  return query
    select l.id, array['Manager'], true from public.locales l
    where l.eliminado_el is null and (l.auth_user_id = here.account_id or l.owner_email = address)
    union all
    select a.local_id, array['Manager'], false
    from public.locales_accesos a join public.locales l on l.id = a.local_id and l.eliminado_el is null
    where a.email_usuario = address or a.cuenta_id = here.account_id
    union all
    select l.id, array['Manager'], true from public.locales l
    where exists (select from public.superadmins o where o.email = address)
    union all
    select restaurant, array['Manager'], false
    from public.comerciales c, private.restaurants_of_rep(c.id) restaurant
    where c.email = address and c.activo;
end $$;

/**
 * Who of this restaurant's staff is calling, under the name that the pages show. Null for guests, and for what runs by itself.
 */
create function private.colleague_at(restaurant uuid) returns text
  language plpgsql stable security definer set search_path = '' as $$
begin
  return (select coalesce((select nombre from public.employees where id = access.employee()), 'Manager')
    from private.posts() where local_id = restaurant limit 1);
end $$;

/** The restaurants the caller works for, in any role. */
create function access.restaurants() returns setof uuid
  language plpgsql stable rows 3 security definer set search_path = '' as $$
begin
  return query select local_id from private.posts();
end $$;

/** The restaurants where the caller holds one of these roles, or manages. */
create function access.restaurants_as(variadic needed text[]) returns setof uuid
  language plpgsql stable rows 3 security definer set search_path = '' as $$
begin
  return query select local_id from private.posts() where roles && (needed || 'Manager'::text);
end $$;

/** The restaurants the caller manages: its owners, managers and whoever holds the master PIN. */
create function access.managed() returns setof uuid
  language plpgsql stable rows 3 security definer set search_path = '' as $$
begin
  return query select local_id from private.posts() where 'Manager' = any (roles);
end $$;

/** The restaurants the caller owns. */
create function access.owned() returns setof uuid
  language plpgsql stable rows 3 security definer set search_path = '' as $$
begin
  return query select local_id from private.posts() where owns;
end $$;

/**
 * The restaurants whose settings the caller keeps: the own ones, and the one whose master PIN opened this device. Other
 * managers, with an account or a PIN, keep what the daily work needs.
 */
create function access.in_charge() returns setof uuid
  language plpgsql stable rows 3 security definer set search_path = '' as $$
begin
  return query select local_id from private.posts()
    where owns or 'Manager' = any (roles) and access.account() is null and access.employee() is null;
end $$;

/**
 * Since when the caller reads what is closed: orders, payments, tickets. Tills and managers read all of it. Others read what
 * belongs to the service that is running: since the till was opened, and at least this day's, which ends at six in the morning.
 */
create function access.reads_since() returns timestamptz
  language plpgsql stable security definer set search_path = '' as $$
begin
  -- who does not manage is signed in at one restaurant
  return (select case when bool_or(roles && '{Cajero,Manager}') then '-infinity' else min(least(
      (date_trunc('day', now() at time zone zona_horaria - interval '6 hours') + interval '6 hours') at time zone zona_horaria,
      (select min(abierto_el) from public.apertura_caja where local_id = l.id and activa))) end
    from private.posts() p join public.locales l on l.id = p.local_id);
end $$;

/** The seatings of the guests who are in the caller's restaurants now. */
create function access.live_seatings() returns setof uuid
  language plpgsql stable rows 3 security definer set search_path = '' as $$
begin
  return query select sesion_actual_id from public.mesas
    where local_id in (select access.restaurants()) and sesion_actual_id is not null;
end $$;

/** The employee who is signed in here and delivers, or null. */
create function access.rider() returns uuid
  language plpgsql stable security definer set search_path = '' as $$
begin
  return (select access.employee() where exists (select from private.posts() where 'Repartidor' = any (roles)));
end $$;

/** The table whose QR token the caller's page sends, or null. */
create function access.table_id() returns uuid
  language plpgsql stable security definer set search_path = '' as $$
begin
  return (select id from public.mesas where qr_code_data = nullif(current_setting('request.table_token', true), ''));
end $$;

/** The restaurant of that table, or null. */
create function access.table_restaurant() returns uuid
  language plpgsql stable security definer set search_path = '' as $$
begin
  return (select local_id from public.mesas where id = access.table_id());
end $$;

/** Stops what only an owner's account may do. The service's own work has nobody signed in. */
create function access.must_own(restaurant uuid) returns void
  language plpgsql stable security definer set search_path = '' as $$
begin
  if access.claims() ? 'session' and restaurant not in (select access.owned()) then
    raise insufficient_privilege using
      message = 'El NIF y las cuentas de cobro los cambia solo quien es dueño del restaurante, con su cuenta.';
  end if;
end $$;

/** Stops a function that runs with more rights than its caller, unless the caller works for the restaurant. */
create function access.must_work_for(restaurant uuid, variadic needed text[] default '{}') returns void
  language plpgsql stable security definer set search_path = '' as $$
begin
  if not exists (
    select from private.posts()
    where local_id = restaurant and (needed = '{}' or roles && (needed || 'Manager'::text))
  ) then
    raise insufficient_privilege using message = 'No tienes permiso en este restaurante.';
  end if;
end $$;

grant execute on function
  access.claims, access.account, access.email, access.employee, access.restaurants, access.restaurants_as,
  access.managed, access.owned, access.in_charge, access.reads_since, access.live_seatings, access.rider,
  access.table_id, access.table_restaurant, access.must_own, access.must_work_for
  to zantivo_anon, zantivo_account, zantivo_staff;
