-- Documents of expenses: what was read on each, and the photo or PDF itself.

insert into private.buckets (name, most_bytes, media_types, is_private) values ('facturas', 8 * 1024 * 1024,
  '{image/jpeg,image/png,image/webp,image/gif,image/heic,image/heif,image/tiff,application/pdf}', true);
-- no page puts files there or removes them: each comes and goes with its row
create trigger remove_old_picture after update of archivo_url or delete on public.facturas_gastos
  for each row execute function private.remove_old_picture('archivo_url', 'facturas');

create table public.factura_lineas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  factura_id uuid not null references public.facturas_gastos on delete cascade,
  posicion integer not null default 0,
  producto_nombre text not null,
  cantidad numeric,
  unidad text,
  precio_unitario numeric,
  total_linea numeric,
  iva_porcentaje numeric,
  creado_el timestamptz not null default now()
);
comment on table public.factura_lineas is 'What was bought, line by line, where the kitchen works with it.';
create index on public.factura_lineas (factura_id);
create index on public.factura_lineas (local_id);

alter table public.factura_lineas enable row level security;
grant select on public.factura_lineas to zantivo_account, zantivo_staff;
create policy "managers see them" on public.factura_lineas for select to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

/** Where a document is kept: letters without accents, and nothing that an address would have to spell out. */
create function private.place_of_document(restaurant uuid, name text) returns text
  language sql volatile set search_path = '' as $$
  select format('%s/%s_%s', restaurant, floor(extract(epoch from clock_timestamp()) * 1000),
    right(regexp_replace(regexp_replace(normalize(name, NFD), '[\u0300-\u036f]', '', 'g'), '[^A-Za-z0-9._-]', '_', 'g'), 100))
$$;

/**
 * Stores an expense with its lines and its document, all or nothing. The page gives `id`: sent again, it is stored once.
 * `p_archivo` is { nombre, tipo, contenido }, the content as base64.
 */
create function public.guardar_gasto(p_gasto jsonb, p_lineas jsonb, p_archivo jsonb) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  expense public.facturas_gastos := jsonb_populate_record(null::public.facturas_gastos, p_gasto);
  content bytea := decode(p_archivo ->> 'contenido', 'base64');
  place text;
begin
  perform access.must_work_for(expense.local_id, 'Manager');
  if content is not null then
    perform private.check_file('facturas', p_archivo ->> 'tipo', length(content));
    place := private.place_of_document(expense.local_id, p_archivo ->> 'nombre');
  end if;
  insert into public.facturas_gastos as stored (id, local_id, tipo, fecha_factura, proveedor, nif, numero_factura,
    base_4, base_10, base_21, iva_4, iva_10, iva_21, base_imponible, iva_total, total, archivo_url, categoria_id, deducible)
  select expense.id, expense.local_id, expense.tipo, expense.fecha_factura, expense.proveedor, expense.nif,
    expense.numero_factura, expense.base_4, expense.base_10, expense.base_21, expense.iva_4, expense.iva_10, expense.iva_21,
    expense.base_4 + expense.base_10 + expense.base_21, expense.iva_4 + expense.iva_10 + expense.iva_21, expense.total,
    '/files/facturas/' || place, expense.categoria_id, expense.deducible
  on conflict (id) do nothing;
  if not found then
    perform from public.facturas_gastos where id = expense.id and local_id = expense.local_id;
    if not found then
      raise insufficient_privilege using message = 'No tienes permiso en este restaurante.';
    end if;
    return;
  end if;
  if content is not null then
    insert into private.files (bucket, path, media_type, content, belongs_to)
    values ('facturas', place, p_archivo ->> 'tipo', content, expense.local_id);
  end if;
  insert into public.factura_lineas (local_id, factura_id, posicion, producto_nombre, cantidad, unidad, precio_unitario,
    total_linea, iva_porcentaje)
  select expense.local_id, expense.id, nth, l.producto, l.cantidad, l.unidad, l.precio_unitario, l.total, l.iva_pct
  from rows from (jsonb_to_recordset(p_lineas) as (producto text, cantidad numeric, unidad text, precio_unitario numeric,
    total numeric, iva_pct numeric)) with ordinality l (producto, cantidad, unidad, precio_unitario, total, iva_pct, nth);
end $$;
grant execute on function public.guardar_gasto to zantivo_account, zantivo_staff;
