-- Prices of suppliers: a catalogue that grows by itself with the lines of the documents, and tells when something gets dearer.

create table public.productos_catalogo (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre_display text not null,
  unidad_base text not null default 'ud',
  precio_ultimo numeric,
  precio_anterior numeric,
  ultima_variacion_pct numeric,
  umbral_alerta_pct numeric not null default 5 check (umbral_alerta_pct between 0 and 100),
  variacion_pendiente_revision boolean not null default false,
  actualizado_el timestamptz not null default now(),
  unique (id, local_id)
);
comment on column public.productos_catalogo.umbral_alerta_pct is 'A rise of the price by so much is told.';
comment on column public.productos_catalogo.variacion_pendiente_revision is 'Such a rise that nobody has looked at yet.';
create index on public.productos_catalogo (local_id, actualizado_el desc);

alter table public.productos_catalogo enable row level security;
grant select, update (umbral_alerta_pct, variacion_pendiente_revision), delete on public.productos_catalogo
  to zantivo_account, zantivo_staff;
create policy "managers keep it" on public.productos_catalogo to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

create table public.factura_linea_matches_pendientes (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  factura_linea_id uuid not null unique references public.factura_lineas on delete cascade,
  estado text not null default 'pendiente' check (estado in ('pendiente', 'vinculado', 'nuevo')),
  candidatos_sugeridos jsonb not null default '[]',
  creado_el timestamptz not null default now()
);
comment on table public.factura_linea_matches_pendientes is 'Lines that may be a product of the catalogue under another name: the owner says.';
create index on public.factura_linea_matches_pendientes (local_id, creado_el desc);

alter table public.factura_linea_matches_pendientes enable row level security;
grant select on public.factura_linea_matches_pendientes to zantivo_account, zantivo_staff;
create policy "managers see them" on public.factura_linea_matches_pendientes for select to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

create table private.supplier_names (
  local_id uuid not null references public.locales on delete cascade,
  name text not null,
  unit text not null,
  -- of the name; to find those alike in all of a catalogue would otherwise hold everybody else up
  letters text[] not null,
  product_id uuid references public.productos_catalogo on delete set null,
  primary key (local_id, name, unit)
);
comment on table private.supplier_names is
  'How documents call a product. Without one, the name is known to be none that the catalogue has: it becomes a new product.';
create index on private.supplier_names (product_id);

create table private.matched_lines (
  line_id uuid primary key references public.factura_lineas on delete cascade,
  outcome text not null check (outcome in ('created', 'matched', 'pending', 'no price')),
  product_id uuid references public.productos_catalogo on delete set null,
  -- this line told of a rise
  is_dearer boolean not null default false
);
comment on table private.matched_lines is 'What became of each line. Those of a product are the history of its price.';
create index on private.matched_lines (product_id);

-- ---------------------------------------------------------------- names

/** A name as it is compared: without accents, signs and capitals, its words in one order. */
create function private.plain_name(name text) returns text language sql immutable set search_path = '' as $$
  select coalesce(string_agg(word, ' ' order by word collate "C"), '') from regexp_split_to_table(
    regexp_replace(lower(normalize(name, NFD)), '[\u0300-\u036f]', '', 'g'), '[[:punct:][:space:]]+') word
  where word <> ''
$$;

create function private.plain_unit(unit text) returns text language sql immutable set search_path = '' as $$
  select case
    when u in ('kgs', 'kilo', 'kilos', 'kilogramo', 'kilogramos') then 'kg'
    when u in ('gr', 'grs', 'gramo', 'gramos') then 'g'
    when u in ('lt', 'lts', 'litro', 'litros') then 'l'
    when u in ('', 'u', 'un', 'uds', 'unid', 'unidad', 'unidades', 'pz', 'pza', 'pieza', 'piezas') then 'ud'
    else u end
  from rtrim(lower(trim(coalesce(unit, ''))), '.') u
$$;

/** Trigrams: all runs of three letters in a name's words; names are alike when they have many in common. */
create function private.letters_of(name text) returns text[] language sql immutable set search_path = '' as $$
  select array_agg(distinct substr(padded, at, 3))
  from regexp_split_to_table(name, ' ') word, concat('  ', word, ' ') padded, generate_series(1, length(padded) - 2) at
$$;

/** From now on documents that say this mean that product, or with null none that is known. */
create function private.learn_name(line public.factura_lineas, product uuid) returns void
  language sql set search_path = '' as $$
  insert into private.supplier_names (local_id, name, unit, letters, product_id)
  select line.local_id, name, private.plain_unit(line.unidad), private.letters_of(name), product
  from private.plain_name(line.producto_nombre) name
  on conflict (local_id, name, unit) do update set product_id = excluded.product_id
$$;

/** The five products whose names are most like that of each line of a document, if any is like enough. */
create function private.products_like_lines(invoice uuid) returns table (line_id uuid, candidates jsonb)
  language sql stable set search_path = '' as $$
  -- each name and each line has a number: of a large catalogue and a long document there are millions of pairs to count
  with lines as materialized (
    select row_number() over () as line, l.id, l.local_id, letters, cardinality(letters) as size
    from public.factura_lineas l, private.plain_name(l.producto_nombre) plain, private.plain_unit(l.unidad) plain_unit,
      private.letters_of(plain) letters
    where l.factura_id = invoice and l.precio_unitario > 0
      and not exists (select from private.matched_lines where line_id = l.id) and not exists (
      select from private.supplier_names n where n.local_id = l.local_id and n.name = plain and n.unit = plain_unit)
  ), names as materialized (
    select row_number() over () as name, n.product_id, n.letters, cardinality(n.letters) as size
    from private.supplier_names n
    where n.product_id is not null and n.local_id = (select local_id from lines limit 1)
  ), pairs as materialized (
    select line, name, count(*)::numeric / (asked.size + known.size - count(*)) as likeness
    from (select line, size, letter from lines, unnest(letters) letter) asked
    join (select name, size, letter from names, unnest(letters) letter) known using (letter)
    group by line, name, asked.size, known.size having count(*) * 3 >= asked.size + known.size
  ), alike as (
    select lines.id, names.product_id, likeness from pairs join lines using (line) join names using (name)
  ), best as (
    select id, product_id, max(likeness) as likeness, row_number() over (partition by id order by max(likeness) desc) as place
    from alike group by id, product_id
  )
  select best.id, jsonb_agg(jsonb_build_object('producto_catalogo_id', p.id, 'nombre', p.nombre_display,
    'precio_ultimo', p.precio_ultimo, 'unidad_base', p.unidad_base, 'similaridad', round(likeness, 3)) order by place)
  from best join public.productos_catalogo p on p.id = best.product_id
  where place <= 5 group by best.id
$$;

-- ---------------------------------------------------------------- prices

/**
 * Works out a product's price, and how it has changed since the document before. Answers the document of the last one:
 * documents may be stored in any order.
 */
create function private.price_product(product uuid) returns uuid
  language plpgsql set search_path = '' as $$
declare
  latest record;
  previous numeric;
begin
  select l.factura_id, l.precio_unitario as price, coalesce(f.fecha_factura, l.creado_el::date) as bought into latest
  from private.matched_lines m join public.factura_lineas l on l.id = m.line_id
  join public.facturas_gastos f on f.id = l.factura_id
  where m.product_id = product
  order by bought desc, l.creado_el desc, l.posicion desc limit 1;
  if not found then
    return null;
  end if;
  select l.precio_unitario into previous
  from private.matched_lines m join public.factura_lineas l on l.id = m.line_id
  join public.facturas_gastos f on f.id = l.factura_id
  where m.product_id = product and l.factura_id <> latest.factura_id
  order by coalesce(f.fecha_factura, l.creado_el::date) desc, l.creado_el desc, l.posicion desc limit 1;
  update public.productos_catalogo set precio_ultimo = latest.price, precio_anterior = previous,
    ultima_variacion_pct = round((latest.price - previous) * 100 / previous, 2), actualizado_el = now()
  where id = product;
  return latest.factura_id;
end $$;

/** Says which product a line is; tells when it has become dearer by what its owner wants to know. */
create function private.tie_line(line public.factura_lineas, product uuid, outcome text) returns void
  language plpgsql set search_path = '' as $$
#variable_conflict use_variable
declare
  latest uuid;
begin
  insert into private.matched_lines as m (line_id, outcome, product_id) values (line.id, outcome, product)
  on conflict (line_id) do update set outcome = excluded.outcome, product_id = excluded.product_id;
  latest := private.price_product(product);
  update public.productos_catalogo set variacion_pendiente_revision = true
  where id = product and latest = line.factura_id and ultima_variacion_pct > 0 and ultima_variacion_pct >= umbral_alerta_pct;
  if found then
    update private.matched_lines m set is_dearer = true where m.line_id = line.id;
  end if;
end $$;

/** A document that is deleted takes its prices with it, and the rises that it told of. */
create function private.forget_price() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.price_product(old.product_id);
  update public.productos_catalogo set variacion_pendiente_revision = false
  where id = old.product_id and variacion_pendiente_revision
    and (ultima_variacion_pct > 0 and ultima_variacion_pct >= umbral_alerta_pct) is not true;
  return null;
end $$;
create trigger forget_price after delete on private.matched_lines
  for each row when (old.product_id is not null) execute function private.forget_price();

-- ---------------------------------------------------------------- matching

create function private.match_lines(invoice uuid) returns void
  language plpgsql set search_path = '' as $$
declare
  line public.factura_lineas;
  product uuid;
  is_new boolean;
  -- worked out once for each line, not once for each name of the catalogue
  plain text;
  plain_unit text;
begin
  -- compared with what the catalogue had before: two lines of one document are two products
  with doubtful as (
    insert into public.factura_linea_matches_pendientes (local_id, factura_linea_id, candidatos_sugeridos)
    select l.local_id, l.id, alike.candidates
    from private.products_like_lines(invoice) alike join public.factura_lineas l on l.id = alike.line_id
    returning factura_linea_id
  )
  insert into private.matched_lines (line_id, outcome) select factura_linea_id, 'pending' from doubtful;

  for line in select l.* from public.factura_lineas l
    where l.factura_id = invoice and not exists (select from private.matched_lines where line_id = l.id)
    order by l.posicion
  loop
    -- discounts, deposits and gifts say nothing about a price
    if (line.precio_unitario > 0) is not true then
      insert into private.matched_lines (line_id, outcome) values (line.id, 'no price');
      continue;
    end if;
    plain := private.plain_name(line.producto_nombre);
    plain_unit := private.plain_unit(line.unidad);
    select product_id into product from private.supplier_names
    where local_id = line.local_id and name = plain and unit = plain_unit;
    is_new := product is null;
    if is_new then
      insert into public.productos_catalogo (local_id, nombre_display, unidad_base)
      values (line.local_id, line.producto_nombre, plain_unit) returning id into product;
      perform private.learn_name(line, product);
    end if;
    perform private.tie_line(line, product, case when is_new then 'created' else 'matched' end);
  end loop;
end $$;

/**
 * Finds the products of a document's lines in the catalogue, and answers what was created, matched and left to the owner.
 * Asked again it answers the same. Documents whose matching was cut off get theirs too.
 */
create function access.match_invoice(restaurant uuid, invoice uuid) returns jsonb
  language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for(restaurant, 'Manager');
  perform pg_advisory_xact_lock(hashtextextended(restaurant || ':precios', 0));
  perform private.match_lines(waiting.factura_id) from (
    select l.factura_id from public.factura_lineas l
    where l.local_id = restaurant and not exists (select from private.matched_lines where line_id = l.id)
    group by l.factura_id order by min(l.creado_el)
  ) waiting;
  return (
    with found as (
      select coalesce(m.product_id, m.line_id) as id, bool_or(m.outcome = 'created') as is_new,
        bool_or(m.outcome = 'pending') as is_pending, bool_or(m.is_dearer) as alerta
      from private.matched_lines m join public.factura_lineas l on l.id = m.line_id
      where l.factura_id = invoice and l.local_id = restaurant and m.outcome <> 'no price'
      group by 1
    )
    select jsonb_build_object(
      'created', coalesce(jsonb_agg(jsonb_build_object('id', id)) filter (where is_new), '[]'),
      'matched', coalesce(jsonb_agg(jsonb_build_object('id', id, 'alerta', alerta)) filter (where not is_new and not is_pending), '[]'),
      'pending', coalesce(jsonb_agg(jsonb_build_object('id', id)) filter (where is_pending), '[]'))
    from found);
end $$;
grant execute on function access.match_invoice to zantivo_account, zantivo_staff;

/**
 * The owner's answer to a doubtful line: that product of the catalogue, or null for none of them. It holds for every line
 * of that name, now and later.
 */
create function public.resolver_match_pendiente(p_match_id uuid, p_producto_id uuid) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  asked public.factura_lineas;
  line public.factura_lineas;
  restaurant uuid := (select local_id from public.factura_linea_matches_pendientes where id = p_match_id);
begin
  if restaurant is null then
    raise 'El documento de este producto ya no existe.';
  end if;
  perform access.must_work_for(restaurant, 'Manager');
  perform pg_advisory_xact_lock(hashtextextended(restaurant || ':precios', 0));
  select l.* into asked from public.factura_linea_matches_pendientes m
  join public.factura_lineas l on l.id = m.factura_linea_id where m.id = p_match_id and m.estado = 'pendiente';
  if not found then
    return;
  end if;
  if p_producto_id is not null then
    perform from public.productos_catalogo where id = p_producto_id and local_id = restaurant;
    if not found then
      raise 'Ese producto ya no está en el catálogo.';
    end if;
  end if;
  perform private.learn_name(asked, p_producto_id);
  for line in
    with answered as (
      update public.factura_linea_matches_pendientes m
      set estado = case when p_producto_id is null then 'nuevo' else 'vinculado' end
      from public.factura_lineas l
      where l.id = m.factura_linea_id and m.local_id = restaurant and m.estado = 'pendiente'
        and private.plain_name(l.producto_nombre) = private.plain_name(asked.producto_nombre)
        and private.plain_unit(l.unidad) = private.plain_unit(asked.unidad)
      returning l.id
    )
    select l.* from public.factura_lineas l join answered using (id) order by l.creado_el
  loop
    if p_producto_id is not null then
      perform private.tie_line(line, p_producto_id, 'matched');
    end if;
  end loop;
end $$;
grant execute on function public.resolver_match_pendiente to zantivo_account, zantivo_staff;
