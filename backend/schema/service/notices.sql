-- Notices of operators to the restaurants: their staff see them until one of them has said that they were read.

create table public.notificaciones (
  id uuid primary key default gen_random_uuid(),
  titulo text not null check (trim(titulo) <> '' and length(titulo) <= 200),
  mensaje text not null check (trim(mensaje) <> '' and length(mensaje) <= 2000),
  -- whom it is for; "todos" are all restaurants
  target text not null default 'todos' check (target = 'todos'),
  creado_el timestamptz not null default now()
);
create index on public.notificaciones (creado_el);
alter table public.notificaciones enable row level security;

create table public.notificaciones_vistas (
  local_id uuid references public.locales on delete cascade,
  notificacion_id uuid references public.notificaciones on delete cascade,
  visto_el timestamptz not null default now(),
  primary key (local_id, notificacion_id)
);
comment on table public.notificaciones_vistas is 'The restaurants in which a notice has been read.';
create index on public.notificaciones_vistas (notificacion_id);
alter table public.notificaciones_vistas enable row level security;

/** Sends a notice. Idempotent by `p_id`: a retry reaches nobody twice. */
create function public.superadmin_send_notification(
  p_target text, p_titulo text, p_mensaje text, p_id uuid default gen_random_uuid()
) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  insert into public.notificaciones (id, target, titulo, mensaje) values (p_id, p_target, trim(p_titulo), trim(p_mensaje))
  on conflict (id) do nothing;
end $$;

/** The newest first, each with the number of restaurants that have read it. */
create function public.superadmin_get_notifications(p_limit integer default 20) returns table (
  id uuid, titulo text, mensaje text, target text, creado_el timestamptz, vistas integer)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return query
    select n.id, n.titulo, n.mensaje, n.target, n.creado_el,
      (select count(*)::integer from public.notificaciones_vistas v where v.notificacion_id = n.id)
    from public.notificaciones n order by n.creado_el desc limit least(p_limit, 100);
end $$;
grant execute on function public.superadmin_send_notification, public.superadmin_get_notifications to zantivo_account;

/** Notices that the restaurant has not read yet, the oldest first. Those sent before it existed are not for it. */
create function public.get_unread_notifications(p_local_id uuid) returns table (
  id uuid, titulo text, mensaje text, creado_el timestamptz)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform access.must_work_for(p_local_id);
  return query
    select n.id, n.titulo, n.mensaje, n.creado_el
    from private.customers c join public.notificaciones n on n.creado_el >= c.creado_el
    where c.id = p_local_id and not exists (
      select from public.notificaciones_vistas v where v.local_id = c.id and v.notificacion_id = n.id)
    order by n.creado_el limit 20;
end $$;

create function public.mark_notification_as_read(p_notif_id uuid, p_local_id uuid) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for(p_local_id);
  insert into public.notificaciones_vistas (notificacion_id, local_id)
  select id, p_local_id from public.notificaciones where id = p_notif_id
  on conflict do nothing;
end $$;
grant execute on function public.get_unread_notifications, public.mark_notification_as_read
  to zantivo_account, zantivo_staff;
