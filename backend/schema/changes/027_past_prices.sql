-- Sales reps earn a part of the price that held in the month.
create table private.past_prices (
  plan text not null,
  precio_mensual numeric not null,
  hasta timestamptz not null default now()
);
