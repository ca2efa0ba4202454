-- Whoever removes a restaurant, a table or a card payment finds what names it by an index.
create index on public.carrito_compartido (local_id);
create index on public.comensales (local_id);
create index on public.mesa_sesiones (local_id);
create index on public.pedidos_lineas (local_id);
create index on public.pending_table_payments (local_id);
create index on public.pending_table_payments (mesa_id);
create index on public.pending_table_payments (comensal_id);
create index on public.pending_table_payments (cliente_id) where cliente_id is not null;
create index on public.cobros_datafono (local_id);
create index on public.cobros_datafono (mesa_id);
create index on public.cobros_datafono (pago_id);
create index on public.pagos (ticket_fiscal_id) where ticket_fiscal_id is not null;
create index on public.comercial_ventas (local_id);
create index on public.retiradas_caja (local_id);
