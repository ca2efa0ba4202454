-- The operators of the service itself. They reach every restaurant as its owner does.

create table public.superadmins (
  id uuid primary key default gen_random_uuid(),
  email text not null unique check (email = lower(trim(email))),
  nombre text
);
comment on table public.superadmins is 'Operators are made by hand in the database: no page lists, adds or removes them.';
alter table public.superadmins enable row level security;
