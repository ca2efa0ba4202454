-- The price list of the service itself.

create table public.planes (
  nombre text primary key,
  orden integer not null,
  -- what a restaurant pays in a month; a negotiated price stands in each sale
  tipo text not null check (tipo in ('gratis', 'fijo', 'negociado')),
  precio_mensual numeric not null default 0,
  -- what a sales rep earns once for the sale, and more for a whole year
  bonus_euros numeric not null default 0,
  bonus_anual numeric not null default 0,
  preferido boolean not null default false
);
comment on table public.planes is 'The price list as the settings of the service say it. No page changes it.';
alter table public.planes enable row level security;
grant select on public.planes to zantivo_account;
create policy "those who sell read it" on public.planes for select to zantivo_account
  using ((select access.operates() or access.rep() is not null));

create table private.past_prices (
  plan text not null,
  precio_mensual numeric not null,
  hasta timestamptz not null default now()
);
comment on table private.past_prices is 'What stood in the list until then: a new price changes nothing of the months before it.';

/** The price list of the settings, as the service starts. */
create function private.keep_price_list(plans jsonb) returns void language sql set search_path = '' as $$
  insert into private.past_prices (plan, precio_mensual)
  select nombre, precio_mensual from public.planes
  where (nombre, precio_mensual) not in (
    select nombre, precio_mensual from jsonb_populate_recordset(null::public.planes, plans));
  delete from public.planes where nombre not in (select plan ->> 'nombre' from jsonb_array_elements(plans) plan);
  insert into public.planes select plan.*
  from jsonb_populate_recordset(null::public.planes, plans) plan
  on conflict (nombre) do update set orden = excluded.orden, tipo = excluded.tipo, precio_mensual = excluded.precio_mensual,
    bonus_euros = excluded.bonus_euros, bonus_anual = excluded.bonus_anual, preferido = excluded.preferido
$$;
