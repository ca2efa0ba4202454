-- Orders from a restaurant's web page. The service makes them, never a page: their customers get mail from it.

create trigger refuse_invented before insert on public.comandas
  for each row when (new.datos_cliente ->> 'canal_reparto' = 'web')
  execute function private.refuse_by_hand('Los pedidos online solo llegan por la página web del restaurante.');
create trigger refuse_turned before update of datos_cliente on public.comandas
  for each row when (new.datos_cliente ->> 'canal_reparto' = 'web'
    and old.datos_cliente ->> 'canal_reparto' is distinct from 'web')
  execute function private.refuse_by_hand('Los pedidos online solo llegan por la página web del restaurante.');

create table private.told_ready (comanda_id uuid primary key references public.comandas on delete cascade);
comment on table private.told_ready is 'Orders whose customer has had the mail that they are ready.';
