-- The club's members on the pages that they open away from the table. Each reads what lies under the verified address of the
-- sign-in, and nothing else: an account whose address is not confirmed has no card.

/**
 * Makes whoever is signed in a member of the restaurant, or finds the card that is there. What is given of the person fills
 * only what the card does not know yet. No row while the address is not confirmed.
 */
create function public.claim_cliente_row(
  p_local_id uuid, p_nombre text default null, p_telefono text default null, p_direccion text default null,
  p_direccion_lat double precision default null, p_direccion_lng double precision default null,
  p_acepta_marketing boolean default false, p_direccion_lugar text default null)
  returns table (id uuid, nombre text, puntos integer, saldo_cashback numeric, email text, telefono text, auth_user_id uuid,
    direccion text, direccion_lat double precision, direccion_lng double precision, direccion_normalizada text,
    direccion_lugar text)
  language plpgsql security definer set search_path = '' as $$
declare
  member public.clientes;
  phone text := nullif(private.plain_line(p_telefono, 40), '');
  address text := nullif(private.plain_line(p_direccion, 300), '');
begin
  if access.email() is null
    or not exists (select from public.locales l where l.id = p_local_id and l.eliminado_el is null)
  then
    return;
  end if;
  member := private.claim_member(p_local_id, p_nombre);
  if coalesce(member.telefono, '') = '' and phone is not null then
    update public.clientes c set telefono = phone where c.id = member.id;
  end if;
  if coalesce(member.direccion, '') = '' and address is not null then
    update public.clientes c
    set direccion = address, direccion_lat = p_direccion_lat, direccion_lng = p_direccion_lng, direccion_normalizada = null,
      direccion_lugar = nullif(private.plain_line(p_direccion_lugar, 300), '')
    where c.id = member.id;
  end if;
  if p_acepta_marketing and not member.acepta_marketing then
    update public.clientes c set acepta_marketing = true where c.id = member.id;
  end if;
  return query select c.id, c.nombre, c.puntos, c.saldo_cashback, c.email, c.telefono, c.auth_user_id,
    c.direccion, c.direccion_lat, c.direccion_lng, c.direccion_normalizada,
    c.direccion_lugar
  from public.clientes c where c.id = member.id;
end $$;

/** The card of whoever is signed in: balance, stamps and prizes. Null for who is no member of this restaurant. */
create function public.rpc_mi_tarjeta_club(p_local_id uuid) returns jsonb
  language sql stable security definer set search_path = '' as $$
  select private.club_card(private.known_member(p_local_id))
$$;

/** Several have paid the bill of these guests, a member among them: whose each order was says nothing of who has paid it. */
create function private.is_paid_by_several(seating uuid) returns boolean language plpgsql stable set search_path = '' as $$
begin
  return exists (select from public.pagos where mesa_sesion_id = seating and tipo_pago like 'parcial%')
    and exists (select from public.pagos where mesa_sesion_id = seating and socio_id is not null);
end $$;

/** What members have bought: their orders, and of a bill that several have paid the own payments. */
create view private.purchases as
  select cliente_id as customer, id, creado_el, tipo, total, items from public.comandas
  where pagado and not modo_prueba and datos_cliente ->> 'consolidada_en_master' is null
    and not private.is_paid_by_several(sesion_id)
  union all
  select socio_id, id, creado_el, 'Mesa', importe, items from public.pagos
  where estado = 'confirmado' and importe > 0 and private.is_paid_by_several(mesa_sesion_id);

/** Twenty of the member's purchases, newest first, and how many there are; the next ones come after the last of these. */
create function public.rpc_mis_compras(p_local_id uuid, p_despues_de uuid default null) returns jsonb
  language plpgsql stable security definer set search_path = '' as $$
declare
  member uuid := (private.known_member(p_local_id)).id;
  last_seen private.purchases;
begin
  if member is null then
    return null;
  end if;
  select * into last_seen from private.purchases where id = p_despues_de and customer = member;
  return (
    with bought as (
      select * from private.purchases where customer = member
    ), next_ones as (
      select * from bought
      where last_seen.id is null or (creado_el, id) < (last_seen.creado_el, last_seen.id)
      order by creado_el desc, id desc limit 20
    )
    select jsonb_build_object(
      'total', (select count(*) from bought),
      'compras', coalesce(jsonb_agg(jsonb_build_object('id', id, 'total', total, 'creado_el', creado_el, 'tipo', tipo,
        -- what was eaten, not what came off the bill
        'items', (select coalesce(jsonb_agg(jsonb_build_object('cantidad', coalesce(line -> 'cantidad', '1'), 'nombre', line -> 'nombre')
            order by place), '[]')
          from jsonb_array_elements(items) with ordinality lines (line, place)
          where line ->> 'estado_item' is distinct from 'cancelado' and line -> 'es_descuento' is distinct from 'true'
            and private.unit_price(line) >= 0)) order by creado_el desc, id desc), '[]'))
    from next_ones);
end $$;

grant execute on function public.claim_cliente_row, public.rpc_mi_tarjeta_club, public.rpc_mis_compras to zantivo_account;
