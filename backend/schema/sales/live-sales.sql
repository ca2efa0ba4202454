-- Live sales: the service as an owner who is not there sees it, beside the figures of the sales.

/** Whether something was let off an order: a discount, a gift or a benefit of the club. */
create function private.has_discount(items jsonb, customer jsonb) returns boolean language sql immutable as $$
  select items @? '$[*] ? ((@.es_descuento == true || @.es_club_discount == true) && @.precio_unitario < 0)'
    or coalesce(private.number_in(customer, 'descuento_pct'), 0) > 0
    or coalesce(private.number_in(customer, 'descuento_cobro'), 0) > 0
$$;

/**
 * The service of a restaurant: the tables that are seated now, and since the range began (on the day `desde`) the bills that
 * were cancelled and those with a discount. `pendientes` are the last orders that nobody has paid yet, as the history lists
 * sales; of one that costs more since it was paid, what is missing.
 */
create function public.cifras_en_vivo(p_local_id uuid, p_rango text)
  returns table (desde date, mesas integer, cancelaciones integer, descuentos integer, pendientes jsonb)
  language plpgsql stable security definer set search_path = '' as $$
declare
  zone text;
  earliest timestamptz;
begin
  select s.zone, s.since into zone, earliest from private.since(array[p_local_id], p_rango) s;
  return query
  select (earliest at time zone zone)::date,
    (select count(*)::integer from public.mesas where local_id = p_local_id and estado = 'ocupada'),
    (select count(distinct coalesce(sesion_id, id))::integer from public.comandas
      where local_id = p_local_id and creado_el >= earliest and estado = 'cancelada' and total > 0 and not modo_prueba
        and datos_cliente ->> 'consolidada_en_master' is null),
    (select count(distinct coalesce(sesion_id, id))::integer from private.sold_orders o
      where local_id = p_local_id and vendido_el >= earliest and private.has_discount(items, datos_cliente)),
    (select coalesce(jsonb_agg(to_jsonb(open) order by movido_el desc), '[]') from (
      select o.id, o.local_id, 'pendiente' as clase, o.creado_el as movido_el,
        case when o.pagado then private.extra(o, 'por_cobrar') else o.total end as importe, null as base_imponible,
        '' as metodo_pago, o.tipo, null as numero_ticket, null as corregido_por, null as devuelto_el, m.numero_mesa,
        coalesce(nullif(o.nombre_cliente, ''), nullif(o.datos_cliente ->> 'nombre', '')) as cliente,
        coalesce(nullif(o.datos_cliente ->> 'cajero', ''), o.datos_cliente ->> 'camarero') as cajero, null as motivo,
        o.id as comanda_id, null as pago_id, zone as zona_horaria, currency.simbolo, currency.decimales
      from public.comandas o left join public.mesas m on m.id = o.mesa_id, private.currency_of(array[p_local_id]) currency
      where o.local_id = p_local_id and o.estado not in ('pagada', 'cancelada') and o.total > 0
        and (not o.pagado or private.extra(o, 'por_cobrar') > 0) and not o.modo_prueba
      order by o.creado_el desc limit 100) open);
end $$;

grant execute on function public.cifras_en_vivo to zantivo_account, zantivo_staff;
