-- From where bookings and web orders come.
create table private.booking_visitors (
  booking uuid primary key references public.reservas on delete cascade,
  visitor text not null
);
alter table public.pending_table_payments add visitante text;
