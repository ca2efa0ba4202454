-- Guests order from their phones: each is one diner of a seating.
update public.comensales c set device_id = null where exists (
  select from public.comensales o where o.sesion_id = c.sesion_id and o.device_id = c.device_id and o.id < c.id);
drop index public.comensales_sesion_id_idx;
create unique index one_diner_a_phone on public.comensales (sesion_id, device_id);

-- The backend works out what a line of the diners' cart becomes in the order.
delete from public.carrito_compartido;
alter table public.carrito_compartido add lineas jsonb not null default '[]';
create table private.cart_lines (
  id uuid primary key,
  sesion_id uuid not null references public.mesa_sesiones on delete cascade,
  removed boolean not null default false
);
create index on private.cart_lines (sesion_id);
