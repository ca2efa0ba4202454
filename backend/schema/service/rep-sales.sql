-- Sales of the sales reps, and what comes with them.

create table public.comercial_ventas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  comercial_id uuid not null references public.comerciales on delete cascade,
  plan_vendido text not null,
  periodo text not null default 'mensual' check (periodo in ('mensual', 'anual')),
  precio_mensual numeric not null check (precio_mensual >= 0),
  -- what the rep earns once, and how much of it for the whole year
  bonus_euros numeric not null default 0,
  bonus_anual numeric not null default 0,
  -- when that part was earned, where the restaurant took the year later than the service
  anual_desde timestamptz,
  -- false where the restaurant only got another rep: it is no new customer
  es_captacion boolean not null default true,
  fecha_venta timestamptz not null default now(),
  es_renovacion boolean not null default false
);
comment on table public.comercial_ventas is 'A restaurant''s first sale says who its rep is.';
create unique index one_rep on public.comercial_ventas (local_id) where not es_renovacion;
create index on public.comercial_ventas (comercial_id);
create index on public.comercial_ventas (local_id);
alter table public.comercial_ventas enable row level security;
grant select, delete on public.comercial_ventas to zantivo_account;
create policy "operators see and end them" on public.comercial_ventas to zantivo_account
  using ((select access.operates()));

create table private.ended_sales (
  like public.comercial_ventas,
  ended_at timestamptz not null default now()
);
comment on table private.ended_sales is 'What a rep earned with a restaurant stays earned when somebody else takes care of it.';
create index on private.ended_sales (comercial_id);
create index on private.ended_sales (local_id);

create function private.keep_ended_sale() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  insert into private.ended_sales
  select * from jsonb_populate_record(null::private.ended_sales, to_jsonb(old) || jsonb_build_object('ended_at', now()));
  return null;
end $$;
create trigger keep_ended_sale after delete on public.comercial_ventas
  for each row execute function private.keep_ended_sale();

create table private.past_terms (
  venta_id uuid not null,
  plan_vendido text not null,
  periodo text not null,
  precio_mensual numeric not null,
  hasta timestamptz not null
);
comment on table private.past_terms is 'What was agreed for a sale until then, which may have ended by now: a month is paid as it was, however late it is settled.';
create index on private.past_terms (venta_id);

create table private.past_subscriptions (
  local_id uuid not null references public.locales on delete cascade,
  subscription_status text,
  hasta timestamptz not null default now()
);
comment on table private.past_subscriptions is 'How it was until then: a card that fails on the first of a month takes nothing from the month before.';
create index on private.past_subscriptions (local_id);

create function private.keep_past_subscription() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  insert into private.past_subscriptions (local_id, subscription_status) values (old.id, old.subscription_status);
  return null;
end $$;
create trigger keep_past_subscription after update on public.locales for each row
  when (old.subscription_status is distinct from new.subscription_status) execute function private.keep_past_subscription();

/** "2027-01": the month to which a moment belongs where the service keeps its books. */
create function private.month_of(moment timestamptz) returns text language sql stable set search_path = '' as $$
  select to_char(moment at time zone 'Europe/Madrid', 'YYYY-MM')
$$;

/** Every sale, also where another rep takes care of the restaurant by now, or nobody. */
create view private.all_sales as
  select id, comercial_id, local_id, plan_vendido, periodo, precio_mensual, bonus_euros, bonus_anual, anual_desde, es_captacion,
    fecha_venta, es_renovacion, null::timestamptz as ended_at
  from public.comercial_ventas
  union all
  select id, comercial_id, local_id, plan_vendido, periodo, precio_mensual, bonus_euros, bonus_anual, anual_desde, es_captacion,
    fecha_venta, es_renovacion, ended_at
  from private.ended_sales;

/** Sales that have brought a new restaurant: in one month, and maybe in a later one for a whole year. */
create view private.sales_made as
  select comercial_id, local_id, fecha_venta, private.month_of(fecha_venta) as mes, bonus_euros - bonus_anual as bonus, bonus_anual,
    private.month_of(coalesce(anual_desde, fecha_venta)) as mes_anual
  from private.all_sales where es_captacion and not es_renovacion;

-- ---------------------------------------------------------------- what they earn monthly

/** From how many paying restaurants on a rep has a level, and which part of their monthly price comes with it. */
create function private.rep_levels() returns table (nivel text, desde integer, porcentaje integer)
  language sql immutable set search_path = '' as $$
  values ('Bronce', 1, 10), ('Plata', 11, 15), ('Oro', 21, 20), ('Master', 100, 25)
$$;

/**
 * The restaurants that were in the care of a rep as a month ended, or are so by now in the running one, as it was agreed then. Those
 * that pay count for the level, and each month brings a part of the price in the list, or of the negotiated one; who has paid for a
 * year brings nothing monthly. The bonus is all that the rep has earned with a restaurant, since it was first in this care.
 */
create function private.clients_of(rep uuid, mes text) returns table (
  local_id uuid, nombre text, plan_suscripcion text, subscription_status text, periodo text, precio_mensual numeric,
  bonus_euros numeric, fecha_venta timestamptz, is_paying boolean, monthly numeric)
  language sql stable set search_path = '' as $$
  select v.local_id, l.nombre, agreed.plan_vendido, state.then, agreed.periodo, agreed.precio_mensual, earned.bonus, earned.since,
    paying.yes,
    case when paying.yes and agreed.periodo = 'mensual' then coalesce(nullif(listed.price, 0), agreed.precio_mensual) else 0 end
  from private.all_sales v
  join public.locales l on l.id = v.local_id
  cross join lateral (
    select past.plan_vendido, past.periodo, past.precio_mensual, past.hasta from private.past_terms past
    where past.venta_id = v.id and private.month_of(past.hasta) > mes
    union all
    select v.plan_vendido, v.periodo, v.precio_mensual, 'infinity'
    order by hasta limit 1) agreed
  cross join lateral (
    select sum(own.bonus_euros) as bonus, min(own.fecha_venta) as since from private.all_sales own
    where own.comercial_id = rep and own.local_id = v.local_id and not own.es_renovacion) earned
  left join public.planes p on p.nombre = agreed.plan_vendido
  cross join lateral (
    select coalesce((
      select past.precio_mensual from private.past_prices past
      where past.plan = agreed.plan_vendido and private.month_of(past.hasta) > mes order by past.hasta limit 1), p.precio_mensual) as price) listed
  cross join lateral (
    select coalesce((
      select coalesce(s.subscription_status, 'active') from private.past_subscriptions s
      where s.local_id = l.id and private.month_of(s.hasta) > mes order by s.hasta limit 1), l.subscription_status) as then) state
  cross join lateral (select p.tipo is distinct from 'gratis' and coalesce(state.then, 'active') = 'active' as yes) paying
  where v.comercial_id = rep and not v.es_renovacion and private.month_of(v.fecha_venta) <= mes
    and (v.ended_at is null or private.month_of(v.ended_at) > mes)
    and (l.eliminado_el is null or private.month_of(l.eliminado_el) > mes)
$$;

/** How a rep stood as a month ended: the restaurants, those of them that pay, the level, and what comes with it each month. */
create function private.standing(rep uuid, mes text) returns table (
  clientes integer, activos integer, nivel text, porcentaje integer, recurrente numeric)
  language sql stable set search_path = '' as $$
  select clients.all_of_them, clients.paying, level.nivel, level.porcentaje, round(clients.monthly * level.porcentaje / 100, 2)
  from (
    select count(*)::integer as all_of_them, count(*) filter (where is_paying)::integer as paying, coalesce(sum(monthly), 0) as monthly
    from private.clients_of(rep, mes)) clients
  cross join lateral (
    select * from private.rep_levels() where desde <= greatest(clients.paying, 1) order by desde desc limit 1) level
$$;

-- ---------------------------------------------------------------- the rep's own panel

create function public.comercial_get_clientes(p_comercial_id uuid) returns table (
  local_id uuid, nombre text, plan_suscripcion text, subscription_status text, periodo text, precio_mensual numeric,
  bonus_euros numeric, fecha_venta timestamptz)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_be_rep(p_comercial_id);
  return query
    select c.local_id, c.nombre, c.plan_suscripcion, c.subscription_status, c.periodo, c.precio_mensual, c.bonus_euros, c.fecha_venta
    from private.clients_of(p_comercial_id, private.month_of(now())) c order by c.fecha_venta desc;
end $$;

/**
 * The figures of today. `avance` is how much of the way to the next level is done, in per cent; at the last one nothing is missing.
 * The bonuses count as long as the restaurant has not left.
 */
create function public.comercial_resumen(p_comercial_id uuid) returns table (
  ventas integer, activos integer, nivel text, porcentaje integer, siguiente text, siguiente_porcentaje integer, faltan integer,
  avance integer, recurrente numeric, bonus numeric)
  language plpgsql stable security definer set search_path = '' as $$
declare this_month text := private.month_of(now());
begin
  perform private.must_be_rep(p_comercial_id);
  return query
    select s.clientes, s.activos, s.nivel, s.porcentaje, next.nivel, next.porcentaje, next.desde - s.activos,
      case when next.desde is null then 100 when s.activos = 0 then 0
        else (s.activos - level.desde + 1) * 100 / (next.desde - level.desde) end,
      s.recurrente,
      (select coalesce(sum(c.bonus_euros), 0) from private.clients_of(p_comercial_id, this_month) c
        where coalesce(c.subscription_status, 'active') in ('active', 'past_due', 'trialing'))
    from private.standing(p_comercial_id, this_month) s
    join private.rep_levels() level on level.nivel = s.nivel
    left join lateral (select * from private.rep_levels() l where l.desde > s.activos order by l.desde limit 1) next on true;
end $$;

grant execute on function public.comercial_get_clientes, public.comercial_resumen to zantivo_account;

-- ---------------------------------------------------------------- the operators

/** `total_ventas` are those of this year, `comision_mes` what this month has brought as it was reckoned last. */
create function public.superadmin_get_comerciales() returns table (
  id uuid, nombre text, email text, telefono text, nivel text, porcentaje integer, activo boolean, fecha_baja timestamptz,
  objetivo_anual_ventas integer, objetivo_anual_premio numeric, total_ventas integer, clientes_activos integer, comision_mes numeric)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return query
    select c.id, c.nombre, c.email, c.telefono, standing.nivel, standing.porcentaje, c.activo, c.fecha_baja, c.objetivo_anual_ventas,
      c.objetivo_anual_premio,
      (select count(*)::integer from private.sales_made s where s.comercial_id = c.id
        and left(s.mes, 4) = left(private.month_of(now()), 4)),
      standing.clientes,
      coalesce((select l.total from public.comercial_liquidaciones l
        where l.comercial_id = c.id and l.mes = private.month_of(now())), 0)
    from public.comerciales c cross join lateral private.standing(c.id, private.month_of(now())) standing
    order by c.nombre;
end $$;

/** Whether a sale may still be taken back as if it had never been: for a day, until its month is settled. */
create function private.may_be_mistake(sale public.comercial_ventas) returns boolean language sql stable set search_path = '' as $$
  select sale.fecha_venta > now() - interval '1 day' and not private.is_settled(private.month_of(sale.fecha_venta))
$$;

/**
 * Records the sale of a restaurant, which is in the care of this rep from then on and has the plan that was sold. The bonus is
 * earned once for a restaurant, whoever takes care of it later. A rep chosen by mistake may be changed for a day. With the same one
 * other terms may be agreed: they hold from now on, and a bonus follows them until the month ends in which it was earned.
 */
create function public.superadmin_assign_venta(
  p_local_id uuid, p_comercial_id uuid, p_plan text, p_periodo text, p_business_price numeric default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  plan public.planes;
  price numeric;
  for_year numeric;
  before public.comercial_ventas;
  sold_at timestamptz;
  this_month text;
begin
  perform private.must_operate();
  select * into plan from public.planes where nombre = p_plan;
  if plan.nombre is null or plan.tipo = 'gratis' then raise 'Este plan no se vende.'; end if;
  price := case plan.tipo when 'negociado' then round(p_business_price, 2) else plan.precio_mensual end;
  if price is null or price <= 0 then raise 'Indica el precio mensual acordado.'; end if;
  for_year := case p_periodo when 'anual' then plan.bonus_anual else 0 end;
  if not exists (select from public.comerciales where id = p_comercial_id and activo) then
    raise 'Este comercial está de baja.';
  end if;
  -- two operators at the same restaurant come one after the other
  perform from private.customers where id = p_local_id and eliminado_el is null;
  if not found then raise no_data_found using message = 'Este restaurante ya no existe.'; end if;
  update public.locales set plan_suscripcion = plan.nombre where id = p_local_id;
  sold_at := private.turn_at_the_books();
  this_month := private.month_of(sold_at);

  select * into before from public.comercial_ventas where local_id = p_local_id and not es_renovacion;
  if before.comercial_id = p_comercial_id then
    insert into private.past_terms (venta_id, plan_vendido, periodo, precio_mensual, hasta)
    values (before.id, before.plan_vendido, before.periodo, before.precio_mensual, sold_at);
  elsif private.may_be_mistake(before) then
    this_month := private.month_of(before.fecha_venta);
  else
    delete from public.comercial_ventas where id = before.id;
    insert into public.comercial_ventas (local_id, comercial_id, plan_vendido, periodo, precio_mensual, fecha_venta,
      es_captacion, bonus_anual, bonus_euros)
    select p_local_id, p_comercial_id, plan.nombre, p_periodo, price, sold_at, is_new,
      case when is_new then for_year else 0 end, case when is_new then plan.bonus_euros + for_year else 0 end
    from (select not exists (select from private.sales_made where local_id = p_local_id) as is_new) sale;
    return;
  end if;
  update public.comercial_ventas set comercial_id = p_comercial_id, plan_vendido = plan.nombre, periodo = p_periodo,
    precio_mensual = price
  where id = before.id;
  if not before.es_captacion then return; end if;
  if private.month_of(before.fecha_venta) = this_month then
    update public.comercial_ventas set bonus_euros = plan.bonus_euros + for_year, bonus_anual = for_year where id = before.id;
  elsif before.periodo = 'mensual' and before.bonus_anual = 0 or private.month_of(before.anual_desde) = this_month then
    update public.comercial_ventas set bonus_euros = bonus_euros - bonus_anual + for_year, bonus_anual = for_year, anual_desde = sold_at
    where id = before.id;
  end if;
end $$;

/** Nobody takes care of the restaurant any more. What was recorded by mistake was no sale: whoever made it earns the bonus. */
create function public.superadmin_unassign_venta(p_local_id uuid) returns void
  language plpgsql security definer set search_path = '' as $$
declare sale public.comercial_ventas;
begin
  perform private.must_operate();
  -- whoever records a sale there meanwhile waits, and then finds none
  perform from public.locales where id = p_local_id for no key update;
  perform private.turn_at_the_books();
  delete from public.comercial_ventas where local_id = p_local_id and not es_renovacion returning * into sale;
  if private.may_be_mistake(sale) then
    delete from private.ended_sales where id = sale.id;
    update public.locales set plan_suscripcion = (
      select plan_vendido from private.ended_sales where local_id = p_local_id order by ended_at desc limit 1)
    where id = p_local_id;
  end if;
end $$;

grant execute on function public.superadmin_get_comerciales, public.superadmin_assign_venta, public.superadmin_unassign_venta
  to zantivo_account;
