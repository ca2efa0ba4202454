-- Receipts say a secret of their own. Those that were printed before say an id, and still lead to their invoice.
create table private.invoice_links (
  link uuid primary key default gen_random_uuid(),
  sale uuid not null unique
);
insert into private.invoice_links (link, sale)
select id, id from public.comandas where estado <> 'cancelada' union all select id, id from public.pagos;

-- Dishes are counted too, several at once.
alter table private.tries add units integer not null default 1;
