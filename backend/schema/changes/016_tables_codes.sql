-- Receipts say a secret of their own. Those that were printed before say an id, and still lead to their invoice.
create table private.invoice_links (
  link uuid primary key default gen_random_uuid(),
  sale uuid not null unique
);
insert into private.invoice_links (link, sale)
select id, id from public.comandas where estado <> 'cancelada' and (mesa_id is null or pagado)
union all select id, id from public.pagos;

-- Dishes are counted too, several at once.
alter table private.tries add units integer not null default 1;

-- Who earns at the till is said with each payment. The guests who are just paying have had their member all along.
update public.pagos p set socio_id = m.cliente_id from public.mesas m
where p.mesa_sesion_id = m.sesion_actual_id and p.socio_id is null and p.estado = 'confirmado';
