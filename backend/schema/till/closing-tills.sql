-- Closing a till: what it has taken, what is still unpaid, and the closing itself, which is stored once and stays.

create table public.cierre_caja (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  apertura_id uuid unique,
  cajero_nombre text,
  terminal_id text,
  fecha date not null,
  cerrado_el timestamptz not null default now(),
  cerrado_automaticamente boolean not null default false,
  total_ventas numeric,
  total_efectivo numeric,
  total_tarjeta numeric,
  total_bizum numeric,
  total_mesa numeric,
  total_takeaway numeric,
  total_domicilio numeric,
  fondo_apertura numeric,
  conteo_caja jsonb,
  efectivo_contado numeric,
  diferencia numeric,
  total_retiradas numeric,
  retiradas jsonb,
  notas text,
  telefono_jefe text,
  base_imponible_total numeric,
  cuota_iva_total numeric,
  iva_desglose jsonb,
  num_comandas integer,
  por_metodo jsonb,
  tarjetas_regalo jsonb,
  propinas jsonb,
  foreign key (apertura_id, local_id) references public.apertura_caja (id, local_id)
);
comment on table public.cierre_caja is
  'The closing of a till. Its sales are those of the whole restaurant since the opening, its cash is that of its own drawer.';
comment on column public.cierre_caja.total_efectivo is
  'The cash that should be there: float and cash payments less withdrawals.';
comment on column public.cierre_caja.total_tarjeta is 'As the person has read it on the card terminal.';
comment on column public.cierre_caja.cerrado_automaticamente is
  'Nobody has closed the till: it was closed at night, and nothing was counted.';
comment on column public.cierre_caja.num_comandas is 'The bills that were paid; all orders of a seating are one.';
comment on column public.cierre_caja.por_metodo is
  '[{nombre, importe}]: the sales by way of paying. So are the gift cards sold and the tips, which are no sales.';
create index on public.cierre_caja (local_id, cerrado_el desc);

alter table public.cierre_caja enable row level security;
grant select on public.cierre_caja to zantivo_account, zantivo_staff;
create policy "cashiers see the closings" on public.cierre_caja for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));

/** Only a restaurant that is deleted as a whole takes its closings with it. */
create function private.closings_stay() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' and not exists (select from public.locales where id = old.local_id) then
    return old;
  end if;
  raise 'Un cierre de caja no se puede modificar ni borrar.';
end $$;
create trigger closings_stay before update or delete on public.cierre_caja
  for each row execute function private.closings_stay();
create trigger closings_stay_all before truncate on public.cierre_caja execute function private.closings_stay();

-- ---------------------------------------------------------------- what is in a till

/**
 * From when on a till counts what is paid on the restaurant's web page or to a platform, where guests order at night too: from
 * the last closing, unless another till was open then. Nothing else is taken while every till is closed.
 */
create function private.counts_web_from(till public.apertura_caja) returns timestamptz
  language sql stable set search_path = '' as $$
  select case when bool_or(abierto_el < till.abierto_el and coalesce(cerrado_el, 'infinity') > till.abierto_el)
    then till.abierto_el else coalesce(max(cerrado_el) filter (where cerrado_el <= till.abierto_el), till.abierto_el) end
  from public.apertura_caja where local_id = till.local_id and id <> till.id
$$;

/**
 * The takings of a till since its opening. Its sales cover the whole restaurant, whichever till or handset took a payment; the
 * cash is what lies in its own drawer. What was given back of earlier payments is taken off: the tills that took them are closed.
 * A gift card counts as a sale when it pays; what came in for those sold stands apart, as tips do.
 */
create function private.takings(till public.apertura_caja) returns jsonb
  language plpgsql stable set search_path = '' as $$
declare
  sums jsonb;
  web_from timestamptz := private.counts_web_from(till);
begin
  with taken as materialized (
    select sign, sign * p.importe as importe, greatest(p.creado_el, anulado_el) as creado_el, tipo_pago <> 'giftcard' as is_sale,
      case
        when tipo_pago in ('completo', 'parcial_por_items', 'parcial_por_partes') then 'Mesa'
        -- also what was paid before the rider left
        when tipo_pago = 'domicilio' or exists (select from public.comandas where id = p.comanda_id and tipo = 'Domicilio')
          then 'Domicilio'
        when tipo_pago = 'takeaway' then 'Para Llevar'
        else 'Otros' end as kind,
      case when lower(trim(p.metodo_pago)) = 'efectivo' then 'Efectivo'
        else coalesce(nullif(trim(p.metodo_pago), ''), 'Otros') end as method,
      sign * (private.handed_in(p) - p.importe) as tip,
      sign * t.base_imponible as base_imponible, sign * t.cuota_iva as cuota_iva, t.iva_desglose
    from public.pagos p left join public.tickets_fiscales t on t.id = p.ticket_fiscal_id and tipo_pago <> 'giftcard',
      lateral (
        select case when private.way_of_paying(p.metodo_pago) in ('web', 'platform') then web_from else till.abierto_el end
          as since) counted,
      lateral (select case when p.creado_el >= since then 1 else -1 end as sign) counts
    where p.local_id = till.local_id and (p.creado_el >= web_from and p.creado_el >= since and p.estado <> 'anulado'
      or p.creado_el < since and anulado_el >= web_from and anulado_el >= since)
  ), lists as (
    select list, jsonb_agg(jsonb_build_object('nombre', name, 'importe', amount) order by first) as shares
    from (
      select list, name, sum(amount) as amount, min(creado_el) as first
      from taken, lateral (values
        ('por_metodo', is_sale, method, importe),
        ('por_tipo_venta', is_sale, kind, importe),
        ('tarjetas_regalo', not is_sale, method, importe),
        ('propinas', tip <> 0, method, tip)) parts (list, counts, name, amount)
      where counts group by list, name
    ) named group by list
  ), drawer as (
    select coalesce(sum(sign * importe), 0) as cash, coalesce(sum(sign * (private.handed_in(p) - importe)), 0) as tips
    from public.pagos p, lateral (values (apertura_id, 1), (devuelto_apertura_id, -1)) moved (drawer, sign)
    where till.id in (apertura_id, devuelto_apertura_id) and drawer = till.id
      and private.way_of_paying(metodo_pago) = 'cash'
  ), withdrawn as (
    select * from public.retiradas_caja where apertura_id = till.id
  ), rates as (
    select private.number_in(entry, 'tipo') as rate, sum(sign * private.number_in(entry, 'base')) as base,
      sum(sign * private.number_in(entry, 'cuota')) as tax
    from taken, jsonb_array_elements(iva_desglose) entry group by 1
  )
  select jsonb_build_object(
    'pagos_count', count(*) filter (where sign > 0),
    'total_ventas', coalesce(sum(importe) filter (where is_sale), 0),
    'total_mesa', coalesce(sum(importe) filter (where kind = 'Mesa'), 0),
    'total_takeaway', coalesce(sum(importe) filter (where kind = 'Para Llevar'), 0),
    'total_domicilio', coalesce(sum(importe) filter (where kind = 'Domicilio'), 0),
    'ventas_efectivo', (select cash from drawer),
    'propinas_efectivo', (select tips from drawer),
    'base_imponible_total', coalesce(sum(base_imponible), 0),
    'cuota_iva_total', coalesce(sum(cuota_iva), 0),
    'iva_desglose', (select coalesce(
      jsonb_agg(jsonb_build_object('tipo', rate, 'base', base, 'cuota', tax) order by rate), '[]') from rates),
    'retiradas', (select coalesce(jsonb_agg(to_jsonb(w) order by creado_el), '[]') from withdrawn w),
    'total_retiradas', (select coalesce(sum(importe), 0) from withdrawn)
  ) || '{"por_metodo": [], "por_tipo_venta": [], "tarjetas_regalo": [], "propinas": []}'
    || (select coalesce(jsonb_object_agg(list, shares), '{}') from lists) into sums from taken;
  return sums || jsonb_build_object(
    'apertura_id', till.id,
    'abierto_el', till.abierto_el,
    'cajero', coalesce(till.cajero_nombre, ''),
    'terminal', till.terminal_id,
    'fondo_apertura', till.fondo_caja,
    'efectivo_teorico', till.fondo_caja + (sums ->> 'ventas_efectivo')::numeric - (sums ->> 'total_retiradas')::numeric);
end $$;

/**
 * The last till is closed: what is left on the kitchen's displays counts as served. Not what guests who are still seated wait
 * for, what was paid to be taken along and is being cooked, nor what was ordered for later. With `of_guests`, who have stayed until
 * now, only what was theirs.
 */
create function private.end_service(restaurant uuid, of_guests uuid default null) returns void
  language sql set search_path = '' as $$
  update public.comandas set kds_archivada = true,
    items = case when por_servir then private.called_ready(items) else items end,
    estado = case when tipo <> 'Mesa' and estado = 'en_cocina' then 'listo' else estado end
  where local_id = restaurant and not kds_archivada and (of_guests is null or sesion_id = of_guests)
    and (sesion_id in (select sesion_actual_id from public.mesas where local_id = restaurant)) is not true
    and not (tipo <> 'Mesa' and estado in ('abierta', 'pendiente_pago'))
    and not (tipo <> 'Mesa' and pagado and por_servir and coalesce(en_cocina_el, creado_el) > now() - interval '2 hours')
$$;

/** Ends the opening with its closing. `counted` is what was counted and said of the till. */
create function private.store_closing(till public.apertura_caja, sums jsonb, counted public.cierre_caja)
  returns public.cierre_caja language plpgsql set search_path = '' as $$
declare closing public.cierre_caja := jsonb_populate_record(counted, sums);
begin
  closing.local_id := till.local_id;
  closing.cajero_nombre := coalesce(till.cajero_nombre, '');
  closing.terminal_id := till.terminal_id;
  closing.cerrado_el := clock_timestamp();
  closing.fecha := closing.cerrado_el at time zone 'UTC';
  closing.total_efectivo := sums ->> 'efectivo_teorico';
  closing.diferencia := closing.efectivo_contado - closing.total_efectivo;
  closing.num_comandas := private.count_of_sales(till.local_id, private.counts_web_from(till), 'infinity');
  insert into public.cierre_caja select closing.*;
  update public.apertura_caja set activa = false, cerrado_el = closing.cerrado_el where id = till.id;
  if not private.has_colleague(till) then
    perform private.end_service(till.local_id);
  end if;
  return closing;
end $$;

-- ---------------------------------------------------------------- what the pages call

/** An open till's takings, what is still unpaid, and what is ordered for later. Locks nothing. */
create function public.rpc_resumen_caja(p_apertura_id uuid) returns jsonb
  language plpgsql stable security definer set search_path = '' as $$
declare till public.apertura_caja;
begin
  select * into till from public.apertura_caja where id = p_apertura_id;
  perform access.must_work_for(till.local_id, 'Cajero');
  if not till.activa then
    raise 'La caja ya está cerrada.';
  end if;
  return private.takings(till)
    || jsonb_build_object('pendientes', private.still_unpaid(till), 'encargos', private.still_to_cook(till));
end $$;

/**
 * Closes a till: stores the closing, ends the opening and, with the last one, the service, all or nothing. A till has one
 * closing; whoever comes second gets that of the first, and tells it by its id. `p_ventas` and `p_efectivo` are the
 * sales and the expected cash with which the person compared the count.
 */
create function public.rpc_cerrar_caja(
  p_id uuid, p_apertura_id uuid, p_conteo jsonb, p_tarjeta numeric, p_otros numeric, p_ventas numeric,
  p_efectivo numeric, p_notas text default null, p_telefono text default null
) returns public.cierre_caja language plpgsql security definer set search_path = '' as $$
declare
  restaurant constant uuid := (select local_id from public.apertura_caja where id = p_apertura_id);
  till public.apertura_caja;
  closing public.cierre_caja;
  sums jsonb;
begin
  perform access.must_work_for(restaurant, 'Cajero');
  -- payments and withdrawals hold this lock until they are stored, and wait from here on; of tills that close at once one is the
  -- last
  perform from public.apertura_caja where local_id = restaurant and activa order by id for update;
  select * into till from public.apertura_caja where id = p_apertura_id;
  select * into closing from public.cierre_caja where apertura_id = till.id;
  if found then
    return closing;
  elsif not till.activa then
    raise 'La caja ya está cerrada.';
  end if;
  if private.owes_nothing(till) is not true then
    raise 'Hay mesas u órdenes pendientes de cobro. Cobra todos los pedidos antes de cerrar la caja.';
  end if;
  sums := private.takings(till);
  -- other tills go on selling, and there would be no end to it
  if (sums ->> 'efectivo_teorico')::numeric <> p_efectivo
    or (sums ->> 'total_ventas')::numeric <> p_ventas and not private.has_colleague(till) then
    raise 'La caja ha cambiado mientras la cerrabas. Revisa el resultado y vuelve a guardar.';
  end if;
  closing.id := p_id;
  closing.cerrado_automaticamente := false;
  closing.total_tarjeta := coalesce(p_tarjeta, 0);
  closing.total_bizum := coalesce(p_otros, 0);
  closing.conteo_caja := p_conteo;
  closing.efectivo_contado := (
    select coalesce(sum(denomination::numeric * pieces::numeric), 0) from jsonb_each_text(p_conteo) c (denomination, pieces));
  closing.notas := coalesce(p_notas, '');
  closing.telefono_jefe := coalesce(p_telefono, '');
  return private.store_closing(till, sums, closing);
end $$;

grant execute on function public.rpc_resumen_caja, public.rpc_cerrar_caja
  to zantivo_account, zantivo_staff;

-- ---------------------------------------------------------------- tills that were forgotten

/**
 * At five in the morning the till of the evening is still open, and for an hour nothing was ordered or paid: the next day would
 * stand in the same closing. One that was opened in the small hours is that of a breakfast, which has sold nothing yet.
 */
create function private.is_left_open(till public.apertura_caja) returns boolean
  language sql stable set search_path = '' as $$
  select till.activa and till.abierto_el < now() - interval '3 hours'
    and not exists (select from public.pagos where local_id = l.id and creado_el > quiet_since)
    and not exists (select from public.comandas where local_id = l.id and creado_el > quiet_since)
  from public.locales l, lateral (select now() - interval '1 hour' as quiet_since) nobody
  where l.id = till.local_id and extract(hour from now() at time zone zona_horaria) = 5
    -- whoever tries the service out finds it at work
    and not es_demo
$$;

create function private.restaurants_with_forgotten_tills() returns setof uuid
  language sql stable set search_path = '' as $$
  select distinct local_id from public.apertura_caja t where activa and private.is_left_open(t)
$$;

/** Nobody has counted: the closing takes it that all is there, and by card what this till has taken. What is still owed keeps a till open for those who know of it. */
create function private.close_forgotten_tills(restaurant uuid) returns void
  language plpgsql set search_path = '' as $$
declare
  till public.apertura_caja;
  sums jsonb;
  closing public.cierre_caja;
begin
  for till in select * from public.apertura_caja where local_id = restaurant and activa order by id for update loop
    continue when (private.is_left_open(till) and private.owes_nothing(till)) is not true;
    sums := private.takings(till);
    closing.id := gen_random_uuid();
    closing.cerrado_automaticamente := true;
    select coalesce(sum(sign * importe) filter (where way = 'card'), 0),
        coalesce(sum(sign * importe) filter (where way = 'phone'), 0)
      into closing.total_tarjeta, closing.total_bizum
      from public.pagos p, lateral (values (apertura_id, 1), (devuelto_apertura_id, -1)) moved (taken_at, sign),
        private.way_of_paying(metodo_pago) way
      where till.id in (apertura_id, devuelto_apertura_id) and taken_at = till.id and tipo_pago <> 'giftcard';
    closing.conteo_caja := '{}';
    closing.efectivo_contado := sums ->> 'efectivo_teorico';
    closing.notas := 'Cierre automático 5:00AM';
    closing.telefono_jefe := '';
    perform private.store_closing(till, sums, closing);
  end loop;
end $$;
