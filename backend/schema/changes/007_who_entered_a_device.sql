-- A device belongs to whoever entered it last, which the older rows do not tell: it is known again with its next PIN.
delete from private.pin_devices;
alter table private.pin_devices add employee_id uuid references public.employees on delete cascade,
  add source text not null, add used_at timestamptz not null default now();
