-- Settlements: the pay of each sales rep for a month.

create table public.comercial_liquidaciones (
  id uuid primary key default gen_random_uuid(),
  comercial_id uuid not null references public.comerciales on delete cascade,
  mes text not null,
  nivel text not null,
  ventas_mes integer not null,
  bonus numeric not null,
  bonus_anual numeric not null,
  recurrente numeric not null,
  setups numeric not null,
  premio numeric not null,
  total numeric not null generated always as (bonus + bonus_anual + recurrente + setups + premio) stored,
  -- the amounts of "en_curso" still follow what happens; all others stay as they are
  estado text not null default 'en_curso' check (estado in ('en_curso', 'pendiente', 'pagado')),
  pagado_el timestamptz,
  unique (comercial_id, mes),
  check ((estado = 'pagado') = (pagado_el is not null))
);
create index on public.comercial_liquidaciones (mes);
alter table public.comercial_liquidaciones enable row level security;
grant select on public.comercial_liquidaciones to zantivo_account;
create policy "operators see them" on public.comercial_liquidaciones for select to zantivo_account
  using ((select access.operates()));

/**
 * A lock puts what adds to a month and what settles it one after the other; each bears the time of its turn. So nothing falls
 * into a month that has just been settled without it.
 */
create function private.turn_at_the_books() returns timestamptz language plpgsql set search_path = '' as $$
begin
  perform pg_advisory_xact_lock(hashtext('settlements'));
  return clock_timestamp();
end $$;

/** Whether the amounts of the month are fixed. */
create function private.is_settled(month text) returns boolean language sql stable set search_path = '' as $$
  select exists (select from public.comercial_liquidaciones where mes = month and estado <> 'en_curso')
$$;

create view private.leaves as
  select id as comercial_id, fecha_baja as desde, null::timestamptz as hasta from public.comerciales where fecha_baja is not null
  union all
  select comercial_id, desde, hasta from private.past_leaves;

/**
 * The prize for the sales of a year belongs to the month of the sale that reached the target, as it was set when that month ended.
 * Where that month was settled without it, as the target came down later, the next one brings it. Once it is settled, no other month
 * of the year has it.
 */
create function private.prize_in(rep public.comerciales, month text) returns numeric language sql stable set search_path = '' as $$
  select coalesce((
    select target.premio
    from (
      select objetivo_anual_ventas as ventas, objetivo_anual_premio as premio, hasta from private.past_targets
      where comercial_id = rep.id and private.month_of(hasta) > month
      union all
      select rep.objetivo_anual_ventas, rep.objetivo_anual_premio, 'infinity'
      order by hasta limit 1) target
    cross join lateral (
      select mes from private.sales_made
      where comercial_id = rep.id and left(mes, 4) = left(month, 4)
      order by fecha_venta offset greatest(target.ventas, 1) - 1 limit 1) reached
    where target.ventas > 0 and (reached.mes = month or reached.mes < month and private.is_settled(reached.mes))
      and not exists (select from public.comercial_liquidaciones
        where comercial_id = rep.id and left(mes, 4) = left(month, 4) and mes <> month and premio > 0 and estado <> 'en_curso')), 0)
$$;

/** The pay of everybody who worked in a month, or to whom something of it is due. */
create function private.earned_in(month text) returns table (
  comercial_id uuid, nivel text, ventas_mes integer, bonus numeric, bonus_anual numeric, recurrente numeric, setups numeric, premio numeric)
  language sql stable set search_path = '' as $$
  select c.id, standing.nivel, sold.sales, sold.once, sold.for_years, case when away.at_its_end then 0 else standing.recurrente end,
    set_up.pay, private.prize_in(c, month)
  from public.comerciales c
  cross join lateral private.standing(c.id, month) standing
  cross join lateral (
    select count(*) filter (where s.mes = month)::integer as sales,
      coalesce(round(sum(s.bonus) filter (where s.mes = month), 2), 0) as once,
      coalesce(round(sum(s.bonus_anual) filter (where s.mes_anual = month), 2), 0) as for_years
    from private.sales_made s where s.comercial_id = c.id and month in (s.mes, s.mes_anual)) sold
  cross join lateral (
    select coalesce(sum(s.pago_comercial), 0) as pay, count(*) as jobs from public.comercial_setups s
    where s.comercial_id = c.id and s.estado = 'aprobado' and private.month_of(s.fecha_aprobado) = month) set_up
  cross join lateral (
    select coalesce(bool_or(private.month_of(desde) <= month), false) as at_its_end,
      coalesce(bool_or(private.month_of(desde) < month), false) as all_of_it
    from private.leaves l where l.comercial_id = c.id and (hasta is null or private.month_of(hasta) > month)) away
  where private.month_of(c.creado_el) <= month and not away.all_of_it or sold.sales + sold.for_years > 0 or set_up.jobs > 0
$$;

/** Brings the rows of a month up to date while it runs. The first time after its end fixes them. */
create function private.settle(month text, today timestamptz) returns void
  language plpgsql set search_path = '' as $$
declare this_month text := private.month_of(today);
begin
  if month !~ '^\d{4}-(0[1-9]|1[0-2])$' then raise 'Elige un mes.'; end if;
  if month > this_month then raise 'Este mes todavía no ha empezado.'; end if;
  if private.is_settled(month) then return; end if;
  delete from public.comercial_liquidaciones
  where mes = month and comercial_id not in (select comercial_id from private.earned_in(month));
  insert into public.comercial_liquidaciones as known
    (comercial_id, nivel, ventas_mes, bonus, bonus_anual, recurrente, setups, premio, mes, estado)
  select *, month, case when month < this_month then 'pendiente' else 'en_curso' end from private.earned_in(month)
  on conflict (comercial_id, mes) do update set nivel = excluded.nivel, ventas_mes = excluded.ventas_mes, bonus = excluded.bonus,
    bonus_anual = excluded.bonus_anual, recurrente = excluded.recurrente, setups = excluded.setups, premio = excluded.premio,
    estado = excluded.estado;
end $$;

create function public.superadmin_generate_liquidacion(p_mes text) returns table (
  out_comercial_id uuid, out_comercial_nombre text, out_nivel text, out_ventas_mes integer, out_bonus numeric, out_bonus_anual numeric,
  out_recurrente numeric, out_setups numeric, out_premio numeric, out_total numeric)
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  perform private.settle(p_mes, private.turn_at_the_books());
  return query
    select c.id, c.nombre, l.nivel, l.ventas_mes, l.bonus, l.bonus_anual, l.recurrente, l.setups, l.premio, l.total
    from public.comercial_liquidaciones l join public.comerciales c on c.id = l.comercial_id
    where l.mes = p_mes order by c.nombre, c.id;
end $$;

/** The operator who pays second hears of it, for the money itself goes by the bank. */
create function public.superadmin_mark_liquidacion_paid(p_liquidacion_id uuid) returns void
  language plpgsql security definer set search_path = '' as $$
declare settlement public.comercial_liquidaciones;
begin
  perform private.must_operate();
  select * into settlement from public.comercial_liquidaciones where id = p_liquidacion_id for update;
  case settlement.estado
    when 'pendiente' then
      update public.comercial_liquidaciones set estado = 'pagado', pagado_el = now() where id = p_liquidacion_id;
    when 'pagado' then raise 'Esta liquidación ya estaba pagada.' using detail = 'already_paid';
    when 'en_curso' then raise 'Un mes se paga cuando ha terminado y se ha generado otra vez.' using detail = 'not_settled';
    else raise no_data_found using message = 'Esta liquidación ya no existe.';
  end case;
end $$;

/**
 * The rep's months, the latest first. `total_bonus` is all that was earned once: sales, set-ups, the prize. A month that still runs has
 * the amounts that it would be settled with now. One on leave, whose panel has no other figures, sees what the last three bring before
 * anybody has generated them.
 */
create function public.comercial_get_liquidaciones(p_comercial_id uuid) returns table (
  id uuid, mes text, total_bonus numeric, total_recurrente numeric, total numeric, estado text, pagado_el timestamptz)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_be_rep(p_comercial_id, true);
  return query
    select l.id, l.mes, l.total - l.recurrente, l.recurrente, l.total, l.estado, l.pagado_el
    from public.comercial_liquidaciones l where l.comercial_id = p_comercial_id and l.estado <> 'en_curso'
    union all
    select md5(p_comercial_id || running.mes)::uuid, running.mes, once.amount, due.recurrente, once.amount + due.recurrente, 'en_curso', null
    from (
      select l.mes from public.comercial_liquidaciones l where l.comercial_id = p_comercial_id and l.estado = 'en_curso'
      union
      select private.month_of(now() - ago * interval '1 month') from public.comerciales c, generate_series(0, 2) ago
      where c.id = p_comercial_id and not c.activo) running
    cross join lateral private.earned_in(running.mes) due
    cross join lateral (select due.bonus + due.bonus_anual + due.setups + due.premio as amount) once
    where due.comercial_id = p_comercial_id and once.amount + due.recurrente > 0 and not private.is_settled(running.mes)
    order by 2 desc;
end $$;

grant execute on function public.superadmin_generate_liquidacion, public.superadmin_mark_liquidacion_paid,
  public.comercial_get_liquidaciones to zantivo_account;
