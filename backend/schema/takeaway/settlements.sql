-- Debts of delivery platforms: they take the customers' money and pay the restaurant later, less their commission.

create table public.liquidaciones_plataforma (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  canal_id uuid references public.canales_reparto on delete set null,
  periodo_desde date not null,
  periodo_hasta date not null,
  num_pedidos integer not null,
  total_bruto numeric not null,
  comision numeric not null,
  total_neto numeric not null,
  estado text not null default 'pendiente' check (estado in ('pendiente', 'cobrada')),
  cobrada_el timestamptz,
  created_at timestamptz not null default now(),
  unique (canal_id, periodo_desde)
);
comment on table public.liquidaciones_plataforma is 'The orders of one channel in one period, added up.';
create index on public.liquidaciones_plataforma (local_id, periodo_hasta desc);

alter table public.liquidaciones_plataforma enable row level security;
grant select, delete, update (estado, cobrada_el) on public.liquidaciones_plataforma to zantivo_account, zantivo_staff;
create policy "managers keep them" on public.liquidaciones_plataforma to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

/**
 * The periods of a platform that are over and not settled yet. Weeks begin on Monday, half months on the 1st and the 16th.
 * A platform that was never settled begins three months ago.
 */
create function private.periods_due(frequency text, settled_to date, today date)
  returns table (first_day date, last_day date) language plpgsql immutable set search_path = '' as $$
declare
  day date := coalesce(settled_to + 1, date_trunc('month', today::timestamp) - interval '3 months');
  month date;
begin
  while day <= today loop
    month := date_trunc('month', day::timestamp);
    if frequency = 'semanal' then
      first_day := date_trunc('week', day::timestamp);
      last_day := first_day + 6;
    elsif frequency = 'mensual' or day >= month + 15 then
      first_day := case when frequency = 'mensual' then month else month + 15 end;
      last_day := month + interval '1 month - 1 day';
    else
      first_day := month;
      last_day := month + 14;
    end if;
    -- orders of its last day still come in
    exit when last_day >= today;
    -- the rest of a period that has begun to be settled is left out
    if first_day > settled_to or settled_to is null then
      return next;
    end if;
    day := last_day + 1;
  end loop;
end $$;

/**
 * Makes the settlements that are due, and says for each channel and period what came of it: "creada", "sin_pedidos", or
 * "al_dia" for a channel of which nothing is due; `hasta` is then the last settled day.
 */
create function public.rpc_generar_liquidaciones(p_local_id uuid)
  returns table (canal_id uuid, canal text, desde date, hasta date, resultado text, num_pedidos integer, total_bruto numeric)
  language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  restaurant public.locales;
  channel public.canales_reparto;
  settled_to date;
  fee numeric;
begin
  perform access.must_work_for(p_local_id, 'Manager');
  select * into restaurant from public.locales where id = p_local_id;
  -- of two calls at once the second finds what the first has settled
  for channel in select * from public.canales_reparto
    where local_id = p_local_id and tipo_cobro = 'plataforma' order by created_at, id for no key update
  loop
    canal_id := channel.id;
    canal := channel.nombre;
    settled_to := (select max(periodo_hasta) from public.liquidaciones_plataforma l where l.canal_id = channel.id);
    for desde, hasta in
      select * from private.periods_due(
        channel.frecuencia_pago, settled_to, (now() at time zone restaurant.zona_horaria)::date)
    loop
      -- rounded for each order, as its card on the board says it; a new commission is none for what was sold before,
      -- unless there was none until then
      select count(*), private.money(restaurant, coalesce(sum(total), 0)),
        coalesce(sum(private.money(restaurant, total / 100
          * coalesce(nullif(private.number_in(datos_cliente, 'comision_pct'), 0), channel.comision_pct))), 0)
      into num_pedidos, total_bruto, fee
      from public.comandas
      where local_id = p_local_id and datos_cliente ->> 'canal_reparto' = channel.id::text
        -- whether or not anybody has said that it was handed over
        and estado <> 'cancelada' and (pagado or estado in ('pagada', 'entregado', 'listo', 'en_reparto'))
        and creado_el >= desde::timestamp at time zone restaurant.zona_horaria
        and creado_el < (hasta + 1)::timestamp at time zone restaurant.zona_horaria;
      resultado := case when num_pedidos > 0 then 'creada' else 'sin_pedidos' end;
      if num_pedidos > 0 then
        insert into public.liquidaciones_plataforma (local_id, canal_id, periodo_desde, periodo_hasta, num_pedidos,
          total_bruto, comision, total_neto)
        values (p_local_id, channel.id, desde, hasta, num_pedidos, total_bruto, fee, total_bruto - fee);
      end if;
      return next;
    end loop;
    if not found then
      desde := null;
      hasta := settled_to;
      resultado := 'al_dia';
      num_pedidos := 0;
      total_bruto := 0;
      return next;
    end if;
  end loop;
end $$;

grant execute on function public.rpc_generar_liquidaciones to zantivo_account, zantivo_staff;
