-- Tills: their devices, openings and withdrawals.

create table public.terminales (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  -- the browser that registered last
  device_id text,
  impresora_ip text,
  impresora_epos boolean not null default true,
  doble_copia boolean not null default false,
  abrir_cajon boolean not null default true,
  activo boolean not null default true,
  ultimo_acceso timestamptz,
  unique (local_id, nombre)
);

alter table public.terminales enable row level security;
grant select, insert, update, delete on public.terminales to zantivo_account, zantivo_staff;
create policy "cashiers read them" on public.terminales for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));
create policy "cashiers register theirs" on public.terminales for insert to zantivo_account, zantivo_staff
  with check (local_id in (select access.restaurants_as('Cajero')));
create policy "cashiers set theirs up" on public.terminales for update to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));
create policy "managers remove them" on public.terminales for delete to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));
call private.feed('terminales');

-- ---------------------------------------------------------------- openings

create table public.apertura_caja (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  activa boolean not null default true,
  terminal_id text not null default 'Caja 1',
  device_id text,
  es_principal boolean not null default false,
  cajero_nombre text,
  fondo_caja numeric not null check (fondo_caja >= 0),
  conteo_apertura jsonb not null default '{}',
  abierto_el timestamptz not null default now(),
  cerrado_el timestamptz,
  unique (id, local_id)
);
comment on table public.apertura_caja is 'An open till, from the count of its float to its closing.';
comment on column public.apertura_caja.terminal_id is 'The terminal''s name.';
comment on column public.apertura_caja.conteo_apertura is 'Denomination → pieces.';
create index on public.apertura_caja (local_id, abierto_el desc);
create unique index one_open_till on public.apertura_caja (local_id, terminal_id) where activa;
alter table public.pagos
  add foreign key (apertura_id) references public.apertura_caja on delete set null,
  add foreign key (devuelto_apertura_id) references public.apertura_caja on delete set null;

alter table public.apertura_caja enable row level security;
grant select on public.apertura_caja to zantivo_account, zantivo_staff;
grant insert (local_id, activa, terminal_id, device_id, es_principal, cajero_nombre, fondo_caja, conteo_apertura)
  on public.apertura_caja to zantivo_account, zantivo_staff;
-- Waiters take orders only while a till is open.
create policy "staff see the tills" on public.apertura_caja for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero', 'Camarero')));
create policy "cashiers open a till" on public.apertura_caja for insert to zantivo_account, zantivo_staff
  with check (local_id in (select access.restaurants_as('Cajero')));
call private.feed('apertura_caja');

/**
 * A till opened while another one is being closed begins after that closing, or both would count the same payments. A
 * restaurant has one main till: the one that was last opened as such.
 */
create function private.open_till() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_be_payable(new.fondo_caja);
  perform from public.apertura_caja where local_id = new.local_id and activa order by id for key share;
  if new.abierto_el = now() then
    new.abierto_el := clock_timestamp();
  end if;
  if new.es_principal then
    update public.apertura_caja set es_principal = false where local_id = new.local_id and activa and es_principal;
  end if;
  return new;
end $$;
create trigger open_till before insert on public.apertura_caja for each row execute function private.open_till();

/**
 * The till in whose drawer the cash of a terminal lies: its own while it is open. Handsets have none, and bring theirs to the
 * main till, or to the one that was opened first.
 */
create function private.drawer_of(restaurant uuid, terminal text) returns uuid
  language sql stable set search_path = '' as $$
  select id from public.apertura_caja where local_id = restaurant and activa
  order by terminal_id is not distinct from terminal desc, es_principal desc, abierto_el limit 1
$$;

/** Cash goes back out of the drawer of the terminal that took it. */
create function private.give_out_of_drawer() returns trigger language plpgsql set search_path = '' as $$
begin
  new.devuelto_apertura_id := private.drawer_of(new.local_id,
    (select terminal_id from public.apertura_caja where id = new.apertura_id));
  return new;
end $$;
create trigger give_out_of_drawer before update of estado on public.pagos
  for each row when (new.estado = 'anulado' and old.estado <> 'anulado') execute function private.give_out_of_drawer();

create table public.caja_sesiones (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  estado text not null default 'abierta',
  created_at timestamptz not null default now()
);
comment on table public.caja_sesiones is 'Till sessions that a gift card sale can name.';
create index on public.caja_sesiones (local_id, created_at desc);

alter table public.caja_sesiones enable row level security;
grant select on public.caja_sesiones to zantivo_account, zantivo_staff;
create policy "cashiers see the sessions" on public.caja_sesiones for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));

create table public.retiradas_caja (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  apertura_id uuid not null,
  importe numeric not null check (importe > 0),
  motivo text not null check (trim(motivo) <> ''),
  creado_el timestamptz not null default now(),
  foreign key (apertura_id, local_id) references public.apertura_caja (id, local_id) on delete cascade
);
comment on table public.retiradas_caja is 'Cash taken out of an open till.';
create index on public.retiradas_caja (apertura_id);
create index on public.retiradas_caja (local_id);

alter table public.retiradas_caja enable row level security;
grant select, insert (id, local_id, apertura_id, importe, motivo) on public.retiradas_caja to zantivo_account, zantivo_staff;
create policy "cashiers see the withdrawals" on public.retiradas_caja
  for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));
create policy "cashiers withdraw cash" on public.retiradas_caja for insert to zantivo_account, zantivo_staff
  with check (local_id in (select access.restaurants_as('Cajero')));

/** Withdrawals after the count would be missing in every closing. */
create function private.must_be_open() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform from public.apertura_caja where id = new.apertura_id and activa for key share;
  if not found then
    raise 'La caja ya está cerrada.';
  end if;
  perform private.must_be_payable(new.importe);
  return new;
end $$;
create trigger must_be_open before insert on public.retiradas_caja
  for each row execute function private.must_be_open();
