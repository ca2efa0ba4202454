-- The service's own sales: who might become a customer, and how far the talks with them are.

create table public.crm_pipelines (
  id uuid primary key default gen_random_uuid(),
  nombre text not null check (trim(nombre) <> ''),
  orden integer not null default 0
);
comment on table public.crm_pipelines is
  'No page makes any, nor their stages: whoever needs another one adds it in the database.';
alter table public.crm_pipelines enable row level security;

create table public.crm_stages (
  id uuid primary key default gen_random_uuid(),
  pipeline_id uuid not null references public.crm_pipelines on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  orden integer not null default 0,
  color text not null default '#64748b' check (color ~ '^#[0-9a-f]{6}$'),
  -- how many of a hundred deals in this stage are won
  probabilidad integer not null default 0 check (probabilidad between 0 and 100),
  es_ganado boolean not null default false,
  es_perdido boolean not null default false check (not (es_ganado and es_perdido))
);
create index on public.crm_stages (pipeline_id, orden);
alter table public.crm_stages enable row level security;

create table public.crm_deals (
  id uuid primary key default gen_random_uuid(),
  stage_id uuid not null references public.crm_stages,
  nombre_cuenta text not null check (trim(nombre_cuenta) <> '' and length(nombre_cuenta) <= 200),
  valor_mrr numeric not null default 0 check (valor_mrr >= 0),
  plan_objetivo text,
  contacto_nombre text,
  contacto_email text check (contacto_email = lower(trim(contacto_email))),
  contacto_telefono text,
  origen text check (origen in ('inbound', 'outbound', 'recomendacion', 'evento', 'otro')),
  notas text check (length(notas) <= 10000),
  fecha_cierre_estimada date,
  creado_el timestamptz not null default now(),
  en_etapa_desde timestamptz not null default now()
);
comment on table public.crm_deals is 'Somebody who might become a customer.';
create index on public.crm_deals (stage_id);
create index on public.crm_deals (contacto_email);
alter table public.crm_deals enable row level security;

create table public.crm_deal_eventos (
  id uuid primary key default gen_random_uuid(),
  deal_id uuid not null references public.crm_deals on delete cascade,
  tipo text not null default 'nota' check (tipo in ('creado', 'cambio_stage', 'nota', 'llamada', 'email_saliente',
    'email_entrante', 'reunion', 'propuesta_enviada', 'ganado', 'perdido')),
  titulo text not null check (length(titulo) <= 300),
  detalle text check (length(detalle) <= 10000),
  payload jsonb not null default '{}',
  ocurrido_el timestamptz not null default now()
);
create index on public.crm_deal_eventos (deal_id, ocurrido_el desc);
alter table public.crm_deal_eventos enable row level security;
grant select on public.crm_deal_eventos to zantivo_account;
create policy "operators read them" on public.crm_deal_eventos for select to zantivo_account
  using ((select access.operates()));

insert into public.crm_pipelines (id, nombre) values ('5a1e5000-0000-4000-8000-000000000000', 'Ventas');
insert into public.crm_stages (id, pipeline_id, orden, nombre, color, probabilidad, es_ganado, es_perdido)
select ('5a1e5000-0000-4000-8000-00000000000' || orden)::uuid, '5a1e5000-0000-4000-8000-000000000000', stage.*
from (values
  (1, 'Nuevo', '#64748b', 10, false, false),
  (2, 'Contactado', '#0284c7', 20, false, false),
  (3, 'Demo', '#7c3aed', 40, false, false),
  (4, 'Propuesta', '#d97706', 60, false, false),
  (5, 'Negociación', '#ea580c', 80, false, false),
  (6, 'Ganado', '#16a34a', 100, true, false),
  (7, 'Perdido', '#dc2626', 0, false, true)) stage (orden);

-- ---------------------------------------------------------------- the board

create function public.crm_list_pipelines() returns table (id uuid, nombre text)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return query select p.id, p.nombre from public.crm_pipelines p order by p.orden, p.nombre;
end $$;

/** The stages in their order, each with its deals: those that have moved last come first. */
create function public.crm_get_pipeline(p_pipeline_id uuid) returns jsonb
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return jsonb_build_object('stages', (
    select coalesce(jsonb_agg(to_jsonb(s) - 'pipeline_id' || jsonb_build_object('deals', (
      select coalesce(jsonb_agg(to_jsonb(d) || jsonb_build_object('probabilidad', s.probabilidad,
        'dias_en_etapa', floor(extract(epoch from now() - en_etapa_desde) / 86400)) order by en_etapa_desde desc), '[]')
      from public.crm_deals d where stage_id = s.id)) order by orden), '[]')
    from public.crm_stages s where pipeline_id = p_pipeline_id));
end $$;

-- ---------------------------------------------------------------- working on a deal

create function public.crm_create_deal(p_pipeline_id uuid, p_nombre_cuenta text, p_valor_mrr numeric default 0,
  p_plan_objetivo text default null, p_contacto_nombre text default null, p_contacto_email text default null,
  p_contacto_telefono text default null, p_origen text default null, p_notas text default null,
  p_id uuid default gen_random_uuid()) returns uuid
  language plpgsql security definer set search_path = '' as $$
declare deal uuid;
begin
  perform private.must_operate();
  -- a retry, as the answer was lost
  if exists (select from public.crm_deals where id = p_id) then return p_id; end if;
  insert into public.crm_deals (id, stage_id, nombre_cuenta, valor_mrr, plan_objetivo, contacto_nombre, contacto_email,
    contacto_telefono, origen, notas)
  select p_id, id, trim(p_nombre_cuenta), coalesce(p_valor_mrr, 0), p_plan_objetivo, p_contacto_nombre,
    lower(trim(p_contacto_email)), p_contacto_telefono, p_origen, p_notas
  from public.crm_stages where pipeline_id = p_pipeline_id order by orden limit 1
  returning id into deal;
  if deal is null then raise no_data_found using message = 'Este pipeline no tiene etapas.'; end if;
  insert into public.crm_deal_eventos (deal_id, tipo, titulo) values (deal, 'creado', 'Deal creado');
  return deal;
end $$;

/** Moves a deal. Answers the name of its stage now, or why it cannot be there. */
create function public.crm_move_deal(p_deal_id uuid, p_new_stage_id uuid) returns jsonb
  language plpgsql security definer set search_path = '' as $$
declare
  before public.crm_stages;
  now_in public.crm_stages;
begin
  perform private.must_operate();
  -- of two operators who move it the second one moves it on from where the first has put it
  perform from public.crm_deals where id = p_deal_id for update;
  select s.* into before from public.crm_stages s join public.crm_deals d on stage_id = s.id where d.id = p_deal_id;
  select * into now_in from public.crm_stages where id = p_new_stage_id and pipeline_id = before.pipeline_id;
  if before.id is null then
    return jsonb_build_object('error', 'Este deal ya no existe.');
  elsif now_in.id is null then
    return jsonb_build_object('error', 'Esta etapa no es de su pipeline.');
  elsif now_in.id <> before.id then
    update public.crm_deals set stage_id = now_in.id, en_etapa_desde = now() where id = p_deal_id;
    insert into public.crm_deal_eventos (deal_id, tipo, titulo, detalle)
    values (p_deal_id, case when now_in.es_ganado then 'ganado' when now_in.es_perdido then 'perdido' else 'cambio_stage' end,
      case when now_in.es_ganado then 'Deal ganado' when now_in.es_perdido then 'Deal perdido' else 'Cambio de etapa' end,
      before.nombre || ' → ' || now_in.nombre);
  end if;
  return jsonb_build_object('new_stage', now_in.nombre);
end $$;

/** Notes work on a deal. Where the deal goes is told by its moves alone. */
create function public.crm_add_deal_event(p_deal_id uuid, p_tipo text, p_titulo text, p_detalle text default null,
  p_payload jsonb default '{}', p_id uuid default gen_random_uuid()) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform private.must_operate();
  if p_tipo in ('creado', 'cambio_stage', 'ganado', 'perdido') then raise 'Esto se anota solo.'; end if;
  insert into public.crm_deal_eventos (id, deal_id, tipo, titulo, detalle, payload)
  values (p_id, p_deal_id, p_tipo, p_titulo, p_detalle, coalesce(p_payload, '{}')) on conflict (id) do nothing;
end $$;

grant execute on function public.crm_list_pipelines, public.crm_get_pipeline, public.crm_create_deal, public.crm_move_deal,
  public.crm_add_deal_event to zantivo_account;
