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

create function private.store_lines(expense public.facturas_gastos, lines jsonb) returns void
  language sql set search_path = '' as $$
  insert into public.factura_lineas (local_id, factura_id, posicion, producto_nombre, cantidad, unidad, precio_unitario,
    total_linea, iva_porcentaje)
  select expense.local_id, expense.id, nth, line ->> 'producto', (line ->> 'cantidad')::numeric, line ->> 'unidad',
    (line ->> 'precio_unitario')::numeric, (line ->> 'total')::numeric, (line ->> 'iva_pct')::numeric
  from jsonb_array_elements(lines) with ordinality given (line, nth);
$$;

/**
 * Stores an expense with its lines and its document, all or nothing. Idempotent by the id that the page gives: sent again it
 * takes what the owner has chosen since. The document's content comes as base64.
 */
create function access.store_expense(expense jsonb, lines jsonb, document jsonb) returns void
  language plpgsql security definer set search_path = '' as $$
#variable_conflict use_variable
declare
  new public.facturas_gastos := jsonb_populate_record(null::public.facturas_gastos, expense);
  content bytea := decode(document ->> 'contenido', 'base64');
  place text;
begin
  perform access.must_work_for(new.local_id, 'Manager');
  perform pg_advisory_xact_lock(hashtextextended('gasto ' || new.id, 0));
  update public.facturas_gastos f set tipo = new.tipo, numero_factura = new.numero_factura, categoria_id = new.categoria_id,
    deducible = new.deducible
  where f.id = new.id and f.local_id = new.local_id;
  if found then
    delete from public.factura_lineas where factura_id = new.id and lines = '[]';
    if not exists (select from public.factura_lineas where factura_id = new.id) then
      perform private.store_lines(new, lines);
    end if;
    return;
  end if;

  if content is not null then
    perform private.check_file('facturas', document ->> 'tipo', length(content));
    place := private.place_of_document(new.local_id, document ->> 'nombre');
    insert into private.files (bucket, path, media_type, content, belongs_to)
    values ('facturas', place, document ->> 'tipo', content, new.local_id);
  end if;
  insert into public.facturas_gastos (id, local_id, tipo, fecha_factura, proveedor, nif, numero_factura, base_4, base_10,
    base_21, iva_4, iva_10, iva_21, base_imponible, iva_total, total, archivo_url, categoria_id, deducible)
  values (new.id, new.local_id, new.tipo, new.fecha_factura, new.proveedor, new.nif, new.numero_factura, new.base_4,
    new.base_10, new.base_21, new.iva_4, new.iva_10, new.iva_21, new.base_4 + new.base_10 + new.base_21,
    new.iva_4 + new.iva_10 + new.iva_21, new.total, '/files/facturas/' || place, new.categoria_id, new.deducible);
  perform private.store_lines(new, lines);
end $$;
grant execute on function access.store_expense to zantivo_account, zantivo_staff;
