-- The operators' console, the sales reps and the support chat.

alter table public.superadmins add de_ajustes boolean not null default false;

create table public.planes (
  nombre text primary key,
  orden integer not null,
  tipo text not null check (tipo in ('gratis', 'fijo', 'negociado')),
  precio_mensual numeric not null default 0,
  bonus_euros numeric not null default 0,
  bonus_anual numeric not null default 0,
  preferido boolean not null default false
);

create table public.comerciales (
  id uuid primary key default gen_random_uuid(),
  nombre text not null check (trim(nombre) <> '' and nombre !~ '[][]'),
  email text not null unique check (email = lower(trim(email)) and email <> ''),
  telefono text,
  activo boolean not null default true,
  fecha_baja timestamptz,
  objetivo_anual_ventas integer not null default 0 check (objetivo_anual_ventas >= 0),
  objetivo_anual_premio numeric not null default 0 check (objetivo_anual_premio >= 0),
  creado_el timestamptz not null default now(),
  check (activo = (fecha_baja is null))
);

create table public.comercial_ventas (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  comercial_id uuid not null references public.comerciales on delete cascade,
  plan_vendido text not null,
  periodo text not null default 'mensual' check (periodo in ('mensual', 'anual')),
  precio_mensual numeric not null check (precio_mensual >= 0),
  bonus_euros numeric not null default 0,
  bonus_anual numeric not null default 0,
  es_captacion boolean not null default true,
  fecha_venta timestamptz not null default now(),
  es_renovacion boolean not null default false
);
create unique index one_rep on public.comercial_ventas (local_id) where not es_renovacion;
create index on public.comercial_ventas (comercial_id);

create table private.ended_sales (
  like public.comercial_ventas,
  ended_at timestamptz not null default now()
);
create index on private.ended_sales (comercial_id);
create index on private.ended_sales (local_id);

create table private.past_leaves (
  comercial_id uuid not null references public.comerciales on delete cascade,
  desde timestamptz not null,
  hasta timestamptz not null default now()
);
create index on private.past_leaves (comercial_id);

create table public.comercial_liquidaciones (
  id uuid primary key default gen_random_uuid(),
  comercial_id uuid not null references public.comerciales on delete cascade,
  mes text not null,
  nivel text not null,
  ventas_mes integer not null,
  bonus numeric not null,
  bonus_anual numeric not null,
  recurrente numeric not null,
  setups numeric not null,
  premio numeric not null,
  total numeric not null generated always as (bonus + bonus_anual + recurrente + setups + premio) stored,
  estado text not null default 'en_curso' check (estado in ('en_curso', 'pendiente', 'pagado')),
  pagado_el timestamptz,
  unique (comercial_id, mes),
  check ((estado = 'pagado') = (pagado_el is not null))
);
create index on public.comercial_liquidaciones (mes);

create table public.comercial_setups (
  id uuid primary key default gen_random_uuid(),
  comercial_id uuid not null references public.comerciales on delete cascade,
  local_id uuid not null references public.locales on delete cascade,
  estado text not null default 'pendiente' check (estado in ('pendiente', 'completado_por_comercial', 'aprobado', 'rechazado')),
  fecha_asignado timestamptz not null default now(),
  fecha_completado timestamptz,
  fecha_aprobado timestamptz,
  precio_cobrado numeric not null check (precio_cobrado >= 0),
  pago_comercial numeric not null check (pago_comercial >= 0),
  notas text,
  motivo_rechazo text,
  check ((estado = 'aprobado') = (fecha_aprobado is not null))
);
create index on public.comercial_setups (comercial_id);
create index on public.comercial_setups (local_id);

create sequence private.ticket_numbers;

create table public.soporte_chats (
  id uuid primary key,
  local_id uuid references public.locales on delete cascade,
  estado text not null default 'activo' check (estado in ('pendiente_humano', 'activo', 'resuelto')),
  numero_ticket integer unique,
  tipo text check (tipo in ('averia', 'duda', 'otro')),
  prioridad integer,
  ultimo_mensaje text,
  creado_el timestamptz not null default now(),
  actualizado_el timestamptz not null default now()
);
create index on public.soporte_chats (local_id, actualizado_el);
create index on public.soporte_chats (estado, (local_id is null), actualizado_el);

create table public.soporte_mensajes (
  id uuid primary key default gen_random_uuid(),
  chat_id uuid not null references public.soporte_chats on delete cascade,
  local_id uuid,
  autor text not null check (autor in ('cliente', 'ia', 'humano')),
  contenido text not null check (length(contenido) <= 4000),
  adjunto_url text,
  creado_el timestamptz not null default clock_timestamp(),
  responde_a uuid unique references public.soporte_mensajes on delete cascade
);
create index on public.soporte_mensajes (chat_id, creado_el);

insert into private.buckets (name, most_bytes, media_types) values ('chat_adjuntos', 150000, '{image/jpeg}');

create table public.comercial_contratos (
  id uuid primary key default gen_random_uuid(),
  comercial_id uuid not null unique references public.comerciales on delete cascade,
  contenido_html text,
  hash_documento text,
  firmado_el timestamptz,
  nombre_completo text,
  nif_dni text,
  direccion text,
  telefono text,
  iban text,
  firma_imagen_base64 text,
  firma_ip text,
  firma_user_agent text
);

create table private.templates (name text primary key, content text not null);


create table public.notificaciones (
  id uuid primary key default gen_random_uuid(),
  titulo text not null check (trim(titulo) <> '' and length(titulo) <= 200),
  mensaje text not null check (trim(mensaje) <> '' and length(mensaje) <= 2000),
  target text not null default 'todos' check (target = 'todos'),
  creado_el timestamptz not null default now()
);
create index on public.notificaciones (creado_el);

create table public.notificaciones_vistas (
  local_id uuid references public.locales on delete cascade,
  notificacion_id uuid references public.notificaciones on delete cascade,
  visto_el timestamptz not null default now(),
  primary key (local_id, notificacion_id)
);
create index on public.notificaciones_vistas (notificacion_id);

create table private.past_subscriptions (
  local_id uuid not null references public.locales on delete cascade,
  subscription_status text,
  hasta timestamptz not null default now()
);
create index on private.past_subscriptions (local_id);

create table private.days_of_work (
  local_id uuid not null references public.locales on delete cascade,
  day date not null,
  orders integer not null,
  paid numeric not null,
  payments integer not null,
  closings integer not null,
  primary key (local_id, day)
);
create index on private.days_of_work (day);
create table private.days_to_count (
  local_id uuid not null,
  at timestamptz not null
);
create index on private.days_to_count (local_id);
-- when a restaurant worked last counts too, however long ago
insert into private.days_to_count
select l.id, least(now() - interval '31 days', (select max(creado_el) from public.comandas where local_id = l.id))
from public.locales l;

create table public.crm_pipelines (
  id uuid primary key default gen_random_uuid(),
  nombre text not null check (trim(nombre) <> ''),
  orden integer not null default 0
);
create table public.crm_stages (
  id uuid primary key default gen_random_uuid(),
  pipeline_id uuid not null references public.crm_pipelines on delete cascade,
  nombre text not null check (trim(nombre) <> ''),
  orden integer not null default 0,
  color text not null default '#64748b' check (color ~ '^#[0-9a-f]{6}$'),
  probabilidad integer not null default 0 check (probabilidad between 0 and 100),
  es_ganado boolean not null default false,
  es_perdido boolean not null default false check (not (es_ganado and es_perdido))
);
create index on public.crm_stages (pipeline_id, orden);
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
create index on public.crm_deals (stage_id);
create index on public.crm_deals (contacto_email);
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

alter table public.recompensas_clientes add puntos integer not null default 0 check (puntos >= 0),
  drop constraint recompensas_clientes_estado_check,
  add constraint recompensas_clientes_estado_check check (estado in ('Pendiente', 'Canjeado', 'Caducado'));
update public.recompensas_clientes r set puntos = greatest(p.puntos_coste, 0) from public.productos p
where p.id = r.producto_id and p.puntos_coste > 0;
create index on public.recompensas_clientes (fecha_expiracion) where estado = 'Pendiente';
