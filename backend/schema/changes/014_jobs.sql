-- Nothing is dated, costs or counts what cannot be: such values become the nearest that can.
do $$
declare command text;
begin
  for command in
    with bounded as (
      select attrelid, quote_ident(attname) as name, case
        when atttypid in ('date'::regtype, 'timestamptz'::regtype) then '{2000-01-01,2100-01-01}'
        when attname ~ 'dias' then '{0,36500}'
        when attname ~ 'tiempo' then '{0,10080}'
        when attname ~ 'pax|comensales|capacidad' then '{0,10000}'
        when atttypid = 'integer'::regtype then '{-1000000000,1000000000}'
        else '{-1e12,1e12}' end::text[] as bounds
      from pg_attribute join pg_class c on c.oid = attrelid
      where relnamespace = 'public'::regnamespace and relkind = 'r' and attnum > 0 and not attisdropped and attgenerated = ''
        and atttypid = any ('{date,timestamptz,integer,numeric,double precision}'::regtype[])
    )
    select format('update %s set %s where %s', attrelid::regclass,
      string_agg(format('%1$s = case when %1$s < %2$L then %2$L when %1$s > %3$L then %3$L else %1$s end', name, bounds[1], bounds[2]), ', '),
      string_agg(format('%s not between %L and %L', name, bounds[1], bounds[2]), ' or '))
    from bounded group by attrelid
  loop execute command; end loop;
end $$;
update public.comandas set datos_cliente = datos_cliente - 'tiempo_preparacion_min', version = version + 1
where datos_cliente @? '$.tiempo_preparacion_min.double() ? (@ < 0 || @ > 1440)';
alter table public.comandas add constraint "tiempo_preparacion_min is possible"
  check (not datos_cliente @? '$.tiempo_preparacion_min.double() ? (@ < 0 || @ > 1440)');

create table private.set_aside (
  job text,
  subject text,
  reason text not null,
  failures integer not null default 1,
  since timestamptz not null default now(),
  again_at timestamptz not null,
  primary key (job, subject)
);

-- When the kitchen gets an order for later is noted with it.
create table private.orders_for_later (
  comanda_id uuid primary key references public.comandas on delete cascade,
  local_id uuid not null,
  due_at timestamptz not null
);
create index on private.orders_for_later (due_at);
create function pg_temp.kitchen_time(placed public.comandas) returns timestamptz language plpgsql as $$
declare
  hour text := placed.datos_cliente ->> 'hora_recogida';
  zone text := (select zona_horaria from public.locales where id = placed.local_id);
begin
  if hour not like '%T%' then
    hour := to_char(placed.creado_el at time zone zone, 'YYYY-MM-DD"T"') || hour;
  end if;
  return hour::timestamp at time zone zone - make_interval(mins => coalesce(
    jsonb_path_query_first(placed.datos_cliente, '$.tiempo_preparacion_min.double()', silent => true)::numeric, 15)::integer);
exception when data_exception then
  return null;
end $$;
insert into private.orders_for_later (comanda_id, local_id, due_at)
select id, local_id, due_at from public.comandas o, lateral (select pg_temp.kitchen_time(o) as due_at) kitchen
where tipo <> 'Mesa' and estado in ('abierta', 'pendiente_pago') and due_at is not null and (en_cocina_el >= due_at) is not true;
drop function pg_temp.kitchen_time;

-- An expense that comes back knows its next day.
create function private.next_expense(since date, last date, day_of_month integer, every text) returns date
  language sql immutable set search_path = '' as $$
  select min(day) from (
    select least(month::date + coalesce(day_of_month, 1) - 1, (month + interval '1 month - 1 day')::date) as day, place
    from (values (date_trunc('month', coalesce(last, since)::timestamp),
        case every when 'mensual' then interval '1 month' when 'trimestral' then interval '3 months' else interval '1 year' end))
      as rhythm (first_month, step),
      generate_series(first_month, greatest(first_month, since) + step, step) with ordinality months (month, place)
  ) days
  where day > since and (last is null or place > 1)
$$;
alter table public.gastos_recurrentes add proximo_el date generated always as (case when activo then
  private.next_expense(activo_desde, ultimo_generado_en, dia_del_mes, frecuencia) end) stored;
create index on public.gastos_recurrentes (proximo_el);

create table private.card_questions (
  charge uuid primary key references public.cobros_datafono on delete cascade,
  ask_at timestamptz not null default now()
);
insert into private.card_questions (charge) select id from public.cobros_datafono where estado in ('pendiente', 'descartado');
create index customers_to_tell on public.pending_table_payments (creado_el)
  where not avisado and pedido is not null and estado not in ('pendiente', 'caducado');

alter table public.campanas add buscar_el timestamptz not null default now();
create index on public.campanas (buscar_el) where tipo = 'automatica' and estado = 'activa';
drop index public.envios_campana_desde_idx;
create index on public.envios_campana (campana_id, desde) where estado = 'pendiente';
