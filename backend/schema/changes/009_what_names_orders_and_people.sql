-- Whoever asks which tickets name an order, or removes a customer or an employee, reads no whole table for it.
create index on public.tickets_fiscales using gin (comandas_ids);
create index on public.comensales (cliente_id) where cliente_id is not null;
create index on public.mesas (cliente_id) where cliente_id is not null;
create index on private.pin_devices (employee_id);
