-- Restaurants that visitors try out, and who they are.
create table private.demos (
  local_id uuid primary key references public.locales on delete cascade,
  ends_at timestamptz not null default now() + interval '1 day'
);
create index on private.demos (ends_at);
create table public.demo_leads (
  id uuid primary key default gen_random_uuid(),
  creado_el timestamptz not null default now(),
  nombre text not null check (trim(nombre) <> ''),
  email text not null check (trim(email) <> ''),
  telefono text,
  restaurante text,
  localidad text
);
create index on public.demo_leads (creado_el);
