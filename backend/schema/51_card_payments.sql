-- Diners' card payments that wait for the card provider's word. The server makes and settles them.

create table public.pending_table_payments (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  estado text not null default 'pendiente',
  creado_el timestamptz not null default now()
);
create index on public.pending_table_payments (local_id) where estado = 'pendiente';

alter table public.pending_table_payments enable row level security;
grant select on public.pending_table_payments to zantivo_account, zantivo_staff;
create policy "cashiers see that one waits" on public.pending_table_payments
  for select to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));
