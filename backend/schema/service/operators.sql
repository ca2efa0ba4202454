-- The operators of the service itself. They reach every restaurant as its owner does.

create table public.superadmins (
  id uuid primary key default gen_random_uuid(),
  email text not null unique check (email = lower(trim(email))),
  nombre text,
  -- named in the settings of the service, and gone when they no longer name it
  de_ajustes boolean not null default false
);
comment on table public.superadmins is
  'The settings name them, or somebody adds them by hand in the database: no page lists, adds or removes them.';
alter table public.superadmins enable row level security;

/** Whether an operator is signed in. */
create function access.operates() returns boolean
  language sql stable security definer set search_path = '' as $$
  select exists (select from public.superadmins where email = access.email())
$$;
grant execute on function access.operates to zantivo_anon, zantivo_account, zantivo_staff;

/** Stops what only operators may do. Whatever reaches over all restaurants begins with it. */
create function private.must_operate() returns void
  language plpgsql stable set search_path = '' as $$
begin
  if not access.operates() then
    raise insufficient_privilege using message = 'Solo pueden hacerlo los operadores del servicio.';
  end if;
end $$;

/** The signed-in operator, or no row. */
create function public.check_superadmin() returns table (id uuid, email text, nombre text)
  language sql stable security definer set search_path = '' as $$
  select id, email, nombre from public.superadmins where email = access.email()
$$;
grant execute on function public.check_superadmin to zantivo_anon, zantivo_account, zantivo_staff;

/** Keeps the operators that the settings name, as the service starts. Those no longer named are none from then on. */
create function private.keep_operators(addresses text[]) returns void language sql set search_path = '' as $$
  delete from public.superadmins where de_ajustes and email <> all (addresses);
  insert into public.superadmins (email, de_ajustes) select unnest(addresses), true on conflict do nothing
$$;

-- ---------------------------------------------------------------- restaurants

/** The restaurants of the service. What visitors try out for a day is none. */
create view private.customers as
  select * from public.locales l where not exists (select from private.demos d where d.local_id = l.id);

create function public.superadmin_get_locales() returns table (
  id uuid, nombre text, email text, owner_email text, ciudad text, creado_en timestamptz, suspendido boolean,
  subscription_status text, plan_suscripcion text)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return query
    select c.id, c.nombre, c.owner_email, c.owner_email, c.ciudad, c.creado_el, c.suspendido, c.subscription_status,
      c.plan_suscripcion
    from private.customers c order by c.creado_el desc;
end $$;

create function public.superadmin_get_locales_eliminados_ids() returns table (id uuid)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return query select c.id from private.customers c where c.eliminado_el is not null;
end $$;

create function public.superadmin_get_locales_status() returns table (id uuid, subscription_status text)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return query select c.id, c.subscription_status from private.customers c;
end $$;

create function public.superadmin_update_local(p_local_id uuid, p_suspendido boolean) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  update public.locales set suspendido = p_suspendido where id = p_local_id;
  if not found then raise no_data_found using message = 'Este restaurante ya no existe.'; end if;
end $$;

/** Nobody signs in there any more. Its books stay, as the law asks. */
create function public.superadmin_delete_local(p_local_id uuid) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  update public.locales set eliminado_el = coalesce(eliminado_el, now()) where id = p_local_id;
  if not found then raise no_data_found using message = 'Este restaurante ya no existe.'; end if;
end $$;

/** Brings a deleted restaurant back, as it was. It is called by hand: `select private.restore_restaurant('<id>')`. */
create function private.restore_restaurant(restaurant uuid) returns text language sql set search_path = '' as $$
  update public.locales set eliminado_el = null where id = restaurant returning nombre
$$;

grant execute on function public.superadmin_get_locales, public.superadmin_get_locales_eliminados_ids,
  public.superadmin_get_locales_status, public.superadmin_update_local, public.superadmin_delete_local to zantivo_account;
