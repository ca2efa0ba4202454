-- guests
create index tables_without_pax on public.mesas (local_id) where estado = 'ocupada' and pax is null;
