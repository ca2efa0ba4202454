-- Bookings of tables, the waiting list among them, and what guests learn before they book by themselves. The function
-- `request-booking` takes their bookings: no stranger reads a row of them.

create table public.reservas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  version integer not null default 1,
  estado text not null default 'pendiente'
    check (estado in ('pendiente', 'confirmada', 'sentada', 'espera', 'cancelada', 'no_show')),
  fecha date not null,
  -- 'HH:MM', with seconds on the waiting list; shown as it was written
  hora text not null,
  pax integer not null check (pax >= 1),
  cliente_id uuid,
  nombre_cliente text,
  telefono_cliente text,
  email_cliente text,
  direccion text,
  notas text,
  -- the first of the tables
  mesa_id uuid,
  mesas_ids uuid[] not null default '{}',
  creado_el timestamptz not null default now(),
  -- whoever holds it confirms or cancels the booking without a sign-in
  confirmation_token text not null unique
    default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  foreign key (mesa_id, local_id) references public.mesas (id, local_id) on delete set null (mesa_id),
  foreign key (cliente_id, local_id) references public.clientes (id, local_id) on delete set null (cliente_id)
);
create index on public.reservas (local_id, fecha, hora);
create index on public.reservas (local_id, telefono_cliente);
create index on public.reservas (cliente_id);
create index on public.reservas (mesa_id);

alter table public.reservas enable row level security;
grant select,
  insert (id, local_id, estado, fecha, hora, pax, cliente_id, nombre_cliente, telefono_cliente, email_cliente,
    direccion, notas, mesa_id, mesas_ids),
  update (estado, fecha, hora, pax, cliente_id, nombre_cliente, telefono_cliente, email_cliente,
    direccion, notas, mesa_id, mesas_ids)
  on public.reservas to zantivo_account, zantivo_staff;
create policy "cashiers keep them" on public.reservas to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));
call private.versioned('reservas');
call private.feed('reservas');

/** The bookings of a table that goes keep their other tables, or have none. With their restaurant they go themselves. */
create function private.leave_bookings() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.reservas set mesas_ids = array_remove(mesas_ids, old.id), mesa_id = (array_remove(mesas_ids, old.id))[1]
  where local_id = old.local_id and fecha >= current_date - 1 and old.id = any (mesas_ids)
    and exists (select from public.locales where id = old.local_id);
  return old;
end $$;
create trigger leave_bookings before delete on public.mesas for each row execute function private.leave_bookings();

-- ---------------------------------------------------------------- guests who book

create function public.get_public_reservas(p_local_id uuid) returns table (
  nombre text, logo_url text, color_primario text, zona_horaria text, pais text, telefono text,
  config_servicio jsonb, horarios jsonb, dias_cerrados jsonb, bloqueos jsonb, salones text[])
  language sql stable security definer set search_path = '' as $$
  select l.nombre, l.logo_url, l.color_primario, l.zona_horaria, private.country_of(l.config_fiscal),
    -- the second was given at sign-up, and counts until the profile is saved
    coalesce(l.datos_fiscales ->> 'phone', l.datos_fiscales ->> 'telefono'),
    private.only_keys(l.config_servicio, 'reservas', 'max_pax_reserva'),
    case jsonb_typeof(l.horarios_servicios -> 'reservas')
      when 'object' then l.horarios_servicios -> 'reservas' else l.horarios end,
    l.dias_cerrados, l.pausa_servicios -> 'reservas' -> 'bloqueos',
    array(select s.nombre from public.salones s where s.local_id = l.id and not s.es_virtual order by s.nombre)
  from public.locales l where l.id = p_local_id and l.eliminado_el is null
$$;
comment on function public.get_public_reservas is
  'What the booking page shows of a restaurant, and by which hours it takes bookings.';
grant execute on function public.get_public_reservas to zantivo_anon, zantivo_account, zantivo_staff;

-- ---------------------------------------------------------------- free tables

/** "21:30", with or without seconds; null for anything else. */
create function private.minutes_of(hora text) returns integer language sql immutable set search_path = '' as $$
  select case when hora ~ '^\d\d?:\d\d' then split_part(hora, ':', 1)::int * 60 + left(split_part(hora, ':', 2), 2)::int end
$$;

create table private.booking_visitors (
  booking uuid primary key references public.reservas on delete cascade,
  visitor text not null
);
comment on table private.booking_visitors is 'From where guests have asked for a table, until its day is over.';

/**
 * About how many tables are free then: each booking counts as one table, whatever its party. Of what one visitor asks for and
 * nobody has confirmed only the first three count: nobody fills an evening alone.
 */
create function public.get_public_mesas_libres(p_local_id uuid, p_fecha date, p_hora text)
  returns table (total integer, libres integer)
  language sql stable security definer set search_path = '' as $$
  with restaurant as (
    select l.id, nullif(private.number_in(l.config_servicio, 'num_mesas'), 0)::int as tables,
      coalesce(nullif(private.number_in(l.config_servicio, 'duracion_reserva'), 0), 90) as minutes,
      now() at time zone l.zona_horaria as here
    from public.locales l where l.id = p_local_id and l.eliminado_el is null
      and l.config_servicio ->> 'reservas' is distinct from 'false'
  ), floor as (
    select count(*)::int as tables, (count(*) filter (where m.estado = 'ocupada'))::int as occupied
    from public.mesas m left join public.salones s on s.id = m.salon_id
    where m.local_id = p_local_id and coalesce(m.forma, '') not like 'wall%'
      and s.es_virtual is not true
  ), booked as (
    select count(*)::int as tables from (
      select b.estado, row_number() over (partition by b.estado, coalesce(v.visitor, b.id::text)) as nth
      from restaurant r join public.reservas b on b.local_id = r.id left join private.booking_visitors v on v.booking = b.id
      where b.fecha = p_fecha and b.estado in ('pendiente', 'confirmada')
        and abs(private.minutes_of(b.hora) - private.minutes_of(p_hora)) < r.minutes) around
    where estado = 'confirmada' or nth <= 3
  )
  select known.total, greatest(0, known.total - booked.tables
    -- who sits there now is still there within the hour
    - case when p_fecha = r.here::date
        and abs(private.minutes_of(p_hora) - private.minutes_of(to_char(r.here, 'HH24:MI'))) < 60
      then floor.occupied else 0 end)
  from restaurant r, floor, booked, lateral (select coalesce(r.tables, floor.tables) as total) known
$$;
grant execute on function public.get_public_mesas_libres to zantivo_anon, zantivo_account, zantivo_staff;
