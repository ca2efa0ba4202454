-- What the restaurant spends: received invoices and tickets, by category, and expenses that come back.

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

/** What a restaurant usually spends its money on. */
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
  unique (id, local_id),
  foreign key (categoria_id, local_id) references public.gastos_categorias (id, local_id)
    on delete set null (categoria_id)
);
create index on public.gastos_recurrentes (local_id, creado_el desc);
create index on public.gastos_recurrentes (categoria_id);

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

/** Enters an expense of this template. Whoever asks again with the same id, having had no answer, gets the same one. */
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

/**
 * The day up to `today` on which a template's next expense was due, or null. The first one is due when its day comes after
 * the template was made, the others a month, a quarter or a year after the month of the one before. A short month has it on
 * its last day. What came due while the template was paused is not made up for.
 */
create function private.expense_due(template public.gastos_recurrentes, today date) returns date
  language sql immutable set search_path = '' as $$
  select min(day) from (
    select least(month::date + coalesce(template.dia_del_mes, 1) - 1, (month + interval '1 month - 1 day')::date) as day, place
    from generate_series(date_trunc('month', coalesce(template.ultimo_generado_en, template.activo_desde)::timestamp),
      today::timestamp, case template.frecuencia when 'mensual' then interval '1 month'
        when 'trimestral' then interval '3 months' else interval '1 year' end) with ordinality months (month, place)
  ) days
  where day <= today and day > template.activo_desde and (template.ultimo_generado_en is null or place > 1)
$$;

/**
 * Enters the expenses that are due, also those of months in which the service was off. Of several processes that look at once,
 * one enters each.
 */
create function private.enter_due_expenses() returns void language plpgsql set search_path = '' as $$
declare
  due record;
  template public.gastos_recurrentes;
begin
  for due in
    select r.id, today from public.gastos_recurrentes r join public.locales l on l.id = local_id,
      lateral (select (now() at time zone zona_horaria)::date as today) clock
    where activo and eliminado_el is null and private.expense_due(r, today) is not null
  loop
    -- another process may have entered it since
    select * into template from public.gastos_recurrentes where id = due.id and activo for update skip locked;
    while private.expense_due(template, due.today) is not null loop
      perform private.enter_expense(template, private.expense_due(template, due.today));
      select * into template from public.gastos_recurrentes where id = due.id;
    end loop;
  end loop;
end $$;
