-- The steps that a new restaurant still lacks before its first order reaches the kitchen.

create function public.primeros_pasos(p_local_id uuid) returns table (
  categorias boolean, productos boolean, sirve_mesas boolean, salones boolean, mesas boolean, impresoras boolean,
  impresora boolean, camareros boolean, camareros_con_pin boolean, nif boolean, caja_abierta boolean, pedidos boolean)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform access.must_work_for(p_local_id, 'Manager');
  return query
    with here as (select p_local_id as id),
    waiters as (
      select e.id from public.employees e, here
      where e.local_id = here.id and e.estado = 'activo' and e.rol ~ 'Camarero|Cajero|Manager')
    select
      exists (select from public.categorias c where c.local_id = here.id),
      -- a set menu may consist of dishes that are no products
      exists (select from public.productos p where p.local_id = here.id)
        or exists (select from public.menu_items i where i.local_id = here.id),
      exists (select from public.locales l where l.id = here.id
        and l.config_servicio ->> 'salon' is distinct from 'false'),
      exists (select from public.salones s where s.local_id = here.id and not s.es_virtual),
      exists (select from public.mesas m where m.local_id = here.id and m.forma not like 'wall%'
        and not exists (select from public.salones s where s.id = m.salon_id and s.es_virtual)),
      exists (select from public.locales l where l.id = here.id
          and concat(l.config_impresoras ->> 'kitchen', l.config_impresoras ->> 'bar') <> '')
        or exists (select from public.kds_stations k where k.local_id = here.id and k.impresora_ip <> '')
        or exists (select from public.terminales t where t.local_id = here.id and t.impresora_ip <> ''),
      -- one that has an address prints nothing without its mode
      private.kitchen_printers(here.id) > 0
        or exists (select from public.terminales t where t.local_id = here.id and t.impresora_ip <> '' and t.impresora_epos),
      exists (select from waiters),
      exists (select from waiters w join private.pins p on p.employee_id = w.id),
      exists (select from public.locales l where l.id = here.id and l.nif_fiscal <> ''),
      exists (select from public.apertura_caja a where a.local_id = here.id and a.activa),
      exists (select from public.comandas c where c.local_id = here.id)
    from here;
end $$;
grant execute on function public.primeros_pasos to zantivo_account, zantivo_staff;
