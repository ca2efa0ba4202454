-- Expenses of the restaurant: received invoices and tickets, by category, and expenses that come back.

create table public.gastos_categorias (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null,
  orden integer not null default 0,
  -- lines of such invoices feed the catalogue of supplier prices
  usar_en_escandallos boolean not null default false,
  unique (id, local_id)
);
create index on public.gastos_categorias (local_id, orden);

alter table public.gastos_categorias enable row level security;
grant select on public.gastos_categorias to zantivo_account, zantivo_staff;
create policy "managers read them" on public.gastos_categorias for select to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

/** The usual categories of a restaurant's expenses. */
create function private.add_expense_categories() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  insert into public.gastos_categorias (local_id, nombre, orden, usar_en_escandallos)
  select new.id, nombre, orden, orden <= 2
  from unnest('{Alimentación,Bebidas,Limpieza y desechables,Alquiler,"Luz, agua y gas","Teléfono e internet",Personal,"Maquinaria y menaje",Reparaciones,"Gestoría y seguros",Publicidad,Otros}'::text[])
    with ordinality as usual (nombre, orden);
  return null;
end $$;
create trigger add_expense_categories after insert on public.locales
  for each row execute function private.add_expense_categories();

/**
 * The next day of an expense that comes back. The first one is that after its beginning, the others a month, a quarter or a year
 * after the month of the last one. A short month has it on its last day. What came due while it was paused is not made up for.
 */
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

-- whoever changes an expense has its next day worked out
grant execute on function private.next_expense to zantivo_account, zantivo_staff;

create table public.gastos_recurrentes (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  proveedor_nombre text,
  proveedor_nif text,
  categoria_id uuid,
  frecuencia text not null default 'mensual' check (frecuencia in ('mensual', 'trimestral', 'anual')),
  dia_del_mes integer check (dia_del_mes between 1 and 31),
  iva_pct integer not null default 21 check (iva_pct between 0 and 21),
  importe_base numeric not null check (importe_base <> 0),
  activo boolean not null default true,
  -- the restaurant's day on which it was made, or last resumed
  activo_desde date not null default current_date,
  creado_el timestamptz not null default now(),
  ultimo_generado_en date,
  proximo_el date generated always as (case when activo then
    private.next_expense(activo_desde, ultimo_generado_en, dia_del_mes, frecuencia) end) stored,
  unique (id, local_id),
  foreign key (categoria_id, local_id) references public.gastos_categorias (id, local_id)
    on delete set null (categoria_id)
);
create index on public.gastos_recurrentes (local_id, creado_el desc);
create index on public.gastos_recurrentes (categoria_id);
create index on public.gastos_recurrentes (proximo_el);

alter table public.gastos_recurrentes enable row level security;
grant select, insert, update, delete on public.gastos_recurrentes to zantivo_account, zantivo_staff;
create policy "managers keep them" on public.gastos_recurrentes to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

create function private.note_resumption() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  new.activo_desde := now() at time zone (select zona_horaria from public.locales where id = new.local_id);
  return new;
end $$;
create trigger note_resumption before insert or update of activo on public.gastos_recurrentes
  for each row execute function private.note_resumption();

create table public.facturas_gastos (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  tipo text not null default 'factura' check (tipo in ('factura', 'ticket', 'recurrente')),
  fecha_factura date,
  proveedor text,
  nif text,
  numero_factura text,
  base_4 numeric not null default 0,
  base_10 numeric not null default 0,
  base_21 numeric not null default 0,
  iva_4 numeric not null default 0,
  iva_10 numeric not null default 0,
  iva_21 numeric not null default 0,
  base_imponible numeric,
  iva_total numeric,
  total numeric,
  archivo_url text check (archivo_url ~ '^(https?://|/|$)'),
  estado text not null default 'archivado',
  categoria_id uuid,
  deducible boolean not null default true,
  gasto_recurrente_id uuid,
  foreign key (categoria_id, local_id) references public.gastos_categorias (id, local_id)
    on delete set null (categoria_id),
  foreign key (gasto_recurrente_id, local_id) references public.gastos_recurrentes (id, local_id)
    on delete set null (gasto_recurrente_id)
);
create index on public.facturas_gastos (local_id, fecha_factura desc nulls last, proveedor);
create index on public.facturas_gastos (categoria_id);
create index on public.facturas_gastos (gasto_recurrente_id);

alter table public.facturas_gastos enable row level security;
grant select, insert, update, delete on public.facturas_gastos to zantivo_account, zantivo_staff;
create policy "managers keep them" on public.facturas_gastos to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

-- ---------------------------------------------------------------- expenses that come back

/** Enters an expense of this template. Idempotent: whoever asks again with the same id gets the same one. */
create function private.enter_expense(template public.gastos_recurrentes, day date, new_id uuid default gen_random_uuid())
  returns public.facturas_gastos language plpgsql set search_path = '' as $$
declare
  entered public.facturas_gastos;
  tax numeric := round(template.importe_base * template.iva_pct / 100, 2);
  -- other rates than the three of the book stand with the nearest use: what bears no tax with the usual one
  rate integer := case when template.iva_pct in (0, 21) then 21 when template.iva_pct = 10 then 10 else 4 end;
begin
  insert into public.facturas_gastos (id, local_id, tipo, fecha_factura, proveedor, nif, base_imponible, iva_total, total,
    base_4, iva_4, base_10, iva_10, base_21, iva_21, categoria_id, gasto_recurrente_id)
  select new_id, template.local_id, 'recurrente', day, coalesce(template.proveedor_nombre, template.nombre),
    template.proveedor_nif, template.importe_base, tax, round(template.importe_base + tax, 2),
    case rate when 4 then template.importe_base else 0 end, case rate when 4 then tax else 0 end,
    case rate when 10 then template.importe_base else 0 end, case rate when 10 then tax else 0 end,
    case rate when 21 then template.importe_base else 0 end, case rate when 21 then tax else 0 end,
    template.categoria_id, template.id
  on conflict (id) do nothing returning * into entered;
  if not found then
    select * into entered from public.facturas_gastos where id = new_id and gasto_recurrente_id = template.id;
    return entered;
  end if;
  update public.gastos_recurrentes set ultimo_generado_en = greatest(ultimo_generado_en, day) where id = template.id;
  return entered;
end $$;

/** Enters today's expense of a template, whenever the next one is due. It gets the key as its id. */
create function public.rpc_generar_gasto(p_recurrente_id uuid, p_clave uuid) returns public.facturas_gastos
  language plpgsql security definer set search_path = '' as $$
declare template public.gastos_recurrentes;
begin
  select * into template from public.gastos_recurrentes where id = p_recurrente_id for update;
  if not found then
    raise 'Este gasto recurrente ya no existe.';
  end if;
  perform private.must_manage(array[template.local_id]);
  return private.enter_expense(template,
    (now() at time zone (select zona_horaria from public.locales where id = template.local_id))::date, p_clave);
end $$;
grant execute on function public.rpc_generar_gasto to zantivo_account, zantivo_staff;

create function private.restaurants_with_due_expenses() returns setof uuid language sql stable set search_path = '' as $$
  select distinct local_id from public.gastos_recurrentes join public.locales l on l.id = local_id
  -- somewhere it is tomorrow already
  where proximo_el <= current_date + 1 and proximo_el <= (now() at time zone zona_horaria)::date and eliminado_el is null
$$;

/** Enters the expenses that are due, also those of months in which the service was off. True while there may be more. */
create function private.enter_due_expenses(restaurant uuid) returns boolean language plpgsql set search_path = '' as $$
declare
  today date := (select now() at time zone zona_horaria from public.locales where id = restaurant);
  template public.gastos_recurrentes;
begin
  for entered in 1..50 loop
    select * into template from public.gastos_recurrentes
    where local_id = restaurant and proximo_el <= today order by proximo_el limit 1 for update skip locked;
    if not found then
      return false;
    end if;
    perform private.enter_expense(template, template.proximo_el);
  end loop;
  return true;
end $$;
