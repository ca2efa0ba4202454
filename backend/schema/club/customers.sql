-- Customers, and what members of the club have: points and cashback.

create table public.clientes (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  version integer not null default 1,
  nombre text,
  email text,
  telefono text,
  direccion text,
  direccion_lat double precision,
  direccion_lng double precision,
  direccion_normalizada text,
  -- under which the maps service knows the place: an order from the web goes nowhere else
  direccion_lugar text,
  is_vip boolean not null default false,
  tags text[] not null default '{}',
  -- only the customers themselves say so, and only for the e-mail that they have shown to be theirs
  acepta_marketing boolean not null default false,
  -- left the restaurant's mails; whoever accepts them again has not
  baja_el timestamptz,
  auth_user_id uuid references private.accounts on delete set null,
  creado_el timestamptz not null default now(),

  -- kept by the functions that take payments and bookings, never by a page
  puntos integer not null default 0 check (puntos >= 0),
  saldo_cashback numeric not null default 0 check (saldo_cashback >= 0),
  visitas integer not null default 0,
  total_gastado numeric not null default 0,
  ultima_visita timestamptz,
  ultima_delivery timestamptz,
  ultima_takeaway timestamptz,
  no_show_count integer not null default 0,
  unique (local_id, auth_user_id),
  -- others name a customer together with the restaurant: balances are money, and each restaurant owes its own
  unique (id, local_id)
);
comment on table public.clientes is
  'One person may have several rows in a restaurant: the same e-mail with another phone. The oldest counts.';
create index on public.clientes (local_id, puntos desc);
create index on public.clientes (local_id, email, creado_el);
create index on public.clientes (local_id, telefono);
create index on public.clientes (auth_user_id);

alter table public.clientes enable row level security;
grant select,
  insert (id, local_id, nombre, email, telefono, direccion, direccion_lat, direccion_lng, direccion_normalizada,
    direccion_lugar, is_vip, tags),
  update (nombre, email, telefono, direccion, direccion_lat, direccion_lng, direccion_normalizada,
    direccion_lugar, is_vip, tags)
  on public.clientes to zantivo_account, zantivo_staff;
create policy "cashiers keep them" on public.clientes to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));

/** E-mails compare without regard to case, and an empty one is none. Nobody has accepted mails to an address that was changed. */
create function private.plain_email() returns trigger language plpgsql set search_path = '' as $$
begin
  new.email := nullif(lower(trim(new.email)), '');
  if tg_op = 'UPDATE' and new.email is distinct from old.email then
    new.acepta_marketing := false;
  end if;
  return new;
end $$;
create trigger plain_email before insert or update of email on public.clientes
  for each row execute function private.plain_email();

/**
 * How phones are written in the restaurant's country: what may stand before one that is dialled from abroad, and the zero that some
 * countries dial within them. `domain/countries.ts` says the same to the pages.
 */
create function private.phones_of(restaurant uuid) returns text[] language sql stable set search_path = '' as $$
  select array[format('^(\+|00)(%1$s)?|^%1$s(?=\d{%2$s}$)', own, digits), case country when 'IT' then '' else '^0' end]
  from (select private.country_of(config_fiscal) as country from public.locales where id = restaurant) here
  join (values ('ES', '34', '9'), ('IC', '34', '9'), ('MX', '521?', '10'), ('AR', '549?', '10'), ('CO', '57', '10'),
    ('PE', '51', '8,9'), ('CL', '56', '9'), ('EC', '593', '8,9'), ('UY', '598', '8'), ('PY', '595', '8,9'), ('BO', '591', '8'),
    ('VE', '58', '10'), ('CR', '506', '8'), ('PA', '507', '7,8'), ('DO', '1', '10'), ('GT', '502', '8'), ('HN', '504', '8'),
    ('SV', '503', '8'), ('NI', '505', '8'), ('BR', '55', '10,11'), ('PT', '351', '9'), ('FR', '33', '9'), ('IT', '39', '8,10'),
    ('DE', '49', '8,11'), ('GB', '44', '10'), ('US', '1', '10'), ('AD', '376', '6')) phones (code, own, digits) on code = country
$$;

/** A phone as it is dialled there, however it was typed: pages that search while somebody types do the same. */
create function private.dialled(phone text, phones text[]) returns text language sql immutable set search_path = '' as $$
  select regexp_replace(replace(regexp_replace(regexp_replace(phone, '[^\d+]', '', 'g'), phones[1], ''), '+', ''), phones[2], '')
$$;

/** Whom a restaurant knows by the same phone, else by the same e-mail. A "0" for want of a number is nobody's. */
create function private.known_customer(restaurant uuid, phone text, mail text) returns uuid
  language sql stable set search_path = '' as $$
  with typed as materialized (select phones, private.dialled(phone, phones) as number from private.phones_of(restaurant) phones)
  select id from public.clientes, typed,
    lateral (select length(number) > 4 and private.dialled(telefono, phones) = number as has_phone) same
  where local_id = restaurant and (has_phone or email = nullif(lower(trim(mail)), ''))
  order by has_phone is true desc, creado_el limit 1
$$;

/** Asked before somebody is kept as a new customer. */
create function public.rpc_cliente_conocido(p_local_id uuid, p_telefono text, p_email text default null) returns uuid
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform access.must_work_for(p_local_id, 'Cajero');
  return private.known_customer(p_local_id, p_telefono, p_email);
end $$;
grant execute on function public.rpc_cliente_conocido to zantivo_account, zantivo_staff;

call private.versioned('clientes');
call private.feed('clientes');

create table private.balance_changes (
  customer uuid references public.clientes on delete cascade,
  key text,
  at timestamptz not null default now(),
  points integer,
  cashback numeric,
  -- a set menu that was given for free
  menu text,
  -- the employee or the account; null for the master PIN, and for guests
  made_by uuid,
  primary key (customer, key)
);
comment on table private.balance_changes is 'Each change of a balance has a key and is made once, however often it is asked for.';

/** Adds to a customer's points and cashback, or takes from them; neither falls below 0. */
create function private.change_balance(customer uuid, key text, points integer, cashback numeric)
  returns public.clientes language plpgsql set search_path = '' as $$
declare changed public.clientes;
begin
  insert into private.balance_changes (customer, key, points, cashback, made_by)
  values (customer, key, points, cashback, coalesce(access.employee(), access.account())) on conflict do nothing;
  if found then
    update public.clientes
    set puntos = greatest(puntos + points, 0), saldo_cashback = greatest(saldo_cashback
      + (select private.money(l, cashback) from public.locales l where id = local_id), 0)
    where id = customer;
  end if;
  select * into changed from public.clientes where id = customer;
  return changed;
end $$;

/** A manager's own correction. `p_clave` makes it idempotent. */
create function public.sumar_saldo_cliente(
  p_cliente_id uuid, p_clave text, p_puntos integer default 0, p_cashback numeric default 0)
  returns public.clientes language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for((select local_id from public.clientes where id = p_cliente_id), 'Manager');
  if exists (select from private.balance_changes
    where customer = p_cliente_id and key = p_clave and (points, cashback) <> (p_puntos, p_cashback))
  then
    -- its first answer was lost, and the amount was typed anew
    raise exception 'La cantidad anterior ya se había guardado. Cierra y mira el saldo.';
  end if;
  return private.change_balance(p_cliente_id, p_clave, p_puntos, p_cashback);
end $$;
grant execute on function public.sumar_saldo_cliente to zantivo_account, zantivo_staff;
