-- Bookings of tables, the waiting list among them.

create table public.reservas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  version integer not null default 1,
  estado text not null default 'pendiente'
    check (estado in ('pendiente', 'confirmada', 'sentada', 'espera', 'cancelada', 'no_show')),
  fecha date not null,
  -- 'HH:MM', with seconds on the waiting list; shown as it was written
  hora text not null,
  pax integer not null check (pax >= 1),
  cliente_id uuid,
  nombre_cliente text,
  telefono_cliente text,
  email_cliente text,
  direccion text,
  notas text,
  -- the first of the tables
  mesa_id uuid,
  mesas_ids uuid[] not null default '{}',
  creado_el timestamptz not null default now(),
  -- whoever holds it confirms or cancels the booking without a sign-in
  confirmation_token text not null unique
    default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  foreign key (mesa_id, local_id) references public.mesas (id, local_id) on delete set null (mesa_id),
  foreign key (cliente_id, local_id) references public.clientes (id, local_id) on delete set null (cliente_id)
);
create index on public.reservas (local_id, fecha, hora);
create index on public.reservas (local_id, telefono_cliente);
create index on public.reservas (cliente_id);
create index on public.reservas (mesa_id);

alter table public.reservas enable row level security;
grant select,
  insert (id, local_id, estado, fecha, hora, pax, cliente_id, nombre_cliente, telefono_cliente, email_cliente,
    direccion, notas, mesa_id, mesas_ids),
  update (estado, fecha, hora, pax, cliente_id, nombre_cliente, telefono_cliente, email_cliente,
    direccion, notas, mesa_id, mesas_ids)
  on public.reservas to zantivo_account, zantivo_staff;
create policy "cashiers keep them" on public.reservas to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));
call private.versioned('reservas');
call private.feed('reservas');
