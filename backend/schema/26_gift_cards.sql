-- Gift cards with a balance, codes for a free dish and codes for a discount.

create table public.tarjetas_regalo (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  codigo text not null check (codigo = upper(trim(codigo)) and codigo <> ''),
  -- 'inactiva' until it is paid
  estado text not null default 'activa' check (estado in ('inactiva', 'activa', 'agotada')),
  fecha_caducidad timestamptz,
  creado_el timestamptz not null default now(),

  importe_inicial numeric,
  saldo_actual numeric check (saldo_actual >= 0),
  comprador_nombre text,
  comprador_telefono text,
  destinatario_nombre text,
  url_imagen text,

  -- 'plato_gratis' for a free dish
  tipo_regalo text,
  producto_id uuid references public.productos on delete set null,
  producto_nombre text,

  -- 'percent', or any other text for a fixed amount
  tipo_descuento text,
  valor_descuento numeric,

  pago_id uuid,
  unique (local_id, codigo)
);
comment on table public.tarjetas_regalo is 'Money: pages read codes, functions sell and spend them.';
comment on column public.tarjetas_regalo.pago_id is 'The payment with which it was sold.';
create index on public.tarjetas_regalo (producto_id);

alter table public.tarjetas_regalo enable row level security;
-- the picture is drawn with the code of the card that has been sold
grant select, update (url_imagen) on public.tarjetas_regalo to zantivo_account, zantivo_staff;
create policy "cashiers handle them" on public.tarjetas_regalo to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));

create trigger remove_old_picture after update of url_imagen or delete on public.tarjetas_regalo
  for each row execute function private.remove_old_picture('url_imagen', 'regalos');
