-- Sending campaigns: who gets a mail, which one goes next, and what became of it. Any number of processes may send.

/** Queues a mail for everybody in the audience of a manual campaign. `launch` is the page's idempotency key. */
create function private.launch_campaign(campaign uuid, launch uuid) returns void language plpgsql set search_path = '' as $$
declare c public.campanas;
begin
  select * into c from public.campanas where id = campaign for update;
  if exists (select from public.envios_campana where lanzamiento = launch and campana_id = campaign) then
    return;
  elsif c.tipo <> 'manual' then
    raise 'Una campaña automática se envía sola mientras está activa.';
  elsif exists (select from public.envios_campana
      where campana_id = campaign and estado in ('pendiente', 'enviando')) then
    raise 'Esta campaña todavía se está enviando.';
  end if;
  update public.campanas set estado = 'enviada' where id = campaign;
  insert into public.envios_campana (campana_id, cliente_id, lanzamiento)
  select campaign, r.id, launch from private.readers(c.local_id) r
  join private.club_segments(c.local_id) s on s.cliente_id = r.id
  where s.segmento = any (c.audiencia_segmentos);
end $$;

/**
 * Whether a customer has not done what an automatic campaign looks at for long enough; whoever never did it, since they are
 * known. Another row of the same person may know of a later visit.
 */
create function private.is_missed(customer public.clientes, c public.campanas) returns boolean
  language sql stable set search_path = '' as $$
  select not exists (select from public.clientes same
    where same.local_id = customer.local_id and same.email = customer.email
      and coalesce(case c.trigger_tipo
        when 'sin_delivery' then same.ultima_delivery
        when 'sin_takeaway' then same.ultima_takeaway
        else greatest(same.ultima_visita, same.ultima_delivery, same.ultima_takeaway) end,
        case same.id when customer.id then same.creado_el end) >= now() - make_interval(days => c.trigger_dias))
$$;

/** By day, when people read such mails: from 11 to 20 on the restaurant's clock. */
create function private.is_time_for_mails(restaurant public.locales) returns boolean
  language sql stable set search_path = '' as $$
  select extract(hour from now() at time zone restaurant.zona_horaria) between 11 and 19
$$;

create function private.restaurants_with_due_campaigns() returns setof uuid language sql stable set search_path = '' as $$
  select distinct local_id from public.campanas join public.locales l on l.id = local_id
  where tipo = 'automatica' and estado = 'activa' and buscar_el <= now() and eliminado_el is null
$$;

/**
 * Queues the mails of a restaurant's automatic campaigns whose customers have been quiet for long enough, once an hour. Who is
 * missed by several campaigns hears from the restaurant once a day, not three times in a minute.
 */
create function private.launch_due_campaigns(restaurant uuid) returns void language plpgsql set search_path = '' as $$
declare
  here public.locales;
  c public.campanas;
begin
  select * into here from public.locales where id = restaurant;
  for c in
    select * from public.campanas
    where local_id = restaurant and tipo = 'automatica' and estado = 'activa' and buscar_el <= now()
    -- who has not come at all is told so first
    order by trigger_tipo, creado_el
    -- somebody may be changing it
    for update skip locked
  loop
    if not private.is_time_for_mails(here) then
      update public.campanas set buscar_el = private.next_mail_time(here) where id = c.id;
      continue;
    end if;
    update public.campanas set buscar_el = now() + interval '1 hour' where id = c.id;
    insert into public.envios_campana (campana_id, cliente_id)
    select c.id, r.id from private.readers(c.local_id) r
    where private.is_missed(r, c)
      and not exists (select from public.envios_campana e join public.clientes same on same.id = e.cliente_id
        where e.campana_id = c.id and same.email = r.email and e.estado <> 'anulado'
          and e.creado_el > now() - make_interval(days => c.cooldown_dias))
      and not exists (select from public.clientes same join public.envios_campana e on e.cliente_id = same.id
        where same.local_id = r.local_id and same.email = r.email and e.estado <> 'anulado'
          and e.creado_el > now() - interval '20 hours')
    -- more do not go out in a day
    limit 2000;
  end loop;
end $$;

/** When the next such day begins. */
create function private.next_mail_time(restaurant public.locales) returns timestamptz
  language sql stable set search_path = '' as $$
  select (clock::date + (extract(hour from clock) >= 11)::integer + time '11:00') at time zone restaurant.zona_horaria
  from (select now() at time zone restaurant.zona_horaria as clock) here
$$;

-- ---------------------------------------------------------------- one mail after the other

/** A code that one customer redeems at the till, until the end of its last day. */
create function private.campaign_code(prefix text, days integer, code public.tarjetas_regalo) returns text
  language plpgsql set search_path = '' as $$
declare made text;
begin
  loop
    insert into public.tarjetas_regalo (local_id, codigo, fecha_caducidad, tipo_descuento, valor_descuento, tipo_regalo,
      producto_id, producto_nombre)
    select l.id, prefix || substr(private.gift_code(), 3),
      private.end_of_day((now() at time zone zona_horaria)::date + days, zona_horaria),
      code.tipo_descuento, code.valor_descuento, code.tipo_regalo, code.producto_id, code.producto_nombre
    from public.locales l where l.id = code.local_id
    on conflict (local_id, codigo) do nothing returning codigo into made;
    exit when found;
  end loop;
  return made;
end $$;

/** False once the customer has left the list or come back, the campaign was stopped, or its gift is gone. */
create function private.is_still_due(c public.campanas, customer public.clientes) returns boolean
  language sql stable set search_path = '' as $$
  select coalesce(customer.acepta_marketing and customer.email like '%_@_%'
    and case c.tipo when 'manual' then c.estado = 'enviada' else c.estado = 'activa' and private.is_missed(customer, c) end
    and (c.reward_producto_id is not null or not c.reward_enabled), false)
$$;

/** Restaurants with mails to send. It takes one look at each campaign's line, however long that is. */
create function private.restaurants_with_due_mails() returns setof uuid language sql set search_path = '' as $$
  update public.envios_campana set estado = 'interrumpido'
  where estado = 'enviando' and enviado_el < now() - interval '5 minutes';
  with recursive lines (campaign) as (
    (select campana_id from public.envios_campana where estado = 'pendiente' order by campana_id limit 1)
  union all
    select (select campana_id from public.envios_campana
      where estado = 'pendiente' and campana_id > campaign order by campana_id limit 1)
    from lines where campaign is not null
  )
  select distinct local_id from lines join public.campanas c on c.id = campaign
  where exists (select from public.envios_campana where campana_id = c.id and estado = 'pendiente' and desde <= now())
$$;

/**
 * Takes a restaurant's next mails out of the queue. Whoever gets one sends it: nobody else will, not even after a crash.
 * `is_sent` is false where no mail server is.
 */
create function private.take_campaign_mails(of_restaurant uuid, most integer, is_sent boolean) returns table (id uuid, email text,
    nombre text, restaurante text, responde_a text, asunto text, html text, descuento text, regalo text, salida uuid)
  language plpgsql set search_path = '' as $$
#variable_conflict use_column
declare
  mail public.envios_campana;
  c public.campanas;
  customer public.clientes;
  restaurant public.locales;
  asked record;
begin
  for mail in
    select * from public.envios_campana where estado = 'pendiente' and desde <= now()
      and campana_id in (select id from public.campanas where local_id = of_restaurant)
    order by desde limit most for update skip locked
  loop
    select * into c from public.campanas where id = mail.campana_id;
    select * into customer from public.clientes where id = mail.cliente_id;
    select * into restaurant from public.locales where id = c.local_id;
    if restaurant.eliminado_el is not null or not private.is_still_due(c, customer) then
      update public.envios_campana set estado = 'anulado' where id = mail.id;
      continue;
    -- what was launched by hand goes at once, and by day when it could not
    elsif (c.tipo = 'automatica' or mail.creado_el < now() - interval '2 hours')
        and not private.is_time_for_mails(restaurant) then
      update public.envios_campana set desde = private.next_mail_time(restaurant) where id = mail.id;
      continue;
    end if;
    select * into asked from private.ask_to_mail(c.local_id, 'campaign', customer.email, is_sent);
    if asked.refusal is not null then
      -- it goes on another day, perhaps with all that waits
      update public.envios_campana set desde = private.next_mail_time(restaurant)
      where id = mail.id or asked.is_for_all and id in (
        select w.id from public.envios_campana w join public.campanas o on o.id = w.campana_id
        where w.estado = 'pendiente' and o.local_id = c.local_id for update of w skip locked);
      continue;
    end if;
    descuento := case when c.discount_enabled then private.campaign_code('DTO', c.discount_days, jsonb_populate_record(
      null::public.tarjetas_regalo, jsonb_build_object('local_id', c.local_id, 'tipo_descuento', c.discount_type,
        'valor_descuento', c.discount_value))) end;
    regalo := case when c.reward_enabled then private.campaign_code('REG', c.reward_days, jsonb_populate_record(
      null::public.tarjetas_regalo, jsonb_build_object('local_id', c.local_id, 'tipo_regalo', 'plato_gratis',
        'producto_id', c.reward_producto_id, 'producto_nombre', c.reward_producto_nombre))) end;
    update public.envios_campana set estado = 'enviando', enviado_el = now(), intentos = intentos + 1,
      codigos = array_remove(array[descuento, regalo], null)
    where id = mail.id;
    insert into private.ways_out (cliente_id) values (customer.id) on conflict do nothing;
    id := mail.id;
    email := customer.email;
    nombre := customer.nombre;
    restaurante := restaurant.nombre;
    responde_a := private.owners_address(restaurant);
    asunto := c.email_asunto;
    html := c.email_html;
    salida := (select token from private.ways_out where cliente_id = customer.id);
    return next;
  end loop;
end $$;

/**
 * The outcome of a mail: 'enviado', 'rechazado' by its address for good, 'interrumpido' when nobody knows, or 'pendiente' when
 * the mail server could not take it now. Retries follow, less and less often, for some two days. Codes that nobody got
 * are worth nothing.
 */
create function private.campaign_mail_done(mail uuid, outcome text) returns void language plpgsql set search_path = '' as $$
declare done public.envios_campana;
begin
  update public.envios_campana set
    estado = case when outcome = 'pendiente' and intentos >= 12 then 'rechazado' else outcome end,
    desde = case when outcome = 'pendiente' then now() + intentos * intentos * interval '5 minutes' else desde end,
    enviado_el = case when outcome in ('enviado', 'interrumpido') then now() end
  where id = mail and estado = 'enviando' returning * into done;
  if done.estado in ('rechazado', 'pendiente') then
    delete from public.tarjetas_regalo
    where codigo = any (done.codigos) and local_id = (select local_id from public.campanas where id = done.campana_id);
  end if;
end $$;

-- ---------------------------------------------------------------- what the customer does

/** The first opening counts. A mail of which nothing was known has arrived. */
create function private.campaign_mail_opened(mail uuid) returns void language sql set search_path = '' as $$
  update public.envios_campana set abierto_el = now(), estado = case estado when 'interrumpido' then 'enviado' else estado end
  where id = mail and abierto_el is null and enviado_el is not null
$$;

/** The restaurant whose mails somebody can leave with this token; with `leaves` it sends no more to that address. */
create function private.leave_mails(way_out uuid, leaves boolean) returns text language plpgsql set search_path = '' as $$
declare customer public.clientes;
begin
  select c.* into customer from private.ways_out join public.clientes c on c.id = cliente_id where token = way_out;
  if leaves then
    update public.clientes set acepta_marketing = false,
      -- once for each person
      baja_el = case when id = customer.id then now() end
    where local_id = customer.local_id and (id = customer.id or email = customer.email) and acepta_marketing;
  end if;
  return (select nombre from public.locales where id = customer.local_id);
end $$;
