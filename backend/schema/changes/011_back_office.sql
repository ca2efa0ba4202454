-- Photos of products are files.

insert into private.bucket_paths (bucket, path, roles) values ('productos', '<local>/%', '{}');

-- Two people may change the options of one group.
alter table public.modificadores add version integer not null default 1;

-- How long the kitchen takes is known from now on.
alter table public.comandas add listo_el timestamptz;

-- Sales are added up by when they were paid.
create index sold_orders on public.comandas (local_id, coalesce(pagado_el, creado_el)) where pagado or estado = 'pagada';
create index trial_orders on public.comandas (id) where modo_prueba;
