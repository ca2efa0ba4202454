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
