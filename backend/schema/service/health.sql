-- How well each restaurant uses the service: who thrives, and who is drifting away.

-- ---------------------------------------------------------------- what was done on each day

create table private.days_of_work (
  local_id uuid not null references public.locales on delete cascade,
  -- by the restaurant's clock
  day date not null,
  orders integer not null,
  paid numeric not null,
  payments integer not null,
  closings integer not null,
  primary key (local_id, day)
);
create index on private.days_of_work (day);
comment on table private.days_of_work is 'Nobody would wait for the orders of a month of every restaurant to be counted.';

create table private.days_to_count (
  local_id uuid not null,
  at timestamptz not null
);
comment on table private.days_to_count is
  'From when on the days of a restaurant are to be counted anew. Orders only add to it, so none waits for another.';
create index on private.days_to_count (local_id);

create function private.count_day_anew() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if tg_table_name = 'cierre_caja' then
    insert into private.days_to_count (local_id, at) values (new.local_id, new.cerrado_el);
  else
    insert into private.days_to_count (local_id, at) values (new.local_id, new.creado_el);
  end if;
  return null;
end $$;
create trigger count_day after insert on public.comandas for each row execute function private.count_day_anew();
create trigger count_day after insert on public.pagos for each row execute function private.count_day_anew();
create trigger count_day after insert on public.cierre_caja for each row execute function private.count_day_anew();
create trigger count_day_less after update on public.comandas for each row
  when ((new.estado = 'cancelada') <> (old.estado = 'cancelada')) execute function private.count_day_anew();
create trigger count_day_less after update on public.pagos for each row
  when (new.estado <> old.estado) execute function private.count_day_anew();

create function private.restaurants_with_days_to_count() returns setof uuid language sql stable set search_path = '' as $$
  select distinct local_id from private.days_to_count
$$;

/** Counts days of work from the records themselves, which is idempotent. */
create function private.count_days(restaurant uuid) returns void language plpgsql set search_path = '' as $$
declare
  zone text := (select zona_horaria from public.locales where id = restaurant);
  earliest date;
  since timestamptz;
begin
  -- what is stored while this runs is told anew
  with told as (delete from private.days_to_count where local_id = restaurant returning at)
  select (min(at) at time zone zone)::date into earliest from told;
  since := earliest::timestamp at time zone zone;
  delete from private.days_of_work where local_id = restaurant and day >= earliest;
  insert into private.days_of_work (local_id, day, orders, paid, payments, closings)
  select restaurant, (at at time zone zone)::date, count(*) filter (where what = 'order'), coalesce(sum(amount), 0),
    count(amount), count(*) filter (where what = 'closing')
  from (
    select 'order' as what, creado_el as at, null::numeric as amount from public.comandas
    where local_id = restaurant and creado_el >= since and estado <> 'cancelada' and not modo_prueba
    union all
    select 'payment', creado_el, importe from public.pagos
    where local_id = restaurant and creado_el >= since and estado = 'confirmado'
    union all
    select 'closing', cerrado_el, null from public.cierre_caja where local_id = restaurant and cerrado_el >= since
  ) done
  group by 2;
end $$;

-- ---------------------------------------------------------------- the score

/**
 * 50 points for having worked lately: a day of rest costs none, and after 14 there are none left. 30 for as many orders in a week
 * as is usual in the month. 10 each for payments and for closed tills in that week. With what an operator can do about it.
 */
create function private.health(idle integer, week bigint, month bigint, payments bigint, closings bigint,
  out score integer, out reasons text[]) language plpgsql immutable set search_path = '' as $$
declare
  usual numeric := month * 7 / 30.0;
  lately integer := coalesce(round(50 * least(1, greatest(0, (14 - idle) / 12.0))), 0);
  -- today has only begun: six days are as good as seven
  trend integer := case when week > 0 then round(30 * least(1, week / (usual * 6 / 7))) else 0 end;
  till integer := case when payments > 0 then 10 else 0 end + case when closings > 0 then 10 else 0 end;
begin
  score := lately + trend + till;
  if idle is null then
    reasons := array['Todavía no ha trabajado con Zantivo: ofrécele ayuda para empezar.'];
    return;
  end if;
  reasons := array[
    case
      when idle <= 0 then 'Ha trabajado hoy'
      when idle = 1 then 'Trabajó ayer'
      when idle = 2 then 'Trabajó anteayer'
      else format('Lleva %s días sin actividad: llama para saber qué pasa', idle) end
      || format(' (%s de 50 puntos).', lately),
    case
      when week = 0 then 'Ninguna comanda en 7 días'
      when trend = 30 then format('%s comandas en 7 días, lo habitual en su último mes', week)
      else format('%s comandas en 7 días, y lo habitual son %s: pregunta por qué han bajado', week, round(usual)) end
      || format(' (%s de 30).', trend),
    case
      when till = 20 then 'Cobra y cierra la caja con Zantivo'
      when payments > 0 then 'Cobra, pero hace 7 días que no cierra la caja: enséñale cómo se hace'
      when closings > 0 then 'Cierra la caja, pero hace 7 días que no registra cobros: pregunta cómo cobra'
      else 'Ni cobros ni cierres de caja en 7 días'
        || case when week > 0 then ': pregunta cómo cobra, y ofrécele ayuda con la caja' else '' end end
      || format(' (%s de 20).', till)];
end $$;

/** Every restaurant with its score, first those that need somebody most. */
create function public.crm_health_scores_all() returns table (
  local_id uuid, nombre text, owner_email text, ciudad text, score integer, estado text, metricas jsonb, razones text[])
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return query
  with here as materialized (
    select c.id, c.nombre, c.owner_email, c.ciudad, private.currency_symbol(c.config_fiscal) as symbol,
      (now() at time zone c.zona_horaria)::date as today
    from private.customers c where c.eliminado_el is null
  ), lately as (
    select here.id, max(day) as last_day, sum(orders) as month, sum(paid) as paid,
      sum(orders) filter (where day > today - 7) as week, sum(payments) filter (where day > today - 7) as payments,
      sum(closings) filter (where day > today - 7) as closings
    from private.days_of_work w join here on here.id = w.local_id
    -- no restaurant's clock is more than a day away from the database's
    where day > current_date - 32 and day > today - 30
    group by here.id
  )
  select here.id, here.nombre, here.owner_email, here.ciudad, health.score,
    case when health.score >= 75 then 'sano' when health.score >= 50 then 'regular' when health.score >= 25 then 'en_riesgo'
      else 'critico' end,
    jsonb_build_object('dias_sin_actividad', idle, 'comandas_7d', coalesce(week, 0), 'comandas_30d', coalesce(month, 0),
      'pagos_30d_total', coalesce(paid, 0), 'simbolo', symbol),
    health.reasons
  from here left join lately using (id)
  cross join lateral (
    select today - coalesce(last_day, (select max(day) from private.days_of_work w where w.local_id = here.id)) as idle) last
  cross join lateral private.health(idle, coalesce(week, 0), coalesce(month, 0), coalesce(payments, 0),
    coalesce(closings, 0)) health
  order by health.score, here.nombre;
end $$;
grant execute on function public.crm_health_scores_all to zantivo_account;

-- ---------------------------------------------------------------- what has happened there

/** "1.250,00 €" */
create function private.written_amount(amount numeric, symbol text) returns text
  language sql immutable set search_path = '' as $$
  select translate(to_char(amount, 'FM999,999,999,990.00'), ',.', '.,') || ' ' || symbol
$$;

/** The last things that have happened at a restaurant, and between it and the service: at most 200, the newest first. */
create function public.crm_get_local_timeline(p_local_id uuid, p_limit integer default 200) returns jsonb
  language plpgsql stable security definer set search_path = '' as $$
declare
  most integer := least(greatest(p_limit, 0), 200);
  here public.locales;
  symbol text;
begin
  perform private.must_operate();
  select * into here from private.customers where id = p_local_id;
  symbol := private.currency_symbol(here.config_fiscal);
  return jsonb_build_object('eventos', (
    select coalesce(jsonb_agg(to_jsonb(event) order by ts desc), '[]') from (
      (select o.creado_el as ts, 'comanda' as fuente,
        case tipo when 'Mesa' then 'Comanda' || coalesce(' de la mesa ' || numero_mesa, '')
          when 'Domicilio' then 'Pedido a domicilio' else 'Pedido para llevar' end as titulo,
        private.written_amount(total, symbol) || case o.estado when 'cancelada' then ' · cancelada' else '' end as detalle
      from public.comandas o left join public.mesas m on m.id = mesa_id
      where o.local_id = here.id order by o.creado_el desc limit most)
      union all
      (select creado_el, 'pago', 'Cobro de ' || private.written_amount(importe, symbol),
        metodo_pago || case estado when 'anulado' then ' · devuelto' else '' end
      from public.pagos where local_id = here.id order by creado_el desc limit most)
      union all
      (select cerrado_el, 'caja', 'Cierre de caja', concat_ws(' · ', terminal_id, cajero_nombre,
        'ventas de todo el restaurante ' || private.written_amount(total_ventas, symbol),
        'descuadre ' || private.written_amount(nullif(diferencia, 0), symbol))
      from public.cierre_caja where local_id = here.id order by cerrado_el desc limit most)
      union all
      select here.creado_el, 'crm_evento', 'Alta en Zantivo', here.owner_email where here.id is not null
      union all
      select fecha_venta, 'crm_evento',
        case when es_captacion then 'Venta del plan ' || plan_vendido else 'Cambio de comercial' end,
        concat_ws(' · ', c.nombre, periodo, private.written_amount(precio_mensual, '€') || ' al mes')
      from private.all_sales left join public.comerciales c on c.id = comercial_id where local_id = here.id
      union all
      select min(e.creado_el), 'email_marketing', 'Campaña «' || nombre || '»', count(*) || ' correos'
      from public.campanas c join public.envios_campana e on campana_id = c.id
      where local_id = here.id and e.creado_el > now() - interval '90 days' and e.estado <> 'anulado'
      group by c.id, (e.creado_el at time zone here.zona_horaria)::date
      union all
      select ocurrido_el, 'deal', v.titulo, concat_ws(' · ', nombre_cuenta, v.detalle)
      from public.crm_deals d join public.crm_deal_eventos v on deal_id = d.id
      where contacto_email = here.owner_email
      order by ts desc limit most
    ) event));
end $$;
grant execute on function public.crm_get_local_timeline to zantivo_account;
