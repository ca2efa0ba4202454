-- Unused prizes whose product is deleted were lost: their members have the points again.
update public.recompensas_clientes set fecha_expiracion = now() where estado = 'Pendiente' and producto_id is null;
