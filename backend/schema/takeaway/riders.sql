-- A rider's steps with a delivery: taking it, collecting it, handing it over. Each is the rider's who took it.

/** Locks a delivery for a step of its rider. */
create function private.lock_delivery(order_id uuid) returns public.comandas
  language plpgsql set search_path = '' as $$
declare placed public.comandas;
begin
  perform access.must_work_for((select local_id from public.comandas where id = order_id), 'Repartidor');
  placed := private.lock_outside_order(order_id);
  if placed.tipo <> 'Domicilio' then
    raise 'Este pedido no es a domicilio.';
  elsif placed.estado not in ('en_cocina', 'listo', 'en_reparto', 'entregado') then
    raise 'El pedido ya está %.', private.where_it_is(placed.estado);
  end if;
  return placed;
end $$;

/** Stops whoever steps with the delivery of somebody else. */
create function private.must_be_mine(placed public.comandas) returns void language plpgsql set search_path = '' as $$
begin
  if placed.datos_cliente ->> 'repartidor_nombre' is null then
    raise 'Acepta antes el pedido.';
  elsif placed.datos_cliente ->> 'repartidor_id' is distinct from access.employee()::text then
    raise 'Este pedido lo lleva %.', placed.datos_cliente ->> 'repartidor_nombre';
  end if;
end $$;

/** When the rider did it. A phone without a signal tells it later, and its clock may be wrong. */
create function private.done_at(placed public.comandas, told timestamptz) returns timestamptz
  language sql stable set search_path = '' as $$
  select greatest(placed.creado_el, least(coalesce(told, now()), now()))
$$;

/** Takes a delivery. Of two riders one gets it, and the other one hears who has it. */
create function public.rpc_aceptar_reparto(p_comanda_id uuid, p_nombre text, p_hora timestamptz default now())
  returns public.comandas language plpgsql security definer set search_path = '' as $$
declare placed public.comandas := private.lock_delivery(p_comanda_id);
begin
  p_nombre := coalesce(nullif(trim(p_nombre), ''), 'Repartidor');
  if placed.datos_cliente ->> 'repartidor_nombre' is not null then
    -- two phones may be signed in with one PIN
    if placed.datos_cliente ->> 'repartidor_nombre' <> p_nombre then
      raise 'Este pedido lo lleva %.', placed.datos_cliente ->> 'repartidor_nombre';
    end if;
    perform private.must_be_mine(placed);
    return placed;
  elsif placed.estado = 'entregado' then
    raise 'El pedido ya está entregado.';
  end if;
  update public.comandas set datos_cliente = datos_cliente || jsonb_build_object('repartidor_nombre', p_nombre,
    'repartidor_id', access.employee(), 'hora_aceptacion', private.done_at(placed, p_hora), 'estado_reparto', 'asignado')
  where id = placed.id returning * into placed;
  return placed;
end $$;

/** The rider has the food. It may still have been "en cocina" for the till. */
create function public.rpc_recoger_reparto(p_comanda_id uuid, p_hora timestamptz default now()) returns public.comandas
  language plpgsql security definer set search_path = '' as $$
declare placed public.comandas := private.lock_delivery(p_comanda_id);
begin
  perform private.must_be_mine(placed);
  if placed.estado = 'entregado' or placed.estado = 'en_reparto' and placed.datos_cliente ? 'recogido_el' then
    return placed;
  end if;
  update public.comandas set estado = 'en_reparto',
    datos_cliente = datos_cliente
      || jsonb_build_object('recogido_el', private.done_at(placed, p_hora), 'estado_reparto', 'en_camino')
  where id = placed.id returning * into placed;
  return placed;
end $$;

/**
 * The customer has the food. What was still owed the rider has, except for what a platform collects. `p_metodo` is how it was
 * paid, when not as agreed.
 */
create function public.rpc_entregar_reparto(p_comanda_id uuid, p_hora timestamptz default now(), p_metodo text default null)
  returns public.comandas language plpgsql security definer set search_path = '' as $$
declare
  placed public.comandas := private.lock_delivery(p_comanda_id);
  moment timestamptz := private.done_at(placed, p_hora);
begin
  perform private.must_be_mine(placed);
  if placed.estado = 'entregado' then
    return placed;
  end if;
  perform private.must_be_taken_by_hand(p_metodo, null);
  update public.comandas set estado = 'entregado', entregado_el = moment, datos_cliente = datos_cliente
    || case when p_metodo ~ '\S' then jsonb_build_object('metodo_pago_cliente', left(trim(p_metodo), 60)) else '{}' end
    -- what was too much of an earlier ride he has given back
    || case when placed.datos_cliente ? 'cobrado_en_puerta' then jsonb_build_object('cobrado_en_puerta',
      least(private.extra(placed, 'cobrado_en_puerta'), private.owed_for(placed))) else '{}' end
    || jsonb_build_object('entregado_el', moment, 'cobrado_por_rider',
      (not pagado or private.owed_for(placed) > 0) and not private.is_of_platform(placed))
  where id = placed.id returning * into placed;
  return placed;
end $$;

/** An order comes back from its way: its rider comes for it again, and keeps what he was given at the door. */
create function private.for_another_ride(placed public.comandas, before public.comandas) returns public.comandas
  language plpgsql stable set search_path = '' as $$
begin
  placed.entregado_el := null;
  placed.datos_cliente := placed.datos_cliente - '{recogido_el,entregado_el,cobrado_por_rider}'::text[]
    || case when placed.datos_cliente ? 'estado_reparto' then '{"estado_reparto": "asignado"}' else '{}'::jsonb end
    || case when before.datos_cliente -> 'cobrado_por_rider' = 'true'
      then jsonb_build_object('cobrado_en_puerta', private.owed_for(before)) else '{}' end;
  return placed;
end $$;

-- ---------------------------------------------------------------- when he does not come

/**
 * Any rider can take the delivery again. What was on its way waits to be collected, and what a customer has given at the door stays
 * with whom he gave it to.
 */
create function private.free_delivery(placed public.comandas) returns public.comandas
  language sql set search_path = '' as $$
  update public.comandas set
    datos_cliente = case when datos_cliente ? 'cobrado_en_puerta'
      then jsonb_build_object('cobrado_por', datos_cliente -> 'repartidor_nombre') else '{}' end
      || datos_cliente - '{repartidor_nombre,repartidor_id,hora_aceptacion,estado_reparto,recogido_el}'::text[],
    estado = case when estado <> 'en_reparto' then estado when private.is_cooking(items) then 'en_cocina' else 'listo' end
  where id = placed.id returning *
$$;

/** The till takes a delivery from its rider (`p_repartidor`, as the cashier has read it). By now it may be another one's. */
create function public.rpc_soltar_reparto(p_comanda_id uuid, p_repartidor text) returns public.comandas
  language plpgsql security definer set search_path = '' as $$
declare placed public.comandas;
begin
  perform access.must_work_for((select local_id from public.comandas where id = p_comanda_id), 'Cajero');
  placed := private.lock_outside_order(p_comanda_id);
  if placed.datos_cliente ->> 'repartidor_nombre' is null then
    return placed;
  elsif placed.datos_cliente ->> 'repartidor_nombre' <> p_repartidor then
    raise 'Este pedido lo lleva %.', placed.datos_cliente ->> 'repartidor_nombre';
  elsif placed.estado in ('entregado', 'pagada', 'cancelada') then
    raise 'El pedido ya está %.', private.where_it_is(placed.estado);
  end if;
  return private.free_delivery(placed);
end $$;

/** A rider who leaves the team leaves the deliveries not collected yet. The till knows what is on the road. */
create function private.free_deliveries_of_leaver() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.free_delivery(o) from (
    select * from public.comandas where local_id = old.local_id and tipo = 'Domicilio' and estado not in ('pagada', 'cancelada')
      and estado not in ('en_reparto', 'entregado') and datos_cliente ->> 'repartidor_id' = old.id::text
    order by id for no key update) o
  -- a restaurant that is deleted takes them all along
  where exists (select from public.locales where id = old.local_id);
  return null;
end $$;
create trigger free_deliveries_of_leaver after update of estado, rol on public.employees for each row
  when (old.rol like '%Repartidor%' and (new.estado <> 'activo' or new.rol not like '%Repartidor%'))
  execute function private.free_deliveries_of_leaver();
create trigger free_deliveries_of_deleted after delete on public.employees for each row
  execute function private.free_deliveries_of_leaver();

grant execute on function public.rpc_aceptar_reparto, public.rpc_recoger_reparto, public.rpc_entregar_reparto,
  public.rpc_soltar_reparto to zantivo_account, zantivo_staff;
