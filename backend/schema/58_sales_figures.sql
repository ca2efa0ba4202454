-- What the restaurant has sold. Every figure and list of sales takes its rows from these views, so that they agree.

/**
 * The orders that were sold: paid, also when they are still to be cooked or carried, for more than nothing, and no trial.
 * `vendido_el` is when. One whose lines went over into another order is part of that one. The orders of one seating
 * (`sesion_id`) were paid together: they count as one sale.
 */
create view private.sold_orders as
  select *, coalesce(pagado_el, creado_el) as vendido_el from public.comandas
  where (pagado or estado = 'pagada') and estado <> 'cancelada' and total > 0 and not modo_prueba
    and datos_cliente ->> 'consolidada_en_master' is null;

/** Sold orders for which no payment was registered. Of a table one payment stands for all its orders. */
create view private.sold_without_payment as
  select * from private.sold_orders o
  where estado = 'pagada' and datos_cliente ->> 'pago_id' is null
    and not exists (select from public.pagos where comanda_id = o.id)
    and not exists (select from public.pagos where mesa_sesion_id = o.sesion_id);

/**
 * The money of the sales, each amount once, at the moment (`movido_el`) at which it came in or, below zero, was given back.
 * Between two moments it adds up to what a till counts that is open then: with the part of a bill whose rest is unpaid, with
 * the tip of what is taken along, without that of a table. Gift cards count when they pay, not when they are sold.
 * `comanda_id` is the first of the orders paid, null for a part of a bill that is still open; `pago_id` is null for an order
 * without a payment.
 */
create view private.sales as
  select local_id, creado_el as movido_el, importe, metodo_pago, comanda_id, mesa_sesion_id as sesion_id, id as pago_id
  from public.pagos p
  where tipo_pago <> 'giftcard' and not exists (select from public.comandas where id = p.comanda_id and modo_prueba)
  union all
  select local_id, anulado_el, -importe, metodo_pago, comanda_id, mesa_sesion_id, id
  from public.pagos p
  where anulado_el is not null and tipo_pago <> 'giftcard'
    and not exists (select from public.comandas where id = p.comanda_id and modo_prueba)
  union all
  select local_id, vendido_el, total, coalesce(metodo_pago, datos_cliente ->> 'metodo_pago',
    datos_cliente ->> 'payment_method', ''), id, sesion_id, null
  from private.sold_without_payment;
