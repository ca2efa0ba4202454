-- Where a customer lives, as the maps service knows it.
alter table public.clientes add direccion_lugar text;
