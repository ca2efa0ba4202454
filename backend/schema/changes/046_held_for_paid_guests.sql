-- What is held for guests who have paid waits until others sit down there: each table knows who sat there last, and each order
-- whether it holds something.
alter table public.mesas add ultima_sesion_id uuid;
update public.mesas m set ultima_sesion_id = coalesce(sesion_actual_id, (
  select id from public.mesa_sesiones where mesa_id = m.id order by creado_el desc limit 1));
alter table public.comandas add en_espera boolean generated always as (
  items @? '$[*] ? (@.estado_item == "en_espera" || @.nombre == "Para más tarde" && !(@.estado_item == "servido"
    || @.estado_item == "listo" || @.estado_item == "entregado" || @.estado_item == "cancelado"))'
) stored;
