-- From where bookings and web orders come.
create table private.booking_visitors (
  booking uuid primary key references public.reservas on delete cascade,
  visitor text not null
);
alter table public.pending_table_payments add visitante text;

-- Who had mails once and accepts none now has left them.
alter table public.clientes add baja_el timestamptz;
update public.clientes c set baja_el = now() where not acepta_marketing and exists (
  select from public.envios_campana where cliente_id = c.id and estado = 'enviado');
