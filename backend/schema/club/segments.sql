-- The members of the club as their restaurant sees them: segments, totals, ranking.

create table public.config_segmentos (
  local_id uuid primary key references public.locales on delete cascade,
  vip_top_pct integer check (vip_top_pct between 0 and 100),
  vip_min_puntos integer check (vip_min_puntos >= 0),
  frecuente_min_visitas integer check (frecuente_min_visitas >= 0),
  frecuente_min_puntos integer check (frecuente_min_puntos >= 0),
  ocasional_max_dias integer check (ocasional_max_dias between 0 and 36500),
  -- shown to people: whoever is in none of the other segments is inactive
  inactivo_min_dias integer check (inactivo_min_dias between 0 and 36500)
);
comment on table public.config_segmentos is
  'From where on a member of the club is in a segment. Null or 0 means the default, which private.club_segments knows.';

alter table public.config_segmentos enable row level security;
grant select, insert, update on public.config_segmentos to zantivo_account, zantivo_staff;
create policy "managers set them" on public.config_segmentos to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

/** The segment of every member of a restaurant's club: 'vip', 'frecuente', 'ocasional' or 'inactivo'. */
create function private.club_segments(restaurant uuid) returns table (cliente_id uuid, segmento text)
  language sql stable set search_path = '' as $$
  with limits as (
    select coalesce(nullif(vip_top_pct, 0), 10) as vip_share, coalesce(nullif(vip_min_puntos, 0), 500) as vip_points,
      coalesce(nullif(frecuente_min_visitas, 0), 3) as visits, coalesce(nullif(frecuente_min_puntos, 0), 100) as points,
      coalesce(nullif(ocasional_max_dias, 0), 30) as days
    from (select restaurant as local_id) own left join public.config_segmentos using (local_id)
  ), ranked as (
    select id, puntos, visitas, ultima_visita, count(*) over () as members,
      row_number() over (order by puntos desc, creado_el, id) as place
    from public.clientes where local_id = restaurant
  )
  select id, case
    when place <= ceil(members * vip_share / 100.0) and puntos >= vip_points then 'vip'
    when visitas >= visits and puntos >= points then 'frecuente'
    when ultima_visita >= now() - make_interval(hours => 24 * days) then 'ocasional'
    else 'inactivo' end
  from ranked, limits
$$;

/** The club in figures: its members, what they hold, how many are in each segment, and the tables with a discount now. */
create function public.resumen_club(p_local_id uuid)
  returns table (socios integer, puntos bigint, cashback numeric, vip integer, frecuente integer, ocasional integer,
    inactivo integer, mesas_con_descuento integer)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform access.must_work_for(p_local_id, 'Manager');
  return query
  select count(*)::integer, coalesce(sum(c.puntos), 0), coalesce(sum(c.saldo_cashback), 0),
    (count(*) filter (where segmento = 'vip'))::integer, (count(*) filter (where segmento = 'frecuente'))::integer,
    (count(*) filter (where segmento = 'ocasional'))::integer, (count(*) filter (where segmento = 'inactivo'))::integer,
    (select count(*)::integer from public.mesas m where m.local_id = p_local_id and m.descuento_aplicado)
  from private.club_segments(p_local_id) join public.clientes c on c.id = cliente_id;
end $$;
grant execute on function public.resumen_club to zantivo_account, zantivo_staff;

/**
 * Members by what they have most of: 'puntos', 'visitas', 'gasto' or 'cashback'. `puesto` is their place among all, `total`
 * how many fit what is looked for: a part of a name or an e-mail, or a single member.
 */
create function public.socios_club(p_local_id uuid, p_orden text default 'puntos', p_buscar text default '',
    p_cuantos integer default 100, p_cliente_id uuid default null)
  returns table (id uuid, nombre text, email text, telefono text, puntos integer, saldo_cashback numeric, visitas integer,
    total_gastado numeric, creado_el timestamptz, segmento text, puesto integer, total integer)
  language plpgsql stable security definer set search_path = '' as $$
#variable_conflict use_column
declare wanted text := private.folded(trim(p_buscar));
begin
  perform access.must_work_for(p_local_id, 'Manager');
  return query
  with ranked as (
    select *, row_number() over (order by
      case p_orden when 'visitas' then visitas when 'gasto' then total_gastado when 'cashback' then saldo_cashback
        else puntos end desc, puntos desc, creado_el, id)::integer as place
    from public.clientes where local_id = p_local_id
  ), found as (
    select *, count(*) over ()::integer as matching from ranked
    where (p_cliente_id is null or id = p_cliente_id)
      and (wanted = '' or strpos(private.folded(nombre), wanted) > 0 or strpos(private.folded(email), wanted) > 0)
    order by place limit least(p_cuantos, 1000)
  )
  select id, nombre, email, telefono, puntos, saldo_cashback, visitas, total_gastado, creado_el, segmento, place, matching
  from found join private.club_segments(p_local_id) on cliente_id = id order by place;
end $$;
grant execute on function public.socios_club to zantivo_account, zantivo_staff;

/** The last ten purchases of a member. */
create function public.compras_de_socio(p_cliente_id uuid)
  returns table (id uuid, tipo text, total numeric, creado_el timestamptz)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform access.must_work_for((select local_id from public.clientes c where c.id = p_cliente_id), 'Manager');
  return query
  select p.id, p.tipo, p.total, p.creado_el from private.purchases p where customer = p_cliente_id
  order by p.creado_el desc, p.id limit 10;
end $$;
grant execute on function public.compras_de_socio to zantivo_account, zantivo_staff;

/** Gives a member as many stamps for a set menu as make one free. `p_clave` is its idempotency key. */
create function public.regalar_menu_cliente(p_cliente_id uuid, p_clave text, p_menu_id uuid)
  returns public.menu_loyalty_cards language plpgsql security definer set search_path = '' as $$
declare
  member public.clientes;
  gift public.menus;
  card public.menu_loyalty_cards;
begin
  select * into member from public.clientes where id = p_cliente_id for no key update;
  perform access.must_work_for(member.local_id, 'Manager');
  select * into gift from public.menus where id = p_menu_id and local_id = member.local_id;
  if not found then
    raise no_data_found using message = 'Ese menú ya no existe.';
  end if;
  insert into private.balance_changes (customer, key, menu, made_by)
  values (member.id, p_clave, gift.nombre, coalesce(access.employee(), access.account())) on conflict do nothing;
  if found then
    insert into public.menu_loyalty_cards (customer_id, restaurant_id, menu_id, menu_nombre, current_stamps)
    values (member.id, member.local_id, gift.id, gift.nombre, private.full_card())
    on conflict (customer_id, restaurant_id, menu_id)
      do update set current_stamps = menu_loyalty_cards.current_stamps + private.full_card(), menu_nombre = gift.nombre,
        updated_at = now();
  end if;
  select * into card from public.menu_loyalty_cards where customer_id = member.id and menu_id = gift.id;
  return card;
end $$;
grant execute on function public.regalar_menu_cliente to zantivo_account, zantivo_staff;
