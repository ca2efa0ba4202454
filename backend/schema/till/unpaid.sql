-- Unpaid tables and orders. Each till closes its own drawer; only the last one waits for the tables, and cancels what is left.

/** Whether another till is open, which goes on serving. */
create function private.has_colleague(till public.apertura_caja) returns boolean language sql stable set search_path = '' as $$
  select exists (select from public.apertura_caja where local_id = till.local_id and activa and id <> till.id)
$$;

/** When the first till was opened of those that have taken turns without a break until this one. */
create function private.service_began(till public.apertura_caja) returns timestamptz
  language sql stable set search_path = '' as $$
  select abierto_el from public.apertura_caja first
  where local_id = till.local_id and abierto_el <= till.abierto_el and not exists (
    select from public.apertura_caja where local_id = first.local_id and abierto_el < first.abierto_el
      and coalesce(cerrado_el, 'infinity') > first.abierto_el)
  order by abierto_el desc limit 1
$$;

/** Whether the customer has paid the rider, who brings the money to a till. */
create function private.is_with_rider(placed public.comandas) returns boolean
  language sql immutable set search_path = '' as $$
  select placed.estado = 'entregado' and coalesce(placed.datos_cliente -> 'cobrado_por_rider' = 'true', false)
$$;

/**
 * Unpaid work that keeps the last till open: busy tables, and orders since the service began that nobody has paid. Not a table
 * where somebody has only scanned the code, or has paid and waits for a dish; nor what is ordered for tomorrow, which is paid
 * tomorrow; nor what a platform collects.
 */
create function private.still_unpaid(till public.apertura_caja) returns jsonb
  language plpgsql stable set search_path = '' as $$
declare began constant timestamptz := private.service_began(till);
begin
  return (
    with unpaid as (
      select * from public.comandas o
      where local_id = till.local_id and not private.has_colleague(till) and estado not in ('pagada', 'cancelada')
        -- a paid one may cost more since it was changed; who has closed the till over that does so once, until a rider has it
        and (not pagado or private.extra(o, 'por_cobrar') > 0
          and (not datos_cliente ? 'sin_cobrar_al_cerrar' or private.is_with_rider(o)))
        and greatest(creado_el, en_cocina_el) >= began and (items <> '[]' or total <> 0)
        and not private.is_for_later(o) and not private.is_of_platform(o)
    ), tables as (
      select m.*, (private.bill_of(m)).due,
        array(select id from private.unpaid_orders where mesa_id = m.id order by creado_el, id) as comandas
      from public.mesas m where local_id = till.local_id and not private.has_colleague(till) and (
        estado = 'ocupada' and not private.is_only_scanned(m) and not private.has_paid(m) or id in (select mesa_id from unpaid))
    ), orders as (
      select u.*, private.owed_for(u) as due, case
        when private.is_with_rider(u) then coalesce(datos_cliente ->> 'repartidor_nombre', 'El repartidor')
        -- from the first ride of one that goes out again
        when private.extra(u, 'cobrado_en_puerta') > 0
        then coalesce(datos_cliente ->> 'cobrado_por', datos_cliente ->> 'repartidor_nombre', 'El repartidor') end as rider
      from unpaid u where mesa_id is null
    )
    select jsonb_build_object(
      'mesas', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'numero', numero_mesa, 'sesion_id', sesion_actual_id,
          'comandas', comandas, 'importe', due) order by length(numero_mesa), numero_mesa), '[]') from tables),
      'pedidos', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'tipo', tipo, 'nombre', datos_cliente ->> 'nombre',
          'importe', due, 'repartidor', rider, 'pagado', pagado) order by creado_el, id), '[]') from orders),
      'total', (select coalesce(sum(due), 0) from tables) + (select coalesce(sum(due), 0) from orders)));
end $$;

create function private.owes_nothing(till public.apertura_caja) returns boolean
  language sql stable set search_path = '' as $$
  select unpaid -> 'mesas' = '[]' and unpaid -> 'pedidos' = '[]' from private.still_unpaid(till) unpaid
$$;

/** Later orders that the kitchen still gets by itself before the next morning, when the last till has closed. */
create function private.still_to_cook(till public.apertura_caja) returns jsonb
  language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', o.id, 'tipo', tipo, 'nombre', datos_cliente ->> 'nombre',
    'hora', right(datos_cliente ->> 'hora_recogida', 5), 'pagado', pagado) order by due_at), '[]')
  from private.orders_for_later join public.comandas o on o.id = comanda_id join public.locales l on l.id = o.local_id,
    lateral (select date_trunc('day', now() at time zone zona_horaria - interval '5 hours') + interval '29 hours' as morning) night
  where o.local_id = till.local_id and not private.has_colleague(till) and private.is_for_later(o)
    and due_at < morning at time zone zona_horaria
$$;

/**
 * Cancels what is unpaid and frees its tables, as far as the person has seen it: `p_visto` is what `rpc_resumen_caja` has said
 * of it, and what is different by now stays. What a paid order costs more since it was changed is still to be collected, and
 * keeps no till open any more. The money that a rider has is no ghost: it is still to be brought to a till.
 */
create function public.rpc_cancelar_pendientes(p_apertura_id uuid, p_visto jsonb) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  till public.apertura_caja;
  unpaid jsonb;
  ghosts uuid[];
begin
  select * into till from public.apertura_caja where id = p_apertura_id;
  perform access.must_work_for(till.local_id, 'Cajero');
  if not till.activa then
    raise 'La caja ya está cerrada.';
  elsif private.has_colleague(till) then
    raise 'Hay otra caja abierta, que sigue atendiendo. Solo la última cancela lo pendiente.';
  end if;
  -- against deadlocks: tables, orders, members, as whoever charges locks them
  perform from public.mesas where local_id = till.local_id and estado = 'ocupada' order by id for no key update;
  perform from public.comandas o where local_id = till.local_id and estado not in ('pagada', 'cancelada')
    and (not pagado or private.extra(o, 'por_cobrar') > 0) order by id for no key update;
  unpaid := private.still_unpaid(till);
  perform private.free_table((seen ->> 'id')::uuid) from jsonb_array_elements(unpaid -> 'mesas') seen
  where seen in (select jsonb_array_elements(p_visto -> 'mesas'));
  ghosts := array(select (seen ->> 'id')::uuid from jsonb_array_elements(unpaid -> 'pedidos') seen
    where seen in (select jsonb_array_elements(p_visto -> 'pedidos')) and seen ->> 'repartidor' is null);
  update public.comandas set estado = 'cancelada' where id = any (ghosts) and not pagado;
  update public.comandas set datos_cliente = datos_cliente || '{"sin_cobrar_al_cerrar": true}'
  where id = any (ghosts) and pagado;
end $$;

grant execute on function public.rpc_cancelar_pendientes to zantivo_account, zantivo_staff;
