-- Photos of products are files.

insert into private.bucket_paths (bucket, path, roles) values ('productos', '<local>/%', '{}');

-- Two people may change the options of one group.
alter table public.modificadores add version integer not null default 1;

-- How long the kitchen takes is known from now on.
alter table public.comandas add listo_el timestamptz;

-- Sales are added up by when they were paid.
create index sold_orders on public.comandas (local_id, coalesce(pagado_el, creado_el))
  include (pagado_el, creado_el, total) where (pagado or estado = 'pagada') and estado <> 'cancelada' and total > 0
    and not modo_prueba and datos_cliente ->> 'consolidada_en_master' is null;
create index trial_orders on public.comandas (id) where modo_prueba;
create index cancelled_orders on public.comandas (local_id, creado_el) where estado = 'cancelada';
create index deliveries on public.comandas (local_id, creado_el) where tipo = 'Domicilio';

-- Members keep a prize that is no longer on the menu, by its name.
alter table public.recompensas_clientes alter producto_id drop not null, add producto_nombre text,
  drop constraint recompensas_clientes_producto_id_fkey,
  add foreign key (producto_id) references public.productos on delete set null;
update public.recompensas_clientes r set producto_nombre = p.nombre from public.productos p where p.id = r.producto_id;
alter table public.recompensas_clientes alter producto_nombre set not null;

-- A ticket is looked for by its number.
create function private.end_of_number(ticket text) returns text language sql immutable as $$
  select substring(ticket from '0*(\d+)\s*$')
$$;
create index ticket_numbers on public.pagos (local_id, private.end_of_number(numero_ticket));

-- Two cashiers may change one booking.
alter table public.reservas add version integer not null default 1;
