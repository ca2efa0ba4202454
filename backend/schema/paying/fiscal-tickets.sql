-- Fiscal tickets: numbered without gaps for each series and year, chained by fingerprints, never changed.

create table public.series_fiscales (
  local_id uuid not null references public.locales,
  codigo_serie text not null default '001',
  ejercicio integer not null,
  ultimo_numero integer not null default 0,
  activa boolean not null default true,
  primary key (local_id, codigo_serie, ejercicio)
);
comment on table public.series_fiscales is 'The last number given in each series and year.';

alter table public.series_fiscales enable row level security;
grant select on public.series_fiscales to zantivo_account, zantivo_staff;
create policy "managers see the series" on public.series_fiscales for select to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

create table public.tickets_fiscales (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales,
  codigo_serie text not null,
  ejercicio integer not null,
  numero_ticket integer not null,
  fecha_emision timestamptz not null default now(),
  fecha date not null,
  total numeric not null,
  base_imponible numeric not null,
  cuota_iva numeric not null,
  iva_desglose jsonb not null,
  items jsonb not null default '[]',
  emisor_nif text not null,
  emisor_razon_social text,
  emisor_direccion text,
  receptor_nif text,
  receptor_nombre text,
  receptor_direccion text,
  -- the table and the orders may be gone one day, the ticket still names them
  mesa_id uuid,
  comandas_ids uuid[] not null default '{}',
  tipo_venta text,
  metodo_pago text,
  usuario_id uuid,
  rectifica_id uuid unique references public.tickets_fiscales,
  motivo text,
  hash_anterior text not null,
  hash_actual text not null,
  qr_contenido text not null,
  verifactu_modo text not null default 'no_verifactu',
  verifactu_csv text,
  idempotency_key text,
  unique (local_id, codigo_serie, ejercicio, numero_ticket),
  unique (local_id, idempotency_key)
);
-- the tickets of a quarter's orders are looked up one by one: none should read through a list of the latest entries
create index on public.tickets_fiscales using gin (comandas_ids) with (fastupdate = off);
create index on public.tickets_fiscales (local_id, fecha);
comment on table public.tickets_fiscales is
  'An issued ticket. A mistake is corrected by another ticket with a negative total.';
comment on column public.tickets_fiscales.fecha is 'The day of issue at the restaurant.';
comment on column public.tickets_fiscales.iva_desglose is
  '[{tipo, base, cuota}], one entry for each tax rate; last a tip, which bears none.';
comment on column public.tickets_fiscales.rectifica_id is 'The ticket that this one takes back.';
comment on column public.tickets_fiscales.verifactu_modo is
  '"verifactu" once the tax agency has received it.';

alter table public.tickets_fiscales enable row level security;
grant select on public.tickets_fiscales to zantivo_account, zantivo_staff;
create policy "staff see the tickets" on public.tickets_fiscales for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero'))
    and fecha_emision >= (select access.reads_since()));

create function private.refuse_change() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' and exists (select from private.demos where local_id = old.local_id and ends_at <= now()) then
    return old;
  end if;
  raise 'Los tickets fiscales no se pueden modificar ni borrar.';
end $$;
create trigger tickets_stay before update or delete on public.tickets_fiscales
  for each row execute function private.refuse_change();
create trigger tickets_stay_all before truncate on public.tickets_fiscales
  execute function private.refuse_change();

-- ---------------------------------------------------------------- series and fingerprints

/** "001-2026/0007" */
create function private.ticket_number(series text, year integer, number integer) returns text
  language sql immutable set search_path = '' as $$
  select series || '-' || year || '/' || lpad(number::text, greatest(4, length(number::text)), '0')
$$;

create function private.url_encoded(value text) returns text language sql immutable set search_path = '' as $$
  select string_agg(case when letter ~ '[A-Za-z0-9._~-]' then letter
    else regexp_replace(upper(encode(convert_to(letter, 'UTF8'), 'hex')), '(..)', '%\1', 'g') end, '' order by place)
  from regexp_split_to_table(value, '') with ordinality letters (letter, place)
$$;

/**
 * The fingerprint of a ticket: SHA-256, in upper-case hexadecimal digits, over this text without line breaks.
 * Amounts have two decimals, the time is UTC, a first ticket has no previous fingerprint, corrections are of type R5.
 *   IDEmisorFactura=B12345678&NumSerieFactura=001-2026/0007&FechaExpedicionFactura=31-12-2026&TipoFactura=F2
 *   &CuotaTotal=1.00&ImporteTotal=11.00&Huella=<the previous one>&FechaHoraHusoGenRegistro=2026-12-31T12:30:00+00:00
 */
create function private.fingerprint(ticket public.tickets_fiscales) returns text
  language sql stable set search_path = '' as $$
  select upper(encode(sha256(convert_to(concat(
    'IDEmisorFactura=', ticket.emisor_nif,
    '&NumSerieFactura=', private.ticket_number(ticket.codigo_serie, ticket.ejercicio, ticket.numero_ticket),
    '&FechaExpedicionFactura=', to_char(ticket.fecha, 'DD-MM-YYYY'),
    '&TipoFactura=', case when ticket.rectifica_id is null then 'F2' else 'R5' end,
    '&CuotaTotal=', round(ticket.cuota_iva, 2),
    '&ImporteTotal=', round(ticket.total, 2),
    '&Huella=', ticket.hash_anterior,
    '&FechaHoraHusoGenRegistro=', to_char(ticket.fecha_emision at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS"+00:00"')
  ), 'UTF8')), 'hex'))
$$;

/** The content of a ticket's QR code: where the tax agency checks it. */
create function private.qr_of(ticket public.tickets_fiscales) returns text
  language sql stable set search_path = '' as $$
  select concat('https://www2.agenciatributaria.gob.es/wlpl/TIKE-CONT/ValidarQRNoVerifactu',
    '?nif=', private.url_encoded(ticket.emisor_nif),
    '&numserie=', private.url_encoded(
      private.ticket_number(ticket.codigo_serie, ticket.ejercicio, ticket.numero_ticket)),
    '&fecha=', to_char(ticket.fecha, 'DD-MM-YYYY'), '&importe=', round(ticket.total, 2))
$$;

/** Whether the restaurant issues fiscal tickets at all. */
create function private.issues_tickets(restaurant public.locales) returns boolean
  language sql immutable set search_path = '' as $$
  select coalesce(restaurant.nif_fiscal, '') <> '' and restaurant.modo_verifactu is distinct from 'desactivado'
$$;

create function private.must_issue_tickets(restaurant public.locales) returns void
  language plpgsql immutable set search_path = '' as $$
begin
  if not private.issues_tickets(restaurant) then
    raise 'No se emiten tickets fiscales: falta el NIF/CIF fiscal en Ajustes o están desactivados.'
      using detail = 'no_tax_id';
  end if;
end $$;

/** The series in which the restaurant's tickets are numbered. */
create function private.usual_series(restaurant public.locales) returns text
  language sql immutable set search_path = '' as $$
  select coalesce(nullif(restaurant.config_fiscal ->> 'serie', ''), '001')
$$;

/** The tax id that stands on what the restaurant issues: that of its tickets, or the one in its profile. */
create function private.issuing_id(restaurant public.locales) returns text
  language sql immutable set search_path = '' as $$
  select upper(trim(coalesce(nullif(restaurant.nif_fiscal, ''), nullif(restaurant.datos_fiscales ->> 'nif', ''),
    restaurant.datos_fiscales ->> 'cif')))
$$;

/** The other restaurant of the same owner that issues in this series under the same tax id, if any. */
create function private.also_issues_in(series text, restaurant public.locales) returns text
  language sql stable set search_path = '' as $$
  select nombre from public.locales other
  where id <> restaurant.id and (owner_email = restaurant.owner_email or auth_user_id = restaurant.auth_user_id)
    and private.issuing_id(other) = nullif(private.issuing_id(restaurant), '')
    and (private.usual_series(other) = series
      or exists (select from public.series_fiscales where local_id = other.id and codigo_serie = series))
  limit 1
$$;

/**
 * Under one tax id no number may exist twice. Whoever sets up the tickets is told which series is free; to a restaurant whose
 * profile alone names the id, it is given.
 */
create function private.keep_series_apart() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  series text := private.usual_series(new);
  rival text := private.also_issues_in(series, new);
  free text;
begin
  if rival is null
    or (series, private.issuing_id(new)) is not distinct from (private.usual_series(old), private.issuing_id(old)) then
    return new;
  end if;
  select code into free from generate_series(2, 999) number, lateral (select lpad(number::text, 3, '0') as code) named
  where private.also_issues_in(code, new) is null order by number limit 1;
  if (new.nif_fiscal, series) is distinct from (old.nif_fiscal, private.usual_series(old)) then
    raise 'La serie % ya la usa «%» con este %. Pon otra, por ejemplo la %.', series, rival, private.tax_id_name(new.config_fiscal), free;
  end if;
  new.config_fiscal := new.config_fiscal || jsonb_build_object('serie', free);
  return new;
end $$;
create trigger keep_series_apart before update of nif_fiscal, datos_fiscales, config_fiscal on public.locales
  for each row execute function private.keep_series_apart();
