-- Guests order from their phones: each is one diner of a seating.
update public.comensales c set device_id = null where exists (
  select from public.comensales o where o.sesion_id = c.sesion_id and o.device_id = c.device_id and o.id < c.id);
drop index public.comensales_sesion_id_idx;
create unique index one_diner_a_phone on public.comensales (sesion_id, device_id);
