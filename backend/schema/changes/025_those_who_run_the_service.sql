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
create index on public.soporte_chats (estado, actualizado_el);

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
