-- Orders from a restaurant's web page. The service makes them, never a page: their customers get mail from it.

create function private.refuse_invented_online_order() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user in ('zantivo_account', 'zantivo_staff') then
    raise insufficient_privilege using message = 'Los pedidos online solo llegan por la página web del restaurante.';
  end if;
  return new;
end $$;
create trigger refuse_invented before insert on public.comandas
  for each row when (new.datos_cliente ->> 'canal_reparto' = 'web')
  execute function private.refuse_invented_online_order();
create trigger refuse_turned before update of datos_cliente on public.comandas
  for each row when (new.datos_cliente ->> 'canal_reparto' = 'web'
    and old.datos_cliente ->> 'canal_reparto' is distinct from 'web')
  execute function private.refuse_invented_online_order();

create table private.told_ready (comanda_id uuid primary key references public.comandas on delete cascade);
comment on table private.told_ready is 'Orders whose customer has had the mail that they are ready.';
