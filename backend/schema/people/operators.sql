-- The operators of the service itself. They reach every restaurant as its owner does.

create table public.superadmins (
  id uuid primary key default gen_random_uuid(),
  email text not null unique check (email = lower(trim(email))),
  nombre text
);
comment on table public.superadmins is 'Operators are made by hand in the database: no page lists, adds or removes them.';
alter table public.superadmins enable row level security;

/** The signed-in operator, or no row. */
create function public.check_superadmin() returns setof public.superadmins
  language sql stable security definer set search_path = '' as $$
  select * from public.superadmins where email = access.email()
$$;
grant execute on function public.check_superadmin to zantivo_anon, zantivo_account, zantivo_staff;

/** Whether the restaurant is in the care of the signed-in sales representative. There are none yet. */
create function public.check_comercial_local(p_local_id uuid) returns boolean
  language sql stable set search_path = '' as 'select false';
grant execute on function public.check_comercial_local to zantivo_anon, zantivo_account, zantivo_staff;
