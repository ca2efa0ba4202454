-- Photos of products are files.
insert into private.bucket_paths (bucket, path, roles) values ('productos', '<local>/%', '{}');

-- Two people may change the same group of options, or the same booking.
alter table public.modificadores add version integer not null default 1;
alter table public.reservas add version integer not null default 1;

-- How long the kitchen takes is known from now on.
alter table public.comandas add listo_el timestamptz;

-- Members keep a prize that is no longer on the menu, by its name.
alter table public.recompensas_clientes alter producto_id drop not null, add producto_nombre text,
  drop constraint recompensas_clientes_producto_id_fkey,
  add foreign key (producto_id) references public.productos on delete set null;
update public.recompensas_clientes r set producto_nombre = p.nombre from public.productos p where p.id = r.producto_id;
alter table public.recompensas_clientes alter producto_nombre set not null;

-- The owner's figures of a year, and a ticket by its number, are found without reading every order and payment.
create index sold_orders on public.comandas (local_id, coalesce(pagado_el, creado_el))
  include (pagado_el, creado_el, total) where (pagado or estado = 'pagada') and estado <> 'cancelada' and total > 0
    and not modo_prueba and datos_cliente ->> 'consolidada_en_master' is null;
create index trial_orders on public.comandas (id) where modo_prueba;
create index cancelled_orders on public.comandas (local_id, creado_el) where estado = 'cancelada';
create index deliveries on public.comandas (local_id, creado_el) where tipo = 'Domicilio';
create function private.end_of_number(ticket text) returns text language sql immutable as $$
  select substring(ticket from '0*(\d+)\s*$')
$$;
create index ticket_numbers on public.pagos (local_id, private.end_of_number(numero_ticket));

-- Guests turn their tickets into invoices.
create table public.facturas_clientes (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales,
  numero_factura text not null,
  serie text not null,
  ejercicio integer not null,
  numero integer not null,
  creado_el timestamptz not null default now(),
  fecha date not null,
  venta_id uuid not null,
  numero_ticket text,
  rectifica_id uuid unique references public.facturas_clientes,
  cliente_nif text not null,
  cliente_nombre text not null,
  cliente_direccion text not null default '',
  cliente_email text not null default '',
  items jsonb not null,
  total_bruto numeric not null,
  iva_pct numeric not null,
  iva_importe numeric not null,
  total_con_iva numeric not null,
  emisor jsonb not null,
  unique (local_id, serie, ejercicio, numero)
);
create index on public.facturas_clientes (local_id, creado_el desc);
create index on public.facturas_clientes (venta_id);

-- The VAT of a quarter is found without reading every ticket. Restaurants sort their expenses from the start.
create index on public.tickets_fiscales (local_id, fecha);
drop index public.tickets_fiscales_comandas_ids_idx;
create index on public.tickets_fiscales using gin (comandas_ids) with (fastupdate = off);
insert into public.gastos_categorias (local_id, nombre, orden, usar_en_escandallos)
select l.id, usual.nombre, usual.orden, usual.orden <= 2
from public.locales l,
  unnest('{Alimentación,Bebidas,Limpieza y desechables,Alquiler,"Luz, agua y gas","Teléfono e internet",Personal,"Maquinaria y menaje",Reparaciones,"Gestoría y seguros",Publicidad,Otros}'::text[])
  with ordinality as usual (nombre, orden)
where not exists (select from public.gastos_categorias where local_id = l.id);
-- Expenses that come back are entered by themselves from now on, and not for the time before.
alter table public.gastos_recurrentes add activo_desde date not null default current_date;

-- Documents of expenses are kept with their rows, and fill a catalogue of supplier prices.
alter table private.buckets add is_private boolean not null default false;
insert into private.buckets (name, most_bytes, media_types, is_private) values ('facturas', 8 * 1024 * 1024,
  '{image/jpeg,image/png,image/webp,image/gif,image/heic,image/heif,image/tiff,application/pdf}', true);
create table public.factura_lineas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  factura_id uuid not null references public.facturas_gastos on delete cascade,
  posicion integer not null default 0,
  producto_nombre text not null,
  cantidad numeric,
  unidad text,
  precio_unitario numeric,
  total_linea numeric,
  iva_porcentaje numeric,
  creado_el timestamptz not null default now()
);
create index on public.factura_lineas (factura_id);
create index on public.factura_lineas (local_id);
create table public.productos_catalogo (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre_display text not null,
  unidad_base text not null default 'ud',
  precio_ultimo numeric,
  precio_anterior numeric,
  ultima_variacion_pct numeric,
  umbral_alerta_pct numeric not null default 5 check (umbral_alerta_pct between 0 and 100),
  variacion_pendiente_revision boolean not null default false,
  actualizado_el timestamptz not null default now()
);
create index on public.productos_catalogo (local_id, actualizado_el desc);
create table public.factura_linea_matches_pendientes (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  factura_linea_id uuid not null unique references public.factura_lineas on delete cascade,
  estado text not null default 'pendiente' check (estado in ('pendiente', 'vinculado', 'nuevo')),
  candidatos_sugeridos jsonb not null default '[]',
  creado_el timestamptz not null default now()
);
create index on public.factura_linea_matches_pendientes (local_id, creado_el desc);
create table private.supplier_names (
  local_id uuid not null references public.locales on delete cascade,
  name text not null,
  unit text not null,
  letters text[] not null,
  product_id uuid references public.productos_catalogo on delete set null,
  primary key (local_id, name, unit)
);
create index on private.supplier_names (product_id);
create table private.matched_lines (
  line_id uuid primary key references public.factura_lineas on delete cascade,
  outcome text not null check (outcome in ('created', 'matched', 'pending', 'no price')),
  product_id uuid references public.productos_catalogo on delete set null,
  is_dearer boolean not null default false
);
create index on private.matched_lines (product_id);

-- What members have earned is known of each payment. That of earlier ones is worked out from their orders.
create table private.earnings (
  payment uuid not null references public.pagos on delete cascade,
  customer uuid not null references public.clientes on delete cascade,
  spent numeric not null default 0,
  points integer not null default 0,
  cashback numeric not null default 0,
  visits integer not null default 0,
  card uuid references public.menu_loyalty_cards on delete cascade,
  stamps integer not null default 0,
  free_menus integer not null default 0
);
create index on private.earnings (payment);
create index on private.earnings (customer);
create index on private.earnings (card);
insert into private.earnings (payment, customer, spent, points, cashback)
select p.id, o.cliente_id, amount, round(amount * coalesce(nullif(rules.puntos_por_euro, 0), 10)),
  round(amount * coalesce(nullif(rules.porcentaje_cashback, 0), 5) / 100,
    coalesce(substring(l.config_fiscal ->> 'moneda_decimales' from '^\d')::integer, 2))
from public.pagos p join public.comandas o on o.id = p.comanda_id join public.locales l on l.id = p.local_id
  left join public.config_marketing rules on rules.local_id = p.local_id,
  lateral (select p.importe + case when p.tipo_pago = 'completo' and jsonb_typeof(p.datos_cliente -> 'propina') = 'number'
    then (p.datos_cliente ->> 'propina')::numeric else 0 end as amount) handed_in
where p.estado = 'confirmado' and o.cliente_id is not null and amount > 0;
-- one visit for each bill, and for each guest who paid for dishes
insert into private.earnings (payment, customer, visits)
select distinct on (case when p.tipo_pago = 'parcial_por_items' then p.id else p.comanda_id end) p.id, e.customer, 1
from private.earnings e join public.pagos p on p.id = e.payment
order by case when p.tipo_pago = 'parcial_por_items' then p.id else p.comanda_id end, p.creado_el desc;

-- Managers whom no mail reaches get in by the link that the owner passes on.
alter table public.locales_accesos add cuenta_id uuid references private.accounts on delete set null;
create index on public.locales_accesos (cuenta_id);
