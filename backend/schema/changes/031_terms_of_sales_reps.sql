-- What is agreed with a sales rep keeps its dates.
alter table public.comercial_ventas add anual_desde timestamptz;
alter table private.ended_sales add anual_desde timestamptz;
create table private.past_terms (
  venta_id uuid not null,
  plan_vendido text not null,
  periodo text not null,
  precio_mensual numeric not null,
  hasta timestamptz not null
);
create index on private.past_terms (venta_id);
create table private.past_targets (
  comercial_id uuid not null references public.comerciales on delete cascade,
  objetivo_anual_ventas integer not null,
  objetivo_anual_premio numeric not null,
  hasta timestamptz not null
);
create index on private.past_targets (comercial_id);
