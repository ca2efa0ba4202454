-- The support chat: what restaurants and visitors of the public site ask, and what the assistant and people answer. Operators
-- see all of it, a sales rep that of the own restaurants.

create sequence private.ticket_numbers;

create table public.soporte_chats (
  -- made by the page that begins it; whoever knows the id of a visitor's chat takes part in it
  id uuid primary key,
  -- null for a visitor of the public site
  local_id uuid references public.locales on delete cascade,
  estado text not null default 'activo' check (estado in ('pendiente_humano', 'activo', 'resuelto')),
  -- from the moment at which a person takes over from the assistant
  numero_ticket integer unique,
  tipo text check (tipo in ('averia', 'duda', 'otro')),
  -- 1 is the most urgent; without one it counts as 3
  prioridad integer,
  ultimo_mensaje text,
  creado_el timestamptz not null default now(),
  actualizado_el timestamptz not null default now()
);
comment on table public.soporte_chats is 'The conversations of restaurants and visitors with support, one for each device.';
create index on public.soporte_chats (local_id, actualizado_el);
create index on public.soporte_chats (estado, (local_id is null), actualizado_el);
alter table public.soporte_chats enable row level security;
grant select on public.soporte_chats to zantivo_account, zantivo_staff;
create policy "managers see those of their restaurant" on public.soporte_chats for select to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

create table public.soporte_mensajes (
  -- the idempotency key, made by whoever sends it
  id uuid primary key default gen_random_uuid(),
  chat_id uuid not null references public.soporte_chats on delete cascade,
  -- that of the chat
  local_id uuid,
  autor text not null check (autor in ('cliente', 'ia', 'humano')),
  contenido text not null check (length(contenido) <= 4000),
  adjunto_url text,
  creado_el timestamptz not null default clock_timestamp(),
  -- the question that the assistant answers with it
  responde_a uuid unique references public.soporte_mensajes on delete cascade
);
create index on public.soporte_mensajes (chat_id, creado_el);
alter table public.soporte_mensajes enable row level security;
grant select on public.soporte_mensajes to zantivo_account, zantivo_staff;
create policy "managers see those of their restaurant" on public.soporte_mensajes for select to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));
call private.feed('soporte_mensajes');

-- Photos come with their message, and go with it.
insert into private.buckets (name, most_bytes, media_types) values ('chat_adjuntos', 150000, '{image/jpeg}');
create trigger remove_old_picture after delete on public.soporte_mensajes
  for each row execute function private.remove_old_picture('adjunto_url', 'chat_adjuntos');

-- ---------------------------------------------------------------- writing

/**
 * Stores a message and moves its chat on, unless it was there already. What a customer writes opens a resolved chat again. Once
 * there is a ticket it waits for a person, and whoever of the service writes takes the chat over from the assistant.
 */
create function private.store_support_message(
  chat uuid, message uuid, author text, words text, photo text default null, answers uuid default null)
  returns void language plpgsql set search_path = '' as $$
begin
  insert into public.soporte_mensajes (id, chat_id, local_id, autor, contenido, adjunto_url, responde_a)
  select message, c.id, c.local_id, author, words, photo, answers from public.soporte_chats c where c.id = chat
  on conflict do nothing;
  if not found then return; end if;
  update public.soporte_chats set
    ultimo_mensaje = left(words, 200),
    actualizado_el = clock_timestamp(),
    estado = case
      when author = 'ia' then estado
      when author = 'cliente' and numero_ticket is not null then 'pendiente_humano'
      else 'activo' end,
    numero_ticket = case when author = 'humano' then coalesce(numero_ticket, nextval('private.ticket_numbers')) else numero_ticket end
  where id = chat;
  delete from public.soporte_mensajes where id in (
    select id from public.soporte_mensajes where chat_id = chat order by creado_el desc offset 1000);
  perform private.tell_support(chat);
end $$;

/** Operators' pages hear of every chat. By its rows they would have to hear of all that happens in all restaurants. */
create function private.tell_support(chat uuid) returns void language sql set search_path = '' as $$
  select private.say('soporte-chats-global', 'cambio', jsonb_build_object('chat_id', chat))
$$;

/** Keeps the photo of a message, in Base64, and answers its address, which nobody can guess. Pages send it as a small JPEG. */
create function private.keep_support_photo(chat uuid, message uuid, photo text) returns text
  language plpgsql set search_path = '' as $$
declare
  bytes bytea := decode(photo, 'base64');
  place text := gen_random_uuid() || '.jpg';
begin
  if substring(bytes for 3) <> '\xffd8ff' then
    raise check_violation using message = 'Solo se permiten imágenes.';
  end if;
  perform private.check_file('chat_adjuntos', 'image/jpeg', length(bytes));
  insert into private.files (bucket, path, media_type, content, belongs_to)
  select 'chat_adjuntos', place, 'image/jpeg', bytes, coalesce(local_id, message) from public.soporte_chats where id = chat;
  return '/files/chat_adjuntos/' || place;
end $$;

-- ---------------------------------------------------------------- those who ask

/**
 * The caller's own chat, made when it is new. A restaurant's belongs to those who manage it, a visitor's to whoever knows its id.
 * Whoever tries out a demo is a visitor.
 */
create function private.own_support_chat(chat uuid, restaurant uuid) returns public.soporte_chats
  language plpgsql set search_path = '' as $$
declare found_chat public.soporte_chats;
begin
  if restaurant is null or restaurant in (select access.managed()) and not private.is_visitors_demo(restaurant) then
    insert into public.soporte_chats (id, local_id) values (chat, restaurant) on conflict do nothing;
    select * into found_chat from public.soporte_chats where id = chat and local_id is not distinct from restaurant for update;
  end if;
  if found_chat.id is null then
    raise insufficient_privilege using message = 'Esta conversación es de otro restaurante.';
  end if;
  return found_chat;
end $$;

/** The rate limit of a day: each restaurant for itself, visitors by where they come from and all of them together. */
create function private.must_write_in_measure(
  what text, restaurant uuid, by_restaurant integer, by_address integer, by_all_visitors integer)
  returns void language plpgsql set search_path = '' as $$
begin
  if not (case when restaurant is not null then private.may_try(what, restaurant::text, by_restaurant, '1 day')
      else private.may_try(what, private.source(), by_address, '1 day')
        and private.may_try_with_all(what, private.source(), 'visitantes', by_all_visitors, '1 day') end) then
    raise program_limit_exceeded using message = 'Has enviado mucho en poco tiempo. Prueba más tarde, por favor.';
  end if;
end $$;

/** Whether the chat has this message already. Its id is good for one chat alone. */
create function private.is_stored(chat uuid, message uuid) returns boolean
  language plpgsql stable set search_path = '' as $$
declare stored_in uuid := (select chat_id from public.soporte_mensajes where id = message);
begin
  if stored_in <> chat then
    raise unique_violation using message = 'Este mensaje ya está en otra conversación.';
  end if;
  return stored_in is not null;
end $$;

/**
 * Whether the assistant may think once more, for which the service pays. Whoever opens many restaurants asks for all of them
 * from one place.
 */
create function private.may_think(restaurant uuid) returns boolean language sql set search_path = '' as $$
  select private.may_try('soporte ia', private.source(), 300, '1 day')
    and case when restaurant is null then private.may_try_with_all('soporte ia', private.source(), 'visitantes', 2000, '1 day')
      else private.may_try_with_all('soporte ia', private.source(), 'restaurantes', 10000, '1 day') end
$$;

/**
 * Takes a question to support. `ticket` is that of a chat in which people answer; `respuesta` what the assistant has answered
 * already, when the question is sent once more. Else it may think, as often as the service pays for, about what was said last.
 */
create function access.ask_support(chat uuid, restaurant uuid, message uuid, words text) returns jsonb
  language plpgsql security definer set search_path = '' as $$
declare
  asked public.soporte_chats := private.own_support_chat(chat, restaurant);
  answer public.soporte_mensajes;
begin
  if not private.is_stored(chat, message) then
    perform private.must_write_in_measure('soporte', restaurant, 300, 60, 2000);
    perform private.store_support_message(chat, message, 'cliente', words);
  end if;
  select * into answer from public.soporte_mensajes where responde_a = message;
  return jsonb_build_object(
    'ticket', asked.numero_ticket,
    'respuesta', case when answer.id is not null then jsonb_build_object('id', answer.id, 'contenido', answer.contenido) end,
    'piensa',
      case when asked.numero_ticket is null and answer.id is null then private.may_think(restaurant) else false end,
    'dicho', (select jsonb_agg(jsonb_build_object('autor', autor, 'contenido', contenido) order by creado_el)
      from (select * from public.soporte_mensajes where chat_id = chat order by creado_el desc limit 12) last));
end $$;

/** Hands a chat over to a person, and answers the number of its ticket. Asked again, it keeps the one it has. */
create function access.ask_for_person(chat uuid, restaurant uuid, kind text) returns integer
  language plpgsql security definer set search_path = '' as $$
declare asked public.soporte_chats := private.own_support_chat(chat, restaurant);
begin
  if asked.numero_ticket is not null and asked.estado = 'pendiente_humano' and asked.tipo = kind then
    return asked.numero_ticket;
  end if;
  perform private.must_write_in_measure('soporte ticket', restaurant, 50, 10, 200);
  update public.soporte_chats set
    numero_ticket = coalesce(numero_ticket, nextval('private.ticket_numbers')),
    tipo = kind,
    prioridad = case kind when 'averia' then 1 when 'duda' then 2 end,
    estado = 'pendiente_humano',
    actualizado_el = clock_timestamp()
  where id = chat returning numero_ticket into asked.numero_ticket;
  perform private.tell_support(chat);
  return asked.numero_ticket;
end $$;

/** The caller's own chat with its last 50 messages, oldest first; null for one of somebody else, or that has not begun. */
create function public.soporte_get_chat(p_chat_id uuid) returns jsonb
  language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('estado', c.estado, 'numero_ticket', c.numero_ticket, 'tipo', c.tipo, 'mensajes', coalesce((
    select jsonb_agg(to_jsonb(last) order by last.creado_el) from (
      select id, autor, contenido, adjunto_url, creado_el from public.soporte_mensajes
      where chat_id = c.id order by creado_el desc limit 50) last), '[]'))
  from public.soporte_chats c
  where c.id = p_chat_id and (c.local_id is null or c.local_id in (select access.managed()))
$$;

/** `p_foto` is a JPEG in Base64, `p_id` that of the message. */
create function public.client_send_image_message(p_chat_id uuid, p_local_id uuid, p_id uuid, p_foto text) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.own_support_chat(p_chat_id, p_local_id);
  if private.is_stored(p_chat_id, p_id) then return; end if;
  perform private.must_write_in_measure('soporte foto', p_local_id, 50, 5, 100);
  perform private.store_support_message(p_chat_id, p_id, 'cliente', '📸 Fotografía enviada',
    private.keep_support_photo(p_chat_id, p_id, p_foto));
end $$;

grant execute on function access.ask_support, access.ask_for_person, public.soporte_get_chat,
  public.client_send_image_message to zantivo_anon, zantivo_account, zantivo_staff;

/** Visitors' chats are forgotten when nobody has written there for three months. True while there may be more. */
create function private.tidy_support() returns boolean language sql set search_path = '' as $$
  with old as (
    delete from public.soporte_chats where id in (select id from public.soporte_chats
      where local_id is null and actualizado_el < now() - interval '90 days' limit 1000)
    returning 1
  ) select count(*) = 1000 from old
$$;

-- ---------------------------------------------------------------- operators

/**
 * Of each state the chats in which something happened last, and the one with this id, however old it is. Those of visitors
 * push no restaurant's out.
 */
create function public.superadmin_get_chats(p_chat_id uuid default null) returns table (
  id uuid, estado text, numero_ticket integer, tipo text, prioridad integer, local_id uuid, local_nombre text,
  ultimo_mensaje text, actualizado_el timestamptz)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return query
    select c.id, c.estado, c.numero_ticket, c.tipo, c.prioridad, c.local_id,
      case when c.local_id is null then 'Visitante web' else l.nombre end, c.ultimo_mensaje, c.actualizado_el
    from (
      select last.*
      from unnest(array['pendiente_humano', 'activo', 'resuelto']) state, unnest(array[true, false]) visitors, lateral (
        select * from public.soporte_chats s where s.estado = state and (s.local_id is null) = visitors
        order by s.actualizado_el desc limit 200) last
      union select * from public.soporte_chats s where s.id = p_chat_id
    ) c left join public.locales l on l.id = c.local_id
    order by c.actualizado_el desc;
end $$;

create function public.superadmin_get_mensajes(p_chat_id uuid) returns table (
  id uuid, autor text, contenido text, adjunto_url text, creado_el timestamptz)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return query select m.id, m.autor, m.contenido, m.adjunto_url, m.creado_el
    from public.soporte_mensajes m where m.chat_id = p_chat_id order by m.creado_el;
end $$;

/** `p_id` is the message's idempotency key. */
create function public.superadmin_send_message(p_chat_id uuid, p_contenido text, p_id uuid default gen_random_uuid()) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  perform private.answer_support(p_chat_id, p_id, p_contenido);
end $$;

/** With a photo, a JPEG in Base64. */
create function public.superadmin_send_message_v2(
  p_chat_id uuid, p_contenido text, p_foto text, p_id uuid default gen_random_uuid()) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  perform private.answer_support(p_chat_id, p_id, p_contenido, p_foto);
end $$;

/** Stores an answer by a person of the service. */
create function private.answer_support(chat uuid, message uuid, words text, photo text default null) returns void
  language plpgsql set search_path = '' as $$
begin
  perform from public.soporte_chats where id = chat for update;
  if not found then raise no_data_found using message = 'Esta conversación ya no existe.'; end if;
  if trim(words) = '' then raise check_violation using message = 'El mensaje está vacío.'; end if;
  if private.is_stored(chat, message) then return; end if;
  perform private.store_support_message(chat, message, 'humano', words,
    case when photo is not null then private.keep_support_photo(chat, message, photo) end);
end $$;

create function public.superadmin_resolve_chat(p_chat_id uuid) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  update public.soporte_chats set estado = 'resuelto', actualizado_el = clock_timestamp() where id = p_chat_id;
  if not found then raise no_data_found using message = 'Esta conversación ya no existe.'; end if;
  perform private.tell_support(p_chat_id);
end $$;

grant execute on function public.superadmin_get_chats, public.superadmin_get_mensajes, public.superadmin_send_message,
  public.superadmin_send_message_v2, public.superadmin_resolve_chat to zantivo_account;

-- ---------------------------------------------------------------- sales reps

/** The chats of the rep's restaurants that a person has to see to, or has seen to. */
create function public.comercial_get_tickets(p_comercial_id uuid) returns table (
  id uuid, estado text, numero_ticket integer, tipo text, local_id uuid, local_nombre text, ultimo_mensaje text,
  actualizado_el timestamptz)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_be_rep(p_comercial_id);
  return query
    select c.id, c.estado, c.numero_ticket, c.tipo, c.local_id, l.nombre, c.ultimo_mensaje, c.actualizado_el
    from public.soporte_chats c join public.locales l on l.id = c.local_id
    where c.local_id in (select private.restaurants_of_rep(p_comercial_id))
    order by c.estado = 'pendiente_humano' desc, c.actualizado_el desc limit 200;
end $$;

/** Stops a rep at the chats of other restaurants. */
create function private.must_care_for_chat(rep uuid, chat uuid) returns void
  language plpgsql stable set search_path = '' as $$
begin
  perform private.must_be_rep(rep);
  if not exists (select from public.soporte_chats
      where id = chat and local_id in (select private.restaurants_of_rep(rep))) then
    raise insufficient_privilege using message = 'Esta conversación no es de tus clientes.';
  end if;
end $$;

create function public.comercial_get_mensajes(p_chat_id uuid, p_comercial_id uuid) returns table (
  id uuid, autor text, contenido text, adjunto_url text, creado_el timestamptz)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_care_for_chat(p_comercial_id, p_chat_id);
  return query select m.id, m.autor, m.contenido, m.adjunto_url, m.creado_el
    from public.soporte_mensajes m where m.chat_id = p_chat_id order by m.creado_el;
end $$;

/** The rep's name stands before the text, so that everybody sees who has written it. */
create function public.comercial_send_message(
  p_chat_id uuid, p_contenido text, p_comercial_id uuid, p_id uuid default gen_random_uuid()) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_care_for_chat(p_comercial_id, p_chat_id);
  perform private.answer_support(p_chat_id, p_id,
    (select format('[COMERCIAL:%s] %s', nombre, p_contenido) from public.comerciales where id = p_comercial_id));
end $$;

grant execute on function public.comercial_get_tickets, public.comercial_get_mensajes, public.comercial_send_message
  to zantivo_account;
