-- The guests at a table who order from their own phones, and the cart they share.

create table public.comensales (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  sesion_id uuid not null references public.mesa_sesiones on delete cascade,
  nombre text not null,
  es_anfitrion boolean not null default false,
  device_id text,
  tipo_pedido text default 'grupal',
  color_asignado text check (color_asignado ~* '^#[0-9a-f]{6}$'),
  cliente_id uuid,
  listo boolean not null default false,
  ultima_conexion timestamptz,
  foreign key (cliente_id, local_id) references public.clientes (id, local_id) on delete set null (cliente_id)
);
comment on table public.comensales is 'A diner of a seating.';
create unique index one_diner_a_phone on public.comensales (sesion_id, device_id);
create index on public.comensales (cliente_id) where cliente_id is not null;

alter table public.comensales enable row level security;
-- whoever names a phone's `device_id` is that guest, and gets the invoice
grant select (id, local_id, sesion_id, nombre, es_anfitrion, tipo_pedido, color_asignado, cliente_id, listo, ultima_conexion)
  on public.comensales to zantivo_account, zantivo_staff;
grant select (id, sesion_id) on public.comensales to zantivo_anon;
create policy "staff see the diners" on public.comensales for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero')));
create policy "diners see their own seating" on public.comensales for select to zantivo_anon
  using (sesion_id = (select sesion_actual_id from public.mesas where id = access.table_id()));
create trigger tell_change after insert or delete on public.comensales
  for each row execute function private.tell_change();
-- that a phone is still there is no news: the others ask for it with the rest
create trigger tell_update after update of nombre, listo, cliente_id on public.comensales
  for each row execute function private.tell_change();

create table public.carrito_compartido (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  mesa_id uuid not null references public.mesas on delete cascade,
  sesion_id uuid not null references public.mesa_sesiones on delete cascade,
  comensal_id uuid not null references public.comensales on delete cascade,
  cantidad integer not null default 1 check (cantidad >= 1),
  -- what the phones show
  item_data jsonb not null,
  created_at timestamptz not null default now(),
  -- the order lines that it becomes, worked out by the backend
  lineas jsonb not null default '[]'
);
comment on table public.carrito_compartido is
  'One line of the cart that the diners of a seating fill together before they order.';
create index on public.carrito_compartido (sesion_id, created_at);
create index on public.carrito_compartido (mesa_id);
create index on public.carrito_compartido (comensal_id);

alter table public.carrito_compartido enable row level security;
grant select (id, local_id, mesa_id, sesion_id, comensal_id, cantidad, item_data, created_at) on public.carrito_compartido
  to zantivo_account, zantivo_staff;
grant select (id, mesa_id) on public.carrito_compartido to zantivo_anon;
create policy "staff see the carts" on public.carrito_compartido for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero')));
create policy "diners see their own seating" on public.carrito_compartido
  for select to zantivo_anon
  using (sesion_id = (select sesion_actual_id from public.mesas where id = access.table_id()));
call private.feed('carrito_compartido');

-- Every line that has been in a seating's cart: a phone that heard no answer sends it again, perhaps when the kitchen has it.
create table private.cart_lines (
  id uuid primary key,
  sesion_id uuid not null references public.mesa_sesiones on delete cascade,
  removed boolean not null default false
);
create index on private.cart_lines (sesion_id);
