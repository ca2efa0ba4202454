create table private.told_ready (comanda_id uuid primary key references public.comandas on delete cascade);
