-- Sales reps earn a part of the price that held in the month.
create table private.past_prices (
  plan text not null,
  precio_mensual numeric not null,
  hasta timestamptz not null default now()
);

-- Sales of some years are added up without a look at each order.
create index sold_without_payment on public.comandas (local_id, coalesce(pagado_el, creado_el))
  where (pagado or estado = 'pagada') and estado <> 'cancelada' and total > 0 and not modo_prueba
    and datos_cliente ->> 'consolidada_en_master' is null and estado = 'pagada' and datos_cliente ->> 'pago_id' is null;
