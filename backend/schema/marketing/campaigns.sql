-- E-mail campaigns: what a restaurant writes to its customers, and each mail of it until it has gone.

create table public.campanas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  tipo text not null default 'automatica' check (tipo in ('automatica', 'manual')),
  -- an automatic one goes out by itself while it is 'activa'; 'enviada' is a manual one that was launched
  estado text not null default 'borrador' check (estado in ('borrador', 'activa', 'pausada', 'enviada')),
  email_asunto text not null default '' check (length(email_asunto) <= 300),
  -- cleaned before it gets here: no scripts, no forms
  email_html text not null default '' check (length(email_html) <= 200000),

  trigger_tipo text default 'inactividad_general'
    check (trigger_tipo in ('inactividad_general', 'sin_delivery', 'sin_takeaway')),
  trigger_dias integer not null default 30 check (trigger_dias between 1 and 3650),
  -- nobody gets it again before
  cooldown_dias integer not null default 60 check (cooldown_dias between 1 and 3650),
  audiencia_segmentos text[] not null default '{}'
    check (audiencia_segmentos <@ '{vip,frecuente,ocasional,inactivo}'),

  -- a code of their own for everybody who gets the mail: for a discount, and for a free dish
  discount_enabled boolean not null default false,
  discount_type text check (discount_type in ('percent', 'fixed')),
  discount_value numeric check (discount_value > 0 and (discount_type <> 'percent' or discount_value <= 100)),
  discount_days integer check (discount_days between 1 and 3650),
  reward_enabled boolean not null default false,
  reward_producto_id uuid,
  reward_producto_nombre text,
  reward_days integer check (reward_days between 1 and 3650),

  creado_el timestamptz not null default now(),
  actualizado_el timestamptz,
  -- when an automatic one looks for its customers next
  buscar_el timestamptz not null default now(),
  foreign key (reward_producto_id, local_id) references public.productos (id, local_id)
    on delete set null (reward_producto_id)
);
create index on public.campanas (local_id, creado_el desc);
create index on public.campanas (reward_producto_id);
create index on public.campanas (buscar_el) where tipo = 'automatica' and estado = 'activa';

alter table public.campanas enable row level security;
-- whatever is in a mail goes through the function that cleans it
grant select, delete, update (estado) on public.campanas to zantivo_account, zantivo_staff;
create policy "managers keep them" on public.campanas to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));

/** Validation of a campaign that goes out: nobody gets an empty mail, or one with a placeholder where a code should be. */
create function private.check_campaign() returns trigger language plpgsql set search_path = '' as $$
declare
  -- what would reach people with its braces: a slip, or a letter of it in bold
  unknown text := substring(
    regexp_replace(new.email_asunto, '{{nombre}}', '', 'g')
      || regexp_replace(new.email_html, '{{(nombre|codigo_descuento|codigo_regalo)}}', '', 'g')
    from '{{.{0,60}?}}');
begin
  if new.estado in ('activa', 'enviada') then
    if trim(new.email_asunto) = '' or regexp_replace(new.email_html, '<(?!img)[^>]*>|&nbsp;|\s', '', 'gi') = '' then
      raise 'Escribe asunto y contenido primero';
    elsif new.email_html like '%{{codigo\_descuento}}%'
        and (new.discount_enabled and new.discount_value > 0 and new.discount_days > 0) is not true then
      raise 'El email lleva un código de descuento, pero no dice de cuánto. Elígelo debajo del contenido, o quita {{codigo_descuento}}.';
    elsif new.email_html like '%{{codigo\_regalo}}%'
        and (new.reward_enabled and new.reward_producto_id is not null and new.reward_days > 0) is not true then
      raise 'El email lleva un código de regalo, pero no dice de qué plato. Elígelo debajo del contenido, o quita {{codigo_regalo}}.';
    elsif unknown is not null then
      raise 'En el email pone %, y así lo leerían tus clientes. Escribe {{nombre}}, o en el contenido {{codigo_descuento}} o {{codigo_regalo}}, sin espacios ni formato dentro.',
        regexp_replace(unknown, '<[^>]*>', '', 'g');
    end if;
  end if;
  new.actualizado_el := now();
  new.buscar_el := now();
  return new;
end $$;
create trigger check_campaign before insert or update of estado, email_asunto, email_html on public.campanas
  for each row execute function private.check_campaign();

/** Nobody is promised a dish that has been deleted. */
create function private.pause_campaign() returns trigger language plpgsql set search_path = '' as $$
begin
  new.estado := 'pausada';
  return new;
end $$;
create trigger pause_campaign before update of reward_producto_id on public.campanas for each row
  when (new.reward_enabled and new.reward_producto_id is null and new.estado = 'activa')
  execute function private.pause_campaign();

create table public.envios_campana (
  id uuid primary key default gen_random_uuid(),
  campana_id uuid not null references public.campanas on delete cascade,
  -- null once the customer has been deleted
  cliente_id uuid references public.clientes on delete set null,
  -- everybody gets one mail for each launch
  lanzamiento uuid not null default gen_random_uuid(),
  -- 'enviando' is with the mail server. Nobody knows what became of an 'interrumpido', so it is not sent again
  estado text not null default 'pendiente'
    check (estado in ('pendiente', 'enviando', 'enviado', 'rechazado', 'interrumpido', 'anulado')),
  creado_el timestamptz not null default now(),
  -- a mail that waits goes no sooner
  desde timestamptz not null default now(),
  intentos integer not null default 0,
  codigos text[] not null default '{}',
  enviado_el timestamptz,
  abierto_el timestamptz,
  unique (lanzamiento, cliente_id)
);
comment on column public.envios_campana.id is 'Stands in the address of the picture by which an opening is noticed.';
create index on public.envios_campana (campana_id, cliente_id, creado_el);
create index on public.envios_campana (cliente_id);
create index on public.envios_campana (campana_id, desde) where estado = 'pendiente';
create index on public.envios_campana (enviado_el) where estado = 'enviando';

alter table public.envios_campana enable row level security;
grant select on public.envios_campana to zantivo_account, zantivo_staff;
create policy "managers read them" on public.envios_campana for select to zantivo_account, zantivo_staff
  using (campana_id in (select id from public.campanas));

create table private.ways_out (
  token uuid primary key default gen_random_uuid(),
  cliente_id uuid not null unique references public.clientes on delete cascade
);
comment on table private.ways_out is
  'With this token, which stands in every mail, a customer gets no more of them. It outlives the campaign.';

-- ---------------------------------------------------------------- what the page asks

/** How the campaigns of a restaurant went. */
create function public.cifras_campanas(p_local_id uuid)
  returns table (campana_id uuid, enviados integer, abiertos integer, pendientes integer, fallidos integer)
  language sql stable set search_path = '' as $$
  select c.id, (count(*) filter (where e.estado = 'enviado'))::integer, count(abierto_el)::integer,
    (count(*) filter (where e.estado in ('pendiente', 'enviando')))::integer,
    (count(*) filter (where e.estado in ('rechazado', 'interrumpido')))::integer
  from public.campanas c join public.envios_campana e on e.campana_id = c.id where c.local_id = p_local_id group by c.id
$$;

/** Customers who can be written to: a person with several rows gets one mail. */
create function private.readers(restaurant uuid) returns setof public.clientes
  language sql stable set search_path = '' as $$
  select distinct on (email) * from public.clientes
  where local_id = restaurant and acepta_marketing and email like '%_@_%' order by email, creado_el, id
$$;

/** How many customers each segment has, and how many of them get mails. */
create function public.audiencia_campanas(p_local_id uuid)
  returns table (segmento text, clientes integer, con_email integer)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform access.must_work_for(p_local_id, 'Manager');
  return query select s.segmento, count(*)::integer, count(r.id)::integer
    from private.club_segments(p_local_id) s left join private.readers(p_local_id) r on r.id = s.cliente_id
    group by 1;
end $$;

/** A restaurant without campaigns begins with three drafts, also when two people open the view at once. */
create function public.primeras_campanas(p_local_id uuid) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  frame constant text := '<div style="max-width:600px;margin:0 auto;padding:32px 24px;font-family:Arial,sans-serif;color:#1f2937;line-height:1.6;text-align:center">%s</div>';
begin
  perform access.must_work_for(p_local_id, 'Manager');
  perform from public.locales where id = p_local_id for no key update;
  if exists (select from public.campanas where local_id = p_local_id) then
    return;
  end if;
  insert into public.campanas (local_id, nombre, trigger_tipo, trigger_dias, cooldown_dias, email_asunto, email_html, creado_el)
  values
    (p_local_id, '¡Te echamos de menos!', 'inactividad_general', 30, 60,
      '¡Hace tiempo que no te vemos! Te esperamos de vuelta', format(frame,
      '<h1 style="font-size:28px;color:#0f6fd1">¡Te echamos de menos!</h1><p>Hola, {{nombre}}: ha pasado un tiempo desde tu última visita. Aquí siempre eres bienvenido, y tenemos novedades que te van a gustar.</p><p><b>¡Te esperamos pronto!</b></p>'),
      now()),
    (p_local_id, '¿Pedimos a domicilio?', 'sin_delivery', 15, 45, '🛵 ¿Te apetece pedir a domicilio?', format(frame,
      '<h1 style="font-size:28px;color:#7c3aed">🛵 ¡Delivery en tu puerta!</h1><p>Hola, {{nombre}}: hace tiempo que no pides a domicilio. Haz tu pedido desde la app y disfrútalo en casa.</p>'),
      now() - interval '1 millisecond'),
    (p_local_id, 'Recoge tu pedido listo', 'sin_takeaway', 20, 45, '🥡 Tu pedido listo para recoger', format(frame,
      '<h1 style="font-size:28px;color:#b45309">🥡 Pedido para llevar</h1><p>Hola, {{nombre}}: haz tu pedido con antelación y recógelo listo, sin esperas.</p>'),
      now() - interval '2 milliseconds');
end $$;

grant execute on function public.cifras_campanas, public.audiencia_campanas, public.primeras_campanas
  to zantivo_account, zantivo_staff;

/**
 * Stores what the editor holds, its body cleaned. What is on its way keeps its words: a launched campaign waits for its last
 * mail. Optimistic locking by `actualizado_el`, as the editor opened the campaign: a colleague may have changed or launched it
 * since.
 */
create function private.save_campaign(wanted jsonb) returns void language plpgsql set search_path = '' as $$
declare
  c public.campanas := jsonb_populate_record(null::public.campanas, wanted);
  stored public.campanas;
  times constant text[] := '{creado_el,actualizado_el,buscar_el}';
begin
  c.reward_producto_nombre := coalesce((select nombre from public.productos
    where id = c.reward_producto_id and local_id = c.local_id), c.reward_producto_nombre);
  select * into stored from public.campanas where id = c.id and local_id = c.local_id for update;
  if stored.tipo = 'manual' and exists (select from public.envios_campana
      where campana_id = c.id and estado in ('pendiente', 'enviando')) then
    raise 'Esta campaña todavía se está enviando. Duplícala para escribir otra.';
  -- a retry, as the first answer was lost, is no change; but nobody gets it twice for that
  elsif stored.actualizado_el is distinct from c.actualizado_el and stored.id is not null
      and (to_jsonb(stored) - times <> to_jsonb(c) - times or exists (select from public.envios_campana
        where campana_id = c.id and c.tipo = 'manual' and creado_el >= stored.actualizado_el)) then
    raise 'La campaña ha cambiado desde que la abriste, y ahora está %. Pulsa otra vez para poner la tuya en su lugar.',
      stored.estado using detail = 'campaign_changed';
  end if;
  c.creado_el := now();
  insert into public.campanas as s values (c.*)
  on conflict (id) do update set (nombre, tipo, estado, email_asunto, email_html, trigger_tipo, trigger_dias,
    cooldown_dias, audiencia_segmentos, discount_enabled, discount_type, discount_value, discount_days, reward_enabled,
    reward_producto_id, reward_producto_nombre, reward_days) = (c.nombre, c.tipo, c.estado, c.email_asunto, c.email_html,
    c.trigger_tipo, c.trigger_dias, c.cooldown_dias, c.audiencia_segmentos, c.discount_enabled, c.discount_type,
    c.discount_value, c.discount_days, c.reward_enabled, c.reward_producto_id, c.reward_producto_nombre, c.reward_days)
  where s.local_id = c.local_id;
  if not found then
    raise insufficient_privilege using message = 'No tienes permiso en este restaurante.';
  end if;
end $$;
